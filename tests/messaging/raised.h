// A test that looks at all messages that are raised, in their order, as the error log shows them.
#pragma once

#include <gmock/gmock.h>

#include <fstream>

#include "QRVMsg.h"
#include "folder.h"

class RaisingTest : public testing::Test {
protected:
  RaisingTest() { QRVMsg::init({.errorFile = ivLog.c_str()}); }
  ~RaisingTest() override { QRVMsg::exit(); }

  // The numbers of those since the last call.
  std::vector<int> raised() {
    std::vector<int> numbers;
    raisedTexts.clear();
    std::ifstream log(ivLog);
    log.seekg(ivRead);
    bool isBehindTimeStamp = false;
    for (std::string line; std::getline(log, line); ivRead += line.size() + 1) {
      if (isBehindTimeStamp) numbers.push_back(std::stoi(line.substr(1)));  // "E 2756: ..."
      isBehindTimeStamp = line.find(" TID: ") != line.npos;
      if (!isBehindTimeStamp) raisedTexts += line + '\n';
    }
    return numbers;
  }

  std::string raisedTexts;  // of the last call
  const Folder folder;

private:
  const std::string ivLog = folder / "error.log";
  std::streamoff ivRead = 0;
};
