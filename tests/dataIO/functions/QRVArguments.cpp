/*
 * Turns texts into arguments: F leads to a field of the records, and C with num, cont or cat to a
 * constant, here checked for value, kind and width.
 */
#include "QRVArguments.h"

#include "dataIO/records.h"

TEST(Arguments, AreFieldsOrConstants) {
  Records records;
  auto &age = records.add<QRVNumericField>("AGE", QRV_NUMERIC);
  auto &job = records.add<QRVCategoricalField>("JOB", QRV_CATEGORICAL);
  QRVConstants constants;
  EXPECT_EQ(qrvGetArgumentField(records, "FJOB", constants), &job);
  EXPECT_EQ(qrvGetNumericField(records, "xAGE", constants), &age);
  for (const char *text : {"", "F", "CAGE", "AGE"})
    EXPECT_EQ(qrvGetArgumentField(records, text, constants), nullptr) << text;
  // The numeric lookup ignores the first letter, as xAGE shows, and neither takes a categorical
  // field nor makes a constant.
  for (const char *text : {"", "FJOB", "Cnum2"})
    EXPECT_EQ(qrvGetNumericField(records, text, constants), nullptr) << text;

  const struct {
    const char *text, *value;
    bool isNumeric;
    long width;
  } cases[] = {{"Cnum2.5", "2.5", true, 3},
               {"Ccont-1", "-1", true, 2},
               {"Ccat:dark red", "dark red", false, 8},
               {"Ccat", "", false, 10}};
  for (const auto &[text, value, isNumeric, width] : cases) {
    const QRVField &field = *qrvGetArgumentField(records, text, constants);
    EXPECT_TRUE(field.isValidValue()) << text;
    EXPECT_EQ(field.getStringValue(), value);
    EXPECT_EQ(field.isNumeric(), isNumeric) << text;
    EXPECT_EQ(field.getFieldWidth(), width) << text;
    EXPECT_EQ(field.getNbValues(), -1) << text;
  }
  // Only the four constants are stored; the fields found and the texts refused before have added
  // nothing.
  EXPECT_EQ(constants.size(), std::size(cases));
}
