#include "QRVUTempFile.h"

#include <fcntl.h>
#include <pthread.h>
#include <sched.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <map>
#include <mutex>
#include <new>

#include "QRVUProcess.h"

namespace {

// ---- What the end of the process removes ------------------------------------------------------------------

struct Registration {
  std::string path;
  bool onSignal;
};
using Registry = std::map<uint64_t, Registration>;  // in the order of registration

Registry &registry = *new Registry;  // never destroyed: static objects may own files to the very end
std::atomic_flag registryLock;
std::atomic<bool> hasEnded = false;  // the process, normally: other threads may still make files

// While one of these objects lives, signals for its thread wait.
class SignalsBlocked {
public:
  SignalsBlocked() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &ivCallersMask);
  }
  ~SignalsBlocked() { pthread_sigmask(SIG_SETMASK, &ivCallersMask, nullptr); }

private:
  sigset_t ivCallersMask;
};

// Files are removed in a signal handler too. So that it never waits for the thread that it has interrupted, a
// thread that holds the lock takes no signals; and it neither allocates nor frees memory.
class RegistryLock {
public:
  RegistryLock() {
    while (registryLock.test_and_set(std::memory_order_acquire)) sched_yield();
  }
  ~RegistryLock() { registryLock.clear(std::memory_order_release); }

private:
  const SignalsBlocked ivBlocked;
};

void hookTheEnds() {
  const auto removeOnSignal = [] { QRVUFile::removeRegisteredFiles(true); };
  QRVUProcess::atNormalExit([] {
    hasEnded = true;
    QRVUFile::removeRegisteredFiles(false);
  });
  QRVUProcess::atTheEnd(removeOnSignal);
  // These signals end a process only when it has no handler for them. A server that has one lives on, and
  // needs its files.
  for (const int signal : {SIGINT, SIGPIPE, SIGALRM, SIGUSR1, SIGUSR2}) {
    struct sigaction action;
    if (sigaction(signal, nullptr, &action) == 0 && action.sa_handler == SIG_DFL)
      QRVUProcess::atSignal(signal, nullptr, removeOnSignal);
  }
}

uint64_t registerFile(const std::string &path, bool onSignal) {
  static std::once_flag hooked;
  std::call_once(hooked, hookTheEnds);
  static std::atomic<uint64_t> last = 0;
  Registry entry;
  const uint64_t id = ++last;
  entry.emplace(id, Registration{path, onSignal});
  {
    const RegistryLock lock;
    registry.merge(entry);
  }
  if (hasEnded) QRVUFile::removeRegisteredFiles(false);
  return id;
}

void unregisterFile(uint64_t id) {
  Registry::node_type entry;  // freed after the lock
  const RegistryLock lock;
  entry = registry.extract(id);
}

// ---- Names ------------------------------------------------------------------------------------------------

std::string hostSuffix() {
  char text[16];
  std::snprintf(text, sizeof text, ".%x", static_cast<unsigned int>(gethostid()));
  return text;
}

// Makes the file and turns the path, a pattern, into its name. -1 with errno set when that fails.
int createFile(std::string &path, const std::string &directory, const std::string &prefix) {
  static const std::string &suffix = *new std::string(hostSuffix());
  path = QRVUFile::concatPathFileName(directory.empty() ? QRVUFile::getTempDirectory() : directory,
                                      prefix + "XXXXXX" + suffix);
  return mkostemps(path.data(), static_cast<int>(suffix.size()), O_CLOEXEC);
}

}  // namespace

std::string QRVUFile::getTempDirectory() {
  const char *configured = secure_getenv("TMPDIR");
  return concatPathFileName(configured && isDirectory(configured) ? configured : P_tmpdir, "");
}

std::string QRVUFile::newTempDirFileName(const std::string &directory, const std::string &prefix) {
  std::string path;
  const int descriptor = createFile(path, directory, prefix);
  if (descriptor < 0) return "";
  ::close(descriptor);
  return path;
}

void QRVUFile::onTriggerRemove(const std::string &path, bool trigger) {
  registerFile(path, trigger);
}

void QRVUFile::removeRegisteredFiles(bool onlyTriggered) {
  if (std::getenv("QRV_DEBUG")) {
    constexpr std::string_view message = "QRV_DEBUG is set, no tmp-file removed\n";
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, message.data(), message.size());
    return;
  }
  const RegistryLock lock;
  for (auto entry = registry.rbegin(); entry != registry.rend(); ++entry)
    if (entry->second.onSignal || !onlyTriggered) std::remove(entry->second.path.c_str());
}

// ---- The owner --------------------------------------------------------------------------------------------

QRVUTempFile::QRVUTempFile(const std::string &directory, const std::string &prefix) {
  const SignalsBlocked blocked;  // until the registry knows the file
  const int descriptor = createFile(ivPath, directory, prefix);
  if (descriptor < 0) return;
  ivStream.reset(fdopen(descriptor, "w+b"));
  try {
    if (!ivStream) {
      ::close(descriptor);
      throw std::bad_alloc();
    }
    ivRegistration = registerFile(ivPath, true);
  } catch (const std::bad_alloc &) {
    std::remove(ivPath.c_str());
    throw;
  }
}

QRVUTempFile::~QRVUTempFile() {
  if (!ivRegistration) return;
  ivStream.reset();
  std::remove(ivPath.c_str());
  unregisterFile(ivRegistration);
}

bool QRVUTempFile::close() {
  return !ivStream || std::fclose(ivStream.release()) == 0;
}

bool QRVUTempFile::reopen() {
  ivStream.reset();
  ivStream.reset(std::fopen(ivPath.c_str(), "r+be"));
  return ivStream != nullptr;
}

void QRVUTempFile::swap(QRVUTempFile &other) noexcept {
  ivPath.swap(other.ivPath);
  ivStream.swap(other.ivStream);
  std::swap(ivRegistration, other.ivRegistration);
}
