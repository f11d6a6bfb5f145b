#include "QRVMessageCatalog.h"

#include <gtest/gtest.h>
#include <unicode/udata.h>

extern "C" const char U_ICUDATA_ENTRY_POINT[];

namespace {

// Another thread may be reading them. Here ICU's own data stands for texts that an earlier call has registered: a
// catalog that replaced it would find nothing under its name, and would not open.
TEST(MessageCatalog, LeavesTextsInPlaceThatAreRegisteredAlready) {
  UErrorCode status = U_ZERO_ERROR;
  udata_setAppData(U_ICUDATA_NAME, U_ICUDATA_ENTRY_POINT, &status);
  ASSERT_EQ(status, U_ZERO_ERROR);
  EXPECT_TRUE(QRVMessageCatalog("/any/folder/" U_ICUDATA_NAME, nullptr, icu::Locale("en")).isOpen());
}

}  // namespace
