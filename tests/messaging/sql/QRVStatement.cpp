/*
 * Drives one QRVStatement through prepare, bind, execute, bindColumn and fetch, and checks the
 * message that is left when a step fails. The fixture calls start() before a test uses its
 * connection. The second constructor argument supplies the word that the messages use for the
 * statement.
 */
#include "QRVStatement.h"

#include "messaging/failures.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

class StatementTest : public MessagingTest {
protected:
  StatementTest() { start(); }

  Connection caller;
};

TEST_F(StatementTest, NamesTheStepThatFails) {
  // One call of SQLBindParameter succeeds before the next fails, hence the message about parameter
  // 2.
  expectToFailAt({{"SQLAllocHandle", 0, "Allocation of SELECT statement handle failed (sqlrc = -1, hdbc = "},
                  {"SQLPrepare", 0, "Preparation of SELECT statement failed (sqlrc = -1, hstmt = "},
                  {"SQLBindParameter", 1, "Binding of parameter 2 to SELECT statement failed (sqlrc = -1, "},
                  {"SQLExecute", 0, "Execution of SELECT statement failed"},
                  {"SQLBindCol", 0, "Execution of Binding Column on SELECT statement failed"},
                  {"SQLFetch", 0, "Execution of Fetching Result on SELECT statement failed"}},
                 [&] {
                   // The same parameter serves both markers, so an undisturbed run has to fetch 1
                   // + 1 = 2.
                   const QRVSqlParameter one = {{"INTEGER", SQL_C_LONG, SQL_INTEGER}, 0, 1};
                   int32_t sum = 0;
                   QRVStatement select(caller, "SELECT");
                   return select.prepare("SELECT ? + ?") && select.bind({one, one}) && select.execute() &&
                          select.bindColumn(1, sum) && select.fetch() && sum == 2;
                 });
}

TEST_F(StatementTest, ThatEndsOnACutTextRaisesAnError) {
  QRVStatement select(caller, "SELECT");
  // Room for two characters and the terminator: the text is cut, and the warning 01004 has to
  // count as a failure.
  char text[3];
  EXPECT_FALSE(select.execute("SELECT 'too long'") && select.bindColumn(1, text) && select.fetch());
  EXPECT_THAT(currentError(), testing::AllOf(StartsWith("E 2303: "), HasSubstr("01004")));
}

TEST_F(StatementTest, FailsAlsoWhenTheServerCannotTellWhy) {
  // While this object lives SQLError fails too, so the error has to be raised without the server's
  // own text.
  const FailingCall diagnostics("SQLError");
  EXPECT_FALSE(QRVStatement(caller, "SELECT").execute("SELECT * FROM NOWHERE"));
  EXPECT_THAT(currentError(), StartsWith("E 1283: "));
  constexpr SQLHANDLE unknown = -7;
  EXPECT_EQ(caller.getSqlErrorMsg(unknown), QRV_ERROR);
  EXPECT_THAT(currentError(), StartsWith("E 1281: "));
}

}  // namespace
