// A process in which the XML library cannot be started.
#include <xercesc/util/PlatformUtils.hpp>

#include "QRVDMValue.h"
#include "QRVDOMDocument.h"
#include "messaging/raised.h"

// Takes the place of the library's own in this program.
void xercesc::XMLPlatformUtils::Initialize(const char *, const char *, PanicHandler *handler,
                                           MemoryManager *) {
  // Reports the failure in the library's own way, through the handler of the caller, which has to
  // turn it into an error.
  handler->panic(PanicHandler::Panic_NoTransService);
}

using UnstartableLibrary = RaisingTest;

TEST_F(UnstartableLibrary, FailsEachParseWithItsReason) {
  QRVDOMDocument document;
  // The second round shows that a failed start is not remembered as a successful one: it must fail
  // again with the same message.
  for (int time = 0; time < 2; ++time) {
    EXPECT_EQ(QRVDOMDocument::parseDocument({"<a/>"}, {}, document), -2);
    EXPECT_THAT(raised(), testing::ElementsAre(2496));
    EXPECT_THAT(raisedTexts, testing::HasSubstr("transcoding service"));
  }
}

// The text is well-formed, so the message must speak of the library and not of the value.
TEST_F(UnstartableLibrary, IsNotTakenForAValueThatIsMalformed) {
  setenv("QRV_JW_ERRORFILE", "NONE", true);
  short rc = 0;
  QRVDMValue value(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", "<DataMining/>");
  EXPECT_EQ(value.parse(), -2);
  EXPECT_EQ(value.getErrorMsgId(), 1181);
  unsetenv("QRV_JW_ERRORFILE");
}
