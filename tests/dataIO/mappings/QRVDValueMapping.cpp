/*
 * Reads pairs of categories with a cost from a table and checks that a cost that is no number, or
 * a table that fails midway, makes the pass return -2 instead of ending as if the table were
 * complete.
 */
#include "QRVDValueMapping.h"

#include "dataIO/records.h"

namespace {

std::unique_ptr<Records> tableOfCosts(const char *secondCost) {
  auto table = std::make_unique<Records>();
  for (const char *name : {"ACTUAL", "PREDICTED", "COST"})
    table->add<QRVCategoricalField>(name, QRV_CATEGORICAL);
  table->append({"a", "b", "1"});
  table->append({"b", "a", secondCost});
  return table;
}

// Tables that other tools have filled often have texts only.
TEST(ValueMapping, RefusesAWeightThatIsNotWhollyANumber) {
  Messages messages;
  const std::pair<const char *, std::optional<double>> cases[] = {
      {"0.5 ", 0.5}, {"-1e2", -100}, {"0,5", {}}, {"2,5", {}},
      {"high", {}},  {"3 km", {}},   {"", {}},    {"nan", {}},
  };
  for (const auto &[text, expected] : cases) {
    SCOPED_TRACE(text);
    auto table = tableOfCosts(text);
    table->getFields().back()->allValuesAreValid(true);  // a blank text too, as in the columns of a table
    short rc = 0;
    const QRVDValueMapping costs(rc, std::move(table), {"ACTUAL", "PREDICTED"}, "COST");
    std::optional<double> last;
    rc = costs.forEachPair([&](const QRVString &, const QRVString &, double cost) { last = cost; });
    EXPECT_EQ(rc, expected ? 0 : -2);
    EXPECT_EQ(messages.take(), expected ? 0 : 2501);
    // The first record has the cost 1 and is passed on before the second is read, so 1 is what
    // remains after a refusal, for example of "0,5".
    EXPECT_EQ(last, expected.value_or(1));
  }
}

TEST(ValueMapping, DoesNotTakeATableThatBreaksOffForAWholeOne) {
  auto table = tableOfCosts("2");
  // Reading the second record sets the state to FAILED. The return code has to carry this, as the
  // callback is told nothing of it.
  table->failsAt = 1;
  short rc = 0;
  const QRVDValueMapping costs(rc, std::move(table), {"ACTUAL", "PREDICTED"}, "COST");
  EXPECT_EQ(costs.forEachPair([](const QRVString &, const QRVString &, double) {}), -2);
}

}  // namespace
