// Ten customers as an engine knows them, for the tests of results: a colour, their children, an hour of the day.
#pragma once

#include <gmock/gmock.h>

#include <sstream>

#include "QRVCategoricalField.h"
#include "QRVDBasicDescrStatsResult.h"
#include "QRVMsg.h"
#include "folder.h"

inline QRVContinuousStatistics hours(const std::vector<double> &values, long missing = 0) {
  QRVContinuousStatistics statistics({.limits = {6, 12, 18}});
  for (const double value : values) statistics.update(value, true);
  statistics.update(0, false, missing);
  statistics.complete();
  return statistics;
}

inline std::string documentOf(const QRVDResult &result, short expected = 0, int digits = 16) {
  std::ostringstream out;
  out.precision(digits);
  QRVUXMLostream xml(out);
  EXPECT_EQ(result.saveResults(xml), expected);
  xml.flushPendingStuff();
  return out.str();
}

// A text result file holds no deviations. Worked out again from its sums, they differ in their last digits.
inline std::string roundedDocumentOf(const QRVDResult &result) {
  return documentOf(result, 0, 14);
}

class Customers : public testing::Test {
protected:
  Customers() {
    QRVMsg::init({.errorFile = "NONE"});
    QRVString::setDefaultConverter(QRVString("UTF-8"));
    const char *colors[] = {"red", "blue", "red", "red", "", "blue", "red", "red", "blue", "red"};
    const double numbers[] = {0, 2.5, 1, 0, 0, 1, 0, 2.5, 2.5, 1};
    color.initDiscrStatistics();
    children.initDiscrStatistics();
    for (int i = 0; i < 10; ++i) {
      color.setValue(colors[i]);
      color.updateDiscrStatistics();
      children.setValue(numbers[i]);
      children.updateDiscrStatistics();
    }
    color.completeDiscrStatistics();
    children.completeDiscrStatistics();
    hour.setStatistics(hours({5, 6, 9.5, 12, 12.5, 17, 18, 23}, 2));
  }
  ~Customers() override { QRVMsg::exit(); }

  // The children are only described.
  void giveFields(QRVDResult &result) {
    ASSERT_EQ(result.initialize({{&color}, {&children, QRV_SUPPLEMENTARY}}, {{&hour}}), 0);
  }
  // Eight of them, and the other two.
  static QRVDBasicPartition early(const char *name = "1") {
    return {name, {{{6, 1}, 0, 8}, {{4, 2, 2}, 0, 8}}, {hours({5, 6, 9.5, 12, 12.5, 17}, 2)}};
  }
  static QRVDBasicPartition late(const char *name = "3") {
    return {name, {{{0, 2}, 0, 2}, {{0, 2}, 0, 2}}, {hours({18, 23})}};
  }

  // The last message since the last call: its number, or its text.
  static int32_t message() { return takeMessage().number; }
  static std::string messageText() { return takeMessage().text.c_str(); }
  // The message of an operation that must fail.
  static int32_t refusal(short rc) {
    EXPECT_EQ(rc, -2);
    return message();
  }

  QRVCategoricalField color{"COLOR"};
  QRVNumericField children{"CHILDREN", QRV_DISCRETE_NUMERIC}, hour{"HOUR", QRV_CONTINUOUS};
  Folder folder;
  const std::string file = folder / "result";

private:
  static QRVMessage takeMessage() {
    const QRVMessage last = QRVMsg::getInstance()->currentError();
    QRVMsg::getInstance()->iresetMessage();
    return last;
  }
};
