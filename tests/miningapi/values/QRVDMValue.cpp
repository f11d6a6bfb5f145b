// What only callers in C++ see of the values: several operations on one object. The operations themselves are
// tested from SQL.
#include "QRVDMClasTestTask.h"
#include "QRVDMLogicalDataSpec.h"
#include "QRVDMMiningData.h"
#include "QRVDMMiningSettings.h"
#include "QRVDMMiningTask.h"
#include "QRVTrace.h"
#include "messaging/messaging.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// Column A has the alias X and B has itself as alias, so searches by name and by alias give
// different answers. The explicit end tags are those that a value writes, which lets tests compare
// whole texts.
const std::string data =
    R"(<MiningData tableName="T"><Column alias="X" name="A" sqlType="INTEGER"></Column><Column alias="B" name="B"></Column></MiningData>)";
const std::string fields =
    R"(<LogicalDataSpec><MiningField name="X" type="numerical"></MiningField></LogicalDataSpec>)";
// Names field X and two matrices, but has no element for a mining function such as the
// ClasSettings below.
const std::string settings =
    "<MiningSettings>" + fields +
    R"(<CategoryMatrix name="m"/><CategoryMatrix name="n"/><FieldUsageEntry field="X"/></MiningSettings>)";
const std::string completeSettings =
    "<MiningSettings>" + fields + "<ClasSettings></ClasSettings></MiningSettings>";

class ValueTest : public testing::Test {
protected:
  ValueTest() { setenv("QRV_JW_ERRORFILE", "NONE", true); }
  // Takes the variable back, so that later tests in the same process do not inherit it.
  ~ValueTest() override { unsetenv("QRV_JW_ERRORFILE"); }

  template <class Value>
  std::unique_ptr<Value> parsed(const std::string &xml) {
    // An unknown element is only a warning and parse still returns 0, so tests of warnings can use
    // this helper too.
    auto value = std::make_unique<Value>(rc, call, xml);
    EXPECT_EQ(value->parse(), 0);
    return value;
  }
  // The message with which a question is refused while the value is text.
  template <class Value>
  int32_t refusalOf(auto question, auto... arguments) {
    // The value is const and is not parsed here, so it still holds only its text when the question
    // comes. A question that is answered gives 0, which the comparison with 1111 catches.
    const Value value(rc, call, "<DataMining/>");
    (value.*question)(arguments...);
    return value.getStatus() < 0 ? value.getErrorMsgId() : 0;
  }
  static std::string textOf(QRVDMValue &value) { return value.buildXml().value().text.c_str(); }

  // Has to stand before call, since members are initialized in this order and the constructor of
  // call takes it. The constructors in the tests set it again, so it tells of the latest one.
  short rc = 0;
  QRVDMValue call{rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", ""};
};

TEST_F(ValueTest, RefusesQuestionsWhileItIsText) {
  using Data = QRVDMMiningData;
  using Spec = QRVDMLogicalDataSpec;
  using Settings = QRVDMMiningSettings;
  using Task = QRVDMMiningTask;
  using TestTask = QRVDMClasTestTask;
  // Each entry calls one question with the arguments that follow it. Collecting the numbers first
  // shows all answers at once when one differs.
  const std::vector<int32_t> messages = {refusalOf<Data>(&Data::getNOColumns),
                                         refusalOf<Data>(&Data::getColumnName, 1),
                                         refusalOf<Data>(&Data::getFldAlias, "A"),
                                         refusalOf<Data>(&Data::genLogDataSpec),
                                         refusalOf<Data>(&Data::test),
                                         refusalOf<Spec>(&Spec::getNOFields),
                                         refusalOf<Spec>(&Spec::getFldOutlLimLo, "A"),
                                         refusalOf<Spec>(&Spec::getFldNmp, "A"),
                                         refusalOf<Spec>(&Spec::getNmpValCol, "A"),
                                         refusalOf<Spec>(&Spec::getTaxName, 1),
                                         refusalOf<Spec>(&Spec::getTaxMapType, "A", 1),
                                         refusalOf<Settings>(&Settings::getExecTime),
                                         refusalOf<Settings>(&Settings::getCmxName, 1),
                                         refusalOf<Settings>(&Settings::getCmxTable, "A"),
                                         refusalOf<Settings>(&Settings::getFldWeight, "A"),
                                         refusalOf<Task>(&Task::getTrainData),
                                         refusalOf<Task>(&Task::getErrorTable),
                                         refusalOf<Task>(&Task::test),
                                         refusalOf<TestTask>(&TestTask::getClasMdlID),
                                         refusalOf<TestTask>(&TestTask::getClasTestData)};
  EXPECT_THAT(messages, testing::Each(1111));

  Settings text(rc, call, settings);
  // Writing is refused like the questions are: there is nothing to build from before the text is
  // parsed.
  EXPECT_FALSE(text.buildXml());
  EXPECT_EQ(text.getErrorMsgId(), 1111);
  EXPECT_TRUE(text.getErrorMsg().view().starts_with("E 1111: "));
}

TEST_F(ValueTest, ParsesForAChangeAndKeepsTheTextThatItWrites) {
  QRVDMMiningData value(rc, call, data);
  // The value is still text here. The change parses it first, so the new clause joins the table
  // name and the columns that are already there.
  ASSERT_EQ(value.setWhereClause("A>1"), 0);
  EXPECT_THAT(textOf(value), HasSubstr(R"(tableName="T" whereClause="A&gt;1"><Column)"));
  // Parses the text that was just built and not the original one, or the clause would be lost. The
  // escaped &gt; has to come back as the plain character.
  ASSERT_EQ(value.parse(), 0);
  EXPECT_EQ(value.getWhereClause(), "A>1");

  QRVDMMiningSettings broken(rc, call, "<DataMining");
  // The change needs a parse, so its failure is reported as the failure of the change.
  EXPECT_LT(broken.setExecTime(5), 0);
  EXPECT_EQ(broken.getErrorMsgId(), 1180);
}

TEST_F(ValueTest, WarnsOfTheFirstElementThatItDoesNotKnow) {
  const auto messageOf = [](const auto &value) {
    // A warning fills the message but leaves the status at 0, so callers that look only at the
    // status go on.
    EXPECT_EQ(value->getStatus(), 0);
    return std::string(value->getErrorMsg().c_str());
  };
  // Colum, Inner and Other are all unknown. Only Colum, the first in the document, may be told.
  const std::string misspelt =
      "<MiningData tableName='T'><Colum name='A'><Inner/></Colum><Column name='B'/><Other/></MiningData>";
  const std::string misspeltField = "<LogicalDataSpec><Field name='A'/></LogicalDataSpec>";
  const std::string warning = "W 1184: An unknown element was ignored: ";
  EXPECT_EQ(messageOf(parsed<QRVDMMiningData>(misspelt)), warning + "Colum");
  // Element names are compared with their case, and that holds for the outermost element too.
  EXPECT_EQ(messageOf(parsed<QRVDMMiningData>("<Miningdata/>")), warning + "Miningdata");
  EXPECT_EQ(messageOf(parsed<QRVDMLogicalDataSpec>(misspeltField)), warning + "Field");
  EXPECT_EQ(messageOf(parsed<QRVDMMiningSettings>("<MiningSettings><Rules/></MiningSettings>")),
            warning + "Rules");
  EXPECT_EQ(messageOf(parsed<QRVDMMiningTask>("<MiningTask>" + misspelt + "</MiningTask>")),
            warning + "Colum");
  EXPECT_EQ(messageOf(parsed<QRVDMMiningData>(data)), "");

  const auto given = parsed<QRVDMMiningSettings>(settings);
  // The settings themselves hold no unknown element. The warning comes from the data spec that is
  // handed in, and it has to reach the settings object.
  EXPECT_EQ(given->useDataSpec(QRVDMXml{misspeltField}), 0);
  EXPECT_EQ(messageOf(given), warning + "Field");
}

TEST_F(ValueTest, TellsOnlyOfItsLastOperation) {
  const auto value = parsed<QRVDMMiningData>(data);
  // The data has two columns, so position 9 is out of range and the status turns negative.
  EXPECT_FALSE(value->getColumnName(9));
  EXPECT_LT(value->getStatus(), 0);
  // A clause that is not there gives no value and message 1103, but status 0: the failure of the
  // call before must not linger.
  EXPECT_FALSE(value->getWhereClause());
  EXPECT_EQ(value->getStatus(), 0);
  EXPECT_EQ(value->getErrorMsgId(), 1103);
  EXPECT_EQ(value->setFldAlias("A", "Y"), 0);
  // A change that succeeds clears the message as well, and the SQLSTATE is back at 00000.
  EXPECT_EQ(value->getExternalMsgId(), "00000");
}

TEST_F(ValueTest, TakesAnotherTextAndAnEmptyOneForItsBlankElement) {
  const auto value = parsed<QRVDMMiningData>(data);
  // Throws away the two parsed columns and makes the value text again. Questions are then refused
  // with 1111 and a count of 0, yet the value can be written, as its blank element.
  value->setXml("");
  EXPECT_EQ(value->getNOColumns(), 0);
  EXPECT_EQ(value->getErrorMsgId(), 1111);
  EXPECT_EQ(textOf(*value), "<DataMining><MiningData></MiningData></DataMining>");

  QRVDMLogicalDataSpec spec(rc, call, fields);
  spec.setXml("");
  EXPECT_EQ(textOf(spec), "<DataMining><LogicalDataSpec></LogicalDataSpec></DataMining>");
  // An empty text given to the constructor cannot be parsed as a task, while the same text given
  // to setXml stands for a blank one.
  QRVDMMiningTask task(rc, call, "");
  EXPECT_LT(task.parse(), 0);
  task.setXml("");
  EXPECT_EQ(textOf(task), "<DataMining><MiningTask></MiningTask></DataMining>");
  QRVDMClasTestTask test(rc, call, "");
  // A test task has no blank form: even after setXml the parse fails, with 1102.
  test.setXml("");
  EXPECT_LT(test.parse(), 0);
  EXPECT_EQ(test.getErrorMsgId(), 1102);
}

TEST_F(ValueTest, TestTellsIncompleteValuesFromThoseThatNameWhatIsNotThere) {
  // The result is 0 for a complete value, 1 when it refers to something that is not at hand, and
  // -2 when it is incomplete.
  EXPECT_EQ(parsed<QRVDMMiningData>(data)->test(), 0);
  EXPECT_EQ(parsed<QRVDMMiningData>("<MiningData/>")->test(), -2);
  EXPECT_EQ(parsed<QRVDMLogicalDataSpec>("")->test(), -2);
  // Field X alone has no data to belong to and gives 1. With the data beside it in the next line X
  // is the alias of column A, and the result is 0.
  EXPECT_EQ(parsed<QRVDMLogicalDataSpec>(fields)->test(), 1);
  EXPECT_EQ(parsed<QRVDMLogicalDataSpec>("<DataMining>" + data + fields + "</DataMining>")->test(), 0);
  EXPECT_EQ(parsed<QRVDMMiningSettings>(settings)->test(), -2);
  // Its field X has no data beside it either, so settings that are otherwise complete give 1.
  EXPECT_EQ(parsed<QRVDMMiningSettings>(completeSettings)->test(), 1);
}

TEST_F(ValueTest, SettingsOfNoMiningFunctionAllowNoUsageType) {
  const auto value = parsed<QRVDMMiningSettings>(
      "<MiningSettings>" + fields + R"(<FieldUsageEntry field="X" usageType="active"/></MiningSettings>)");
  EXPECT_FALSE(value->isValidUsageType(1));
  // The usage type stands in the text, but with no mining function to judge it by the answer is
  // -1.
  EXPECT_EQ(value->getFldUsageType("X"), -1);
}

TEST_F(ValueTest, EachClassTracesItsParseInItsOwnWay) {
  const Folder folder;
  setenv("QRV_JW_TRACELEVEL", "ALL", true);
  // The type_identity argument carries the class into the lambda, since a lambda's template
  // argument is awkward to name in a call.
  const auto traceOf = [&]<class Value>(std::type_identity<Value>, const char *file, const std::string &xml) {
    setenv("QRV_JW_TRACEFILE", std::string(folder / file).c_str(), true);
    parsed<Value>(xml);
    // Ends the trace before the file is read, and lets the next parse start one under its own file
    // name.
    QRVTrace::exit();
    return contentOf(folder / file);
  };
  EXPECT_THAT(traceOf(std::type_identity<QRVDMLogicalDataSpec>(), "spec", fields), HasSubstr(fields));
  // The data writes no return code of its parse, while the test task in the next check, which
  // contains the same data, writes two.
  EXPECT_THAT(traceOf(std::type_identity<QRVDMMiningData>(), "data", data), Not(HasSubstr("Parse rc")));
  EXPECT_THAT(
      traceOf(std::type_identity<QRVDMClasTestTask>(), "test", "<ClasTestTask>" + data + "</ClasTestTask>"),
      AllOf(testing::ContainsRegex("Parse rc=: 0\n.*Parse rc=: 0\n"), Not(HasSubstr("task control"))));
  EXPECT_THAT(traceOf(std::type_identity<QRVDMMiningTask>(), "task", "<MiningTask/>"),
              HasSubstr("no task control found "));
  // Without this, tests that run later in the process would go on tracing.
  unsetenv("QRV_JW_TRACEFILE");
  unsetenv("QRV_JW_TRACELEVEL");
}

TEST_F(ValueTest, CopesWithoutItsErrorObject) {
  // The using declaration makes terminate callable from the test.
  struct Ended : QRVDMValue {
    using QRVDMValue::QRVDMValue;
    using QRVDMValue::terminate;
  } value(rc, call, "<DataMining");
  EXPECT_NE(value.createConverter("1252", false), nullptr);
  EXPECT_EQ(value.setProgressTable("P"), 0);
  EXPECT_EQ(value.setErrorTable("E"), 0);
  value.terminate();
  // After terminate there is nowhere to keep a message: calls fail by their return value alone,
  // and the message number stays 0.
  EXPECT_EQ(value.setErrorTable("E"), -2);
  EXPECT_EQ(value.init(), -2);
  EXPECT_EQ(value.getConverter(), nullptr);
  EXPECT_LT(value.parse(), 0);
  EXPECT_EQ(value.getErrorMsgId(), 0);
}

TEST_F(ValueTest, FindsPositions) {
  const auto columns = parsed<QRVDMMiningData>(data);
  // Adds a third column with a name but no alias, straight into the parsed objects.
  columns->openMiningData().column.add().name.set("C");
  EXPECT_EQ(columns->findCol("B"), 2);
  // Positions count from 1. A column with an alias is found only by that alias, so A is not found,
  // while C has none and is found by its name.
  EXPECT_EQ(columns->findAlias("X"), 1);
  EXPECT_EQ(columns->findAlias("A"), std::nullopt);
  EXPECT_EQ(columns->findAlias("C"), 3);

  const auto how = parsed<QRVDMMiningSettings>(settings);
  EXPECT_EQ(how->getCmxPosition("n"), 2);
  EXPECT_EQ(how->getLogicalDataSpec().miningField.get().size(), 1);
  EXPECT_TRUE(how->openLogicalDataSpec().miningField.get().empty());  // not the one within the settings
  // Matrix names are compared with their case, so N does not find n and raises 1244.
  EXPECT_EQ(how->getCmxPosition("N"), std::nullopt);
  EXPECT_EQ(how->getErrorMsgId(), 1244);
  EXPECT_EQ(how->getNOFldUsageEntries(), 1);
  EXPECT_EQ(how->findFldUsageEntry("X"), 1);
  EXPECT_EQ(how->findMiningField("Y"), std::nullopt);

  const auto spec = parsed<QRVDMLogicalDataSpec>(fields);
  spec->openLogicalDataSpec().miningField.add().name.set("Y");
  // The field added behind X is found at the next position, 2.
  EXPECT_EQ(spec->findFld("Y"), 2);
}

TEST_F(ValueTest, SettingsRefuseToHandOutAnElementThatTheyLack) {
  const auto how = parsed<QRVDMMiningSettings>("");
  // No matrices is a proper answer, 0 with status 0. Asking below for the data spec that is
  // missing gives an empty one and message 1232.
  EXPECT_EQ(how->getNOCmx(), 0);
  EXPECT_EQ(how->getStatus(), 0);
  EXPECT_FALSE(how->getMiningSettings().logicalDataSpec.contains());
  EXPECT_EQ(how->getErrorMsgId(), 1232);
}

TEST_F(ValueTest, ABuildTaskIsMadeOfObjects) {
  const auto train = parsed<QRVDMMiningData>(data), none = parsed<QRVDMMiningData>("");
  const auto how = parsed<QRVDMMiningSettings>(completeSettings);
  QRVDMMiningTask task(rc, call, *train, *how);
  ASSERT_EQ(rc, 0);
  // The task writes the texts of both objects unchanged, one behind the other.
  EXPECT_EQ(textOf(task),
            "<DataMining><MiningTask>" + data + completeSettings + "</MiningTask></DataMining>");
  EXPECT_LT(task.test(), 0);  // it has no training data

  // 3 is not a kind of mining that defTask accepts, so it returns -3.
  EXPECT_EQ(task.defTask(*train, *train, *how, 3), -3);
  // The same data goes in as training and as validation data, so only the name validData, given by
  // the task, tells the two apart.
  EXPECT_EQ(task.defTask(*train, *train, *how, QRVDMMiningTask::CLASSIFICATION), 0);
  EXPECT_EQ(task.findMiningData("validData"), 1);
  // Rules take no validation data: the second object is ignored and what the call before had set
  // is replaced, which leaves one.
  EXPECT_EQ(task.defTask(*train, *train, *how, QRVDMMiningTask::RULES), 0);
  EXPECT_EQ(task.getMiningData().size(), 1u);
  // The chosen kind adds no settings of its own to the text.
  EXPECT_THAT(textOf(task), Not(HasSubstr("RuleSettings")));
  EXPECT_LT(task.defTask(*train, *none, *parsed<QRVDMMiningSettings>(""), QRVDMMiningTask::RULES), 0);
  EXPECT_EQ(task.getErrorMsgId(), 1264);

  // A constructor has no return value, so the failure over data without a table shows in rc.
  const QRVDMMiningTask withoutData(rc, call, *none, *how);
  EXPECT_LT(rc, 0);
}

TEST_F(ValueTest, ATestTaskIsMadeOfDataAndAModel) {
  QRVDMClasTestTask task(rc, call, *parsed<QRVDMMiningData>(data));
  ASSERT_EQ(rc, 0);
  // The task derives its fields from the data. Column B has no SQL type and still becomes a
  // numerical field.
  EXPECT_THAT(textOf(task), HasSubstr(R"(<MiningField name="B" type="numerical">)"));
  EXPECT_LT(task.test(), 0);
  // Data alone does not make a test complete. Once setInputModel has named a model, the same test
  // gives 0.
  EXPECT_EQ(task.getErrorMsgId(), 1268);
  ASSERT_EQ(task.setInputModel("TREES", "MODEL", "ID", "a<b"), 0);
  EXPECT_EQ(task.test(), 0);
  // The identifier comes back as it was given, without the escaping that XML needs for its
  // character.
  EXPECT_EQ(task.getClasMdlID(), "a<b");

  const QRVDMMiningData text(rc, call, data);
  const QRVDMClasTestTask ofText(rc, call, text);
  EXPECT_LT(rc, 0);
  // The data was never parsed, so it refuses. Its message stays with the data object, while rc
  // tells the caller of the constructor.
  EXPECT_EQ(text.getErrorMsgId(), 1111);
}

}  // namespace
