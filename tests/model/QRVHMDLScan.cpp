// What a scan tells of PMML documents: the system's own, those of other tools, and broken ones.
#include "QRVHMDLScan.h"

#include <gtest/gtest.h>

#include <sstream>

#include "QRVMsg.h"

namespace {

class ScanTest : public testing::Test {
protected:
  // found reads the failures of a scan from this object, so it has to exist before the first scan
  // and is ended after each test.
  ScanTest() { QRVMsg::init({.errorFile = "NONE"}); }
  ~ScanTest() override { QRVMsg::exit(); }

  // Everything that the scan found, as "name=value" for each figure that is there.
  static std::string found(const std::string &pmml) {
    // Tests scan many documents in a row. Without the reset, a message of an earlier one would
    // count for this one.
    QRVMsg::getInstance()->iresetMessage();
    const QRVHMDLTransferStruct scan = parsePMML(pmml);
    std::ostringstream out;
    // A figure that is absent prints nothing, so "name=" with nothing behind it means a name that
    // is there but empty.
    const auto tell = [&out](const char *name, const auto &value) {
      if (value) out << " " << name << "=" << *value;
    };
    out << "kind=" << scan.ivModelType;
    tell("name", scan.ivModelName);
    tell("version", scan.ivPMMLVersion);
    for (const QRVDataField &field : scan.ivDataFields) {
      // Type and usage stand together without a gap: AGE:10 is type 1 with usage 0, and RATE:2-1
      // is type 2 with usage -1.
      out << " " << field.ivName << ":" << field.ivType << field.ivUsage;
      if (field.ivDisplayName) out << "(" << *field.ivDisplayName << ")";
    }
    tell("target", scan.ivTargetField);
    tell("task", scan.ivTask);
    tell("class", scan.ivClusteringModelType);
    tell("clusters", scan.ivNumberOfClusters);
    // A cluster without a name still takes its place in the list and prints as a question mark.
    for (const auto &name : scan.ivClusterNames) out << " " << name.value_or("?") << ";";
    tell("rules", scan.ivNumberOfAssocRules);
    tell("cost", scan.ivCostRate);
    tell("size", scan.ivConfusionMatrixSize);
    for (const int32_t cell : scan.ivConfusionMatrix) out << " " << cell;
    const int32_t message = QRVMsg::getInstance()->currentError().number;
    // Ties the two ways of telling a failure together: the return code is -2 exactly when a
    // message was raised.
    EXPECT_EQ(scan.ivRC, message ? -2 : 0) << pmml;
    if (message) out << " message=" << message;
    return out.str();
  }

  struct Case {
    const char *pmml, *found;
  };
  // Each text stands in a PMML element of version 2.0.
  static void expect(std::initializer_list<Case> cases) {
    for (const auto &[pmml, expected] : cases) {
      std::string all = found(R"(<PMML version="2.0">)" + std::string(pmml) + "</PMML>");
      const std::string version = " version=2";
      // Takes the version that each text has in common out of the result. A scan that lost the
      // version would make erase throw, since find would then give no position.
      all.erase(all.find(version), version.size());
      EXPECT_EQ(all, expected) << pmml;
    }
  }
};

// The three texts are a clustering, a tree and an association model. In the tree the first
// confusion matrix counts, so the cells are 50 3 7 40 and not those of the second or of the cost
// matrix. The group field of the association model has usage 0, and a rule count of 0 is printed
// because it is there.
TEST_F(ScanTest, TellsTheFiguresOfTheSystemsOwnModels) {
  // In the clustering model RATE becomes type 2 because its values are listed, while AGE with only
  // an interval stays type 1. The Cluster elements within the extension do not count, so two
  // clusters are left. The task is text in an extension and loses one level of escaping: &amp;amp;
  // comes out as &amp;.
  expect({
      {R"(<Header copyright="(c). 2024"><Application name="a" version="8.1"/></Header>
          <MiningBuildTask><Extension>&lt;DataMining>&lt;MiningTask name="R &amp;amp; D"/>&lt;/DataMining></Extension>
          </MiningBuildTask>
          <DataDictionary numberOfFields="3">
            <DataField name="JOB" displayName="Job" optype="categorical"><Value value="baker"/></DataField>
            <DataField name="RATE" optype="continuous"><Value value="1"/><Value value="2.5"/></DataField>
            <DataField name="AGE" optype="continuous" isCyclic="1"><Interval closure="closedClosed"/></DataField>
          </DataDictionary>
          <ClusteringModel modelName="DEMO" modelClass="distributionBased" numberOfClusters="2">
            <Extension name="Matrix"><Matrix kind="symmetric" nbRows="1"/></Extension>
            <MiningSchema><MiningField name="JOB"/><MiningField name="RATE" usageType="supplementary"/>
              <MiningField name="AGE" outliers="asIs"/></MiningSchema>
            <Cluster name="1"><Extension name="Cluster"><Cluster x-quality="0.5"><Extension/><Cluster name="no"/>
              </Cluster></Extension><Partition name="1"/></Cluster>
            <Cluster name="2"/>
          </ClusteringModel>)",
       R"(kind=10 name=DEMO JOB:00(Job) RATE:2-1 AGE:10)"
       R"( task=<DataMining><MiningTask name="R &amp; D"/></DataMining> class=distributionBased clusters=2 1; 2;)"},
      {R"(<DataDictionary><DataField name="AGE" optype="continuous"/><DataField name="RISK" optype="categorical"/>
          </DataDictionary>
          <TreeModel modelName="T" functionName="classification" x-costRate="12.5"><Extension><X-TreeModelExtension>
            <X-ConfusionMatrix><Matrix nbRows="2"><Array n="2" type="int"> 50 3</Array><Array n="2" type="int"> 7 40
              </Array></Matrix></X-ConfusionMatrix>
            <X-ConfusionMatrix><Matrix nbRows="2"><Array n="2" type="int"> 5 3</Array><Array n="2" type="int"> 7 4
              </Array></Matrix></X-ConfusionMatrix>
            <X-CostMatrix><Matrix nbRows="2"><Array n="2" type="int"> 0 1</Array></Matrix></X-CostMatrix>
          </X-TreeModelExtension></Extension>
          <MiningSchema><MiningField name="AGE"/><MiningField name="RISK" usageType="predicted"/></MiningSchema>
          </TreeModel>)",
       "kind=4 name=T AGE:10 RISK:0-2 target=RISK cost=12.5 size=2 50 3 7 40"},
      {R"(<DataDictionary><DataField name="ITEM" optype="categorical"/><DataField name="TA" optype="categorical"/>
          </DataDictionary>
          <AssociationModel modelName="R" functionName="associationRules" numberOfItems="2" numberOfRules="0">
            <MiningSchema><MiningField name="ITEM"/><MiningField name="TA" usageType="group"/></MiningSchema>
          </AssociationModel>)",
       "kind=1 name=R ITEM:00 TA:00 rules=0"},
  });
}

// The first model element sets kind and name, and later ones do not replace them. Other figures
// may still come from a later element, as in the tree followed by a clustering model, which gives
// clusters=3. A neural network takes its kind from the type of its target: 18 for continuous, 7
// for categorical, and message 1829 when the type is not given.
TEST_F(ScanTest, KnowsEveryKindOfModel) {
  // Attribute values are compared with their case: x-type validation gives 5 and Validation gives
  // 4. A number has to be readable and, for a count, whole: 7.0 gives 7, while 7.5 and 1,5 leave
  // the figure out. The rule count of AssocInputStats takes the place of the model's own, 12
  // instead of 10, and an unreadable one leaves none.
  expect({
      {R"(<TreeModel x-type="validation" x-costRate="1,5"/>)", "kind=5"},
      {R"(<TreeModel x-type="Validation"/>)", "kind=4"},
      {R"(<RBFModel modelName=""/><RBFModel modelName="second"/>)", "kind=16 name="},
      {R"(<ClusteringModel modelClass="centerBased" numberOfClusters="7.0"/>)",
       "kind=13 class=centerBased clusters=7"},
      {R"(<ClusteringModel modelClass="CenterBased" numberOfClusters="7.5"/>)",
       "kind=0 class=CenterBased message=1829"},
      {R"(<TreeModel/><ClusteringModel numberOfClusters="3"/>)", "kind=4 clusters=3"},
      {R"(<AssociationModel numberOfRules="10"><AssocInputStats numberOfRules="12"/></AssociationModel>)",
       "kind=1 rules=12"},
      {R"(<AssociationModel numberOfRules="10"><AssocInputStats numberOfRules="x"/><AssocInputStats/></AssociationModel>)",
       "kind=1"},
      {R"(<RegressionModel targetFieldName="t" modelType="linearRegression"/>)", "kind=24 target=t"},
      {R"(<RegressionModel targetFieldName="t" modelType="stepwisePolynomialRegression"/>)",
       "kind=30 target=t"},
      {R"(<RegressionModel targetFieldName="t" modelType="logisticRegression"/>)", "kind=31 target=t"},
      {R"(<RegressionModel targetFieldName="t" modelType="ridge"/>)", "kind=0 target=t message=1829"},
      {R"(<RegressionModel targetVariableName="t" modelType="linearRegression"/>)", "kind=0 message=1824"},
      {R"(<DataField name="t" optype="continuous"/><NeuralNetwork modelName="n">
          <MiningField name="t" usageType="predicted"/></NeuralNetwork>)",
       "kind=18 name=n t:1-2 target=t"},
      {R"(<DataField name="t" optype="categorical"/><NeuralNetwork><MiningField name="t" usageType="predicted"/>
          </NeuralNetwork><TreeModel/>)",
       "kind=7 t:0-2 target=t"},
      {R"(<DataField name="t"/><NeuralNetwork><MiningField name="t" usageType="predicted"/></NeuralNetwork>)",
       "kind=0 t:3-2 target=t message=1829"},
  });
  // In version 1.1 targetVariableName names the target. The same attribute in a document of
  // version 2.0 ended with message 1824 above.
  EXPECT_EQ(
      found(R"(<PMML version="1.1"><DataField name="a"/><MiningField name="a" usageType="supplementary"/>
                     <RegressionModel targetVariableName="t" modelType="linearRegression"/></PMML>)"),
      "kind=24 version=1.1 a:30 target=t");
}

TEST_F(ScanTest, TakesFieldsAsOtherToolsWriteThem) {
  // The optype is read without regard to case, and x-isNumeric counts only as 1, which makes b
  // type 2 and leaves c at 0. An empty Value does not make a continuous field type 2. A mining
  // field changes the first data field of its name that is already known, so the predicted a at
  // the start of the second text has no effect. With two predicted fields, the first one met, b,
  // is the target.
  expect({
      {R"(<DataField name="a" optype="CONTINUOUS"><Value/></DataField><DataField name="b" optype="Categorical"
          x-isNumeric="1"/><DataField name="c" optype="categorical" x-isNumeric="yes"/><DataField name="d"
          optype="ordinal"><Value/></DataField><Value/>)",
       "kind=0 a:10 b:20 c:00 d:30"},
      // the first field of a name counts, and only one that came before
      {R"(<MiningField name="a" usageType="predicted"/><DataField name="a"/><DataField name="a"/><DataField/>
          <MiningField name="a" usageType="supplementary"/><MiningField usageType="predicted"/>)",
       "kind=0 a:3-1 a:30 :3-2 target="},
      {R"(<DataField name="a" optype="categorical"/><DataField name="b" optype="categorical"/>
          <MiningField name="b" usageType="predicted"/><MiningField name="a" usageType="predicted"/>)",
       "kind=0 a:0-2 b:0-2 target=b"},
      // nothing in an extension counts, whatever is nested in it
      {R"(<Extension><Extension/><DataField name="a"/><TreeModel/></Extension><DataField name="b" optype="continuous">
          <Extension><DataField name="c"/><Value/></Extension></DataField><p:DataField name="d"/>)",
       "kind=0 b:10"},
  });
}

TEST_F(ScanTest, ReadsTheConfusionMatrixAsFarAsItIsOne) {
  const auto expectCells = [](const std::string &arrays, const char *cells) {
    // The Array behind the matrix shows that only those within it are read: its 9 must not turn up
    // among the cells.
    EXPECT_EQ(found(R"(<PMML version="2.0"><X-ConfusionMatrix>)" + arrays +
                    "</X-ConfusionMatrix><Array>9</Array></PMML>"),
              std::string("kind=0 version=2") + cells)
        << arrays;
  };
  expectCells("", "");
  // Entries that are not whole numbers are skipped, here x and 4.5, while 3.0 counts as 3. With no
  // n given, the size is the number of cells in the first array.
  expectCells("<Array>50\t3.0</Array><Array type='INT'>\n7 x 4.5 40</Array>", " size=2 50 3 7 40");
  // An n that is not a number gives size 0, but the cell is still kept.
  expectCells("<Array n='x'>1</Array>", " size=0 1");
  // The real array still yields its whole numbers 4 and 6, and nothing of the third array is
  // taken.
  expectCells("<Array n='3'>1 2 3</Array><Array type='real'>4 5.5 6</Array><Array>7 8 9</Array>",
              " size=3 1 2 3 4 6");
}

// The XML library hands a long text over in pieces, which end anywhere, also within a number.
TEST_F(ScanTest, TakesLongTextsWhole) {
  // Makes four million characters of cells, far more than the parser hands over at once.
  constexpr int Count = 500000;
  std::string cells, task = "a";
  for (int i = 0; i < Count; ++i) cells += "1234567 ", task += " &lt; b";
  // The blanks around the task text are there to be trimmed, and the length checked below counts
  // without them.
  const QRVHMDLTransferStruct scan = parsePMML(R"(<PMML version="2.0"><MiningBuildTask> )" + task +
                                               " </MiningBuildTask><X-ConfusionMatrix><Array>" + cells +
                                               "</Array></X-ConfusionMatrix></PMML>");
  EXPECT_EQ(scan.ivConfusionMatrixSize, Count);
  // A number divided between two pieces and not joined again would show as two cells or as a wrong
  // value.
  EXPECT_EQ(scan.ivConfusionMatrix, std::vector<int32_t>(Count, 1234567));
  // The leading a is one character, and each repeated part is read as blank, <, blank, b. That
  // makes 1 + 500000 * 4 = 2000001.
  EXPECT_EQ(scan.ivTask->length(), 1 + Count * 4u);
}

TEST_F(ScanTest, TellsWhyADocumentCannotBeRead) {
  // A PMML element needs a version: a missing one gives 1824 and one that is no number gives 1828.
  // The scan goes on after the latter, so the kind of the tree is still found.
  EXPECT_EQ(found("<PMML/>"), "kind=0 message=1824");
  EXPECT_EQ(found("<PMML version='two'><TreeModel/></PMML>"), "kind=4 message=1828");
  // What was read before the text breaks off stays in the result beside message 1830.
  EXPECT_EQ(found("<PMML version='2.0'><TreeModel/><PMML"), "kind=4 version=2 message=1830");
  EXPECT_EQ(found(""), "kind=0 message=1830");
  // Another root element is no failure by itself; the scan just finds no model.
  EXPECT_EQ(found("<html/>"), "kind=0");
  // The scan ends within the document type, before the PMML element, so no version is found.
  EXPECT_EQ(found("<!DOCTYPE PMML [<!ENTITY % p 'x'>]><PMML version='2.0'/>"), "kind=0 message=1830");
  // Here the scan gets as far as the version and ends where the external entity is used. Its
  // content does not become the task.
  EXPECT_EQ(found("<!DOCTYPE PMML [<!ENTITY file SYSTEM 'file:///etc/hostname'>]><PMML version='2.0'>"
                  "<MiningBuildTask>&file;</MiningBuildTask></PMML>"),
            "kind=0 version=2 message=1830");
}

TEST_F(ScanTest, ReadsEveryEncoding) {
  const QRVConverter latin1 = QRVString::createConverter("ISO-8859-1");
  // The byte FC is the letter ü in Latin 1, and by itself it is not valid UTF-8, so the scan has
  // to follow the declaration.
  const std::string document = "<?xml version='1.0' encoding='ISO-8859-1'?><TreeModel modelName='M\xFC'/>";
  const std::u16string wide = QRVString(document).asUTF16BE(*latin1);
  // Views the same document as bytes, two for each UTF-16 unit, since parsePMML takes bytes
  // whatever the encoding.
  const std::string_view bytes(reinterpret_cast<const char *>(wide.data()), wide.size() * 2);
  // In the second call the declaration within the text no longer fits the bytes, so the encoding
  // passed beside it has to win. The result still reports the declared one.
  for (const QRVHMDLTransferStruct &scan : {parsePMML(document), parsePMML(bytes, u"UTF-16BE")}) {
    EXPECT_EQ(scan.ivModelName, "M\u00FC");
    EXPECT_EQ(scan.ivEncoding, u"ISO-8859-1");
  }
}

}  // namespace
