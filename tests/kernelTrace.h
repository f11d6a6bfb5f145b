// The lines that the kernel traces while this lives.
#pragma once

#include <fstream>
#include <vector>

#include "QRVTrace.h"
#include "folder.h"

class KernelTrace {
public:
  explicit KernelTrace(QRVTRCLVL level) {
    setenv("KERNEL_TRACE", ivFile.c_str(), 1);
    QRVTrace::init("KERNEL_TRACE", "", "NO_LEVEL", level, "NO_COMPONENT", QRV_KERNEL, nullptr, nullptr);
  }
  ~KernelTrace() { QRVTrace::exit(); }

  // Without their heads and the addresses at their ends.
  std::vector<std::string> lines() const {
    std::vector<std::string> all;
    std::ifstream file(ivFile);
    for (std::string line; std::getline(file, line);) {
      if (!line.starts_with("(KERNEL")) continue;
      line.erase(0, line.find(") ") + 2);
      all.push_back(line.substr(0, line.find(" 0x")));
    }
    return all;
  }

private:
  const Folder ivFolder;
  const std::string ivFile = ivFolder / "trace.log";
};
