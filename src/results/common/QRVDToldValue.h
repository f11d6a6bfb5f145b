// A value that a caller sets, and that a text or document which is read tells anew, as the score of a result:
//
//   score.set(0.5);    // by the caller
//   score.tell(0.75);  // from a document: now *score is 0.75
//   score.forget();    // before the next document: 0.5 again, which holds if that one tells no score
#pragma once

#include <optional>
#include <utility>

template <class Value>
class QRVDToldValue {
public:
  explicit QRVDToldValue(Value value = {}) : ivSet(std::move(value)) {}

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
