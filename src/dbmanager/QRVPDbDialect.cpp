/*
 * Builds one constant description per server edition at compile time and picks the one that suits
 * a product name and release. A row is a copy of its base with some fields changed, so a change to
 * a base reaches the rows derived from it unless they set that field again. The base pointers link
 * the rows into a chain that ends at `manager`, and the database manager walks it for its trace.
 * The choice goes through an ordered table in which the first fitting entry wins. Names of types
 * are translated through an array that is indexed by the enum value of the type.
 */
#include "QRVPDbDialect.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The base must be a constant of this namespace that is defined further up: its address is kept in
// the result, and a constexpr row can only point to an object with static storage.
constexpr QRVPDbDialect basedOn(
    const QRVPDbDialect &base, const char *className, const char *description,
    void (*change)(QRVPDbDialect &) = [](QRVPDbDialect &) {}) {
  QRVPDbDialect dialect = base;
  dialect.className = className;
  dialect.description = description;
  // The copy has brought along the base's own base, so this must be set anew; otherwise the chain
  // would skip a step.
  dialect.base = &base;
  // Runs last, so that a change sees the inherited values and can override them.
  change(dialect);
  return dialect;
}

using TypeNames = decltype(QRVPDbDialect::typeNames);

// Takes the names by value and returns the altered copy, so the list that it starts from stays as
// it is. A type that is already named gets the new name.
constexpr TypeNames withNames(TypeNames names,
                              std::initializer_list<std::pair<QRVP_SQL_DATA_TYPE, const char *>> others) {
  for (const auto &[type, name] : others) names[type] = name;
  return names;
}

// A new array holds null pointers, and sqlDataType makes a string_view of each entry, which must
// not be done with null. Filling the array first keeps the types that a dialect does not name
// searchable.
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
// FLOAT stands here for two types. The search in sqlDataType takes the first in the order of the
// enum, so "FLOAT" is read as QRVP_DOUBLE in these dialects, while QRVP_DOUBLE and QRVP_FLOAT are
// both written as FLOAT.
constexpr TypeNames oldTypeNames = withNames(commonTypeNames, {{QRVP_DOUBLE, "FLOAT"},
                                                               {QRVP_LONGVAR, "LONGVAR"},
                                                               {QRVP_LONGVARG, "LONGVARG"},
                                                               {QRVP_TIMESTMP, "TIMESTMP"},
                                                               {QRVP_VARG, "VARG"},
                                                               {QRVP_CHAR, "CHAR"}});
// Starts from the common names and not from the old ones, so the short names such as LONGVAR are
// unknown here. DOUBLE has a name of its own, and "FLOAT" is therefore read as QRVP_FLOAT.
constexpr TypeNames newTypeNames = withNames(commonTypeNames, {{QRVP_BLOB, "BLOB"},
                                                               {QRVP_CLOB, "CLOB"},
                                                               {QRVP_DBCLOB, "DBCLOB"},
                                                               {QRVP_DISTINCT, "DISTINCT"},
                                                               {QRVP_DOUBLE, "DOUBLE"}});

// What no dialect rewords is refused.
constexpr QRVPDbDialect manager = {
    .className = "QRVPDbManager",
    .description = "Constructing a DataBase Manager Object.",
    .typeNames = oldTypeNames,
    .sql4IndexNames = {"sql4IndexNames", "index names",
                       "SELECT NAME FROM %0.SYSINDEXES WHERE TBCREATOR = %1 FOR FETCH ONLY"},
    .sql4IndexPart = {"sql4IndexPart", "index partitions", nullptr,
                      "Partitioned indexes are not supported by this Db Manager."},
    .sql4TableSpacePart = {"sql4TableSpacePart", "table space partitions", nullptr,
                           "Partitioned table spaces are not supported by this Db Manager."},
    .sql4NGName = {"sql4NGName", "node group name", nullptr,
                   "Nodegroups are not supported by this Db Manager."},
    .sql4Nodes = {"sql4Nodes", "node names", nullptr,
                  "Nodegroups and node names are not supported by this Db Manager."},
    .sql4PartitioningKey = {"sql4PartitioningKey", "partitioning key info", nullptr,
                            "Partioning key is not available for this table."},
};

// The mainframe edition.
constexpr QRVPDbDialect zyv =
    basedOn(manager, "QRVPDbZYV", "Constructing an ZYV dbms.", [](QRVPDbDialect &dialect) {
      dialect.supportsTablespaces = dialect.supportsDatabases = dialect.supportsPartitioning = true;
      dialect.requiresCommitAfterDrop = dialect.requiresTbSpaceDropForPartTableDrop = true;
      dialect.bitDataByCodepage = false;
      dialect.typeNames[QRVP_REAL] = "REAL";
      // The constructor of the manager runs this on the connection, and traces the text below only
      // if it succeeded. The two belong together: a dialect that sets one needs the other.
      dialect.setupStatement = "SET CURRENT DEGREE = 'ANY'";
      dialect.setupDone = "HRX parallelism enabled.";
    });

constexpr QRVPDbDialect mirelDovane =
    basedOn(manager, "QRVPDbMirelDovane", "Constructing a Call Level Interface type dbms.",
            [](QRVPDbDialect &dialect) { dialect.supportsFullselectOnInsert = true; });

// The parallel edition.
constexpr QRVPDbDialect parallel =
    basedOn(mirelDovane, "QRVPDbParallelMirelDovane", "Constructing a Parallel Mirel Dovane Database",
            [](QRVPDbDialect &dialect) {
              // The serial editions do not derive from this row, so what is set here does not
              // reach them; xnr5 sets its parallel features itself.
              dialect.isParallelDb = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
              dialect.supportsNodeGroups = dialect.supportsFullselectOnCreateView = true;
            });
constexpr QRVPDbDialect zkw11 =
    basedOn(parallel, "QRVPDbZKWVersion11", "Constructing a HRX ZKW V1.1 object.");
constexpr QRVPDbDialect zkw12 = basedOn(parallel, "QRVPDbZKWVersion12", "Constructing a HRX ZKW V1.2 object.",
                                        [](QRVPDbDialect &dialect) { dialect.supportsNLI = true; });

// The serial edition.
constexpr QRVPDbDialect serial =
    basedOn(mirelDovane, "QRVPDbSerialMirelDovane", "Constructing a Serial Mirel Dovane Database",
            [](QRVPDbDialect &dialect) { dialect.supportsFullselectOnCreateView = true; });
constexpr QRVPDbDialect smd1 =
    basedOn(serial, "QRVPDbSMDVersion1", "Constructing a Version 1 Mirel Dovane DB object.");
constexpr QRVPDbDialect smd2 =
    basedOn(serial, "QRVPDbSMDVersion2", "Constructing a Version 2 Mirel Dovane DB object.",
            [](QRVPDbDialect &dialect) {
              // Replaces the whole array, including any name that a base had set singly. Changes
              // to single names must come after this.
              dialect.typeNames = newTypeNames;
              dialect.supportsUdts = dialect.supportsEscapeChars = dialect.supportsTablespaces = true;
              dialect.supportsRANDFunction = dialect.supportsLUCASEFunction = dialect.supportsJointrex = true;
            });

// The workstation edition.
constexpr QRVPDbDialect xnr5 = basedOn(
    smd2, "QRVPDbXNRVersion5", "Constructing an (UQX,SVR,WKS) Version 5 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      // Passed on to xnr52 and xnr6, as are the other settings here, except for supportsJointrex,
      // which xnr6 turns on again.
      dialect.sqlSysSchema = "SYSCAT";
      dialect.typeNames[QRVP_REAL] = "REAL";
      dialect.isParallelDb = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
      dialect.supportsNodeGroups = dialect.supportsNLI = true;
      // Takes back what smd2 has turned on.
      dialect.supportsJointrex = false;
    });
constexpr QRVPDbDialect xnr52 = basedOn(
    xnr5, "QRVPDbXNRVersion52", "Constructing an (UQX,SVR,WKS) Version 5.2 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      // In xnr5 this type has no name, and there sqlDataType takes "BIGINT" for a distinct type.
      dialect.typeNames[QRVP_BIGINT] = "BIGINT";
      dialect.supportsActivateNLI = dialect.supportsClusteredIndex = true;
    });
constexpr QRVPDbDialect xnr6 = basedOn(
    xnr52, "QRVPDbXNRVersion6", "Constructing an (UQX,SVR,WKS) Version 6 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.supportsJointrex = true;
      dialect.maxColumnNameLen = 30;
    });

// The first row that fits; -1 fits every number.
struct Server {
  // Compared as a whole, so "HRX" does not fit a server that calls itself "HRX/8800 ZKW".
  const char *product;  // null: any
  int version, release;
  const QRVPDbDialect &dialect;
};
constexpr Server servers[] = {
    {"HRX/8800 ZKW", 1, 2, zkw12}, {"HRX/8800 ZKW", -1, -1, zkw11}, {"HRX", -1, -1, zyv},
    {nullptr, 1, -1, smd1},        {nullptr, 2, -1, smd2},          {nullptr, 5, 2, xnr52},
    {nullptr, 5, -1, xnr5},        {nullptr, -1, -1, xnr6},
};

// Reads two characters as a number: "02.01.0000" gives 2 at position 0 and 1 at position 3. A text
// that is too short or does not begin with digits there gives 0. The length is checked because
// substr throws when the position lies behind the end, and the copy is needed because atoi wants a
// NUL after the two characters.
int numberAt(const QRVString &release, size_t position) {
  return release.length() < position ? 0 : std::atoi(std::string(release.view().substr(position, 2)).c_str());
}

}  // namespace

// The result refers to a constant of this file, so it stays valid as long as the program runs and
// may be kept by reference.
const QRVPDbDialect &QRVPDbDialect::of(const QRVString &product, const QRVString &release) {
  const int versionNumber = numberAt(release, 0), releaseNumber = numberAt(release, 3);
  const Server *server = servers;
  // Goes on while any condition of the row is broken. A null product or a negative number is no
  // condition.
  while ((server->product && product != server->product) ||
         (server->version >= 0 && versionNumber != server->version) ||
         (server->release >= 0 && releaseNumber != server->release)) {
    ++server;
  }
  return server->dialect;
}

// The position in the array is the value of the enum, so the two must keep the same order. With
// several equal names the first one wins. A name that is not found is a distinct type where the
// dialect has them, and QRVP_NONE otherwise.
QRVP_SQL_DATA_TYPE QRVPDbDialect::sqlDataType(const QRVString &name) const {
  const auto found =
      std::ranges::find(typeNames, name.view(), [](const char *type) { return std::string_view(type); });
  if (found != typeNames.end()) return static_cast<QRVP_SQL_DATA_TYPE>(found - typeNames.begin());
  return supportsUdts ? QRVP_DISTINCT : QRVP_NONE;
}
