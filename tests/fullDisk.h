// No file can be written beyond so many bytes while this lives.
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
