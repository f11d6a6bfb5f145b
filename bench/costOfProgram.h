// What a program that reads SQL costs as a whole: the server process, or SQLite's own.
#pragma once

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <optional>

#include "QRVUTempFile.h"

struct Cost {
  double seconds, megabytes;  // of processor time; the most memory
};

// Of a program that gets a statement; nothing when it fails.
inline std::optional<Cost> costOf(const std::string &program, const std::string &database,
                                  const std::string &sql) {
  const QRVUTempFile script("", "script");
  std::fputs(sql.c_str(), script.stream());
  std::fflush(script.stream());
  const pid_t child = fork();
  if (child == 0) {
    if (std::freopen(script.path().c_str(), "r", stdin) && std::freopen("/dev/null", "w", stdout))
      execlp(program.c_str(), program.c_str(), database.c_str(), nullptr);
    _exit(1);
  }
  int status = 1;
  rusage usage;
  if (wait4(child, &status, 0, &usage) < 0 || status != 0) return std::nullopt;
  const auto seconds = [](timeval time) { return time.tv_sec + time.tv_usec / 1e6; };
  return Cost{seconds(usage.ru_utime) + seconds(usage.ru_stime), usage.ru_maxrss / 1024.0};
}

// The server process, which is built beside the measurements.
inline std::string serverProgram() {
  return std::filesystem::read_symlink("/proc/self/exe").replace_filename("hrx");
}
