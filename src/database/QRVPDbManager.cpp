/*
 * Chooses the dialect that fits a server and traces the life of the manager that uses it. The
 * dialects are constants that form a tree: each starts as a copy of its base, changes some
 * abilities and points back to that base. QRVPDbDialect::of compares product and release with the
 * rows of a table and returns one of these constants. The constructor and destructor of the
 * manager follow the base pointers, so that the trace reads like that of a class hierarchy.
 */
#include "QRVPDbManager.h"

#include <cstdlib>

#include "QRVMsg.h"

namespace {

// The address of the base is kept, so the base must be a constant of static lifetime like those
// below. The change runs last and sees the inherited values, which it may also take back. A flag
// changed in one dialect reaches all that are built on it.
constexpr QRVPDbDialect basedOn(
    const QRVPDbDialect &base, const char *className, const char *description,
    void (*change)(QRVPDbDialect &) = [](QRVPDbDialect &) {}) {
  QRVPDbDialect dialect = base;
  dialect.className = className;
  dialect.description = description;
  dialect.base = &base;
  change(dialect);
  return dialect;
}

// The root of the tree: it has no base, and there both walks of the trace end.
constexpr QRVPDbDialect manager = {"QRVPDbManager", "Constructing a DataBase Manager Object."};

// The mainframe edition.
constexpr QRVPDbDialect zyv =
    basedOn(manager, "QRVPDbZYV", "Constructing an ZYV dbms.", [](QRVPDbDialect &dialect) {
      dialect.supportsTablespaces = dialect.supportsDatabases = dialect.supportsPartitioning = true;
      dialect.requiresCommitAfterDrop = dialect.requiresTablespaceDrop = true;
      dialect.bitDataByCodepage = false;
    });

constexpr QRVPDbDialect mirelDovane =
    basedOn(manager, "QRVPDbMirelDovane", "Constructing a Call Level Interface type dbms.",
            [](QRVPDbDialect &dialect) { dialect.supportsFullselectOnInsert = true; });

// The parallel edition.
constexpr QRVPDbDialect parallel =
    basedOn(mirelDovane, "QRVPDbParallelMirelDovane", "Constructing a Parallel Mirel Dovane Database",
            [](QRVPDbDialect &dialect) {
              dialect.isParallel = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
              dialect.supportsNodeGroups = dialect.supportsFullselectOnCreateView = true;
            });
// Has the abilities of its base unchanged, but shows under its own name in the trace.
constexpr QRVPDbDialect zkw11 =
    basedOn(parallel, "QRVPDbZKWVersion11", "Constructing a HRX ZKW V1.1 object.");
constexpr QRVPDbDialect zkw12 =
    basedOn(parallel, "QRVPDbZKWVersion12", "Constructing a HRX ZKW V1.2 object.",
            [](QRVPDbDialect &dialect) { dialect.supportsNotLoggedInitially = true; });

// The serial edition.
constexpr QRVPDbDialect serial =
    basedOn(mirelDovane, "QRVPDbSerialMirelDovane", "Constructing a Serial Mirel Dovane Database",
            [](QRVPDbDialect &dialect) { dialect.supportsFullselectOnCreateView = true; });
constexpr QRVPDbDialect smd1 =
    basedOn(serial, "QRVPDbSMDVersion1", "Constructing a Version 1 Mirel Dovane DB object.");
constexpr QRVPDbDialect smd2 =
    basedOn(serial, "QRVPDbSMDVersion2", "Constructing a Version 2 Mirel Dovane DB object.",
            [](QRVPDbDialect &dialect) {
              dialect.supportsUserDefinedTypes = dialect.supportsEscapeCharacters =
                  dialect.supportsTablespaces = true;
              dialect.supportsRand = dialect.supportsCaseFunctions = dialect.supportsJointrex = true;
            });

// The workstation edition.
constexpr QRVPDbDialect xnr5 = basedOn(
    smd2, "QRVPDbXNRVersion5", "Constructing an (UQX,SVR,WKS) Version 5 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.sysSchema = "SYSCAT";
      dialect.isParallel = dialect.supportsPartitioning = dialect.partitionedByDefault = true;
      dialect.supportsNodeGroups = dialect.supportsNotLoggedInitially = true;
      // Takes back what smd2 has set; xnr52 inherits this, and xnr6 turns it on again.
      dialect.supportsJointrex = false;
    });
constexpr QRVPDbDialect xnr52 = basedOn(
    xnr5, "QRVPDbXNRVersion52", "Constructing an (UQX,SVR,WKS) Version 5.2 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.supportsActivateNotLogged = dialect.supportsClusteredIndex = true;
    });
constexpr QRVPDbDialect xnr6 = basedOn(
    xnr52, "QRVPDbXNRVersion6", "Constructing an (UQX,SVR,WKS) Version 6 Xantic Norbase server object.",
    [](QRVPDbDialect &dialect) {
      dialect.supportsJointrex = true;
      dialect.maxColumnNameLength = 30;
    });

// The first row that fits; -1 fits every number.
struct Server {
  const char *product;  // null: any
  int version, release;
  const QRVPDbDialect &dialect;
};
// The order matters: a narrow row must stand before a wider one that also fits, as 5.2 before 5.
// The last row fits everything and must stay last, since the search has no other end. It also
// takes versions without a row, such as 3 or 7.
constexpr Server servers[] = {
    {"HRX/8800 ZKW", 1, 2, zkw12}, {"HRX/8800 ZKW", -1, -1, zkw11}, {"HRX", -1, -1, zyv},
    {nullptr, 1, -1, smd1},        {nullptr, 2, -1, smd2},          {nullptr, 5, 2, xnr52},
    {nullptr, 5, -1, xnr5},        {nullptr, -1, -1, xnr6},
};

// Expects two digits for each number: in "05.02.0000" position 0 gives 5 and position 3 gives 2. A
// text that is too short gives 0, and the test keeps substr from throwing. The copy is there
// because atoi needs a terminated string.
int numberAt(const QRVString &release, size_t position) {
  return release.length() < position ? 0 : std::atoi(std::string(release.view().substr(position, 2)).c_str());
}

void trace(const QRVPDbDialect &dialect, const std::string &operation, const char *text) {
  QRVMsg::trace(QRV_PROCESSING_LIBRARY, 1, 4891, {dialect.className, operation, text});
}

// Bases first, as constructors run: for xnr52 the trace shows manager, mirelDovane, serial, smd2,
// xnr5 and then xnr52.
void traceConstruction(const QRVPDbDialect &dialect) {
  if (dialect.base) traceConstruction(*dialect.base);
  trace(dialect, dialect.className, dialect.description);
}

}  // namespace

const QRVPDbDialect &QRVPDbDialect::of(const QRVString &product, const QRVString &release) {
  const int versionNumber = numberAt(release, 0), releaseNumber = numberAt(release, 3);
  const Server *server = servers;
  // A row is passed over as soon as one of its stated parts differs. Version 2.1 of a product that
  // is not named in the table fails the first three rows by name and the fourth by version, and
  // gets smd2.
  while ((server->product && product != server->product) ||
         (server->version >= 0 && versionNumber != server->version) ||
         (server->release >= 0 && releaseNumber != server->release)) {
    ++server;
  }
  return server->dialect;
}

QRVPDbManager::QRVPDbManager(const QRVPDbDialect &dialect) : ivDialect(dialect) {
  traceConstruction(dialect);
}

QRVPDbManager::~QRVPDbManager() {
  // From the dialect itself up to the root, the reverse of the construction.
  for (const QRVPDbDialect *dialect = &ivDialect; dialect; dialect = dialect->base)
    trace(*dialect, std::string("~") + dialect->className, "");
}
