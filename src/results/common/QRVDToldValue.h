// A value that a caller sets, and that a text or document which is read tells anew, as the score of a result:
//
//   score.set(0.5);    // by the caller
//   score.tell(0.75);  // from a document: now *score is 0.75
//   score.forget();    // before the next document: 0.5 again, which holds if that one tells no score
#pragma once

#include <utility>

template <class Value>
class QRVDToldValue {
public:
  explicit QRVDToldValue(Value value = {}) : ivSet(value), ivNow(std::move(value)) {}

  const Value &operator*() const { return ivNow; }
  void set(const Value &value) { ivSet = ivNow = value; }
  void tell(Value value) { ivNow = std::move(value); }
  void forget() { ivNow = ivSet; }

private:
  Value ivSet, ivNow;
};
