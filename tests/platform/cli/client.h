// A routine's view of the server in the tests: a new database file, lent to this thread, and statement
// handles on it.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "database.h"
#include "folder.h"
#include "hrxcli.h"

// A connection as the extender makes it: to the caller's database, or to a file of its own.
class Client {
public:
  explicit Client(const char *file = nullptr) {
    EXPECT_EQ(SQLAllocEnv(&env), SQL_SUCCESS);
    EXPECT_EQ(SQLAllocConnect(env, &dbc), SQL_SUCCESS);
    EXPECT_EQ(SQLConnect(dbc, file, SQL_NTS, nullptr, SQL_NTS, nullptr, SQL_NTS), SQL_SUCCESS) << error();
    EXPECT_EQ(SQLSetConnectOption(dbc, SQL_TXN_ISOLATION, SQL_TXN_READ_UNCOMMITTED), SQL_SUCCESS);
    EXPECT_EQ(SQLSetConnectOption(dbc, SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF), SQL_SUCCESS);
  }
  ~Client() {
    EXPECT_EQ(SQLDisconnect(dbc), SQL_SUCCESS) << error();
    EXPECT_EQ(SQLFreeConnect(dbc), SQL_SUCCESS);
    EXPECT_EQ(SQLFreeEnv(env), SQL_SUCCESS);
  }
  Client(const Client &) = delete;

  SQLRETURN commit() { return SQLTransact(env, dbc, SQL_COMMIT); }
  SQLRETURN rollback() { return SQLTransact(env, dbc, SQL_ROLLBACK); }

  // "SQLSTATE text" of the oldest record, empty when there is none.
  std::string error(SQLHANDLE stmt = 0) const {
    char state[6], text[1024];
    SQLSMALLINT length;
    if (SQLError(env, dbc, stmt, state, nullptr, text, sizeof text, &length) != SQL_SUCCESS) return "";
    return std::string(state) + " " + text;
  }

  SQLHANDLE env = 0, dbc = 0;
};

class Statement {
public:
  explicit Statement(const Client &client) : ivClient(client) {
    EXPECT_EQ(SQLAllocStmt(client.dbc, &handle), SQL_SUCCESS) << client.error();
  }
  ~Statement() { EXPECT_EQ(SQLFreeStmt(handle, SQL_DROP), SQL_SUCCESS); }
  Statement(const Statement &) = delete;

  SQLRETURN run(const std::string &text) { return SQLExecDirect(handle, text.c_str(), SQL_NTS); }
  std::string error() const { return ivClient.error(handle); }

  // All rows of a statement, as texts: "|" between the columns, nothing for NULL.
  std::vector<std::string> rows(const std::string &text) {
    EXPECT_EQ(run(text), SQL_SUCCESS) << text << ": " << error();
    return rest();
  }
  std::vector<std::string> rest() {
    SQLSMALLINT columns = 0;
    EXPECT_EQ(SQLNumResultCols(handle, &columns), SQL_SUCCESS);
    std::vector<std::string> all;
    while (SQLFetch(handle) == SQL_SUCCESS) {
      std::string row;
      for (SQLUSMALLINT i = 1; i <= columns; ++i) {
        char value[4096];
        SQLINTEGER length = 0;
        EXPECT_EQ(SQLGetData(handle, i, SQL_C_CHAR, value, sizeof value, &length), SQL_SUCCESS);
        row += (i > 1 ? "|" : "") + (length == SQL_NULL_DATA ? "" : std::string(value));
      }
      all.push_back(row);
    }
    return all;
  }

  SQLHANDLE handle = 0;

private:
  const Client &ivClient;
};

// A test on a database that the server lends to the routine.
class RoutineTest : public testing::Test {
protected:
  Folder folder;
  hrx::Database database{folder / "test.db", true};
  hrx::Database::Loan loan{database};
};
