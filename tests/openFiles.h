// Lets files fail under the code that has them open.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "folder.h"

// From now on the files that are open in the folder are this device.
inline void replaceOpenFiles(const Folder &folder, const char *device) {
  const int replacement = open(device, O_RDWR | O_NOCTTY);
  ASSERT_GE(replacement, 0);
  std::error_code closedMeanwhile;
  for (const auto &file : std::filesystem::directory_iterator("/proc/self/fd"))
    if (read_symlink(file, closedMeanwhile).parent_path() == folder.path())
      dup2(replacement, std::stoi(file.path().filename()));
  close(replacement);
}
