#include "QRVUProcess.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <mutex>

#include "QRVSeverity.h"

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

// The signal is blocked as long as its handler runs: it waits, and is delivered by the unblocking.
void takeDefaultAction(int signal) {
  struct sigaction byDefault = {}, ours;
  byDefault.sa_handler = SIG_DFL;
  sigaction(signal, &byDefault, &ours);
  sigset_t raised;
  sigemptyset(&raised);
  sigaddset(&raised, signal);
  if (raise(signal) == 0 && pthread_sigmask(SIG_UNBLOCK, &raised, nullptr) == 0)
    sigaction(signal, &ours, nullptr);
}

void handleSignal(int signal, siginfo_t *info, void *context) {
  const int interruptedErrno = errno;
  const Hooks &hooks = hooksOf[signal];
  for (int i = hooks.count; i-- > 0;) {
    const Registration &registration = hooks.registrations[i];
    if (registration.signalCallback)
      registration.signalCallback(signal);
    else
      registration.endCallback();
  }
  const struct sigaction &previous = hooks.previous;
  if (previous.sa_handler == SIG_DFL)
    takeDefaultAction(signal);
  else if (previous.sa_flags & SA_SIGINFO)
    previous.sa_sigaction(signal, info, context);
  else
    previous.sa_handler(signal);
  errno = interruptedErrno;
}

// Our handler calls the one before it, and takes over its flags and its mask: they are what that handler asked
// for. A signal that is ignored stays so, since any handler would interrupt the server's system calls.
void installHandler(int signal) {
  struct sigaction &previous = hooksOf[signal].previous;
  sigaction(signal, nullptr, &previous);
  if (previous.sa_handler == SIG_IGN) return;
  struct sigaction ours = previous;
  ours.sa_flags |= SA_SIGINFO;
  ours.sa_sigaction = handleSignal;
  sigaction(signal, &ours, nullptr);
}

}  // namespace

int QRVUProcess::atNormalExit(EndCallback callback) {
  return std::atexit(callback);
}

short QRVUProcess::atSignal(int signal, SignalCallback signalCallback, EndCallback endCallback) {
  const std::lock_guard lock(registering);
  Hooks &hooks = hooksOf[signal];
  if (hooks.count == stackMax) return QRV_ERROR;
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
