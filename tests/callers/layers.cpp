// What a program in C++ does with the engine's library as it is delivered: something of each layer. It links no layer
// itself, so whatever it needs must be exported. The tests of the factory are such a program too.
#include <gmock/gmock.h>

#include <sstream>

#include "Customer.h"
#include "JSequence.h"
#include "QRVDMMiningData.h"
#include "QRVDMatrixXML.h"
#include "QRVMatrix2DataCursor.h"
#include "QRVPDbManager.h"
#include "QRVSort.h"
#include "QRVUXMLostream.h"
#include "folder.h"
#include "qrvAssocBuild.h"
#include "qrvDemogrClusterBuild.h"
#include "qrvTreeClassBuild.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Caller : public testing::Test {
protected:
  // Sets up a table of 60 people in which odd ids are bakers who buy bread and even ids are nurses
  // who buy tea. JOB and BUYS therefore determine each other, and the results below can be told in
  // advance.
  Caller() {
    std::ofstream(folder / "people.db").flush();  // an empty database
    EXPECT_TRUE(database.DbConnect());
    QRVMsg::init({.name = "caller", .errorFile = "NONE", .connection = &database});
    for (const char *statement :
         {"CREATE TABLE PEOPLE (ID INTEGER, JOB VARCHAR(5), BUYS VARCHAR(5))",
          "INSERT INTO PEOPLE WITH N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 60) "
          "SELECT I, iif(I % 2, 'baker', 'nurse'), iif(I % 2, 'bread', 'tea') FROM N"})
      EXPECT_TRUE(database.executeStmt(statement));
  }
  // Messaging was given a pointer to the database, so it ends before the connection does.
  ~Caller() override {
    QRVMsg::exit();
    database.DbTerminate();
  }

  // A task for JOB and BUYS, with these settings.
  static QRVString taskWith(const std::string &settings) {
    // The settings land behind the field list and inside MiningSettings, so a caller passes only
    // the elements that differ between tasks.
    return "<DataMining><MiningTask trainData='D'><MiningData name='D' tableName='PEOPLE'>"
           "<Column name='ID' alias='ID'/><Column name='JOB' alias='JOB'/><Column name='BUYS' "
           "alias='BUYS'/></MiningData>"
           "<MiningSettings><LogicalDataSpec>"
           "<MiningField name='ID' type='categorical'/><MiningField name='JOB' type='categorical'/>"
           "<MiningField name='BUYS' type='categorical'/></LogicalDataSpec>" +
           settings + "</MiningSettings></MiningTask></DataMining>";
  }

  Folder folder;
  // Built from the folder's path, so folder has to be declared first; it is also destroyed last,
  // after the database.
  QRVHRXDatabaseDescrCS database{folder / "people.db"};
  short rc = 0;
  std::unique_ptr<QRVHeadedModel> model;
};

TEST_F(Caller, ReadsTheSimilaritiesOfClusters) {
  // ID differs in every record and says nothing about groups, so it is kept from voting.
  QRVDemoClusteringParameters parameters(
      rc, taskWith("<ClusSettings/><FieldUsageEntry field='ID' usageType='supplementary'/>"), database);
  ASSERT_EQ(rc, 0) << QRVMsg::getInstance()->currentError().text.c_str();
  ASSERT_EQ(parameters.checkParameters(), 0);
  ASSERT_EQ(qrvDemogrClusterBuild(parameters, model), 0);
  const QRVDMatrix<double> &similarities = parameters.ivClusteringResult.getClusterSimilarities();
  ASSERT_EQ(similarities.getNbRows(), 2);
  // Bakers with bread and nurses with tea share neither value, hence a similarity of 0.
  EXPECT_EQ(similarities.getElement(0, 1), 0);
  EXPECT_THAT(model->getPMMLInBuffer().value_or(""), HasSubstr("<ClusteringModel"));
}

TEST_F(Caller, BuildsATreeAndRules) {
  QRVTreeClassifParameters ofTree(
      rc, taskWith("<ClasSettings/><FieldUsageEntry field='BUYS' usageType='target'/>"), database);
  ASSERT_EQ(rc, 0);
  ASSERT_EQ(ofTree.checkParameters(), 0);
  EXPECT_EQ(qrvTreeClassBuild(ofTree, model), 0);

  // Every ID is a group with a single item. Bread and tea each reach 30 of 60 groups, well over
  // the minimum of 10, but never occur together, so two itemsets of one item are all there is.
  QRVAssocSeqPatParameters ofRules(
      rc,
      taskWith("<RuleSettings minSupport='10'/><FieldUsageEntry field='ID' usageType='group'/>"
               "<FieldUsageEntry field='BUYS' usageType='item'/>"),
      database);
  ASSERT_EQ(rc, 0);
  EXPECT_EQ(qrvAssocBuild(ofRules, model), 0);
  EXPECT_EQ(ofRules.ivAssociationResult.getItemsets().size(), 2u);
}

TEST_F(Caller, AsksTheCatalog) {
  const auto manager =
      QRVPDbManager::create(database, QRVPDbDialect::of(database.productName(), database.productRelease()));
  JSequence<QRVPColumnInfo> columns;
  EXPECT_EQ(manager->getColumnDefs(columns, "PEOPLE", "", false), 0);
  EXPECT_EQ(columns.size(), 3u);
}

TEST_F(Caller, HandsAMatrixOnAsXMLAndAsATable) {
  // Setting one element sets its mirror image too, and the diagonal is 1 without being set: that
  // makes the values 0.5, 0.5, 1, 1 at the end.
  QRVDSymmMatrix<double> matrix(2);
  matrix.setElement(0, 1, 0.5);
  std::ostringstream text;
  QRVUXMLostream out(text);
  saveXML(matrix, out);
  // The text is complete only after this; without it the parser might see a document that breaks
  // off.
  out.flushPendingStuff();

  QRVDOMDocument document;
  ASSERT_EQ(QRVDOMDocument::parseDocument({text.str()}, {}, document), 0);
  // Starts without rows or columns, so loadXML has to find the size in the document.
  QRVDMatrix<double> copy(0, 0);
  ASSERT_EQ(loadXML(copy, document, document.getDOMDocumentElement()), 0);

  QRVMatrix2DataCursor cursor(rc, "ALIKE", {"tea", "coffee"}, copy);
  ASSERT_EQ(cursor.open(), 0);
  std::vector<double> values;
  while (cursor.getNextRecord()) values.push_back(cursor.getNumericFields()[0]->getRealValue());
  // The bounds are the first and the last index, both included. Sorting makes the check
  // independent of the order in which the cursor delivers the elements.
  qrvQuickSort(values.data(), 0, 3);
  EXPECT_THAT(values, ElementsAre(0.5, 0.5, 1, 1));
}

TEST_F(Caller, DescribesDataAndFollowsACustomer) {
  QRVDMMiningData data(rc, QRV_CALL_SQL, "caller", QRVString::getDefaultLocale(), "", "");
  EXPECT_EQ(data.defMiningData("PEOPLE"), 0);

  assoc::Customer customer;
  for (const assoc::Item item : {1, 2}) {
    assoc::Transaction transaction;
    transaction.ivItems = {item};
    customer.add_trans(transaction);
  }
  // Item 1 came in the first transaction and item 2 in the next, so only the sequence in that
  // order is contained.
  EXPECT_TRUE(customer.contains(assoc::Sequence({1, 2}, {1, 1})));
  EXPECT_FALSE(customer.contains(assoc::Sequence({2, 1}, {1, 1})));
}

}  // namespace
