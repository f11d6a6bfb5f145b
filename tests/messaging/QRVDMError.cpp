/*
 * Follows error objects through a call: made with a code page, perhaps given messaging by init(),
 * told of messages through exception(), then asked for number, text and external id. Much of what
 * they work with is shared, such as environment variables, the default converter, trace and log
 * files, and the messaging instance. The fixture therefore leads all files into a folder of the
 * test and undoes the settings afterwards. Many checks read the log or trace file, as that is
 * where the effect can be seen.
 */
#include "QRVDMError.h"

#include <sys/stat.h>

#include <thread>

#include "QRVTrace.h"
#include "messaging.h"

using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

// The error objects of a call whose temporary directory is that of the test.
class QRVDMErrorTest : public MessagingTest {
protected:
  QRVDMErrorTest() {
    setenv("TMPDIR", (folder / "").c_str(), 1);
    setenv("QRV_JW_TRACELEVEL", "ALL", 1);
  }
  // These settings outlive the fixture and would otherwise reach the next test in the same
  // process.
  ~QRVDMErrorTest() override {
    for (const char *name : {"TMPDIR", "QRV_JW_TRACELEVEL", "QRV_JW_ERRORFILE"}) unsetenv(name);
    QRVTrace::exit();
    QRVString::setDefaultConverter(0);
  }
  QRVDMError errorObject(const QRVString &codePage = "1208", short expected = 0) {
    // Neither 0 nor an error is assumed here: the constructor has to set rc itself for the check
    // to hold.
    short rc = 1;
    QRVDMError error(rc, QRV_CALL_SQL, "DM_test", QRVLocale(icu::Locale::getUS()), codePage, QRVCallId());
    EXPECT_EQ(rc, expected);
    return error;
  }
};

TEST_F(QRVDMErrorTest, TellsCodeAndTextOfItsLastMessage) {
  QRVDMError error = errorObject();
  EXPECT_EQ(error.getExternalMsgId(), "00000");
  EXPECT_EQ(error.exception(QRV_ERROR, QRV_KERNEL, msg::Number{8667}), QRV_ERROR);
  EXPECT_EQ(error.getExternalMsgId(), "38M00");
  EXPECT_EQ(error.exception(QRV_WARNING, QRV_KERNEL, msg::Number{3106}), QRV_WARNING);
  EXPECT_EQ(error.getExternalMsgId(), "01HM0");
  EXPECT_EQ(error.getErrorMsg(), "W 3106: A numeric field has no spread; a default unit is used.");
  EXPECT_EQ(QRVDMError(error).getErrorMsgId(), 3106);

  error.synchronizeWithKernelError();  // the thread's most important message is still the error
  EXPECT_EQ(error.getErrorMsgId(), 8667);
  // Clears what the thread remembers as well, as the synchronizing after it finds no message.
  error.resetErrorState();
  error.synchronizeWithKernelError();
  EXPECT_EQ(error.getErrorMsgId(), 0);

  error.exception(QRV_ERROR, QRV_KERNEL, msg::Number{-7});
  EXPECT_EQ(error.getExternalMsgId(), "00000");
  EXPECT_THAT(contentOf(folder / "qrvJwTrace.log"), HasSubstr("QRVDMError::getExternalMsgId() failed (-7)"));
}

TEST_F(QRVDMErrorTest, ACallWithinACallLeavesTheConverterOfTheOuterOne) {
  const QRVDMError outer = errorObject("850");
  const UConverter *inUse = &QRVString::getDefaultConverter();
  // The same code page on purpose: a converter newly opened for it would have another address,
  // which is what the comparison notices.
  const QRVDMError inner = errorObject("850");
  EXPECT_EQ(&QRVString::getDefaultConverter(), inUse);
}

TEST_F(QRVDMErrorTest, MessagingLivesAsLongAsOneErrorObjectNeedsIt) {
  {
    QRVDMError manager = errorObject(), task = errorObject();
    EXPECT_FALSE(QRVMsg::instanceExists());
    EXPECT_EQ(manager.init(), 0);
    EXPECT_EQ(task.init(), 0);
    // If this repeated call took a second share without giving back the first, the instance would
    // still exist after the block.
    EXPECT_EQ(task.init(), 0);
  }
  EXPECT_FALSE(QRVMsg::instanceExists());
  EXPECT_THAT(contentOf(folder / "qrvJwTrace.log"),
              HasSubstr("QRVDMError::init() was called more than once"));
}

TEST_F(QRVDMErrorTest, ASecondInitLetsGoOfItsMessagingFirst) {
  QRVDMError error = errorObject();
  error.init();
  error.init();
  // The trace must show the count going to 0 and only then to 1. Each [^\n]* stays within one
  // line, so the three lines have to follow each other directly.
  EXPECT_THAT(contentOf(folder / "qrvJwTrace.log"),
              ContainsRegex("System Codepage: \\[.*more than once\n[^\n]*set to 0\n[^\n]*set to 1\n"));
}

TEST_F(QRVDMErrorTest, SaysSoWhenMessagingHasEndedUnderIt) {
  QRVDMError error = errorObject();
  error.init();
  // Takes the instance away while the object still counts on it. The number 3106 is kept all the
  // same; only its text can no longer be made.
  QRVMsg::exit();
  error.exception(QRV_WARNING, QRV_KERNEL, msg::Number{3106});
  EXPECT_EQ(error.getErrorMsg(), "S 9999: Messaging not initialized !");
  EXPECT_EQ(error.getErrorMsgId(), 3106);
  EXPECT_EQ(error.initStatus(true), QRV_ERROR);
  EXPECT_EQ(error.getErrorMsg(), "Messaging not initialized !");
  EXPECT_EQ(error.getErrorMsgId(), 9999);
}

TEST_F(QRVDMErrorTest, ReportsIntoTheTablesThatItIsMadeWith) {
  // Declared first, so that it outlives the error object that uses it. Neither table exists:
  // init() fails over the first, initStatus() over the second.
  Connection connection;
  short rc = 1;
  QRVDMError error(rc, QRV_CALL_SQL, "DM_test", {}, "", {}, "NO.ERRORS", "NO.PROGRESS", connection);
  EXPECT_EQ(error.init(), QRV_ERROR);
  EXPECT_THAT(error.getErrorMsg().c_str(), HasSubstr("NO.ERRORS"));
  EXPECT_EQ(error.initStatus(true), QRV_ERROR);
  EXPECT_THAT(error.getErrorMsg().c_str(), HasSubstr("NO.PROGRESS"));
}

TEST_F(QRVDMErrorTest, OnlyAnErrorLogThatItMakesIsOpenedToAll) {
  namespace fs = std::filesystem;
  constexpr auto ownerOnly = fs::perms(0600), all = fs::perms(0666);
  for (const char *name : {"secret", "qrvJwError.log"}) {
    std::ofstream(folder / name).put('x');
    fs::permissions(folder / name, ownerOnly);
  }
  fs::create_symlink(folder / "secret", folder / "link");
  // Files that were there keep 0600, and status() follows the link, so that case looks at secret
  // again. For the new log the full 0666 is expected, where creation under a umask of 022 would
  // leave 0644.
  const std::pair<const char *, fs::perms> cases[] = {
      {"secret", ownerOnly}, {"link", ownerOnly}, {"qrvJwError.log", ownerOnly}, {"new", all}};
  for (const auto &[name, permissions] : cases) {
    setenv("QRV_JW_ERRORFILE", (folder / name).c_str(), 1);
    errorObject().exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
    EXPECT_EQ(fs::status(folder / name).permissions(), permissions) << name;
  }
}

// As it can be chosen from SQL.
TEST_F(QRVDMErrorTest, NoLogInTheTemporaryFolderLeadsToAnotherFile) {
  std::ofstream(folder / "secret").flush();
  std::filesystem::create_symlink(folder / "secret", folder / "link.log");
  // Opening a pipe for writing without a reader would block, so a log that is wrongly led there
  // shows as a test that hangs.
  mkfifo((folder / "pipe.log").c_str(), 0666);
  for (const char *name : {"link.log", "pipe.log"}) {
    for (const char *variable : {"QRV_JW_ERRORFILE", "QRV_JW_TRACEFILE"}) {
      setenv(variable, (folder / name).c_str(), 1);
      errorObject().exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
      unsetenv(variable);
    }
  }
  EXPECT_EQ(contentOf(folder / "secret"), "");
}

TEST_F(QRVDMErrorTest, AnUnknownCodePageIsAnErrorOfTheCall) {
  const QRVDMError error = errorObject("no-such-page", QRV_ERROR);
  EXPECT_EQ(error.getErrorMsg(), "E 1601: The code page is not supported: no-such-page");
  EXPECT_EQ(error.getConverter(), nullptr);
}

TEST_F(QRVDMErrorTest, TheEnvironmentChoosesTheErrorLog) {
  const std::string usual = folder / "qrvJwError.log", own = folder / "own.log",
                    missing = folder / "missing/own.log";
  // An empty variable and a path in a folder that does not exist both lead to the usual log, and
  // NONE to no log at all, as the empty name equals neither path.
  const struct {
    std::string variable, log;
  } cases[] = {{"", usual}, {own, own}, {missing, usual}, {"NONE", ""}};
  for (const auto &[variable, log] : cases) {
    setenv("QRV_JW_ERRORFILE", variable.c_str(), 1);
    errorObject().exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2024});
    for (const std::string &path : {usual, own}) {
      EXPECT_EQ(std::filesystem::exists(path), path == log) << variable;
      // Otherwise the log of this case would be taken for one of the next.
      std::filesystem::remove(path);
    }
  }
}

TEST_F(QRVDMErrorTest, CallsOfSeveralThreadsDontMix) {
  const auto calls = [&] {
    for (int i = 0; i < 50; ++i) {
      QRVDMError error = errorObject();  // replaces the trace that the other thread writes to
      // The loop count is part of the message, so a text taken from the other thread's call would
      // show up as a wrong number.
      error.exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{2004}, {i});
      QRVMsg::trace(QRV_KERNEL, 1, msg::Number{2099}, {"step"});
      EXPECT_EQ(error.getErrorMsg(),
                "E 2004: The number of data files is not valid: " + QRVString::fromInt(i));
    }
    EXPECT_FALSE(QRVMsg::instanceExists());
  };
  std::thread first(calls), second(calls);
  first.join();
  second.join();
  const std::string log = contentOf(folder / "qrvJwError.log");
  // Two threads, 50 rounds each and two lines a round make 200 lines; fewer would mean that one
  // thread's writing had destroyed the other's.
  EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 2 * 50 * 2);
}

TEST_F(QRVDMErrorTest, APMMLConversionAnswersWithTheNumberItself) {
  short rc = 1;
  QRVDMError error = QRVDMError::initForPMMLConverter(rc);
  EXPECT_EQ(rc, 0);
  // Has to begin before the message is raised, since it goes straight to the error stream. The
  // external id is then the number filled up to five digits, 01602, and not a state such as 38M00.
  testing::internal::CaptureStderr();
  error.exception(QRV_ERROR, QRV_DATA_ACCESS, msg::Number{1602});
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("E 1602: The trace cannot be started."));
  EXPECT_EQ(error.getExternalMsgId(), "01602");
}

}  // namespace
