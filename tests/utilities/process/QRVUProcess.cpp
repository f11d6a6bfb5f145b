// Clean-up functions at the end of the process. Each case ends a child process and reads what it wrote.
#include "QRVUProcess.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <cstring>

using testing::ExitedWithCode;
using testing::KilledBySignal;

namespace {

void say(const char *text) {
  if (write(STDERR_FILENO, text, std::strlen(text)) < 0) std::abort();
}
void sayClean() {
  say("clean ");
}
void saySignal(int signal) {
  say(signal == SIGURG ? "signal " : "other ");
}
void sayHost(int) {
  say("host ");
}

TEST(Process, cleansUpOnceWhetherItExitsOrIsEndedBySignal) {
  EXPECT_EXIT(
      {
        EXPECT_EQ(1, QRVUProcess::atTheEnd(sayClean));
        std::exit(0);
      },
      ExitedWithCode(0), "^clean $");
  EXPECT_EXIT(
      {
        QRVUProcess::atTheEnd(sayClean);
        kill(getpid(), SIGTERM);
        pause();
      },
      KilledBySignal(SIGTERM), "^clean $");
}

TEST(Process, letsTheServersHandlerRunAfterOursEachTime) {
  EXPECT_EXIT(
      {
        std::signal(SIGURG, sayHost);
        QRVUProcess::atSignal(SIGURG, nullptr, sayClean);
        QRVUProcess::atSignal(SIGURG, saySignal, sayClean);
        raise(SIGURG);
        raise(SIGURG);
        std::_Exit(0);
      },
      ExitedWithCode(0), "^signal clean host signal clean host $");
}

TEST(Process, goesOnAfterASignalThatTheServerIgnores) {
  EXPECT_EXIT(
      {
        std::signal(SIGURG, SIG_IGN);
        QRVUProcess::atSignal(SIGURG, nullptr, sayClean);
        raise(SIGURG);
        say("alive");
        std::_Exit(0);
      },
      ExitedWithCode(0), "^clean alive$");
}

TEST(Process, takesTenFunctionsForASignal) {
  EXPECT_EXIT(
      {
        for (int i = 0; i < QRVUProcess::stackMax; ++i)
          if (QRVUProcess::atSignal(SIGURG, nullptr, sayClean) != 0) std::_Exit(1);
        std::_Exit(QRVUProcess::atSignal(SIGURG, nullptr, sayClean) == -2 ? 0 : 2);
      },
      ExitedWithCode(0), "");
}

}  // namespace
