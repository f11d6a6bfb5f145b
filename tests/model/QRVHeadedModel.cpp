#include "QRVHeadedModel.h"

#include "QRVDResult.h"
#include "messaging/messaging.h"

using namespace std::string_literals;

namespace {

class Result : public QRVDResult {
public:
  explicit Result(const char *text) : QRVDResult(QRV_DEMOGRAPHIC_CLUSTERING), ivText(text) {
    updateName("SEGMENTS");
  }

private:
  short writeModelElement(QRVUXMLostream &out) const override {
    out.startElem("ClusteringModel");
    out.writeAttr("modelClass", "distributionBased");
    out.writeAttr("third", 1.0 / 3);
    out.writePCDATA(ivText);
    out.endElem("ClusteringModel");
    return 0;
  }

  const char *ivText;
};

class QRVHeadedModelTest : public MessagingTest {
protected:
  QRVHeadedModelTest() {
    start();
    database.run("CREATE TABLE MODELS (ID INTEGER, MODEL DM_CLUSTERINGMODEL)");
    EXPECT_TRUE(caller.DbConnect());
  }
  ~QRVHeadedModelTest() override { caller.DbTerminate(); }

  // The document of a model in UTF-8, or the number of the message.
  std::string documentOf(const std::unique_ptr<QRVHeadedModel> &model) {
    const auto pmml = model ? model->getPMMLUTF16BEInBuffer() : std::nullopt;
    if (!pmml) return std::to_string(QRVMsg::getInstance()->currentError().number);
    int ok;
    return QRVString::fromCodepage(*pmml, ok, "UTF-16BE").c_str();
  }

  QRVHRXDatabaseDescrCS caller{QRVHRXDatabaseDescrCS::ofCaller};
  QRVModelLocator locator{"MODELS", "MODEL", "ID", "1"};
};

TEST_F(QRVHeadedModelTest, BringsAResultIntoATableAndBack) {
  const auto built = QRVHeadedModel::fromResult(Result("ä"));
  const std::string document = documentOf(built);
  EXPECT_THAT(document, testing::HasSubstr("<ClusteringModel modelClass=\"distributionBased\""
                                           " third=\"0.3333333333333333\">ä</ClusteringModel></PMML>"));
  EXPECT_EQ(built->copyHeadedModelIntoDb(caller, locator), 0);

  const auto read = QRVHeadedModel::fromDb(caller, locator);
  EXPECT_EQ(read->getType(), QRV_DEMOGRAPHIC_CLUSTERING);
  EXPECT_EQ(read->getName(), "SEGMENTS");
  EXPECT_EQ(documentOf(read), document);
  EXPECT_EQ(read->getHeadedModelInBuffer(), built->getHeadedModelInBuffer());
  EXPECT_EQ(read->assertBasicInformation().ivClusteringModelType, "distributionBased");
}

TEST_F(QRVHeadedModelTest, RefusesALocatorThatLacksAPart) {
  locator.id.reset();
  EXPECT_EQ(documentOf(QRVHeadedModel::fromDb(caller, locator)), "1804");
  EXPECT_EQ(QRVHeadedModel::fromResult(Result("a"))->copyHeadedModelIntoDb(caller, locator), -15);
}

TEST_F(QRVHeadedModelTest, RefusesAResultThatXMLCannotHold) {
  EXPECT_EQ(documentOf(QRVHeadedModel::fromResult(Result("\x01"))), "1818");
}

TEST_F(QRVHeadedModelTest, ReadsPlainPMMLInItsEncoding) {
  const std::string wide =
      "<\0P\0M\0M\0L\0 \0v\0e\0r\0s\0i\0o\0n\0=\0'\0002\0'\0>\0\xE4\0<\0/\0P\0M\0M\0L\0>\0"s;
  const std::pair<std::string, std::string> cases[] = {
      {"<PMML version='2'>ä</PMML>", "<PMML version='2'>ä</PMML>"},
      {"\xEF\xBB\xBF<PMML version='2'>ä</PMML>", "<PMML version='2'>ä</PMML>"},
      {"\xFF\xFE" + wide, "<PMML version='2'>ä</PMML>"},
      {"<?xml version='1.0' encoding='ISO-8859-1'?><PMML version='2'>\xE4</PMML>",
       "<?xml version='1.0' encoding='ISO-8859-1'?><PMML version='2'>ä</PMML>"},
      {"<PMML version='2'>", "1830"},
      {"QRV\0\0\0\0\0\0\0\0\0\0"s, "1830"},
      {"", "1830"},
  };
  for (const auto &[bytes, document] : cases)
    EXPECT_EQ(documentOf(QRVHeadedModel::fromBuffer(bytes)), document) << bytes;
}

TEST_F(QRVHeadedModelTest, TakesLineBreaksOutOfDocuments) {
  const std::pair<std::string, std::string> cases[] = {
      {"<A/>\n    <B/>", "<A/><B/>"},    {"<A/> \t\r\n\r\n\t<B/>", "<A/><B/>"},
      {"word  \r\n\tword", "word word"}, {"a\rb  c\r\r\nd", "a\rb  c\r d"},
      {"<A\nx='1'\n/>", "<A x='1' />"},
  };
  for (const auto &[inside, stripped] : cases)
    EXPECT_EQ(documentOf(QRVHeadedModel::fromBuffer("  <PMML version='2'>" + inside + "</PMML>  \n ")),
              "  <PMML version='2'>" + stripped + "</PMML>");
}

TEST_F(QRVHeadedModelTest, KeepsAFileByteForByte) {
  const std::string first = folder / "first", second = folder / "second";
  EXPECT_EQ(QRVHeadedModel::fromResult(Result("a"))->copyHeadedModelIntoFile(first.c_str()), 0);
  std::ofstream(first, std::ios::app) << "trailer";
  std::ofstream(second) << std::string(100'000, 'x');
  EXPECT_EQ(QRVHeadedModel::fromFile(first.c_str())->copyHeadedModelIntoFile(second.c_str()), 0);
  EXPECT_EQ(contentOf(second), contentOf(first));

  EXPECT_EQ(documentOf(QRVHeadedModel::fromFile((folder / "none").c_str())), "1801");
  QRVMsg::getInstance()->iresetMessage();
  EXPECT_EQ(QRVHeadedModel::fromResult(Result("a"))->copyHeadedModelIntoFile((folder / "no/file").c_str()),
            -2);
  EXPECT_EQ(QRVMsg::getInstance()->currentError().number, 1801);
}

}  // namespace
