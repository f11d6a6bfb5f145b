#include <hrxcli.h>

#include <cstdio>
#include <cstring>
#include <stdexcept>
#include <string>

#include "clob.h"

namespace {

uint32_t codePageOf(const void *database) {
  uint32_t codePage;
  std::memcpy(&codePage, static_cast<const char *>(database) + 268, sizeof codePage);
  return codePage;
}

}  // namespace

#define PROCEDURE extern "C" __attribute__((visibility("default"))) int

PROCEDURE qrv_tell(Clob *task, unsigned char *callId, char *name, char *seen, short *nulls, char *sqlState,
                   char *procedure, char *, char *message, void *database) {
  std::string text = textOf(task) + ' ';
  for (int i = 0; i < 19; ++i) text += std::to_string(callId[i]);
  text += std::string(" ") + name + " nulls";
  for (int i = 0; i < 4; ++i) text += ' ' + std::to_string(nulls[i]);
  text += std::string(" ") + sqlState + '[' + message + "] " + procedure + ' ' +
          std::to_string(codePageOf(database));
  std::strcpy(seen, text.c_str());
  return 0;
}

// Claims the doubled length even where it has no room for it.
PROCEDURE qrv_double(Clob *text, Clob *doubled, short *, char *, char *, char *, char *, void *) {
  const std::string both = textOf(text) + textOf(text);
  if (both.size() <= doubled->length) std::memcpy(doubled->data, both.data(), both.size());
  doubled->length = both.size();
  return 0;
}

// Returns -1 when it is asked to fail without a word.
PROCEDURE qrv_end(char *wanted, char *text, char *result, short *nulls, char *sqlState, char *, char *,
                  char *message, void *) {
  std::strcpy(result, "done");
  if (nulls[0] < 0) return -1;
  std::strcpy(sqlState, wanted);
  std::strcpy(message, text);
  return 0;
}

PROCEDURE qrv_throw(char *what, short *nulls, char *, char *, char *, char *, void *) {
  if (nulls[0] < 0) throw 5;
  throw std::runtime_error(what);
}

// Runs statements on its caller's connection, as the extender writes its messages and models. A failure ends none but
// its own statement.
PROCEDURE qrv_run(char *statements, int32_t *commit, char *wanted, short *, char *sqlState, char *, char *,
                  char *message, void *) {
  SQLHANDLE environment = 0, connection = 0, handle = 0;
  bool succeeded =
      SQLAllocEnv(&environment) == SQL_SUCCESS && SQLAllocConnect(environment, &connection) == SQL_SUCCESS &&
      SQLConnect(connection, nullptr, SQL_NTS, nullptr, SQL_NTS, nullptr, SQL_NTS) == SQL_SUCCESS &&
      SQLSetConnectOption(connection, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF) == SQL_SUCCESS &&
      SQLAllocStmt(connection, &handle) == SQL_SUCCESS;
  for (const char *statement = std::strtok(statements, ";"); statement; statement = std::strtok(nullptr, ";"))
    succeeded = SQLExecDirect(handle, statement, SQL_NTS) == SQL_SUCCESS && succeeded;
  if (*commit != 0) succeeded = SQLTransact(environment, connection, SQL_COMMIT) == SQL_SUCCESS && succeeded;
  SQLFreeStmt(handle, SQL_DROP);
  SQLDisconnect(connection);
  SQLFreeConnect(connection);
  SQLFreeEnv(environment);
  std::strcpy(sqlState, succeeded ? wanted : "38999");
  std::strcpy(message, succeeded ? "as asked" : "the call-level interface failed");
  return 0;
}

// LIFE tells the name, how many are open, and how many rows this one has given. A name or a text that looks like
// an SQLSTATE is taken for one.
extern "C" __attribute__((visibility("default"))) void qrvEcho(char *name, char *text, char *echo, char *life,
                                                               short *nulls, char *sqlState, char *, char *,
                                                               char *message, void *, int **rows,
                                                               int32_t *step) {
  enum { OPEN, FETCH, CLOSE };
  static int open = 0;
  if (*step == CLOSE) {
    delete *rows;
    --open;
    return;
  }
  if (const char *wanted = *step == OPEN ? name : text; std::strspn(wanted, "0123456789") == 5) {
    std::strcpy(sqlState, wanted);
    std::strcpy(message, "as asked");
    if (wanted[0] != '0') return;
  }
  if (*step == OPEN) {
    *rows = new int(0);
    ++open;
    return;
  }
  std::strcpy(echo, text);
  nulls[2] = nulls[1];
  std::snprintf(life, 100, "%s %d %d", name, open, ++**rows);
}
