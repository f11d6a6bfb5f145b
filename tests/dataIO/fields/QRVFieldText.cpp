/*
 * Reads field definitions from text and writes them in two forms, one with keywords and one with
 * bare numbers. Reading takes two steps: qrvReadFieldParams gets the type and the cardinality, and
 * qrvReadField then builds the field from the rest. The helpers join these steps and put the
 * declaration back in front of the keyword form, so that a text can be compared with what was read
 * from it.
 */
#include "QRVFieldText.h"

#include <sstream>

#include "QRVDNameMapping.h"
#include "dataIO/records.h"

namespace {

// Of a text that begins with the declaration; null after a failure.
std::unique_ptr<QRVField> readField(QRVBuffer &in) {
  QRV_FieldType type;
  QRV_Cardinality cardinality;
  if (qrvReadFieldParams(in, type, cardinality) < 0) return nullptr;
  std::unique_ptr<QRVField> field = qrvReadField(in, "F", type, nullptr);
  if (field) field->setCardinality(cardinality);
  return field;
}

std::string parForm(const QRVField &field, bool noNameMapping = false) {
  std::ostringstream out;
  out << qrvFieldTypeWord(field.getFieldType()) << ' ' << qrvCardinalityWord(field.getCardinality());
  field.writeFieldParFormat(out, noNameMapping);
  return out.str();
}

std::string mnbForm(const QRVField &field) {
  std::ostringstream out;
  field.writeFieldMnbFormat(out);
  return out.str();
}

}  // namespace

TEST(FieldText, WritesWhatItHasRead) {
  const struct {
    std::string par;
    const char *mnb;
  } cases[] = {
      {"num single\n", "4 0 0 0 0 0 12 0 0 0\n0\n0\n0\n"},
      {"cont single bucket-limits  3 1 2 1234567.5 width-unit nice-stand-dev\n",
       "1 0 0 0 0 4 12 0 0 0\n3 1 2 1234567.5\n0\n0\n"},
      {"cont multiple precision 6 cycle-length 24 cycle-begin 1 bucket-width 0.1\n",
       "1 24 1 0 0.1 0 6 0 0 1\n0\n0\n0\n"},
      {"num single nb-buckets 5 lowest-highest-limits -1 1e+06\nvalue-range 2\n0.5\n7\n",
       "4 0 0 5 0 0 12 -1 1e+06 0\n0\n2\n0.5\n7\n0\n"},
      {"cont single bucket-width 0.30000000000000004\n", "1 0 0 0 0.30000000000000004 0 12 0 0 0\n0\n0\n0\n"},
      {"discr-num single\nvalue-range 1\n3\n", "2 0 0 0 0 0 12 0 0 0\n0\n1\n3\n0\n"},
      {"cat single\nvalue-range 2\n a b \n\n", "0 0 0 0 0 0 0 0 0 0\n0\n2\n a b \n\n0\n"},
  };
  // The first line of the number form holds type, cycle length, cycle begin, number of buckets,
  // bucket width, width unit, precision, lowest and highest limit, and cardinality. Thus
  // cycle-length 24 and cycle-begin 1 give "1 24 1". Then come the bucket limits and the value
  // range, each led by its count, and a 0 or 1 for the name mapping.
  for (const auto &[par, mnb] : cases) {
    // The extra word shows whether reading stops exactly at the end of the field. This matters
    // most for value ranges, whose lines may be blank or empty.
    std::istringstream stream(par + "next");
    QRVBuffer in(stream);
    const std::unique_ptr<QRVField> field = readField(in);
    ASSERT_TRUE(field) << par;
    EXPECT_EQ(parForm(*field), par);
    EXPECT_EQ(mnbForm(*field), mnb);
    EXPECT_EQ(in.readToken(), "next") << par;
  }
}

TEST(FieldText, LeavesWhatIsOutOfPlaceAndCountsInTheBucketsThatItRead) {
  std::istringstream stream("cont single bucket-width 2 nb-buckets 5");
  QRVBuffer in(stream);
  const std::unique_ptr<QRVField> field = readField(in);
  // A keyword that comes after its place is not an error; it stays in the input for the next
  // reader.
  EXPECT_EQ(in.readToken(), "nb-buckets");
  auto &number = static_cast<QRVNumericField &>(*field);
  field->initStatistics();
  for (const double value : {3, 7}) {
    number.setValue(value);
    field->updateStatistics();
  }
  field->completeStatistics();
  // The limits are multiples of the width 2 that enclose both values: 3 lies between 2 and 4, and
  // 7 between 6 and 8.
  EXPECT_THAT(number.getContStatistics()->getListedLimits(), testing::ElementsAre(2, 4, 6, 8));
}

TEST(FieldText, GivesABinaryFieldItsRangeAndNamesItsMapping) {
  std::istringstream stream("bin single");
  QRVBuffer in(stream);
  const std::unique_ptr<QRVField> field = readField(in);
  auto names = std::make_unique<Records>();
  names->add<QRVCategoricalField>("CODE", QRV_CATEGORICAL);
  names->add<QRVCategoricalField>("NAME", QRV_CATEGORICAL);
  short rc = 0;
  const QRVDNameMapping mapping(rc, std::move(names), "CODE", "NAME");
  field->setNameMapping(&mapping);
  // A binary field without a value range gets the values 0 and 1. The flag leaves out the
  // mapping's name.
  EXPECT_EQ(parForm(*field, true), "bin single\nvalue-range 2\n0\n1\n");
  EXPECT_EQ(parForm(*field), "bin single\nvalue-range 2\n0\n1\nname-mapping RECORDS\n");
  EXPECT_THAT(mnbForm(*field), testing::EndsWith("\n2\n0\n1\n1\nRECORDS\n"));
}

TEST(FieldText, RefusesWhatCannotBeRight) {
  Messages messages;
  const std::pair<const char *, int32_t> cases[] = {
      {"real single", 2002},
      {"num twice", 2002},
      {"num single precision x", 2001},
      {"num single cycle-length -1", 1290},
      {"num single bucket-width -1", 1291},
      {"num single nb-buckets -1", 1292},
      {"num single lowest-highest-limits 2 1", 1293},
      {"num single lowest-highest-limits -1e308 1e308", 2001},
      {"num single width-unit yards", 2002},
      {"cont single bucket-limits 999999999999 1 2", 2001},
      {"bin single value-range 3\na\nb\nc\n", 2085},
      {"cat single value-range 2\na\n", 2006},
      {"num single value-range 999999999999\n1\n", 2006},
  };
  // Either step of reading may fail; both end in a null field and one message. A value range whose
  // count exceeds the lines that follow gives 2006, however large the count is.
  for (const auto &[text, message] : cases) {
    std::istringstream stream(text);
    QRVBuffer in(stream);
    EXPECT_FALSE(readField(in)) << text;
    EXPECT_EQ(messages.take(), message) << text;
  }
}
