/*
 * Checks how a data input moves over its records, finds its fields and computes, filters and
 * counts on the way. The tests use records held in memory, whose fields show the values of the
 * current record once the input is open and a record has been read. A filter can be laid over
 * another input and then works on the same field objects. The last test follows a computation
 * through the whole life of an input by the letters that it notes.
 */
#include "QRVDataInput.h"

#include "records.h"

using testing::ElementsAre;

TEST(DataInput, MovesOverItsRecords) {
  Messages messages;
  Records records({{"1"}, {"2"}, {"3"}, {"4"}});
  const auto &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  // Before it is opened, the input has no record to give, and rewinding is an error with a
  // message.
  EXPECT_FALSE(records.getNextRecord());
  EXPECT_LT(records.rewind(), 0);
  EXPECT_EQ(messages.take(), 2049);

  EXPECT_EQ(records.open(), 0);
  EXPECT_TRUE(records.skipRecord(2));
  // A negative count succeeds and moves nothing: the next record is the third.
  EXPECT_TRUE(records.skipRecord(-1));
  EXPECT_TRUE(records.getNextRecord());
  EXPECT_EQ(number.getRealValue(), 3);
  EXPECT_EQ(records.getRecordNumber(), 3);
  // Only the fourth record is left, so skipping two fails, but skipping one still succeeds
  // afterwards.
  EXPECT_FALSE(records.skipRecord(2));
  EXPECT_TRUE(records.skipRecord(1));
  EXPECT_FALSE(records.getNextRecord());
  EXPECT_EQ(records.getState(), QRVDataInput::END_OF_DATA);

  EXPECT_EQ(records.rewind(), 0);
  EXPECT_EQ(records.getRecordNumber(), 0);
  EXPECT_TRUE(records.getNextRecord());
  EXPECT_EQ(number.getRealValue(), 1);
  records.close();
  EXPECT_FALSE(records.getNextRecord());
}

TEST(DataInput, FiltersHaveTheNumericFieldsFirst) {
  Records records;
  QRVField &job = records.add<QRVCategoricalField>("JOB", QRV_CATEGORICAL);
  auto &size = records.add<QRVNumericField>("SIZE", QRV_DISCRETE_NUMERIC);
  auto &amount = records.add<QRVNumericField>("AMOUNT", QRV_CONTINUOUS);
  auto &age = records.add<QRVNumericField>("AGE", QRV_NUMERIC);

  EXPECT_THAT(records.getFields(), ElementsAre(&job, &size, &amount, &age));
  // Within the numeric fields and within the others the order of the input is kept.
  EXPECT_THAT(QRVInputFilter(records).getFields(), ElementsAre(&size, &amount, &age, &job));
  EXPECT_FALSE(records.willHandleQueryPar());
}

TEST(DataInput, FindsFieldsByNameAndKind) {
  Records records;
  auto &text = records.add<QRVCategoricalField>("X", QRV_CATEGORICAL);
  auto &amount = records.add<QRVNumericField>("X", QRV_CONTINUOUS);
  auto &age = records.add<QRVNumericField>("AGE", QRV_NUMERIC);
  auto &flag = records.add<QRVCategoricalField>("FLAG", QRV_BINARY);
  age.setAlias("age");

  // Two fields share the name X. The plain search prefers the numeric one although the other was
  // added first, and the discrete search finds the categorical one.
  EXPECT_EQ(records.findField("X"), &amount);
  EXPECT_EQ(records.findDiscrField("X"), &text);
  // An alias is stored but not searched for.
  EXPECT_EQ(records.findField("age"), nullptr);
  EXPECT_EQ(age.getAlias(), "age");
  QRVField *any = nullptr;
  EXPECT_TRUE(records.getField("FLAG", any) && any == &flag);
  QRVNumericField *numeric = nullptr;
  EXPECT_TRUE(records.getNumericField("X", numeric));
  EXPECT_EQ(numeric, &amount);
  EXPECT_FALSE(records.getNumericField("FLAG", numeric));
  EXPECT_TRUE(amount.isOrdered() && !text.isOrdered());
  // The categorical fields come before the discrete numeric ones here, whatever the order in which
  // they were added. AGE, which is plainly numeric, counts as discrete.
  EXPECT_THAT(records.getDiscreteFields(), ElementsAre(&text, &flag, &age));
  EXPECT_THAT(records.getBinaryFields(), ElementsAre(&flag));
  EXPECT_THAT(records.getCategoricalFields(), ElementsAre(&text, &flag));
  EXPECT_THAT(records.getDiscreteNonNumericFields(), ElementsAre(&text, &flag));
  EXPECT_THAT(records.getContinuousFields(), ElementsAre(&amount));
  const QRVDataInput::Names names = {"FLAG", "NONE", "AGE", "X"};
  // The result follows the order of the names, and the unknown name is left out without a gap.
  EXPECT_THAT(records.getFields(names), ElementsAre(&flag, &age, &amount));
  EXPECT_THAT(records.getDiscreteFields(names), ElementsAre(&flag, &age, &text));
  EXPECT_THAT(records.getNumericFields(names), ElementsAre(&age, &amount));
  EXPECT_THAT(records.getContinuousFields(names), ElementsAre(&amount));
  EXPECT_THAT(records.getDiscreteNumericFields(names), ElementsAre(&age));
  EXPECT_THAT(records.getDiscreteNonNumericFields(names), ElementsAre(&flag, &text));

  // All three start out set, so that a null afterwards proves that the call cleared the places it
  // did not fill.
  QRVNumericField *continuous = &age, *discrete = &age;
  QRVCategoricalField *categorical = &flag;
  const auto places = [&] { return std::vector<QRVField *>{continuous, discrete, categorical}; };
  EXPECT_TRUE(records.getField("X", continuous, discrete, categorical));
  EXPECT_THAT(places(), ElementsAre(&amount, nullptr, nullptr));
  EXPECT_TRUE(records.getField("FLAG", continuous, discrete, categorical));
  EXPECT_THAT(places(), ElementsAre(nullptr, nullptr, &flag));
  EXPECT_FALSE(records.getField("NONE", continuous, discrete, categorical));
  QRVField *anyDiscrete = &text;
  EXPECT_TRUE(records.getField("X", continuous, anyDiscrete));
  EXPECT_TRUE(continuous == &amount && !anyDiscrete);
  EXPECT_TRUE(records.getField("AGE", continuous, anyDiscrete));
  EXPECT_TRUE(!continuous && anyDiscrete == &age);

  Messages messages;
  // Each field is bound once, in the order added: the first X takes the text, the second the
  // amount, and nothing is left for the third, which gives null and a message.
  EXPECT_THAT(records.bindFields({"X", "X", "X"}), ElementsAre(&text, &amount, nullptr));
  EXPECT_EQ(messages.take(), 2009);

  auto &many = records.addField(std::make_unique<QRVMultiNumericField>("MANY"));
  EXPECT_THAT(records.getMultiValuedFields(), ElementsAre(&many));
}

TEST(DataInput, TakesMissingValuesAsValidOnRequest) {
  auto records = std::make_unique<Records>(std::vector<std::vector<Records::Value>>{{std::nullopt}});
  const auto &number = records->add<QRVNumericField>("N", QRV_NUMERIC);
  // The plain pointer is taken before the filter becomes the owner. It and the reference to the
  // field stay valid because the records themselves do not move.
  QRVDataInput *source = records.get();
  QRVInputFilter filter(std::move(records));
  EXPECT_EQ(filter.getLowerLevelInput(), source);
  EXPECT_EQ(filter.getInputType(), QRVDataInput::INPUT_FILTER);
  EXPECT_EQ(source->getLowerLevelInput(), nullptr);
  filter.open();
  filter.getNextRecord();
  EXPECT_EQ(number.getIndexValue(), QRVField::MissingValue);
  // The switch acts on the record already read, without reading it again: its missing value
  // becomes valid with index 0.
  filter.allValuesAreValid(true);
  EXPECT_TRUE(number.isValidValue());
  EXPECT_EQ(number.getIndexValue(), 0);
}

namespace {

// Ten times another field. It notes a letter for each state that it is told.
struct Tenfold : QRVComputation<double> {
  Tenfold(const QRVField &field, bool seesAll, std::string &letters)
      : argument(field), nonLocal(seesAll), told(letters) {}
  bool eval(double &result, QRV_ComputationState state) override {
    // The state is the index into the letters, so their order must match the values of the
    // enumeration: o on opening, r for a record, x for one that the filter rejected, w on
    // rewinding and c on closing.
    told += "orxwc"[state];
    result = 10 * argument.getRealValue();
    // Only a call for a record yields a valid value; in the other states there is just the letter
    // to note.
    return state == QRV_COMPUTE_RECORD;
  }
  // A computation that is not local has to see skipped records too, and is told of rejected ones.
  bool isNonLocal() const override { return nonLocal; }

  const QRVField &argument;
  bool nonLocal;
  std::string &told;
};

struct IsNot20 : QRVRecordCondition {
  explicit IsNot20(const QRVField &tested) : field(tested) {}
  bool eval() const override { return field.getRealValue() != 20; }
  const QRVField &field;
};

}  // namespace

TEST(DataInput, ComputesFieldsBeforeItFiltersAndCountsRecords) {
  // With a filter, skipping and the maximum count only accepted records. Of 10 to 50 the 20 is
  // rejected, so skipping two passes over 10 and 30, and a maximum of 3 ends after 40. The local
  // computation is then called for four records, as the filter needs its value. Without a filter,
  // skipped records are computed only for the one that is not local, which gives five times r
  // instead of three.
  const struct {
    bool isNonLocal, hasFilter;
    long maximum;
    std::vector<double> values;  // after the first two records are skipped
    const char *told;
  } cases[] = {
      {false, false, -1, {30, 40, 50}, "orrrwc"},
      {true, false, -1, {30, 40, 50}, "orrrrrwc"},
      {false, true, 3, {40}, "orrrrwc"},
      {true, true, -1, {40, 50}, "orrxrrrwc"},
      {false, false, 1, {}, "owc"},
      {false, false, 0, {}, "owc"},
  };
  for (const auto &[isNonLocal, hasFilter, maximum, values, told] : cases) {
    SCOPED_TRACE(told);
    Records records({{"1"}, {"2"}, {"3"}, {"4"}, {"5"}});
    const auto &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
    std::string letters;
    auto field = std::make_unique<QRVNumericField>("TENFOLD");
    field->setComputation(std::make_unique<Tenfold>(number, isNonLocal, letters));
    records.addComputedField(std::move(field));
    // N is read and not computed, so this search does not find it.
    EXPECT_EQ(records.findComputedField("N"), nullptr);
    const QRVField &computed = *records.findComputedField("TENFOLD");
    if (hasFilter) records.setRecordFilter(std::make_unique<IsNot20>(computed));
    // A maximum of -1 sets no limit, while with 0 even skipping fails.
    records.setMaxNbRecords(maximum);

    records.open();
    EXPECT_EQ(records.skipRecord(2), maximum != 0);
    // A computed value that is not valid would show up here as -1.
    std::vector<double> read;
    while (records.getNextRecord()) read.push_back(computed.isValidValue() ? computed.getRealValue() : -1);
    EXPECT_EQ(read, values);
    EXPECT_EQ(records.getState(), QRVDataInput::END_OF_DATA);
    records.rewind();
    records.close();
    // The second call has no effect on the computation: c is noted once.
    records.close();
    EXPECT_EQ(letters, told);
  }
}
