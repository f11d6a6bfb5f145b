// A value of a result that a caller can set, and that a text or document can tell otherwise. What was told holds until
// the next whole one is read: where that does not tell the value, it is the caller's again.
#pragma once

#include <optional>
#include <utility>

template <class Value>
class QRVDToldValue {
public:
  QRVDToldValue(Value value = {}) : ivSet(std::move(value)) {}

  const Value &operator*() const { return ivTold ? *ivTold : ivSet; }
  void set(Value value) {
    ivSet = std::move(value);
    ivTold.reset();
  }
  void tell(Value value) { ivTold = std::move(value); }
  void forget() { ivTold.reset(); }

private:
  Value ivSet;
  std::optional<Value> ivTold;
};
