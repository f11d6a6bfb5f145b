/*
 * Runs messaging on one thread and looks at the places where a message can show: the current
 * error, the error log, the trace and stderr. A test calls start, which points the error log to a
 * file of its own, then raises messages by number with inserts, and reads back what has become of
 * them. The instance belongs to the thread and outlives a single call, so the current error builds
 * up from one message to the next until it is reset. The fixture ends whatever instances a test
 * leaves.
 */
#include <cerrno>

#include "QRVMessageCatalog.h"
#include "QRVMutex.h"
#include "QRVTrace.h"
#include "messaging.h"

using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

namespace {

class MessageTest : public MessagingTest {};

TEST_F(MessageTest, TextsComeFromTheCatalogWithTheirInserts) {
  start();
  const QRVMsg &messaging = *QRVMsg::getInstance();
  const struct {
    // A text with places for its inserts shows a null one as a question mark. A number without a
    // text of its own gets the general text with the inserts in brackets, and there the first null
    // ends the list: a, null, c becomes (a).
    int32_t number;
    QRVInserts inserts;
    const char *text;
  } cases[] = {
      {2750, {"S", "T"}, "E 2750: The error table was not found: S.T"},
      {2750, {nullptr, "T"}, "E 2750: The error table was not found: ?.T"},
      {2004, {-1}, "E 2004: The number of data files is not valid: -1"},
      {1004, {"it's {0}"}, "E 1004: A data file cannot be written or closed: it's {0}"},
      {99998, {"a", "b"}, "E 99998: An exception occurred. (a, b)"},
      {99998, {"a", nullptr, "c"}, "E 99998: An exception occurred. (a)"},
      {99998, {}, "E 99998: An exception occurred."},
      {99998, {1, 2, 3, 4, 5, 6, 7, 8, 9}, "E 99998: An exception occurred. (1, 2, 3, 4, 5, 6, 7, 8, 9)"},
  };
  for (const auto &[number, inserts, text] : cases)
    EXPECT_EQ(messaging.igetFullMessage(number, QRV_ERROR, inserts), text);
  // An insert much longer than a usual buffer must come back whole.
  const std::string longText(5000, 'x');
  EXPECT_EQ(messaging.igetMessage(2099, "", {longText}), longText.c_str());
}

TEST_F(MessageTest, TextsAreInTheCodePageOfTheCall) {
  const QRVConverter latin1 = QRVString::createConverter("ISO-8859-1");
  const QRVLocale german(icu::Locale::getGermany());  // there is no German catalog: the usual one serves
  start({.converter = latin1.get(), .locale = &german});
  // The insert is one byte in the code page of the call. The current error keeps that byte, while
  // the error log is in UTF-8 whatever the caller uses.
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{1004}, {"M\xFCller"});
  EXPECT_THAT(QRVMsg::getInstance()->currentError().text.c_str(), HasSubstr("closed: M\xFCller"));
  EXPECT_THAT(contentOf(errorLog), HasSubstr("closed: M\u00FCller"));
}

TEST_F(MessageTest, TheMostImportantOfTheLatestMessagesStays) {
  start();
  QRVMsg &messaging = *QRVMsg::getInstance();
  // Raises a message and tells which number is the current one afterwards. The call itself hands
  // back the severity it was given.
  const auto currentAfter = [&](short severity, int32_t number) {
    EXPECT_EQ(QRVMsg::exception(severity, QRV_KERNEL, msg::Number{number}), severity);
    return messaging.currentError().number;
  };
  EXPECT_EQ(currentAfter(QRV_INFORMATION, 1), 1);
  EXPECT_EQ(currentAfter(QRV_WARNING, 2), 2);
  // A message replaces the current one if it is at least as severe: information 3 leaves warning 2
  // in place, but warning 3 takes over.
  EXPECT_EQ(currentAfter(QRV_INFORMATION, 3), 2);
  EXPECT_EQ(currentAfter(QRV_WARNING, 3), 3);
  EXPECT_EQ(currentAfter(QRV_ERROR, 4), 4);
  EXPECT_EQ(currentAfter(QRV_WARNING, 5), 4);
  EXPECT_EQ(currentAfter(QRV_ERROR, 6), 6);
  // A tolerated error no longer outranks what follows, so warning 7 can replace error 6.
  messaging.itolerateError();
  EXPECT_EQ(currentAfter(QRV_WARNING, 7), 7);
  messaging.iresetMessage();
  EXPECT_EQ(currentAfter(QRV_INFORMATION, 8), 8);
}

TEST_F(MessageTest, TheErrorLogTellsTimeThreadAndMessage) {
  start();
  // Set beforehand so that the check below proves that raising a message clears it.
  errno = ENOENT;
  QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, msg::Number{2024});
  EXPECT_EQ(errno, 0);
  const std::string thread = std::to_string(QRVMutex::getCurrentThreadID());
  EXPECT_THAT(contentOf(errorLog), MatchesRegex("[A-Z][a-z]+ .*20.* TID: " + thread +
                                                " \nW 2024: No result file name is given.\n"));
}

TEST_F(MessageTest, TheErrorLogCutsALongMessageBetweenCharacters) {
  start();
  // The opening text has 33 bytes, which makes 1023 with the 990 that follow. The last character
  // needs two more bytes; neither of them may show in the log, since half a character would spoil
  // its encoding.
  const std::string fits = "E 99998: An exception occurred. (" + std::string(990, 'x');
  ASSERT_EQ(fits.size(), 1023u);
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{99998}, {std::string(990, 'x') + "\u00E9"});
  EXPECT_THAT(contentOf(errorLog), testing::EndsWith("\n" + fits + "\n"));
}

// The single insert is followed by five blanks, one before each of the five places that stay
// empty.
TEST_F(MessageTest, ATraceRecordWithoutMessagingHasSixPlaces) {
  const TraceFile trace(folder);
  QRVMsg::trace(QRV_KERNEL, 1, msg::Number{2099}, {"a"});
  EXPECT_THAT(trace.text(), HasSubstr(") Trace information. a     \n"));
}

TEST_F(MessageTest, ATraceRecordShowsFromTheLevelThatItsOwnStandsFor) {
  const TraceFile trace(folder);
  start();
  QRVTrace::getInstance()->setTraceLevel(QRVTRC_MOST);
  for (const int level : {-1, 0, 1, 2, 3})
    QRVMsg::trace(QRV_KERNEL, level, msg::Number{99998}, {"level", level});
  EXPECT_THAT(trace.text(),
              testing::AllOf(HasSubstr(") Trace information. (level, 0)\n"), HasSubstr("(level, 2)"),
                             Not(HasSubstr("(level, -1)")), Not(HasSubstr("(level, 3)"))));
}

TEST_F(MessageTest, ItsNewHandlerEndsWithIt) {
  start();
  // The handler is one for the whole process, so exit has to take it out again.
  QRVMsg::getInstance()->setNewHandler();
  EXPECT_EQ(std::get_new_handler(), QRVNewHandler::baseNewHandler);
  QRVMsg::exit();
  EXPECT_EQ(std::get_new_handler(), nullptr);
}

TEST_F(MessageTest, WhatCannotBeSetUpIsRaisedAndDoneWithout) {
  const std::string missing = folder / "missing/error.log";
  testing::internal::CaptureStderr();
  // Both failures are raised in one start: the log comes first, so its message and the next go to
  // stderr. Without a catalog they carry the general text.
  EXPECT_EQ(start({.catalogPath = "elsewhere", .errorFile = missing.c_str()}), QRV_ERROR);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              MatchesRegex(".*\nE 2097: An exception occurred. \\(.*/missing/error.log\\)\n"
                           ".*\nE 2499: An exception occurred. \\(elsewhere, en_US.*\\)\n"));
}

TEST_F(MessageTest, AThreadWithoutMessagingReportsNothing) {
  // The severity comes back even though no instance exists, and raising a message does not create
  // one.
  EXPECT_EQ(QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2004}, {-1}), QRV_ERROR);
  EXPECT_FALSE(QRVMsg::instanceExists());
  QRVMsg::exit();
}

TEST_F(MessageTest, RunningOutOfMemoryIsReportedOnce) {
  start();
  const QRVNewHandler handler;
  const std::new_handler exhaustMemory = std::get_new_handler();  // what an allocation that fails calls
  testing::internal::CaptureStderr();
  EXPECT_THROW(exhaustMemory(), QRVMemoryException);
  EXPECT_THROW(exhaustMemory(), std::bad_alloc);
  // The second failure throws again but adds nothing to stderr. In the log, a bare line comes
  // before the record with time and thread.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "S 1003: Memory allocation error occurred.\n");
  EXPECT_EQ(QRVMsg::getInstance()->currentError().severity, QRV_SEVERE);
  EXPECT_THAT(contentOf(errorLog), MatchesRegex("S 1003: Memory.*\n.*TID.*\nS 1003: Memory.*\n"));
}

}  // namespace
