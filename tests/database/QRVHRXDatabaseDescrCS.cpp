/*
 * Checks the description of a database connection: reading it from a text, connecting, running and
 * committing statements, and its end when the last holder drops it. create() turns a text into a
 * shared description or returns null; DbConnect() must come before statements, and DbTerminate()
 * commits the work and disconnects. The tests compare the current error and the order of the steps
 * in the trace, and they put their own getuid() in place to play a process without a login name.
 */
#include "QRVHRXDatabaseDescrCS.h"

#include <pwd.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "QRVBuffer.h"
#include "QRVUNLS.h"
#include "messaging/failures.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Empty for the process's own user. It outlives a test, so one that sets it must reset it.
static std::optional<uid_t> playedUser;

// Takes the place of the system's own in this program.
extern "C" uid_t getuid() noexcept {
  // Asks the kernel directly, since a call of getuid() here would end in this function again.
  return playedUser.value_or(syscall(SYS_getuid));
}

namespace {

class DatabaseDescrTest : public MessagingTest {
protected:
  DatabaseDescrTest() { start(); }

  static std::shared_ptr<QRVHRXDatabaseDescrCS> create(const std::string &text) {
    std::istringstream stream(text);
    QRVBuffer in(stream);
    return QRVHRXDatabaseDescrCS::create(in);
  }

  const TraceFile trace{folder};
};

TEST_F(DatabaseDescrTest, TakesTheLoginNameWhereTheTextNamesNoUser) {
  const auto own = create("dbname " + file + " end-of-database-setting");
  ASSERT_TRUE(own);
  EXPECT_EQ(own->userId(), getpwuid(getuid())->pw_name);
  EXPECT_TRUE(QRVDatabaseUse(*own));
}

TEST_F(DatabaseDescrTest, NeedsAUserWhereTheProcessHasNoLoginName) {
  // An id that no account is taken to have, so the lookup of a login name finds nothing. With a
  // userid in the text that name is not needed.
  playedUser = 1'987'654'321;
  EXPECT_TRUE(create("dbname D userid U end-of-database-setting"));
  EXPECT_FALSE(create("dbname D end-of-database-setting"));
  playedUser.reset();
  EXPECT_THAT(currentError(), testing::AllOf(StartsWith("E 222: "), HasSubstr("HRX user unknown")));
}

TEST_F(DatabaseDescrTest, LivesUntilItsLastHolderDropsIt) {
  auto first = create("dbname " + file + " end-of-database-setting"), second = first;
  const std::weak_ptr<QRVHRXDatabaseDescrCS> watched = first;
  QRVHRXDatabaseDescrCS::drop(first);
  // The first drop has emptied this pointer, so another one changes nothing and second keeps the
  // description alive.
  QRVHRXDatabaseDescrCS::drop(first);
  ASSERT_TRUE(second->DbConnect());
  // Kept because the last drop leaves the connection open: the description is gone by then, and
  // the disconnect below still succeeds.
  const SQLHANDLE connection = second->getHdbc();
  QRVHRXDatabaseDescrCS::drop(second);
  EXPECT_TRUE(watched.expired());
  EXPECT_EQ(SQLDisconnect(connection), SQL_SUCCESS);
  expectInOrder(trace.text(), {"CS::drop Connection is still in use.", "CS::drop Multiple drop of same.",
                               "CS::drop Connection is still open.",
                               "CS::drop Connection information is finally dropped."});
}

TEST_F(DatabaseDescrTest, RefusesKeywordsThatAreMissingOrOutOfOrder) {
  // A keyword is accepted only as written and in its place. The password takes the rest of its
  // line, so a userid after it comes too late. Directly behind dbname, end-of-database-setting is
  // taken for the name, and the text then ends without the keyword.
  const std::pair<const char *, const char *> cases[] = {
      {"DBNAME D end-of-database-setting", "DBNAME; expected: dbname"},
      {"dbname D password 1 2\nuserid U end-of-database-setting",
       "userid; expected: end-of-database-setting"},
      {"dbname end-of-database-setting", "; expected: end-of-database-setting"},
      {"dbname D password", "; expected: end-of-database-setting"},
  };
  for (const auto &[text, message] : cases) {
    QRVMsg::getInstance()->iresetMessage();
    EXPECT_FALSE(create(text)) << text;
    EXPECT_THAT(currentError(), testing::AllOf(StartsWith("E 2001: "), testing::EndsWith(message))) << text;
  }
}

// The small server knows only the user of the process.
TEST_F(DatabaseDescrTest, SendsTheUserWithAPasswordAndNeverShowsThat) {
  const auto connects = [&](const std::string &user, const std::string &passwordLine) {
    const auto own =
        create("dbname " + file + "\nuserid " + user + "\n" + passwordLine + "\nend-of-database-setting");
    return own && QRVDatabaseUse(*own);
  };
  const std::string scrambled = QRVUNLS::encodeNLS("top secret").c_str();
  // Without a password the user name is not sent, so even one that the server does not know
  // connects.
  EXPECT_TRUE(connects("STRANGER", ""));
  EXPECT_TRUE(connects(database.schema(), "password " + scrambled));
  EXPECT_FALSE(connects("STRANGER", "password " + scrambled));
  EXPECT_FALSE(connects("STRANGER", "password top secret"));  // not scrambled
  EXPECT_THAT(currentError(), HasSubstr("28000"));
  // Both texts must show 28000, which proves that the refusal was written there and that the
  // absence of the password means something. Neither its plain nor its scrambled form may appear.
  for (const std::string &text : {trace.text(), contentOf(errorLog)})
    EXPECT_THAT(text,
                testing::AllOf(HasSubstr("28000"), Not(HasSubstr("secret")), Not(HasSubstr(scrambled))));
}

TEST_F(DatabaseDescrTest, RunsStatementsAndCommitsThemWithItsLastUser) {
  QRVHRXDatabaseDescrCS own(file.c_str());
  ASSERT_TRUE(own.DbConnect());
  EXPECT_TRUE(own.executeStmt("CREATE TABLE T (A INTEGER)"));
  EXPECT_FALSE(own.executeStmt("INSERT INTO NOWHERE VALUES (1)"));
  EXPECT_THAT(currentError(), StartsWith("E 2303: "));
  QRVMsg::getInstance()->iresetMessage();
  EXPECT_FALSE(own.executeStmt("DELETE FROM T"));  // finds no row, and the server has nothing to say about it
  EXPECT_THAT(currentError(), StartsWith("E 1282: "));
  EXPECT_TRUE(own.executeStmt("INSERT INTO T VALUES (1)"));
  // The only user leaves, which commits: the row can be seen from outside, and the next statement
  // finds no connection.
  EXPECT_TRUE(own.DbTerminate());
  EXPECT_THAT(rows("SELECT A FROM T"), ElementsAre("1"));
  EXPECT_FALSE(own.executeStmt("DROP TABLE T"));
  expectInOrder(trace.text(),
                {"executeStmt begin.", "executeStmt end.", "executeStmt SQLExecDirect failed.",
                 "COMMIT in DbTerminate successful executed.", "executeStmt SQLAllocStmt failed."});
}

TEST_F(DatabaseDescrTest, WorkThatCannotBeCommittedIsUndoneAndNoSuccess) {
  database.run("CREATE TABLE PARENT (A INTEGER PRIMARY KEY)");
  // A deferred reference is checked at the commit, so the INSERT without a parent succeeds and the
  // COMMIT is what fails.
  database.run("CREATE TABLE CHILD (A INTEGER REFERENCES PARENT DEFERRABLE INITIALLY DEFERRED)");
  QRVHRXDatabaseDescrCS own(file.c_str());
  ASSERT_TRUE(own.DbConnect());
  SQLSetConnectOption(own.getHdbc(), SQL_AUTOCOMMIT,
                      SQL_AUTOCOMMIT_ON);  // the switch works between units only
  EXPECT_TRUE(own.executeStmt("PRAGMA foreign_keys = ON"));
  // With autocommit left on, the INSERT would be a unit of its own and would fail at once instead
  // of in DbTerminate().
  SQLSetConnectOption(own.getHdbc(), SQL_AUTOCOMMIT, SQL_AUTOCOMMIT_OFF);
  EXPECT_TRUE(own.executeStmt("INSERT INTO CHILD VALUES (1)"));
  EXPECT_FALSE(own.DbTerminate());
  EXPECT_THAT(currentError(), StartsWith("E 2303: "));
  EXPECT_THAT(rows("SELECT A FROM CHILD"), ElementsAre());
  expectInOrder(trace.text(), {"COMMIT in DbTerminate failed.", "ROLLBACK in DbTerminate executed.",
                               "DbTerminate end ivState=QRV_FAIL."});
}

TEST_F(DatabaseDescrTest, FailsWithAnErrorWhenTheServerCannotTellItsRelease) {
  QRVHRXDatabaseDescrCS own(file.c_str());
  // The connection itself succeeds here and its release cannot be told, so DbConnect() has to end
  // what it began.
  setenv("HRX_RELEASE", "02.01.0000 and more", true);
  EXPECT_FALSE(own.DbConnect());
  unsetenv("HRX_RELEASE");
  EXPECT_THAT(currentError(), StartsWith("E 2303: "));
  expectInOrder(trace.text(),
                {"setDbProdRelease SQLGetInfo(SQL_DBMS_VER) failed.", "ROLLBACK in DbTerminate executed.",
                 "DbTerminate end ivState=QRV_FAIL.", "DbConnect setDbProdRelease failed."});
  EXPECT_TRUE(QRVDatabaseUse(own));
}

TEST_F(DatabaseDescrTest, TellsTheCallAtWhichAConnectionFails) {
  QRVHRXDatabaseDescrCS caller(QRVHRXDatabaseDescrCS::ofCaller);
  // The number tells how many calls of that name succeed first: SQLSetConnectOption sets the
  // isolation with 0 and autocommit with 1.
  expectToFailAt({{"SQLAllocEnv", 0, "CS::DbConnect SQLAllocEnv failed."},
                  {"SQLAllocConnect", 0, "CS::DbConnect SQLAllocConnect failed."},
                  {"SQLConnect", 0, "CS::DbConnect SQLConnect failed."},
                  {"SQLSetConnectOption", 0, "CS::DbConnect SQLSetConnectOption(SQL_TXN_ISOLATION) failed."},
                  {"SQLSetConnectOption", 1, "CS::DbConnect SQLSetConnectOption(SQL_AUTOCOMMIT) failed."},
                  {"SQLDisconnect", 0, "CS::DbTerminate SQLDisconnect failed."},
                  {"SQLFreeConnect", 0, "CS::DbTerminate SQLFreeConnect failed."},
                  {"SQLFreeEnv", 0, "CS::DbTerminate SQLFreeEnv failed."}},
                 [&] { return caller.DbConnect() && caller.DbTerminate(); });

  QRVHRXDatabaseDescrCS own(file.c_str());
  const QRVDatabaseUse connected(own);
  expectToFailAt({{"SQLFreeStmt", 0, "CS::executeStmt SQLFreeStmt failed."},
                  {"SQLTransact", 0, "CS::commit SQLTansact failed."},
                  {"SQLTransact", 1, "CS::rollback SQLTansact failed."}},
                 [&] { return own.executeStmt("SELECT 1") && own.commit(false) && own.rollback(); });
}

// A server that refused that would put its complaint in the place of the reason.
TEST_F(DatabaseDescrTest, DoesNotDisconnectWhatItCouldNotConnect) {
  // Set to fail so that hasFailed() would tell of a call. The connection cannot be made because
  // the folder of its file does not exist.
  const FailingCall disconnect("SQLDisconnect");
  EXPECT_FALSE(QRVHRXDatabaseDescrCS(QRVString(folder / "missing/test.db")).DbConnect());
  EXPECT_FALSE(disconnect.hasFailed());
}

}  // namespace
