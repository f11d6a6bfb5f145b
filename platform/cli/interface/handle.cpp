#include "handle.h"

#include "convert.h"

namespace hrx {

void Diagnostics::add(std::string_view sqlState, std::string_view text) noexcept {
  constexpr size_t longestText = 1023;  // what callers have room for
  try {
    ivRecords.push_back({std::string(sqlState), std::string(fitting(text, longestText))});
  } catch (...) {
  }
}

bool Diagnostics::take(Record &record) {
  if (ivRecords.empty()) return false;
  record = std::move(ivRecords.front());
  ivRecords.erase(ivRecords.begin());
  return true;
}

}  // namespace hrx
