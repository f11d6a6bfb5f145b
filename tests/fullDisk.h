// While this lives, no file can be written beyond a limit in bytes.
#pragma once

#include <sys/resource.h>

#include <csignal>

class FullDisk {
public:
  explicit FullDisk(rlim_t bytes) : ivHandler(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &ivLimit);
    const rlimit lower = {bytes, ivLimit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &lower);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &ivLimit);
    std::signal(SIGXFSZ, ivHandler);
  }

private:
  sighandler_t ivHandler;
  rlimit ivLimit;
};
