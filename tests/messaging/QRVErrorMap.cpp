/*
 * Checks which five-character code a caller gets for a message. The kind of call, the number and
 * the severity decide together: for call type 1, number 3100 gives 20100 with severity -2 but
 * 20102 with severity 1.
 */
#include "QRVErrorMap.h"

#include <gtest/gtest.h>

namespace {

TEST(QRVErrorMap, GivesEachKindOfCallerItsOwnCodes) {
  const struct {
    int callType;
    int32_t number;
    short severity;
    const char *code;
  } cases[] = {
      {0, 3000, -2, "38M00"}, {0, 3299, -2, "38M00"}, {0, 3300, -2, "38M01"}, {0, 4000, -2, "38M00"},
      {0, 4500, -2, "38M01"}, {0, 8199, -2, "38M00"}, {0, 8399, -2, "38M01"}, {0, 8667, -3, "38M00"},
      {0, 8700, -2, "38M01"}, {0, 3100, 1, "01HM0"},  {0, 1003, 0, "38M01"},  {0, 0, -2, "00000"},
      {1, 5, -2, "20101"},    {1, 3100, -2, "20100"}, {1, 3100, 1, "20102"},  {3, 12, -2, "00012"},
  };
  for (const auto &[callType, number, severity, code] : cases) {
    QRVString text;
    EXPECT_EQ(QRVErrorMap::getExternalError(QRVCallType(callType), number, severity, text), 0);
    EXPECT_EQ(text, code) << "number " << number << ", severity " << severity;
  }
  // No code exists for the number -1: the call answers -2 and leaves the text it was given
  // unchanged.
  QRVString kept = "00000";
  EXPECT_EQ(QRVErrorMap::getExternalError(QRV_CALL_SQL, -1, -2, kept), -2);
  EXPECT_EQ(kept, "00000");
}

}  // namespace
