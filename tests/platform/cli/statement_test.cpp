#include "client.h"

using testing::Test;
using Rows = std::vector<std::string>;

namespace {

class StatementTest : public RoutineTest {};

TEST_F(StatementTest, ReadsRowsIntoBoundVariables) {
  database.run("CREATE TABLE T (NAME VARCHAR(10), AGE INTEGER)");
  database.run("INSERT INTO T VALUES ('Ann', 31), ('Bob', NULL)");
  Client client;
  Statement select(client);
  ASSERT_EQ(select.run(" SELECT AGE, NAME FROM T ORDER BY NAME FOR FETCH ONLY"), SQL_SUCCESS) << select.error();
  SQLINTEGER age = 0, ageLength = 0, nameLength = 0;
  char name[11];
  ASSERT_EQ(SQLBindCol(select.handle, 1, SQL_C_LONG, &age, 0, &ageLength), SQL_SUCCESS);
  ASSERT_EQ(SQLBindCol(select.handle, 2, SQL_C_CHAR, name, sizeof name, &nameLength), SQL_SUCCESS);
  ASSERT_EQ(SQLFetch(select.handle), SQL_SUCCESS);
  EXPECT_EQ(age, 31);
  EXPECT_STREQ(name, "Ann");
  EXPECT_EQ(nameLength, 3);
  ASSERT_EQ(SQLFetch(select.handle), SQL_SUCCESS);
  EXPECT_EQ(ageLength, SQL_NULL_DATA);
  EXPECT_EQ(SQLFetch(select.handle), SQL_NO_DATA);
}

}  // namespace
