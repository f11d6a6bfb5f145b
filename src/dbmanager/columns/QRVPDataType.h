// The SQL types as the database manager knows them, whatever a server calls them.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "export.h"
#include "hrxcli.h"

enum QRVP_SQL_DATA_TYPE : int {
  QRVP_NONE,
  QRVP_BLOB,
  QRVP_CHARACTER,
  QRVP_CLOB,
  QRVP_DATE,
  QRVP_DBCLOB,
  QRVP_DECIMAL,
  QRVP_DISTINCT,
  QRVP_DOUBLE,
  QRVP_FLOAT,
  QRVP_GRAPHIC,
  QRVP_INTEGER,
  QRVP_LVARCHAR,
  QRVP_LVARGRAPH,
  QRVP_NUMERIC,
  QRVP_REAL,
  QRVP_SMALLINT,
  QRVP_BIGINT,
  QRVP_TIME,
  QRVP_TIMESTAMP,
  QRVP_VARCHAR,
  QRVP_VARGRAPH,
  // Older catalogs have short names for some types.
  QRVP_LONGVAR,
  QRVP_LONGVARG,
  QRVP_TIMESTMP,
  QRVP_VARG,
  QRVP_CHAR,
  QRVP_TYPE_COUNT
};

// The types for which a rule holds.
class QRVPTypeSet {
public:
  constexpr QRVPTypeSet(std::initializer_list<QRVP_SQL_DATA_TYPE> types) {
    for (const QRVP_SQL_DATA_TYPE type : types) ivBits |= uint32_t{1} << type;
  }
  constexpr bool contains(QRVP_SQL_DATA_TYPE type) const {
    return type >= 0 && type < QRVP_TYPE_COUNT && (ivBits >> type & 1) != 0;
  }

private:
  uint32_t ivBits = 0;
};

inline constexpr QRVPTypeSet qrvpTexts = {QRVP_CHARACTER, QRVP_VARCHAR, QRVP_LVARCHAR};
inline constexpr QRVPTypeSet qrvpGraphics = {QRVP_GRAPHIC, QRVP_VARGRAPH, QRVP_LVARGRAPH};
inline constexpr QRVPTypeSet qrvpLargeObjects = {QRVP_BLOB, QRVP_CLOB, QRVP_DBCLOB};
inline constexpr QRVPTypeSet qrvpMoments = {QRVP_DATE, QRVP_TIME, QRVP_TIMESTAMP};
inline constexpr QRVPTypeSet qrvpNumbers = {QRVP_SMALLINT, QRVP_INTEGER, QRVP_BIGINT, QRVP_DECIMAL,
                                            QRVP_NUMERIC,  QRVP_REAL,    QRVP_FLOAT,  QRVP_DOUBLE};

// A floating-point column of this length is a REAL one.
inline constexpr int32_t qrvpBytesOfReal = 4;

// The type of a column by its code in the call-level interface, such as SQL_INTEGER.
struct QRVPColumnType {
  QRVP_SQL_DATA_TYPE type = QRVP_NONE;
  bool isBitData = false;  // the texts are bytes, in no code page
};
QRV_EXPORT QRVPColumnType sqlDataTypeFromColDescr(SQLSMALLINT sqlType);
