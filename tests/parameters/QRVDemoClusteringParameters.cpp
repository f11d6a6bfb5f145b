/*
 * Feeds clustering tasks, written as XML, to QRVDemoClusteringParameters and compares the fields,
 * cursors, trace and messages that result. The constructor reads the task against real tables and
 * reports through rc, where negative means failure; checkParameters() comes second and may still
 * refuse or mend what was read. Most variants are made from the complete task cvTask by replacing
 * a piece of its text, and messagesOf() runs such a variant through both steps and collects what
 * the error log got. Changing cvTask or the rows of the fixture therefore changes the expected
 * values throughout.
 */
#include "QRVDemoClusteringParameters.h"

#include "QRVStatisticsFilter.h"
#include "QRVUDiagnostics.h"
#include "dataIO/texts.h"
#include "messaging/messaging.h"
#include "results/pmml.h"

using testing::ElementsAre;

namespace {

// Every kind of setting once. The cases below change a part of it.
const std::string cvTask = R"(
<DataMining type="DM_Task">
 <MiningTask trainData="people" validData="others">
  <MiningData name="people" tableName="PEOPLE" whereClause="AGE_COL &lt; 90 ">
   <Column name="INCOME" alias="INCOME"/>
   <Column name="AGE_COL " alias="age"/>
   <Column name="JOB" alias="JOB"/>
   <Column name="SEX" alias="SEX"/>
  </MiningData>
  <MiningData name="others" tableName="PEOPLE">
   <Column name="INCOME" alias="age"/>
   <Column name="AGE_COL" alias="INCOME"/>
   <Column name="JOB" alias="JOB"/>
   <Column name="SEX" alias="SEX"/>
  </MiningData>
  <MiningSettings desiredExecutionTime="30.0" minPercentData="50"
                  powerOptions="-x 1 -QRV_MAX_DISCR_COUNT 20 -QRV_WORKING_DIRECTORY /tmp/a&amp;amp;b -y">
   <LogicalDataSpec>
    <NameMapping name="jobs" tableName="JOBS" valueCol="CODE" displayValueCol="NAME"/>
    <MiningField name="age" type="numerical">
     <NumericalProperties lowerBound="0" upperBound="100"/>
    </MiningField>
    <MiningField name="JOB" type="categorical"><CategoricalProperties nameMapping="jobs"/></MiningField>
    <MiningField name="SEX" type="categorical"/>
    <MiningField name="INCOME" type="numerical"/>
   </LogicalDataSpec>
   <CategoryMatrix name="alike">
    <MiningCategories>b n "b b"</MiningCategories>
    <Matrix kind="symmetric" diagDefault="1"><MatCell row="2" col="0">0.5</MatCell></Matrix>
   </CategoryMatrix>
   <CategoryMatrix name="table">
    <CategoryTable tableName="ALIKE" actualValueCol="A" predictedValueCol="B" weightCol="W"/>
   </CategoryMatrix>
   <ClusSettings maxNumberOfClusters="9"><DemClusSettings similarityThreshold="0.7"/></ClusSettings>
   <FieldUsageEntry field="JOB" usageType="active">
    <FieldUsageClus similarityMatrix="alike"><FieldUsageDemClus valueWeighting="compLog"/></FieldUsageClus>
   </FieldUsageEntry>
   <FieldUsageEntry field="age" outlierTreatment="asExtreme" weight="2.5">
    <FieldUsageClus similarityScale="10"/>
   </FieldUsageEntry>
   <FieldUsageEntry field="SEX" usageType="supplementary"/>
   <FieldUsageEntry field="INCOME" weight="nan"/>
  </MiningSettings>
 </MiningTask>
</DataMining>)";

struct Change {
  std::string_view part, replacement;
};

class ClusteringParametersTest : public MessagingTest {
protected:
  ClusteringParametersTest() {
    // The rows are chosen for the tests below: age 95 falls to the where clause of the training
    // data, the missing income shows how a null is read, PHOTO has a type that cannot be read as a
    // number, and ALIKE has a row without its second category.
    for (const char *statement : {
             "CREATE TABLE PEOPLE (AGE_COL INTEGER, INCOME DOUBLE, JOB CHAR(4), SEX CHAR(1), PHOTO BLOB)",
             "INSERT INTO PEOPLE VALUES (34, 2000, 'b', 'f', NULL), (95, 900, 'n', 'm', NULL), "
             "(61, NULL, 'b', 'f', NULL)",
             "CREATE TABLE JOBS (CODE CHAR(4), NAME VARCHAR(20))",
             "INSERT INTO JOBS VALUES ('b', 'baker'), ('n', 'nurse')",
             "CREATE TABLE ALIKE (A CHAR(4), B CHAR(4), W DOUBLE)",
             "INSERT INTO ALIKE VALUES ('b', 'n', 0.25), ('b', NULL, 1)",
         })
      database.run(statement);
    start();
  }

  // Reads and checks a task. The result is what it raises, as the error log has it.
  std::vector<std::string> messagesOf(const std::string &task, short expected) {
    // Opening with trunc empties the log, so that the lines read below come from this task and not
    // from an earlier one in the same test.
    std::ofstream(errorLog, std::ios::trunc).flush();
    short rc = 0;
    QRVDemoClusteringParameters parameters(rc, task, connection);
    // The check runs after a warning too, and its result replaces that of the constructor. An
    // expected 0 together with warnings therefore means that the check itself had nothing to
    // report.
    if (rc >= 0) rc = parameters.checkParameters();
    EXPECT_EQ(rc, expected);
    std::vector<std::string> messages;
    std::ifstream log(errorLog);
    for (std::string line; std::getline(log, line);) {
      if (!line.starts_with("E ") && !line.starts_with("W ")) continue;
      const std::string schema = " " + database.schema() + ".";  // the user's name
      // The schema differs from one database user to another, so it is replaced to let the
      // expected texts be fixed. The blank and the dot around it keep other words that contain the
      // name unchanged. A message that gives a table without schema, such as .JOBS, stays as it
      // is.
      if (const size_t position = line.find(schema); position != line.npos)
        line.replace(position, schema.size(), " USER.");
      messages.push_back(line);
    }
    return messages;
  }

  QRVHRXDatabaseDescrCS connection{QRVHRXDatabaseDescrCS::ofCaller};
};

TEST_F(ClusteringParametersTest, ATaskBecomesWhatItsEngineNeeds) {
  short rc = 0;
  QRVDemoClusteringParameters parameters(rc, cvTask, connection);
  ASSERT_EQ(rc, 0) << contentOf(errorLog);
  EXPECT_EQ(parameters.checkParameters(), 0) << contentOf(errorLog);

  // The values come in the order of the mining fields, age, JOB, SEX and INCOME, not in that of
  // the columns. The row with age 95 is missing because of AGE_COL < 90, and a null is shown as a
  // dash.
  EXPECT_EQ(pass(*parameters.getDataCursor()), "34,b,f,2000 61,b,f,-");
  // The validation data swaps two aliases, so the column INCOME fills the field age and comes
  // first: 2000,b,f,34. It has no where clause, so the row with 95 is there. Fields are matched by
  // alias, not by column name.
  EXPECT_EQ(pass(*parameters.ivValidationCursor), "2000,b,f,34 900,n,m,95 -,b,f,61");

  EXPECT_EQ(parameters.ivDesiredExecutionTime, 30);
  EXPECT_EQ(parameters.ivMinPercentData, 50);
  // The path is decoded twice: &amp;amp; becomes &amp; in the XML reader and & afterwards. The
  // options -x and -y are kept in the text without a complaint, while the two that follow are also
  // taken out into members of their own.
  EXPECT_EQ(parameters.ivPowerOptions, "-x 1 -QRV_MAX_DISCR_COUNT 20 -QRV_WORKING_DIRECTORY /tmp/a&b -y");
  EXPECT_EQ(parameters.ivMaxDiscreteCount, 20);
  EXPECT_EQ(parameters.ivWorkingDirectory, "/tmp/a&b");
  EXPECT_EQ(parameters.ivMaxNumberOfClusters, 9);
  EXPECT_EQ(parameters.ivSimilarityThreshold, 0.7);
  EXPECT_EQ(parameters.ivClusteringResult.getMiningSettings(), QRVString(cvTask));

  // The order is that of the mining fields, although the usage entries begin with JOB. The size
  // must be asserted, as the references below would otherwise reach past the end.
  ASSERT_EQ(parameters.ivFields.size(), 4u);
  const QRVFieldSettings &age = parameters.ivFields[0], &job = parameters.ivFields[1],
                         &sex = parameters.ivFields[2], &income = parameters.ivFields[3];
  EXPECT_EQ(age.field->getName(), "AGE_COL");
  EXPECT_EQ(age.field->getDisplayName(), "age");
  // The value 120 lies above the upper bound 100 and the entry asks for asExtreme, so it is
  // replaced by that bound.
  EXPECT_EQ(static_cast<QRVNumericField *>(age.field)->getOutlierValueOfValue(120), 100);
  EXPECT_EQ(age.field->getMaxNbOfDiscreteValues(), 20);
  EXPECT_EQ(age.weight, 2.5);
  EXPECT_EQ(age.similarityScale, 10);
  // The entry for age gives a weight but no usage type, and this flag keeps that apart from JOB,
  // where "active" is written out. Without a usage type a field is active, as income shows.
  EXPECT_FALSE(age.usageGiven);
  EXPECT_TRUE(job.usageGiven);
  EXPECT_EQ(job.valueWeighting, QRV_COMP_LOG);
  EXPECT_EQ(sex.usage, QRV_SUPPLEMENTARY);
  EXPECT_EQ(income.usage, QRV_ACTIVE);
  // A weight of nan is read as 0, whereas a missing weight, as for JOB, means 1.
  EXPECT_EQ(income.weight, 0);
  EXPECT_EQ(job.weight, 1);
  EXPECT_EQ(income.similarityScale, std::nullopt);

  std::vector<std::string> names, pairs;
  job.field->getNameMapping()->forEachName(
      [&](const QRVString &value, const QRVString &name) { names.push_back((value + "=" + name).c_str()); });
  EXPECT_THAT(names, ElementsAre("b=baker", "n=nurse"));
  job.similarities->forEachPair([&](const QRVString &row, const QRVString &column, double number) {
    // The categories b, n and "b b" have the indexes 0, 1 and 2, the quotes holding the last one
    // together. The cell in row 2, column 0 thus joins "b b" with b, and the symmetric kind adds
    // the mirrored pair. The diagonal, which is 1 by default, and pairs with 0 are left out here.
    if (row != column && number) pairs.push_back((row + "/" + column).c_str());
  });
  EXPECT_THAT(pairs, ElementsAre("b/b b", "b b/b"));
}

TEST_F(ClusteringParametersTest, SimilaritiesComeFromATableToo) {
  short rc = 0;
  const std::string task = replaced(cvTask, "similarityMatrix=\"alike", "similarityMatrix=\"table");
  QRVDemoClusteringParameters parameters(rc, task, connection);
  ASSERT_EQ(rc, 0) << contentOf(errorLog);
  std::vector<std::pair<QRVString, double>> pairs;
  parameters.ivFields[1].similarities->forEachPair(
      [&](const QRVString &row, const QRVString &column, double number) {
        pairs.push_back({row + column, number});
      });
  // A table gives just the pairs it contains: no mirrored pair and no diagonal. The row with the
  // null category is skipped without an error, and the padding of the CHAR(4) columns is gone, as
  // the joined text is bn.
  EXPECT_THAT(pairs, ElementsAre(std::pair(QRVString("bn"), 0.25)));
}

TEST_F(ClusteringParametersTest, StatisticsCountTheRowsThatTheTaskWants) {
  database.run("CREATE TABLE T (ID INTEGER, AMOUNT INTEGER)");
  // Of the 250 rows, the where clause lets 203 through, and the last three of these have no
  // amount. The valid amounts are thus 1 to 200, with the mean 201 / 2 = 100.5.
  database.run(
      "WITH RECURSIVE R(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM R WHERE I < 250) "
      "INSERT INTO T SELECT I, CASE WHEN I BETWEEN 201 AND 203 THEN NULL ELSE I END FROM R");
  short rc = 0;
  QRVDemoClusteringParameters parameters(rc, R"(
      <DataMining><MiningTask trainData="t">
       <MiningData name="t" tableName="T" whereClause="ID &lt; 204">
        <Column name="AMOUNT" alias="AMOUNT"/>
       </MiningData>
       <MiningSettings>
        <LogicalDataSpec><MiningField name="AMOUNT" type="numerical"/></LogicalDataSpec><ClusSettings/>
       </MiningSettings>
      </MiningTask></DataMining>)",
                                         connection);
  ASSERT_EQ(rc, 0) << contentOf(errorLog);

  QRVInStatisticsFilter filter(*parameters.ivDataCursor);
  filter.open();
  // The data is read three times from start to end. The total must still be 203 afterwards, so
  // repeated passes may not add the same rows again.
  for (int pass = 0; pass < 3; ++pass) {
    while (filter.getNextRecord()) continue;
    filter.rewind();
  }
  const auto &amount = static_cast<const QRVNumericField &>(*parameters.ivFields[0].field);
  ASSERT_NE(amount.getContStatistics(), nullptr);
  EXPECT_EQ(amount.getContStatistics()->getTotalFrequency(), 203);
  EXPECT_EQ(amount.getContStatistics()->getNbValidValues(), 200);
  EXPECT_EQ(amount.getContStatistics()->getMean(), 100.5);
  // The counts fit intervals of width 20 from 0 to 200 that include their lower limit: 1 to 19
  // gives 19, 20 to 39 gives 20, and so on up to 199. The value 200 falls behind the last
  // interval, and nothing lies before the first. Together they make 19 + 9 * 20 + 1 = 200.
  EXPECT_THAT(amount.getContStatistics()->getListedFrequencies(),
              ElementsAre(0, 19, 20, 20, 20, 20, 20, 20, 20, 20, 20, 1));
}

TEST_F(ClusteringParametersTest, AnEntryMeansTheNextFieldOfItsNameThatIsNotSupplementary) {
  const std::string field = R"(<MiningField name="SEX" type="categorical"/>)";
  const std::string entry = R"(<FieldUsageEntry field="SEX" usageType="supplementary"/>)";
  short rc = 0;
  // The data now has two fields SEX and three entries for them. The first entry makes the first
  // field supplementary, so the second entry goes on to the other one. The third finds no field
  // left, which is no error: rc stays 0 and the other fields keep their usage.
  QRVDemoClusteringParameters parameters(
      rc, replaced(replaced(cvTask, field, field + field), entry, entry + entry + entry), connection);
  ASSERT_EQ(rc, 0) << contentOf(errorLog);
  std::vector<bool> areSupplementary;
  for (const auto &settings : parameters.ivFields) areSupplementary.push_back(settings.isSupplementary());
  EXPECT_THAT(areSupplementary, ElementsAre(false, false, true, true, false));
}

TEST_F(ClusteringParametersTest, KnowsItsDocumentItsTableAndItsEngine) {
  short rc = 0;
  // The task has no version attribute here, so a default is expected; the next one adds the
  // attribute.
  EXPECT_EQ(QRVDemoClusteringParameters(rc, cvTask, connection).ivVersion, "7.2");
  QRVDemoClusteringParameters parameters(rc, replaced(cvTask, "type=", "version=\"8\" type="), connection);
  EXPECT_EQ(parameters.ivVersion, "8");
  EXPECT_EQ(parameters.ivDataCursor->getLocator(), QRVString(database.schema() + ".PEOPLE"));
  EXPECT_EQ(parameters.ivKernelKind, 12);
  // Overwrites what the constructor set, because no task leads to this state here. The check must
  // refuse it even though the document was read without fault.
  parameters.ivKernelKind = QRV_NO_KERNEL;
  EXPECT_LT(parameters.checkParameters(), 0);
  EXPECT_THAT(contentOf(errorLog), testing::HasSubstr("E 2610"));
}

TEST_F(ClusteringParametersTest, TheCheckRefusesACursorThatHasFailed) {
  for (const char *data : {R"(name="people")", R"(name="others")"}) {
    const std::string wrong = std::string(data) + R"( whereClause="no SQL at all")";
    short rc = 0;
    // The existing where clauses are renamed first, since an XML element may not have the same
    // attribute twice. The order matters: the other way round, the clause added here would be
    // renamed as well.
    QRVDemoClusteringParameters parameters(rc, replaced(replaced(cvTask, "whereClause", "x"), data, wrong),
                                           connection);
    ASSERT_EQ(rc, 0);
    // The constructor accepted the wrong SQL, with rc 0. The cursor runs into it when opened, so
    // both are opened before the check, which has to notice a failure of either one.
    parameters.ivDataCursor->open();
    parameters.ivValidationCursor->open();
    EXPECT_EQ(parameters.checkParameters(), QRV_ERROR) << data;
    EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 2621);
  }
}

TEST_F(ClusteringParametersTest, ATestIsNoTaskForClustering) {
  // The mining data has no name, which a mining task would be blamed for with E 2620. The single
  // message shows that the kind of task is refused before that matters.
  EXPECT_THAT(messagesOf(R"(<DataMining><ClasTestTask>
      <MiningData tableName="JOBS"><Column name="CODE" alias="code"/></MiningData>
      <LogicalDataSpec><MiningField name="code" type="categorical"/></LogicalDataSpec>
    </ClasTestTask></DataMining>)",
                         QRV_ERROR),
              ElementsAre(testing::StartsWith("E 2613")));
}

TEST_F(ClusteringParametersTest, TracesItsWayThroughTheLevels) {
  const TraceFile trace(folder);
  messagesOf(cvTask, 0);
  // Reading and checking go from the base class towards the derived one, and a level returns
  // before the next adds its part. The name mapping is therefore read before the data and fields
  // that use it, and the category matrices come later, at the clustering level.
  expectInOrder(trace.text(), {
                                  "Entering QRVDemoClusteringParameters ctor with XML settings",
                                  "<DataMining",
                                  "Entering QRVMiningParameters::readParameterXML",
                                  "Entering QRVMiningParameters::newNameMappingXML",
                                  "name=jobs",
                                  "Entering QRVMiningParameters::newMiningDataXML",
                                  "name=people",
                                  "Before creating a HRX data cursor out of MiningData",
                                  "Creating a HRX data cursor out of MiningData returned 0",
                                  "QRVMiningParameters::readParameterXML returned 0",
                                  "QRVClusPredParameters::readParameterXML returned 0",
                                  "Entering QRVMiningParameters::newValueMappingXML",
                                  "name=alike",
                                  "QRVClusteringParameters::readParameterXML returned 0",
                                  "QRVDemoClusteringParameters::readParameterXML returned 0",
                                  "Leaving QRVDemoClusteringParameters ctor with rc=0",
                                  "Entering QRVMiningParameters::checkParameters",
                                  "QRVMiningParameters::checkParameters returned 0",
                                  "QRVClusPredParameters::checkParameters returned 0",
                                  "QRVClusteringParameters::checkParameters returned 0",
                                  "Leaving QRVDemoClusteringParameters::checkParameters with rc=0",
                              });
  // The trace goes on in the same file, so its text still contains the first task. The texts
  // expected here are found in the second alone, as the first one ended with 0.
  messagesOf(replaced(cvTask, "PEOPLE", "NONE"), QRV_ERROR);
  expectInOrder(trace.text(), {"out of MiningData returned -2", "ctor with rc=-2"});
}

TEST_F(ClusteringParametersTest, AFailedAssertionBecomesAMessage) {
  QRVMiningParameters__initDacc();
  EXPECT_EQ(QRVMiningParameters__distributeInput("task"), 0);
  // Setting a null handler hands back the one in place, which is called directly here, as a failed
  // assertion would do. It also leaves no handler behind for later tests.
  qrvSetAssertHandler(nullptr)("a < b", "file.cpp", 7);
  EXPECT_THAT(contentOf(errorLog),
              testing::HasSubstr("E 2184: An internal check failed: a < b (file.cpp, line 7)"));
}

TEST(MiningParameters, KeepTheFirstOfEqualTexts) {
  std::vector<QRVString> texts = {"b", "a", "b", "c", "a"};
  // The vector is changed in place and keeps the order of first appearance, so it is not sorted.
  QRVMiningParameters::removeDublicateStrings(texts);
  EXPECT_THAT(texts, ElementsAre("b", "a", "c"));
}

TEST_F(ClusteringParametersTest, AFaultEndsReadingWithItsMessage) {
  const struct {
    Change change;
    // A fault of a table gives two messages: first the database's own, then the one that says
    // which part of the task needed the table. The order is part of the expectation.
    std::vector<std::string> messages;
  } cases[] = {
      // ---- The document
      {{"type=", "type"}, {"E 2497: An exception occurred. (0, 2, 17, equal sign expected)"}},
      {{"DM_Task", "DM_Settings"}, {"E 2610: The document is not a valid mining task."}},
      {{"<MiningTask", "<Other/><MiningTask"}, {"E 2610: The document is not a valid mining task."}},
      {{" trainData=\"people\"", ""}, {"E 2611: The mining data of the task is missing."}},
      {{"trainData=\"people\"", "trainData=\"People\""}, {"E 2611: The mining data of the task is missing."}},
      {{"validData=\"others\"", "validData=\"\""}, {"E 2611: The mining data of the task is missing."}},

      // ---- Columns
      {{" tableName=\"PEOPLE\"", ""}, {"E 2620: The mining data lacks a name, table name, column or alias."}},
      {{"MiningData name=\"people\"", "MiningData"},
       {"E 2620: The mining data lacks a name, table name, column or alias."}},
      {{" alias=\"age\"", ""}, {"E 2620: The mining data lacks a name, table name, column or alias."}},
      {{"\"AGE_COL \"", "\"INCOME \""}, {"E 2622: A column is defined twice: INCOME"}},
      {{"alias=\"age\"", "alias=\"JOB\""}, {"E 2623: A column alias is used twice: JOB"}},
      {{"alias=\"age\"", "alias=\" \""}, {"E 2624: The alias of a column is empty: AGE_COL"}},

      // ---- Fields
      {{"<MiningField name=\"SEX\"", "<MiningField"},
       {"E 2625: A mining field is missing or lacks its name or type."}},
      {{"MiningField name=\"SEX\"", "MiningField name=\" \""},
       {"E 2626: The name of a mining field is empty."}},
      {{"\"SEX\" type=\"categorical\"", "\"SEX\" type=\"Categorical\""},
       {"E 2627: The type of a mining field is not valid: Categorical, field SEX"}},
      {{"MiningField name=\"age\"", "MiningField name=\"AGE_COL\""},
       {"E 2628: No column of the mining data has the alias AGE_COL"}},
      {{"nameMapping=\"jobs\"", "nameMapping=\"Jobs\""},
       {"E 2629: There is no name mapping Jobs for the field JOB"}},

      // ---- Tables
      {{"tableName=\"PEOPLE\"", "tableName=\"S.NONE\""},
       {"E 2305: The table or its columns were not found: S.NONE",
        "E 2621: The table or its columns were not found: S.NONE"}},
      {{"\"AGE_COL \"", "\"AGE\""},
       {"E 2308: There is no column AGE in the table USER.PEOPLE",
        "E 2621: There is no column AGE in the table USER.PEOPLE"}},
      {{"\"AGE_COL \"", "\"PHOTO\""},
       {"E 2322: A column cannot be read as real: PHOTO, type BLOB",
        "E 2621: A column cannot be read as real: PHOTO, type BLOB"}},
      {{" valueCol=\"CODE\"", ""}, {"E 2600: A name mapping lacks a required attribute: jobs"}},
      {{"valueCol=\"CODE\"", "valueCol=\"C\""},
       {"E 2308: There is no column C in the table USER.JOBS",
        "E 2601: The table of a name mapping is not usable: .JOBS, columns C and NAME, name mapping jobs"}},
      {{"<MiningField name=\"age\"",
        "<NameMapping name=\"jobs \" tableName=\"JOBS\" valueCol=\"CODE\" displayValueCol=\"NAME\"/>"
        "<MiningField name=\"age\""},
       {"E 2602: A name mapping is defined twice: jobs"}},

      // ---- Settings
      {{"MAX_DISCR_COUNT 20", "MAX_DISCR_COUNT 1"},
       {"E 2635: The value of a power option is not valid: -QRV_MAX_DISCR_COUNT 1"}},
      {{"<ClusSettings maxNumberOfClusters=\"9\"><DemClusSettings "
        "similarityThreshold=\"0.7\"/></ClusSettings>",
        ""},
       {"E 2614: The mining settings have no clustering settings."}},
      {{"field=\"age\"", ""}, {"E 2636: A field usage entry names no field of the data."}},
      {{"field=\"age\"", "field=\"AGE_COL\""}, {"E 2636: A field usage entry names no field of the data."}},
      {{"asExtreme", "asExtremeValues"},
       {"E 2637: The outlier treatment is not valid: asExtremeValues, field age"}},
      {{"usageType=\"active\"", "usageType=\"item\""},
       {"E 2645: The usage type is not valid for clustering: item, field JOB"}},
      {{"usageType=\"active\"", "usageType=\"target\""},
       {"E 2645: The usage type is not valid for clustering: target, field JOB"}},
      {{"similarityMatrix=\"alike\"", "similarityMatrix=\"alike \""},
       {"E 2651: There is no similarity matrix alike  for the field JOB"}},
      {{"compLog", "complog"}, {"E 2656: The value weighting is not valid: complog, field JOB"}},

      // ---- Category matrices
      {{"CategoryMatrix name=\"table\"", "CategoryMatrix name=\"alike \""},
       {"E 2608: A category matrix is defined twice: alike"}},
      {{"CategoryMatrix name=\"table\"", "CategoryMatrix"}, {"E 2605: A category matrix is incomplete."}},
      {{" weightCol=\"W\"", ""}, {"E 2605: A category matrix is incomplete."}},
      {{"<MiningCategories>b n \"b b\"</MiningCategories>", ""},
       {"E 2605: A category matrix is incomplete."}},
      {{"row=\"2\"", "row=\"3\""}, {"E 2606: A category matrix cannot be read: alike"}},
      {{"<MatCell row=\"2\" col=\"0\">0.5</MatCell>", ""},
       {"E 2606: A category matrix cannot be read: alike"}},
      {{"<MiningCategories>", "<MiningCategories n=\"2\">"},
       {"E 2606: A category matrix cannot be read: alike"}},
      {{"<CategoryTable", "<Other"}, {"E 2606: A category matrix cannot be read: table"}},
      {{"kind=\"symmetric\"", "nbCols=\"4\""},
       {"E 2609: The matrix size does not fit: 3 rows, 4 columns, 3 categories, matrix alike"}},
      {{"weightCol=\"W\"", "weightCol=\"V\""},
       {"E 2308: There is no column V in the table USER.ALIKE",
        "E 2607: The table of a category matrix is not usable: .ALIKE, columns A, B and V, matrix table"}},

      // ---- Ranges
      {{"Time=\"30.0\"", "Time=\"-5\""}, {"E 2639: The execution time is negative: -5"}},
      {{"Data=\"50\"", "Data=\"100.5\""}, {"E 2641: The data percentage is not between 0 and 100: 100.5"}},
      {{"Data=\"50\"", "Data=\"nan\""}, {"E 2641: The data percentage is not between 0 and 100: nan"}},
      {{"Clusters=\"9\"", "Clusters=\"-1\""}, {"E 2650: The maximum number of clusters is negative: -1"}},
      {{"Threshold=\"0.7\"", "Threshold=\"1.0000001\""},
       {"E 2658: The similarity threshold is not between 0 and 1: 1.0000001"}},
      {{"Threshold=\"0.7\"", "Threshold=\"nan\""},
       {"E 2658: The similarity threshold is not between 0 and 1: nan"}},
  };
  for (const auto &[change, messages] : cases) {
    SCOPED_TRACE(change.replacement);
    const std::vector<std::string> raised =
        messagesOf(replaced(cvTask, change.part, change.replacement), QRV_ERROR);
    // The whole list is compared, so a second message that follows from the first fault would fail
    // the case. Reading has to stop at the fault it reports.
    EXPECT_EQ(raised, messages);
  }
}

TEST_F(ClusteringParametersTest, ARangeIncludesItsLimits) {
  // Together with the ranges above this fixes both sides of a limit: a threshold of 1 passes,
  // 1.0000001 does not. No warning is allowed either.
  const Change cases[] = {
      {"Data=\"50\"", "Data=\"0\""},
      {"Data=\"50\"", "Data=\"100\""},
      {"Clusters=\"9\"", "Clusters=\"0\""},
      {"Threshold=\"0.7\"", "Threshold=\"0\""},
      {"Threshold=\"0.7\"", "Threshold=\"1\""},
  };
  for (const auto &[part, replacement] : cases)
    EXPECT_THAT(messagesOf(replaced(cvTask, part, replacement), 0), testing::IsEmpty()) << replacement;
}

TEST_F(ClusteringParametersTest, WhatDoesNotFitIsMendedWithAWarning) {
  // A lower bound of -inf counts as missing, so the upper one is alone and is ignored too. That
  // warning comes twice in this task with its two sets of data. The time 2e1 is not taken as 20
  // but as no time at all, which also overrides the 50 percent. A supplementary field loses
  // weight, outlier treatment and similarity settings, with one warning for each that was given.
  const struct {
    Change change;
    // This is the result of the check, as messagesOf() returns it. A 0 beside a warning means that
    // the warning has to be looked for in the log.
    short rc;
    std::vector<std::string> messages;
  } cases[] = {
      {{" lowerBound=\"0\"", ""},
       0,
       {"W 2630: A single outlier limit is ignored: field age",
        "W 2630: A single outlier limit is ignored: field age"}},
      {{"lowerBound=\"0\"", "lowerBound=\"-inf\""},
       0,
       {"W 2630: A single outlier limit is ignored: field age",
        "W 2630: A single outlier limit is ignored: field age"}},
      {{"Time=\"30.0\"", "Time=\"2e1\""},
       0,
       {"W 2640: No execution time is given; 100 percent of the data is used."}},
      {{"field=\"JOB\"", "field=\"JOB\" outlierTreatment=\"asMissing\""},
       0,
       {"W 2638: Outlier treatment ignored, field not numeric: JOB"}},
      {{"outlierTreatment=\"asExtreme\"", "outlierTreatment=\"asMissing\" usageType=\"supplementary\""},
       1,
       {"W 2642: Weight ignored, supplementary field: age",
        "W 2643: Outlier treatment ignored, supplementary field: age",
        "W 2653: Similarity scale ignored, supplementary field: age"}},
      {{"usageType=\"active\"", "usageType=\"supplementary\""},
       1,
       {"W 2655: Similarity matrix ignored, supplementary field: JOB",
        "W 2657: Value weighting ignored, supplementary field: JOB"}},
      {{"<FieldUsageClus similarityMatrix", "<FieldUsageClus similarityScale=\"1\" similarityMatrix"},
       1,
       {"W 2652: Similarity scale ignored, field not numeric: JOB"}},
      {{"similarityScale=\"10\"", "similarityMatrix=\"alike\""},
       1,
       {"W 2654: Similarity matrix ignored, field not categorical: age"}},
  };
  for (const auto &[change, rc, messages] : cases) {
    SCOPED_TRACE(change.replacement);
    EXPECT_EQ(messagesOf(replaced(cvTask, change.part, change.replacement), rc), messages);
  }

  short rc = 0;
  QRVDemoClusteringParameters parameters(
      rc, replaced(cvTask, "similarityScale=\"10\"", "similarityMatrix=\"alike\""), connection);
  // For this change the check returns 1 in the table above, so the field is looked at after it has
  // run, when the matrix must be gone and not merely reported.
  parameters.checkParameters();
  EXPECT_EQ(parameters.ivFields[0].similarities, nullptr);  // else the numbers would be compared by it
}

}  // namespace
