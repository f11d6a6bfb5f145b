// What every object behind a handle has: the diagnostics of its last call.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace hrx {

class Diagnostics {
public:
  struct Record {
    std::string sqlState, text;
  };

  // Never throws: when even the record finds no memory, the return code alone tells the failure.
  void add(std::string_view sqlState, std::string_view text) noexcept;
  // Moves the oldest record out; false when there is none.
  bool take(Record &record);
  void clear() { ivRecords.clear(); }

private:
  std::vector<Record> ivRecords;
};

class Handle {
public:
  virtual ~Handle() = default;

  Diagnostics diagnostics;
};

class Environment : public Handle {};

}  // namespace hrx
