#include "QRVMessageCatalog.h"

#include <gtest/gtest.h>
#include <unicode/udata.h>

extern "C" const char U_ICUDATA_ENTRY_POINT[];

namespace {

// Another thread may be reading them. ICU's own texts stand for those that an earlier call has registered: whether they
// have been replaced can be seen, since the catalog has no texts under their name.
TEST(MessageCatalog, LeavesTextsInPlaceThatAreRegisteredAlready) {
  UErrorCode status = U_ZERO_ERROR;
  udata_setAppData(U_ICUDATA_NAME, U_ICUDATA_ENTRY_POINT, &status);
  ASSERT_EQ(status, U_ZERO_ERROR);
  EXPECT_TRUE(QRVMessageCatalog("/any/folder/" U_ICUDATA_NAME, nullptr, icu::Locale("en")).isOpen());
}

}  // namespace
