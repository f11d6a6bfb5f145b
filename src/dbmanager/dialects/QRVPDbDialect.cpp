/*
 * Holds the dialects as compile-time rows and finds the one for a server. Each row is a copy of
 * its base with a few changes, down from manager through the mainframe row and the workstation
 * rows. QRVPDbDialect::of turns a product name and release into numbers and walks the servers
 * table to its first match. The two sqlDataType methods then use the chosen row to turn type
 * names, or descriptor codes, into QRVP_SQL_DATA_TYPE.
 */
#include "QRVPDbDialect.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The address of base is kept, so it must be a constant with static lifetime, as the rows here
// are. tracesItsEnd is set back to true, so a false in the base is not inherited: parallel traces
// its end although mirelDovane does not. change runs last and can therefore override all that is
// set before it.
constexpr QRVPDbDialect basedOn(
    const QRVPDbDialect &base, const char *className, const char *description,
    void (*change)(QRVPDbDialect &) = [](QRVPDbDialect &) {}) {
  QRVPDbDialect dialect = base;
  dialect.className = className;
  dialect.description = description;
  dialect.base = &base;
  dialect.tracesItsEnd = true;
  change(dialect);
  return dialect;
}

using TypeNames = decltype(QRVPDbDialect::typeNames);

// The type is the index into the array. If a type is given twice, or has a name already, the last
// one wins.
constexpr TypeNames withNames(TypeNames names,
                              std::initializer_list<std::pair<QRVP_SQL_DATA_TYPE, const char *>> others) {
  for (const auto &[type, name] : others) names[type] = name;
  return names;
}

// Types without a name need an empty string and not null, because hasType reads the first
// character and sqlDataType makes a string_view of each entry.
constexpr TypeNames noTypeNames = [] {
  TypeNames names{};
  names.fill("");
  return names;
}();
constexpr TypeNames commonTypeNames = withNames(noTypeNames, {{QRVP_CHARACTER, "CHARACTER"},
                                                              {QRVP_DATE, "DATE"},
                                                              {QRVP_DECIMAL, "DECIMAL"},
                                                              {QRVP_FLOAT, "FLOAT"},
                                                              {QRVP_GRAPHIC, "GRAPHIC"},
                                                              {QRVP_INTEGER, "INTEGER"},
                                                              {QRVP_LVARCHAR, "LONG VARCHAR"},
                                                              {QRVP_LVARGRAPH, "LONG VARGRAPHIC"},
                                                              {QRVP_NUMERIC, "NUMERIC"},
                                                              {QRVP_SMALLINT, "SMALLINT"},
                                                              {QRVP_TIME, "TIME"},
                                                              {QRVP_TIMESTAMP, "TIMESTAMP"},
                                                              {QRVP_VARCHAR, "VARCHAR"},
                                                              {QRVP_VARGRAPH, "VARGRAPHIC"}});
// FLOAT now stands at two places, QRVP_FLOAT and QRVP_DOUBLE. A search by name returns whichever
// comes first in the enumeration.
constexpr TypeNames oldTypeNames = withNames(commonTypeNames, {{QRVP_DOUBLE, "FLOAT"},
                                                               {QRVP_LONGVAR, "LONGVAR"},
                                                               {QRVP_LONGVARG, "LONGVARG"},
                                                               {QRVP_TIMESTMP, "TIMESTMP"},
                                                               {QRVP_VARG, "VARG"},
                                                               {QRVP_CHAR, "CHAR"}});
// Starts from the common names, not the old ones, so short forms such as VARG are unknown to the
// dialects that use it.
constexpr TypeNames newTypeNames = withNames(commonTypeNames, {{QRVP_BLOB, "BLOB"},
                                                               {QRVP_CLOB, "CLOB"},
                                                               {QRVP_DBCLOB, "DBCLOB"},
                                                               {QRVP_DISTINCT, "DISTINCT"},
                                                               {QRVP_DOUBLE, "DOUBLE"}});

constexpr QRVPDbDialect manager = {
    .className = "QRVPDbManager",
    .description = "Constructing a DataBase Manager Object.",
    .typeNames = oldTypeNames,
};

// The mainframe edition.
constexpr QRVPDbDialect zyv =
    basedOn(manager, "QRVPDbZYV", "Constructing an ZYV dbms.", [](QRVPDbDialect &dialect) {
      dialect.family = QRVPDbDialect::MAINFRAME;
      dialect.tracesItsEnd = false;
      dialect.queries = &QRVPCatalogQueries::mainframe;
      dialect.defaultDatabase = "HRXDB04";
      dialect.supportsTablespaces = dialect.supportsDatabases = dialect.supportsPartitioning = true;
      dialect.requiresCommitAfterDrop = dialect.requiresTbSpaceDropForPartTableDrop = true;
      dialect.bitDataByCodepage = false;
      dialect.typeNames[QRVP_REAL] = "REAL";
      dialect.setupStatement = "SET CURRENT DEGREE = 'ANY'";
      dialect.setupDone = "HRX parallelism enabled.";
    });

constexpr QRVPDbDialect mirelDovane =
    basedOn(manager, "QRVPDbMirelDovane", "Constructing a Call Level Interface type dbms.",
            [](QRVPDbDialect &dialect) {
              dialect.tracesItsEnd = false;
              dialect.queries = &QRVPCatalogQueries::mirelDovane;
              // hasLargeObjectCodes concerns descriptor codes only. The names are still the old
              // ones, so hasType(QRVP_CLOB) stays false until smd2 brings newTypeNames.
              dialect.supportsFullselectOnInsert = dialect.hasLargeObjectCodes = true;
            });

// The parallel edition. In the trace the class names of its releases begin with a blank.
constexpr QRVPDbDialect parallel =
    basedOn(mirelDovane, "QRVPDbParallelMirelDovane", "Constructing a Parallel Mirel Dovane Database",
            [](QRVPDbDialect &dialect) {
              dialect.queries = &QRVPCatalogQueries::parallel;
              dialect.isParallelDb = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
              dialect.supportsNodeGroups = dialect.supportsFullselectOnCreateView = true;
            });
constexpr QRVPDbDialect zkw11 =
    basedOn(parallel, " QRVPDbZKWVersion11", "Constructing a HRX ZKW V1.1 object.");
constexpr QRVPDbDialect zkw12 =
    basedOn(parallel, " QRVPDbZKWVersion12", "Constructing a HRX ZKW V1.2 object.",
            [](QRVPDbDialect &dialect) { dialect.supportsNLI = true; });

// The serial edition.
constexpr QRVPDbDialect serial =
    basedOn(mirelDovane, "QRVPDbSerialMirelDovane", "Constructing a Serial Mirel Dovane Database",
            [](QRVPDbDialect &dialect) { dialect.supportsFullselectOnCreateView = true; });
constexpr QRVPDbDialect smd1 =
    basedOn(serial, "QRVPDbSMDVersion1", "Constructing a Version 1 Mirel Dovane DB object.",
            [](QRVPDbDialect &dialect) { dialect.hasShortReport = true; });
constexpr QRVPDbDialect smd2 =
    basedOn(serial, "QRVPDbSMDVersion2", "Constructing a Version 2 Mirel Dovane DB object.",
            [](QRVPDbDialect &dialect) {
              dialect.typeNames = newTypeNames;
              dialect.addPrimaryKeyString = "ADD PRIMARY KEY";
              dialect.queries = &QRVPCatalogQueries::serial2;
              dialect.supportsUdts = dialect.supportsEscapeChars = dialect.supportsTablespaces = true;
              dialect.supportsRANDFunction = dialect.supportsLUCASEFunction = dialect.supportsJointrex = true;
            });

// The workstation edition.
constexpr QRVPDbDialect xnr5 = basedOn(
    smd2, "QRVPDbXNRVersion5", "Constructing an (UQX,SVR,WKS) Version 5 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      // The schema and the queries have to change together: the version5 texts put %0 before names
      // such as TABLES and COLUMNS.
      dialect.sqlSysSchema = "SYSCAT";
      dialect.queries = &QRVPCatalogQueries::version5;
      dialect.typeNames[QRVP_REAL] = "REAL";
      dialect.isParallelDb = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
      dialect.supportsNodeGroups = dialect.supportsNLI = true;
      // Undoes what smd2 has set. xnr52 inherits the false, and xnr6 turns it on again.
      dialect.supportsJointrex = false;
    });
constexpr QRVPDbDialect xnr52 = basedOn(
    xnr5, "QRVPDbXNRVersion52", "Constructing an (UQX,SVR,WKS) Version 5.2 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.queries = &QRVPCatalogQueries::version52;
      dialect.typeNames[QRVP_BIGINT] = "BIGINT";
      dialect.supportsActivateNLI = dialect.supportsClusteredIndex = true;
    });
constexpr QRVPDbDialect xnr6 = basedOn(
    xnr52, "QRVPDbXNRVersion6", "Constructing an (UQX,SVR,WKS) Version 6 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.queries = &QRVPCatalogQueries::version6;
      dialect.supportsJointrex = dialect.supportsReverseScans = true;
      dialect.maxColumnNameLen = 30;
    });

// The first row that fits; -1 fits every number.
struct Server {
  const char *product;  // null: any
  int version, release;
  const QRVPDbDialect &dialect;
};
// The order matters: a row with a release must come before the one for its whole version. Version
// 5 release 2 finds xnr52, while 5.1 passes on to xnr5. The last row fits everything, so version 3
// or 7 of another product gets xnr6; it has to stay last, as it also ends the search in
// QRVPDbDialect::of.
constexpr Server servers[] = {
    {"HRX/8800 ZKW", 1, 2, zkw12}, {"HRX/8800 ZKW", -1, -1, zkw11}, {"HRX", -1, -1, zyv},
    {nullptr, 1, -1, smd1},        {nullptr, 2, -1, smd2},          {nullptr, 5, 2, xnr52},
    {nullptr, 5, -1, xnr5},        {nullptr, -1, -1, xnr6},
};

// Reads at most two characters. In "02.01.0000" position 0 gives 2 and position 3 gives 1. The
// length is tested first because substr throws beyond the end; a release that is too short, or has
// no digits there, counts as 0. The std::string supplies the final null that atoi needs.
int numberAt(const QRVString &release, size_t position) {
  return release.length() < position ? 0 : std::atoi(std::string(release.view().substr(position, 2)).c_str());
}

}  // namespace

const QRVPDbDialect &QRVPDbDialect::of(const QRVString &product, const QRVString &release) {
  const int versionNumber = numberAt(release, 0), releaseNumber = numberAt(release, 3);
  // There is no test for the end of the table, since its last row stops the loop. The product has
  // to match in full, so "HRX/8800 ZKW" does not fit the row for "HRX".
  const Server *server = servers;
  while ((server->product && product != server->product) ||
         (server->version >= 0 && versionNumber != server->version) ||
         (server->release >= 0 && releaseNumber != server->release)) {
    ++server;
  }
  return server->dialect;
}

// Compares whole names, with case. VARG is QRVP_VARG for zyv, but for smd2, which lacks that name,
// it is taken for a distinct type. BLOB gives QRVP_NONE for smd1, which has neither the name nor
// distinct types.
QRVP_SQL_DATA_TYPE QRVPDbDialect::sqlDataType(const QRVString &name) const {
  const auto found =
      std::ranges::find(typeNames, name.view(), [](const char *type) { return std::string_view(type); });
  if (found != typeNames.end()) return static_cast<QRVP_SQL_DATA_TYPE>(found - typeNames.begin());
  return supportsUdts ? QRVP_DISTINCT : QRVP_NONE;
}

QRVP_SQL_DATA_TYPE QRVPDbDialect::sqlDataType(int32_t code, int32_t length) const {
  static constexpr std::pair<int32_t, QRVP_SQL_DATA_TYPE> codes[] = {
      {384, QRVP_DATE},     {388, QRVP_TIME},     {392, QRVP_TIMESTAMP}, {404, QRVP_BLOB},
      {408, QRVP_CLOB},     {412, QRVP_DBCLOB},   {448, QRVP_VARCHAR},   {452, QRVP_CHARACTER},
      {456, QRVP_LVARCHAR}, {464, QRVP_VARGRAPH}, {468, QRVP_GRAPHIC},   {472, QRVP_LVARGRAPH},
      {480, QRVP_FLOAT},    {484, QRVP_DECIMAL},  {496, QRVP_INTEGER},   {500, QRVP_SMALLINT},
  };
  for (const auto &[notNull, type] : codes) {
    // Each type has a pair of codes, the second for columns that may be NULL: 496 and 497 both
    // give QRVP_INTEGER.
    if (code != notNull && code != notNull + 1) continue;
    // The code is known but the dialect does not use it, so the search ends with QRVP_NONE.
    if (qrvpLargeObjects.contains(type) && !hasLargeObjectCodes) break;
    // Code 480 covers both sizes of floating point, and the length tells them apart. A dialect
    // without a name for REAL gets QRVP_FLOAT for either size.
    return type == QRVP_FLOAT && length == qrvpBytesOfReal && hasType(QRVP_REAL) ? QRVP_REAL : type;
  }
  return QRVP_NONE;
}
