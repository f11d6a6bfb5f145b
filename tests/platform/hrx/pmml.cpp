/*
 * Checks the limit of readablePMML: a result exactly as long as the second argument is given, and
 * one byte more throws DatabaseError.
 */
#include "pmml.h"

#include <gtest/gtest.h>

#include "database.h"

namespace {

TEST(ReadablePMML, refusesATextThatIsTooLong) {
  const std::string text = hrx::readablePMML("<PMML/>", 100);
  EXPECT_EQ(hrx::readablePMML("<PMML/>", text.size()), text);
  EXPECT_THROW(hrx::readablePMML("<PMML/>", text.size() - 1), hrx::DatabaseError);
  EXPECT_THROW(hrx::readablePMML("<PMML>" + std::string(100, ' '), 100), hrx::DatabaseError);
}

}  // namespace
