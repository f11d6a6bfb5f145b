/*
 * Reads terms from texts and checks the values they compute. compute() reads a term, hands it to a
 * new field and gives that field to the records; values() then reads to the end and joins the
 * results of the field. Tables of functions, a moving average and refused texts take this path.
 * Rules and functions declared by the caller are checked as well, and so is the message about a
 * file of user functions.
 */
#include "QRVTerm.h"

#include "dataIO/texts.h"
#include "messaging/messaging.h"

namespace {

struct Term : testing::Test {
  // Makes the term the field R of the records. Null after a failure.
  template <class Field, class Value>
  QRVField *compute(const std::string &description, QRV_FieldType type) {
    Text text(description);
    std::unique_ptr<QRVTerm<Value>> term;
    if (QRVTerm<Value>::readTerm(text, {"R", type}, records, term) < 0) return nullptr;
    auto field = std::make_unique<Field>("R");
    field->setComputation(std::move(term));
    records.addComputedField(std::move(field));
    return records.getFields().back();
  }
  QRVField *number(const std::string &text) { return compute<QRVNumericField, double>(text, QRV_NUMERIC); }
  QRVField *word(const std::string &text) {
    return compute<QRVCategoricalField, std::string>(text, QRV_CATEGORICAL);
  }

  // Starts at the current position, so the caller has to open or rewind first. "-" stands for a
  // missing value, while an empty text adds only its space, which keeps the two apart.
  std::string values(const QRVField &field) {
    std::string all;
    while (records.getNextRecord())
      all += field.isValidValue() ? (" " + field.getStringValue()).c_str() : " -";
    return all.erase(0, 1);
  }

  Messages messages;
  // N and T have the widths 4 and 6; the values of NO and NONE are missing.
  Records records{{{"4", "abcDEF", {}, {}}}};
  // The fields are declared after records, which they are added to, and in the order of the
  // columns, since the n-th field reads the n-th value.
  QRVField &n = records.addField(std::make_unique<QRVNumericField>("N", 4, QRV_NUMERIC));
  QRVField &t = records.addField(std::make_unique<QRVCategoricalField>("T", 6, QRV_CATEGORICAL));
  QRVField &no = records.add<QRVNumericField>("NO", QRV_NUMERIC);
  QRVField &none = records.add<QRVCategoricalField>("NONE", QRV_CATEGORICAL);
};

struct Call {
  const char *text, *value;
  long width = -1;  // -1: not looked at
};

TEST_F(Term, FunctionsWithANumberAsResult) {
  // A missing value makes a sum missing, while min, max and average leave it out: 4, missing and 1
  // average to 5 / 2 = 2.5. Results that are no finite number, such as log of 0, a division by 0
  // or exp of 9999, are missing. Halves are not rounded away from zero: 2.5 gives 2 and -2.5 gives
  // -2.
  const Call calls[] = {
      {"abs 1;Cnum-2.5", "2.5", 4},
      {"abs 1;FNO", "-"},
      {"round 1;Cnum2.5", "2"},
      {"round 1;Cnum-2.5", "-2"},
      {"round 1;Cnum-2.6", "-3"},
      {"round 1;Cnum0.2", "0"},
      {"sqrt 1;FN", "2", 10},
      {"sqrt 1;Cnum0", "0"},
      {"sqrt 1;Cnum-1", "-"},
      {"log 1;FN", "1.38629436111989"},
      {"log 1;Cnum0", "-"},
      {"log10 1;Cnum1000", "3"},
      {"exp 1;Cnum1", "2.71828182845905"},
      {"exp 1;Cnum9999", "-"},
      {"sin 1;FN", "-0.756802495307928", 7},
      {"cos 1;FN", "-0.653643620863612"},
      {"tan 1;FN", "1.15782128234958"},
      {"equal 2;FN;Cnum4", "1", 3},
      {"notEqual 2;FN;Cnum4", "0"},
      {"notEqual 2;FN;FNO", "-"},
      {"lessOrEqual 2;FN;Cnum4", "1"},
      {"lessThan 2;FN;Cnum4", "0"},
      {"lessThan 2;FN;Cnum5", "1"},
      {"subtract 2;Cnum1;FN", "-3", 4},
      {"divide 2;Cnum1;FN", "0.25"},
      {"divide 2;FN;Cnum0", "-"},
      {"percent 2;Cnum1;FN", "25"},
      {"min 4;FNO;FN;Cnum1;FNO", "1"},
      {"max 3;FNO;Cnum-3;Cnum-1", "-1"},
      {"max 1;FNO", "-"},
      {"sum 10;FN;FN;FN;FN;FN;FN;FN;FN;FN;FN", "40", 6},
      {"sum 2;FN;FNO", "-"},
      {"sum 0", "0", 0},
      {"average 3;FN;FNO;Cnum1", "2.5"},
      {"average 1;FNO", "-"},
      {"product 2;FN;Cnum3", "12", 5},
      {"product 0", "1"},
      {"ifr 3;Cnum0.5000;Cnum1;FN", "1", 4},
      {"ifr 3;Cnum0;Cnum1;FN", "4"},
      {"ifr 3;FNO;FN;FN", "-"},
      {"ifrValid 3;FT;FNO;FN", "-"},
      {"ifrValid 3;FNONE;FNO;FN", "4"},
      {"stringToReal 1;Ccat:12.5", "12.5", 10},
      {"stringToReal 1;Ccat:12abc", "-"},
      {"stringEqual 2;FT;Ccat:abcDEF", "1", 3},
      {"stringEqual 2;FT;Ccat:abcdef", "0"},
      {"stringEqual 2;FT;FNONE", "-"},
  };
  for (const auto &[text, value, width] : calls) {
    const QRVField *result = number(std::string("function ") + text);
    ASSERT_TRUE(result) << text;
    records.open();
    EXPECT_EQ(values(*result), value) << text;
    // Widths follow from the arguments: ifr takes the wider of its two branches, 4, and not the 6
    // of the condition 0.5000; product adds 4 + 1.
    EXPECT_TRUE(width < 0 || result->getFieldWidth() == width) << text;
  }
}

TEST_F(Term, FunctionsWithATextAsResult) {
  // subString counts from 1 and cuts a length of 3.9 to 3. A start outside the text or a negative
  // length gives an empty text. The start is looked at before the text, so a missing start gives
  // an empty text even when the text is missing too.
  const Call calls[] = {
      {"stringToUpper 1;FT", "ABCDEF", 6},
      {"stringToLower 1;FT", "abcdef"},
      {"stringToLower 1;FNONE", "-"},
      {"realToString 1;Cnum3.14159265358979", "3.14159265", 10},
      {"realToString 1;FNO", "-"},
      {"ifs 3;FN;Ccat:a;FT", "a", 6},
      {"ifs 3;Cnum0;FT;FNONE", "-"},
      {"ifsValid 3;FNO;FT;Ccat:b", "b"},
      {"concat 2;FT;Ccat:gh", "abcDEFgh", 8},
      {"concat 2;FT;FNONE", "-"},
      {"subString 3;FT;Cnum2;Cnum3.9", "bcD", 6},
      {"subString 3;FT;Cnum5;Cnum1e99", "EF"},
      {"subString 3;FT;Cnum0;FN", ""},
      {"subString 3;FT;Cnum7;FN", ""},
      {"subString 3;FT;FN;Cnum-1", ""},
      {"subString 3;FNONE;FNO;FN", ""},
      {"subString 3;FNONE;FN;FN", "-"},
  };
  for (const auto &[text, value, width] : calls) {
    const QRVField *result = word(std::string("function ") + text);
    ASSERT_TRUE(result) << text;
    records.open();
    EXPECT_EQ(values(*result), value) << text;
    EXPECT_TRUE(width < 0 || result->getFieldWidth() == width) << text;
  }
}

TEST_F(Term, AMovingAverageForgetsRejectedRecordsAndEarlierPasses) {
  // The filter accepts 4 2 3 7 5. With a window of three the fourth average is (2 + 3 + 7) / 3 =
  // 4. Had 1e100 entered a running sum, subtracting it later would not bring back the small
  // values.
  for (const char *value : {"2", "1e100", "3", "7", "1e100", "5"}) records.append({value, {}, {}, {}});
  const QRVField &ofThree = *number("function movingAverage 2;Cnum3;FN");
  // A window of 0.5 is not used as given: the averages run over all five values, ending in 21 / 5
  // = 4.2.
  const QRVField &ofTen = *number("function movingAverage 2;Cnum0.5;FN");
  short rc = 0;
  Text small("conjunctions 1 + < 2;FN;Cnum10");
  records.setRecordFilter(std::make_unique<QRVRecordFilter>(rc, 1, small, records));
  records.open();
  EXPECT_EQ(values(ofThree), "4 3 3 4 5");
  // Both rewind() and close() with open() have to empty the window, or the first result would not
  // be 4 again.
  records.rewind();
  EXPECT_EQ(values(ofTen), "4 3 3 4 4.2");
  records.close();
  records.open();
  EXPECT_EQ(values(ofThree), "4 3 3 4 5");
}

TEST_F(Term, RefusesWhatDoesNotFit) {
  const std::pair<const char *, const char *> cases[] = {
      {"lookup", "E 2002"},
      {"function concat 0", "There is no function concat with the result type QRVREAL"},
      {"function sum -1", "E 2076"},
      {"function sum 99999999999;FN", "E 2009"},
      {"function abs 1;FX", "There is no field X in the data source RECORDS"},
      {"function abs 2;FT;FT", "abs takes 1, not 2"},
      {"function sum 3;FN;FN;FT", "argument 3 of sum must be single of type QRVREAL"},
      {"value NOWHERE", "E 2016"},
      {"discr NOWHERE", "E 2017"},
  };
  // number() asks for a double, so concat, which gives a text, is unknown here.
  for (const auto &[text, message] : cases) {
    EXPECT_FALSE(number(text)) << text;
    EXPECT_THAT(messages.text(), testing::HasSubstr(message));
  }
  // The type of N would fit; only its cardinality is wrong now. It stays changed, so this comes
  // after the table.
  n.setCardinality(QRV_MULTIPLE);
  EXPECT_FALSE(number("function ifrValid 3;FN;FNO;FNO"));
  EXPECT_THAT(messages.text(),
              testing::HasSubstr("argument 1 of ifrValid must be single of type QRVCHAR*, QRVREAL"));
}

TEST_F(Term, TheFirstRuleThatHoldsGivesTheValue) {
  const QRVField &withoutRules = *number("rules");
  records.open();
  EXPECT_EQ(values(withoutRules), "-");

  QRVRulesTerm<double> rules({&n});
  for (const int factor : {1, 2, 3}) {
    // The sign is false for factor 1, so that rule negates T = T and fails. The rules with 2 and 3
    // both hold, and the earlier one gives 2 * 4 = 8.
    const QRVLiteral literal(factor > 1, QRVPredicate::get("=")->getFunction(), {&t, &t});
    rules.addRule(QRVDisjunctiveNF({{literal}}), [=](QRVArgumentList arguments, double &result, long) {
      result = factor * arguments[0]->getRealValue();
      return true;
    });
  }
  double result = 0;
  EXPECT_TRUE(rules.eval(result, QRV_COMPUTE_RECORD));
  EXPECT_EQ(result, 8);
}

TEST_F(Term, CallersDeclareFunctionsOfTheirOwn) {
  const auto seven = [](QRVArgumentList arguments, QRV_ComputationState state, double &result, long &,
                        std::any &) {
    result = 7;
    return qrvCompFieldDebug(1, arguments) && !qrvCompFieldDebugNonIE(state);
  };
  const QRVSignature any = QRVExtendedFieldType::signature(QRV_SINGLE);
  QRVFunction<double>::functionDeclarations();
  for (const auto &[name, signature, count, message] : {std::tuple{"", any, 1, 2167},
                                                        {"f", any, -1, 2164},
                                                        {"f", {}, 1, 2165},
                                                        {"abs", any, 1, 2166},
                                                        {"f", any, 1, 0}}) {
    short rc = 0;
    const QRVFunction<double> function(rc, name, seven, signature, count, true);
    EXPECT_EQ(messages.take(), message);
    if (rc < 0) continue;
    const QRVField &result = *number("function f 1;FT");
    records.open();
    EXPECT_EQ(values(result), "7");
  }
  // f was known only while its object lived, to the end of the loop body; abs stays.
  EXPECT_FALSE(QRVFunction<double>::get("f"));
  EXPECT_TRUE(QRVFunction<double>::get("abs"));
}

TEST_F(Term, AFileOfUserFunctionsIsOnlyToldOf) {
  const Folder folder;
  const TraceFile trace(folder);
  setenv("QRV_BIN_DIR", folder.path().c_str(), 1);
  // An empty folder gives 1. A file of that name, even without content, gives -2, a message and a
  // line in the trace.
  EXPECT_EQ(qrvUserDefinedFunctionDeclarations(), 1);
  written(folder / "UserFunc.exe", "");
  EXPECT_EQ(qrvUserDefinedFunctionDeclarations(), -2);
  // The variable belongs to the whole process and would lead later tests to this folder.
  unsetenv("QRV_BIN_DIR");
  EXPECT_EQ(messages.take(), 2207);
  EXPECT_THAT(trace.text(), testing::HasSubstr("load user-exe '" + folder / "UserFunc.exe" + "' ''"));
  EXPECT_EQ(qrvUserDefinedFunctionDeclarationsExe(nullptr, nullptr), -2);
  EXPECT_EQ(messages.take(), 2206);
}

// In a process of its own, in which nobody has looked for a function yet. Its exit status is the number of times.
TEST(TermDeathTest, TheFileOfUserFunctionsIsToldOfOnce) {
  // In this style the child starts the test program anew and runs only this test, so no lookup by
  // another test has happened in it.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto timesTold = [] {
    const Folder folder;
    written(folder / "UserFunc.exe", "");
    setenv("QRV_BIN_DIR", folder.path().c_str(), 1);
    Messages messages;
    const bool atFirst = QRVFunction<double>::get("abs") && messages.take() == 2207;
    // This asks for another result type: a memory kept for each type would tell twice and end in
    // status 2.
    const bool again = QRVFunction<std::string>::get("concat") && messages.take() == 2207;
    return atFirst + again;
  };
  EXPECT_EXIT(std::_Exit(timesTold()), testing::ExitedWithCode(1), "");
}

}  // namespace
