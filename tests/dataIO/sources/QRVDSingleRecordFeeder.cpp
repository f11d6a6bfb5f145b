/*
 * Feeds one record at a time from a text of column tags into fields, and checks values, status and
 * messages. setRecordValues() parses the text and fills the fields; getNextRecord() then hands out
 * that record once. The status is 0 if both fields found their column, 1 if one is absent, and -2
 * if the text is empty or cannot be parsed.
 */
#include "QRVDSingleRecordFeeder.h"

#include "messaging/raised.h"

namespace {

class SingleRecordFeeder : public RaisingTest {
protected:
  SingleRecordFeeder() {
    feeder.setFields(std::vector<QRVNumericField *>{&a}, std::vector<QRVCategoricalField *>{&b});
  }
  std::string values() const {
    // A dash stands for a missing value, to tell it from an empty text: "0|" is 0 and an empty
    // text, "-|-" two missing values.
    const auto of = [](const QRVField &f) { return f.isValidValue() ? f.getStringValue() : QRVString("-"); };
    return (of(a) + "|" + of(b)).c_str();
  }

  QRVNumericField a{"A"};
  QRVCategoricalField b{"B"};
  QRVDSingleRecordFeeder feeder;
};

const std::string A = "<column name=\"A\">1.5</column>", B = "<column name=\"B\">x</column>";

}  // namespace

TEST_F(SingleRecordFeeder, EveryRecordGetsTheSameAnswerAndOnlyTheFirstAMessage) {
  // An empty tag gives 0 or an empty text, but a text of blanks is missing. "true" makes a column
  // null and "TRUE" does not; names heed case too, so "b" is unknown (2502) and B absent (2503).
  // Of two columns with the same name the last one wins (2504).
  const struct {
    std::string text;
    short status;
    const char *values;
    std::vector<int> messages = {};
  } cases[] = {{"<row>" + A + B + "</row>", 0, "1.5|x"},
               {"\n" + B + " " + A + " ", 0, "1.5|x"},
               {"<column name = \"A\" >1,5</column ><column name=\"B\"> &lt;\xC3\xA4&gt;  </column>", 0,
                "1.5| <\xC3\xA4>"},
               {"<column name=\"A\"/><column name=\"B\"/>", 0, "0|"},
               {"<column null=\"true\" name=\"A\">3</column><column name=\"B\" null=\"true\"/>", 0, "-|-"},
               {"<column name=\"A\" null=\"TRUE\">3</column><column name=\"B\">  </column>", 0, "3|-"},
               {"<column name=\"A\">abc</column>" + B, 0, "-|x", {2501}},
               {"<column name=\"A\">nan</column>" + B, 0, "-|x"},
               {A, 1, "1.5|-", {2503}},
               {A + "<column name=\"b\">x</column>", 1, "1.5|-", {2502, 2503}},
               {"<column name=\"C\">y</column>" + A + "<column name=\"D\"/>" + B, 0, "1.5|x", {2502, 2502}},
               {A + B + "<column name=\"A\">2</column>", 0, "2|x", {2504}},
               {"<row></row>", 1, "-|-", {2503}},
               {"<row/>", 1, "no record", {2503}},
               {"<row>" + A + B + "</row>?", -2, "no record", {2500}},
               {"<row>" + A + B, -2, "no record", {2500}},
               {A + "<column name=\"B\">x", -2, "no record", {2500}},
               {"<column name=\"A", -2, "no record", {2500}}};
  for (const auto &c : cases) {
    SCOPED_TRACE(c.text);
    // Lets the messages be raised again, as the next case may expect the same number.
    feeder.rewind();
    for (const bool isFirst : {true, false}) {
      EXPECT_EQ(feeder.setRecordValues(c.text), c.status);
      EXPECT_EQ(feeder.getNextRecord() ? values() : "no record", c.values);
      EXPECT_FALSE(feeder.getNextRecord());
      EXPECT_EQ(raised(), isFirst ? c.messages : std::vector<int>());
      // Fills both fields with other values, which would show up in the second round if a column
      // that is absent or null did not reset its field.
      feeder.setRecordValues("<column name=\"A\">9</column><column name=\"B\">old</column>");
    }
  }
  EXPECT_EQ(feeder.setRecordValues(""), -2);
  EXPECT_EQ(raised(), std::vector{2503});
}

TEST_F(SingleRecordFeeder, NullColumnsTakeTheReplacementAndAbsentOnesDoNot) {
  a.setReplacementOfMissingValues("7");
  b.setReplacementOfMissingValues("none");
  // The text x of a null column is ignored.
  feeder.setRecordValues("<column name=\"A\" null=\"true\"/><column name=\"B\" null=\"true\">x</column>");
  EXPECT_EQ(values(), "7|none");
  feeder.setRecordValues("<row></row>");
  EXPECT_EQ(values(), "-|-");
}

TEST_F(SingleRecordFeeder, TextsMayBeLongerThanTheField) {
  // The width 3 does not cut the text; just the blanks at its end go.
  b.setFieldDescr(std::make_unique<QRVOutputFieldDescr>(3));
  feeder.setRecordValues(A + "<column name=\"B\">blue-green  </column>");
  EXPECT_EQ(values(), "1.5|blue-green");
}

TEST_F(SingleRecordFeeder, AnAliasGoesBeforeAName) {
  b.setAlias("A");
  a.setAlias("first");
  // The column A goes to b, whose alias is A, and not to the field named A. b still answers to its
  // own name, as the next text shows.
  EXPECT_EQ(feeder.setRecordValues(A + "<column name=\"first\">2</column>"), 0);
  EXPECT_EQ(values(), "2|1.5");
  feeder.setRecordValues(B);
  EXPECT_EQ(values(), "-|x");
}

TEST_F(SingleRecordFeeder, IsACursorOfOneRecord) {
  EXPECT_EQ(feeder.getState(), QRVDataInput::CLOSED);
  EXPECT_EQ(feeder.getInputType(), QRVDataInput::PLAIN_INPUT);
  EXPECT_EQ(feeder.getBaseTableType(), QRVDataInput::FLAT_FILE);
  EXPECT_EQ(feeder.open(), 0);
  feeder.setRecordValues(A + B);
  // Skipping 5 records succeeds although there is one, and uses it up.
  EXPECT_TRUE(feeder.skipRecord(5));
  EXPECT_FALSE(feeder.getNextRecord());
  EXPECT_EQ(feeder.getState(), QRVDataInput::OPEN);
  EXPECT_EQ(feeder.getInputSize(), -1);
  EXPECT_EQ(feeder.getRecordNumber(), 1);
  feeder.close();
  EXPECT_EQ(feeder.getState(), QRVDataInput::CLOSED);
}
