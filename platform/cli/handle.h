// What every object behind a handle has: the diagnostics of its last call.
#pragma once

#include <deque>
#include <string>

namespace hrx {

struct Diagnostic {
  std::string sqlState, text;
};

class Handle {
public:
  virtual ~Handle() = default;

  std::deque<Diagnostic> diagnostics;  // the oldest first
};

class Environment : public Handle {};

}  // namespace hrx
