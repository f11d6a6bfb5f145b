// A folder that serves as the temporary directory for as long as the object lives.
#pragma once

#include "folder.h"

class Scratch : public Folder {
public:
  Scratch() { setenv("TMPDIR", path().c_str(), 1); }
  ~Scratch() { unsetenv("TMPDIR"); }
};
