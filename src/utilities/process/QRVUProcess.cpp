#include "QRVUProcess.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <mutex>

namespace {

constexpr int endSignals[] = {SIGILL,  SIGHUP, SIGQUIT, SIGTRAP, SIGABRT, SIGFPE,
                              SIGSEGV, SIGBUS, SIGSYS,  SIGTERM, SIGXCPU, SIGXFSZ};

struct Registration {
  QRVUProcess::SignalCallback signalCallback;
  QRVUProcess::EndCallback endCallback;
};

// The handler reads these while threads register more: the count includes only complete registrations.
struct Hooks {
  struct sigaction previous;
  std::array<Registration, QRVUProcess::stackMax> registrations;
  std::atomic<int> count;
};
std::array<Hooks, 65> hooksOf;  // by signal
std::mutex registering;

void handleSignal(int signal) {
  const int interruptedErrno = errno;
  const Hooks &hooks = hooksOf[signal];
  struct sigaction ours;
  sigaction(signal, &hooks.previous, &ours);
  for (int i = hooks.count; i-- > 0;) {
    const Registration &registration = hooks.registrations[i];
    if (registration.signalCallback)
      registration.signalCallback(signal);
    else
      registration.endCallback();
  }
  // The signal is blocked as long as its handler runs: it waits, and is delivered by the unblocking.
  sigset_t raised;
  sigemptyset(&raised);
  sigaddset(&raised, signal);
  if (raise(signal) == 0 && pthread_sigmask(SIG_UNBLOCK, &raised, nullptr) == 0)
    sigaction(signal, &ours, nullptr);
  errno = interruptedErrno;
}

void installHandler(int signal) {
  struct sigaction ours = {};
  ours.sa_handler = handleSignal;
  sigaction(signal, nullptr, &hooksOf[signal].previous);
  sigaction(signal, &ours, nullptr);
}

// Our handler goes away with the library: the next signal would jump into nothing.
struct AtUnload {
  ~AtUnload() {
    for (int signal = 1; signal < static_cast<int>(hooksOf.size()); ++signal) {
      struct sigaction current;
      if (hooksOf[signal].count > 0 && sigaction(signal, nullptr, &current) == 0 &&
          current.sa_handler == handleSignal)
        sigaction(signal, &hooksOf[signal].previous, nullptr);
    }
  }
} atUnload;

}  // namespace

int QRVUProcess::atNormalExit(EndCallback callback) {
  return std::atexit(callback);
}

short QRVUProcess::atSignal(int signal, SignalCallback signalCallback, EndCallback endCallback) {
  const std::lock_guard lock(registering);
  Hooks &hooks = hooksOf[signal];
  if (hooks.count == stackMax) return -2;
  if (hooks.count == 0) installHandler(signal);
  hooks.registrations[hooks.count] = {signalCallback, endCallback};
  ++hooks.count;
  return 0;
}

short QRVUProcess::atEndSignal(SignalCallback signalCallback, EndCallback endCallback) {
  for (const int signal : endSignals)
    if (const short status = atSignal(signal, signalCallback, endCallback); status < 0) return status;
  return 1;
}

short QRVUProcess::atTheEnd(EndCallback callback) {
  atNormalExit(callback);
  return atEndSignal(nullptr, callback);
}
