// A folder for the files of one test, which ends with it, and what a file holds.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

class Folder {
public:
  Folder() {
    if (!mkdtemp(ivPath.data())) std::abort();
  }
  ~Folder() { std::filesystem::remove_all(ivPath); }
  Folder(const Folder &) = delete;

  const std::string &path() const { return ivPath; }
  std::string operator/(const std::string &name) const { return ivPath + "/" + name; }

private:
  std::string ivPath = "/tmp/qrvtestXXXXXX";
};

// Empty when there is no such file.
inline std::string contentOf(const std::string &path) {
  return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}
