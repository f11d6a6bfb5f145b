// A new, empty database in a temporary file, which ends with it.
#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "database.h"

struct ScratchDatabase {
  ~ScratchDatabase() { unlink(path.c_str()); }

  const std::string path = newFile();
  hrx::Database database{path, true};

private:
  static std::string newFile() {
    std::string name = std::filesystem::temp_directory_path() / "hrxbenchXXXXXX";
    close(mkstemp(name.data()));
    return name;
  }
};
