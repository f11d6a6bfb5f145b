// Clean-up functions at the end of the process. Each case ends a child process and reads what it wrote.
#include "QRVUProcess.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <thread>

using testing::ExitedWithCode;
using testing::KilledBySignal;

namespace {

// Uses write because it may be called in a signal handler, where stdio may not. Nothing is
// buffered either, so the order holds and _Exit loses no text.
void say(const char *text) {
  if (write(STDERR_FILENO, text, std::strlen(text)) < 0) std::abort();
}
void sayClean() {
  say("clean ");
}
// Shows that the handler is given the number of the signal.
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
  // The clean-up must not swallow the signal: the process still dies of SIGTERM. The pattern
  // covers the whole output, so a second clean-up would fail the test.
  EXPECT_EXIT(
      {
        QRVUProcess::atTheEnd(sayClean);
        kill(getpid(), SIGTERM);
        pause();
      },
      KilledBySignal(SIGTERM), "^clean $");
}

TEST(Process, letsTheServersHandlerRunAfterOursEachTime) {
  // The server's handler must be there before ours to be called after it. The clean-up is
  // registered twice but runs once for each signal, and a null handler adds nothing, so each raise
  // writes "signal clean host". _Exit keeps the functions for a normal exit out of the output.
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

// The server's handler mends the page and returns, as one with a guarded heap does.
void touchGuardedPage() {
  // Any access to this page faults until the handler opens it. It is static, as is the stack, so
  // that a handler without captures can use both.
  static char *const page =
      static_cast<char *>(mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  static char stack[1 << 16];
  stack_t signalStack = {};
  signalStack.ss_sp = stack;
  signalStack.ss_size = sizeof stack;
  sigaltstack(&signalStack, nullptr);
  struct sigaction host = {};
  host.sa_flags = SA_SIGINFO | SA_ONSTACK;
  host.sa_sigaction = [](int, siginfo_t *info, void *) {
    const char local = 0;
    // The address of a local variable tells which stack the handler runs on. std::less orders
    // pointers into different objects, for which the plain operators promise no result.
    const bool isOnStack = std::less_equal<>()(stack, &local) && std::less<>()(&local, std::end(stack));
    if (info->si_addr != page || !isOnStack) std::_Exit(1);
    // After the return the faulting store is tried again, and now it succeeds.
    mprotect(page, 4096, PROT_READ | PROT_WRITE);
    say("host ");
  };
  sigaction(SIGSEGV, &host, nullptr);
  QRVUProcess::atSignal(SIGSEGV, nullptr, sayClean);
  *static_cast<volatile char *>(page) = 1;
  std::_Exit(0);
}

TEST(Process, givesTheServersHandlerItsStackAndTheAddressOfTheFault) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that has no hooks yet
  EXPECT_EXIT(touchGuardedPage(), ExitedWithCode(0), "^clean host $");
}

// The handler of the server has interrupted calls start again.
void readDuringSignal(sighandler_t host) {
  static int pipes[2];
  if (pipe(pipes) != 0) std::_Exit(1);
  std::signal(SIGURG, host);
  QRVUProcess::atSignal(SIGURG, nullptr, sayClean);
  // The first pause lets the reader block in read, then the signal goes to that very thread. The
  // byte comes only later, so a read that was interrupted and not started again returns -1 and the
  // child exits with 2.
  std::thread([reader = pthread_self()] {
    usleep(20000);
    pthread_kill(reader, SIGURG);
    usleep(20000);
    say(write(pipes[1], "x", 1) == 1 ? "" : "broken");
  }).detach();
  char byte;
  std::_Exit(read(pipes[0], &byte, 1) == 1 ? 0 : 2);
}

TEST(Process, interruptsNoCallThatWasNotInterruptedBefore) {
  EXPECT_EXIT(readDuringSignal(sayHost), ExitedWithCode(0), "^clean host $");
  // An ignored signal interrupts nothing and must stay ignored, so no clean-up runs either.
  EXPECT_EXIT(readDuringSignal(SIG_IGN), ExitedWithCode(0), "^$");
}

TEST(Process, takesTenFunctionsForASignal) {
  // Registering the same function again takes another place. Status 1 means that a place was
  // refused too early, 2 that one too many was not refused with -2.
  EXPECT_EXIT(
      {
        for (int i = 0; i < QRVUProcess::stackMax; ++i)
          if (QRVUProcess::atSignal(SIGURG, nullptr, sayClean) != 0) std::_Exit(1);
        std::_Exit(QRVUProcess::atSignal(SIGURG, nullptr, sayClean) == -2 ? 0 : 2);
      },
      ExitedWithCode(0), "");
}

}  // namespace
