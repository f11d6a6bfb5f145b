// The SQL types as the database manager knows them, whatever a server calls them.
#pragma once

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

// The type of a column by its code in the call-level interface, such as SQL_INTEGER.
struct QRVPColumnType {
  QRVP_SQL_DATA_TYPE type = QRVP_NONE;
  bool isBitData = false;  // the texts are bytes, in no code page
};
QRV_EXPORT QRVPColumnType sqlDataTypeFromColDescr(SQLSMALLINT sqlType);
