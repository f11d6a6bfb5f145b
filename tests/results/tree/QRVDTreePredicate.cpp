/*
 * Evaluates single PMML predicates against one small record and checks the answer, which is yes,
 * no or unknown. The fixture reads a foreign tree once for its fields and categories; each
 * predicate is then parsed on its own and resolved against that model. Leaving out the wind makes
 * a comparison unknown, and the truth tables are built on that. Errors come up while a record is
 * evaluated, so the tests look at the raised messages after the answer.
 */
#include "results/tree/reading.h"

using enum QRVTruth;

namespace {

class TreePredicate : public TreeReadingTest {
protected:
  TreePredicate() { read(foreignTree); }
  // For a record with SKY sunny, and this WIND.
  QRVTruth truthOf(const std::string &predicate, std::optional<float> wind = std::nullopt) {
    const QRVDOMDocument document = parsed(predicate);
    // SKY is feature 0, and its id 0 is sunny, the first category in the model. The 0 for a
    // missing wind only fills the place, since known says that it does not count.
    const float record[] = {0, wind.value_or(0)};
    const char known[] = {true, wind.has_value()};
    return QRVDTreePredicate(document.getDOMDocumentElement(), *model, document)
        .evaluatePREDICATES(record, known);
  }
};

std::string simple(const std::string &field, const std::string &word, const std::string &value) {
  return "<SimplePredicate field='" + field + "' operator='" + word + "' value='" + value + "'/>";
}
std::string compound(const std::string &word, const std::string &operands) {
  return "<CompoundPredicate booleanOperator='" + word + "'> " + operands + "</CompoundPredicate>";
}
// U is unknown only while the record has no wind, so the tables must call truthOf with the
// predicate alone.
const std::string F = "<False/>", T = "<True/>", U = simple("WIND", "equal", "1");

}  // namespace

TEST_F(TreePredicate, ComparesNumbersAndCategories) {
  const std::pair<const char *, std::string> answers[] = {// for 29.5, 30 and 30.5
                                                          {"equal", "010"},       {"notEqual", "101"},
                                                          {"lessThan", "100"},    {"lessOrEqual", "110"},
                                                          {"greaterThan", "001"}, {"greaterOrEqual", "011"}};
  for (const auto &[word, expected] : answers) {
    std::string found;
    for (const float wind : {29.5f, 30.f, 30.5f})
      found += truthOf(simple("WIND", word, "30"), wind) == YES ? '1' : '0';
    EXPECT_EQ(found, expected) << word;
  }
  // Read in double precision, 0.1 would differ from the float 0.1 in the record.
  EXPECT_EQ(truthOf(simple("WIND", "equal", "0.1"), 0.1f), YES);  // a record holds single precision
  // These limits do not fit into a float. Cut down to one, 1e-60 would become 0, and 0 is not less
  // than 0.
  for (const auto &[limit, wind] : {std::pair("1e-60", 0.f), {"1e300", FLT_MAX}})
    EXPECT_EQ(truthOf(simple("WIND", "lessThan", limit), wind), YES) << limit;
  EXPECT_EQ(truthOf(simple("SKY", "equal", "sunny")), YES);
  // Categories are compared with regard to case.
  EXPECT_EQ(truthOf(simple("SKY", "equal", "Sunny")), NO);
  EXPECT_EQ(truthOf(simple("SKY", "notEqual", "rain")), YES);
  EXPECT_EQ(truthOf("<Predicate field='SKY' operator='equal' value='sunny'/>"), NO);
}

TEST_F(TreePredicate, JoinsThreeTruthValues) {
  const std::pair<const char *, std::string> tables[] = {// without operands; then FF FT FU TF ... UU
                                                         {"and", "T FFF FTU FUU"},
                                                         {"or", "F FTU TTT UTU"},
                                                         {"xor", "F FTU TFU UUU"},
                                                         {"surrogate", "U FFF TTT FTU"},
                                                         {"cascade", "F FTU TTT UTU"}};
  const auto letter = [&](const std::string &predicate) {
    // Relies on the order of the enumeration: NO is 0, YES is 1 and UNKNOWN is 2.
    return "FTU"[static_cast<int>(truthOf(predicate))];
  };
  for (const auto &[word, expected] : tables) {
    std::string found(1, letter(compound(word, "")));
    for (const std::string &first : {F, T, U}) {
      found += ' ';
      for (const std::string &second : {F, T, U}) found += letter(compound(word, first + second));
    }
    EXPECT_EQ(found, expected) << word;
  }
  // Three true operands give true, so xor goes by an odd number of them and not by exactly one.
  EXPECT_EQ(truthOf(compound("xor", compound("or", T + F) + compound("and", compound("or", F + T) + T) + T)),
            YES);
  const std::string note = "<Extension><False/></Extension>";
  // Extensions are no operands. The inner and is therefore empty, which is true; a counted False
  // would turn the answer to NO.
  EXPECT_EQ(truthOf(compound("and", note + T + compound("and", note))), YES);
  model->ivPMMLVersion = 1;
  // By the table above this would be YES, as false, false and true; the version of the model
  // changes what cascade means.
  EXPECT_EQ(truthOf(compound("cascade", compound("cascade", "") + F + T)), NO);
}

TEST_F(TreePredicate, NoNestingIsTooDeep) {
  std::string starts, ends;
  for (int i = 0; i < 30000; ++i) {
    starts += "<CompoundPredicate>";
    ends += "</CompoundPredicate>";
  }
  // Recursion over the operands could run out of stack at this depth.
  EXPECT_EQ(truthOf(starts + T + ends), YES);
}

TEST_F(TreePredicate, WhatCannotBeComparedIsTrueWithAnErrorWhenARecordComesToIt) {
  // In the last case the true operand already decides the or, so the unknown field after it is not
  // looked at and raises nothing.
  const std::pair<std::string, std::vector<int>> cases[] = {
      {simple("RAIN", "equal", "1"), {8661}},           {simple("PLAY", "equal", "no"), {8662}},
      {simple("SKY", "lessThan", "rain"), {8650}},      {simple("WIND", "isMissing", "1"), {8647}},
      {simple("WIND", "isMissing", "x"), {8663, 8662}}, {compound("or", T + simple("RAIN", "", "")), {}}};
  for (const auto &[predicate, messages] : cases) {
    EXPECT_EQ(truthOf(predicate, 5), YES) << predicate;
    EXPECT_EQ(raised(), messages) << predicate;
  }
  // A missing value is noticed before the unknown operator, so there is no error.
  EXPECT_EQ(truthOf(simple("WIND", "isMissing", "1")), UNKNOWN);
  EXPECT_THAT(raised(), testing::IsEmpty());
}
