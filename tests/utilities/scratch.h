// A directory that serves as the temporary one for as long as the object lives.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

class Scratch {
public:
  Scratch() { setenv("TMPDIR", mkdtemp(ivPath.data()), 1); }
  ~Scratch() {
    unsetenv("TMPDIR");
    std::filesystem::remove_all(ivPath);
  }

  const std::string &path() const { return ivPath; }
  std::string path(const std::string &name) const { return ivPath + "/" + name; }

private:
  std::string ivPath = "/tmp/qrvtestXXXXXX";
};
