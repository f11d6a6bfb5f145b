// The table function on records of five numbers and five categories, with full trees of several depths,
// beside a bare loop that finds the values in the same texts and reads the numbers. The counter "us" is the
// CPU time of a row in microseconds. The records of "wide" have 290 columns more, of which the model knows half.
#include <charconv>
#include <ctime>
#include <random>

#include "QRVDResult.h"
#include "QRVRecordText.h"
#include "compare.h"
#include "qrvTreeClassApply.h"

namespace {

// Builds a tree model as PMML text and random records as texts, opens the model once, and then
// times the scoring of all the texts against a plain scan of them. The model and the records take
// their column names from the same two functions, so that they agree. Fields 0 to 4 are numbers
// and 5 to 9 categories, here and in the tree, the schema and the records.
constexpr int Fields = 10, Numbers = 5, Rows = 20'000;

// Gives X0 to X4 and C5 to C9. The field becomes a single digit, so Fields must not exceed 10.
std::string nameOf(int field) {
  return {field < Numbers ? 'X' : 'C', char('0' + field)};
}

// Every split halves the records, so that they spread over the whole tree.
std::string node(int level, int depth, const std::string &predicate) {
  std::string text =
      "<Node score='yes'>" + predicate +
      "<ScoreDistribution value='yes' recordCount='7'/><ScoreDistribution value='no' recordCount='3'/>";
  // At the full depth the node stays a leaf. The text holds 2^(depth+1) - 1 nodes: 31 for depth 4,
  // and 131,071 for depth 16.
  if (level < depth) {
    // Deeper levels go through the fields again: level 3 compares X3 with 50, level 13 with 25.
    const int field = level % Fields;
    const std::string start = "<SimplePredicate field='" + nameOf(field) + "' operator=";
    const std::string split =
        field < Numbers ? start + "'lessThan' value='" + (level < Fields ? "50" : "25") + "'/>"
                        : "<CompoundPredicate booleanOperator='or'>" + start + "'equal' value='c0'/>" +
                              start + "'equal' value='c1'/></CompoundPredicate>";
    // PMML takes the first child whose predicate holds, so the child with True must come second:
    // it gets what the split turns down.
    text += node(level + 1, depth, split) + node(level + 1, depth, "<True/>");
  }
  return text + "</Node>";
}

std::string otherName(int column) {
  return "OTHER" + std::to_string(column);
}

std::string model(std::string_view copyright, int depth, int otherFields) {
  std::string dictionary =
      "<DataField name='CLASS' optype='categorical'><Value value='yes'/><Value value='no'/></DataField>";
  std::string schema = "<MiningField name='CLASS' usageType='predicted'/>";
  for (int field = 0; field < Fields; ++field) {
    dictionary += "<DataField name='" + nameOf(field) +
                  (field < Numbers ? "' optype='continuous'/>" : "' optype='categorical'/>");
    schema += "<MiningField name='" + nameOf(field) + "'/>";
  }
  // These fields are declared but no split uses them.
  for (int field = 0; field < otherFields; ++field) {
    dictionary += "<DataField name='" + otherName(field) + "' optype='continuous'/>";
    schema += "<MiningField name='" + otherName(field) + "'/>";
  }
  return "<PMML version='2.0'><Header copyright='" + std::string(copyright) + "'/><DataDictionary>" +
         dictionary + "</DataDictionary><TreeModel><MiningSchema>" + schema + "</MiningSchema>" +
         node(0, depth, "<True/>") + "</TreeModel></PMML>";
}

std::vector<std::string> records(int otherColumns) {
  constexpr const char *categories[] = {"c0", "c1", "c2", "c3"};
  std::minstd_rand random;
  // Fewer records when they are wider, so that the number of values stays about the same: 290
  // other columns give 200,000 / 300 = 666 records instead of 20,000.
  std::vector<std::string> texts(Rows * Fields / (Fields + otherColumns));
  for (std::string &text : texts) {
    for (int column = 0; column < otherColumns; ++column)
      text = qrvRecordDataNum(text, otherName(column), column);
    for (int field = 0; field < Fields; ++field)
      text = field < Numbers ? qrvRecordDataNum(text, nameOf(field), random() % 100'000 / 1000.)
                             : qrvRecordDataStr(text, nameOf(field), categories[random() % 4]);
  }
  return texts;
}

void readBare(std::string_view text) {
  // A value starts two characters after the quote that is found. Reading stops at the first
  // character that cannot belong to a number; a category such as c0 gives none and leaves the 0.
  for (size_t at = text.find("\">"); at != text.npos; at = text.find("\">", at + 2)) {
    double number = 0;
    std::from_chars(text.data() + at + 2, text.data() + text.size(), number);
    benchmark::DoNotOptimize(number);
  }
}

void apply(benchmark::State &state, std::string_view copyright, int otherColumns) {
  const std::vector<std::string> texts = records(otherColumns);
  QRVTreeClassApply_ScratchPad *pad;
  const std::string pmml = model(copyright, static_cast<int>(state.range()), otherColumns / 2);
  if (qrvTreeClassApply_openL({pmml}, nullptr, &pad) < 0) return state.SkipWithError("cannot open the model");
  std::clock_t ticks = 0;
  const auto fetchAll = [&] {
    // Taking off the clock before the loop and adding it after sums up the time of this work
    // alone, since the bare work runs between two calls.
    ticks -= std::clock();
    QRVModelPredictedClass *result;
    for (const std::string &text : texts)
      if (qrvTreeClassApply_fetch(pad, text.c_str(), &result) != 0) state.SkipWithError("cannot fetch");
    ticks += std::clock();
  };
  compare(state, fetchAll, [&] { std::ranges::for_each(texts, readBare); });
  // Starting with 1e6 keeps the division out of integers. With a million ticks a second, 400,000
  // ticks for 20 iterations of 20,000 records give 1 microsecond.
  state.counters["us"] =
      1e6 * ticks / CLOCKS_PER_SEC / static_cast<double>(texts.size()) / state.iterations();
  qrvTreeClassApply_close(pad);
}

// The argument is the depth of the tree. The time must be manual because compare sets it for each
// iteration.
#define MEASURE(name, copyright, otherColumns)            \
  BENCHMARK_CAPTURE(apply, name, copyright, otherColumns) \
      ->Arg(4)                                            \
      ->Arg(10)                                           \
      ->Arg(16)                                           \
      ->UseManualTime()                                   \
      ->Iterations(20)                                    \
      ->Unit(benchmark::kMillisecond)
MEASURE(own, QRVDResult::cvCopyright, 0);
MEASURE(foreign, "", 0);
MEASURE(wide, QRVDResult::cvCopyright, 290);

}  // namespace
