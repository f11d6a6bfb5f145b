/*
 * Builds headed models from results, buffers, files and table rows, copies them out again and
 * compares bytes, documents, return codes, messages and trace lines. The fixture starts messaging,
 * creates the table and connects the caller; its locator points at the row that tests write and
 * read. documentOf folds success and failure into one string: the document, or the number of the
 * message, which raised also clears. The default converter is shared by the whole process, so the
 * fixture puts it back after each test.
 */
#include "QRVHeadedModel.h"

#include <sys/stat.h>

#include "QRVDResult.h"
#include "fullDisk.h"
#include "messaging/messaging.h"

using namespace std::string_literals;

namespace {

// A small result whose document is known exactly. It keeps the pointer to the text, not a copy, so
// the text must outlive the object; string literals do.
class Result : public QRVDResult {
public:
  explicit Result(const char *text) : QRVDResult(QRV_DEMOGRAPHIC_CLUSTERING), ivText(text) {
    updateName("SEGMENTS");
  }

private:
  short writeModelElement(QRVUXMLostream &out) const override {
    out.startElem("ClusteringModel");
    out.writeAttr("modelClass", "distributionBased");
    // The expected attribute, 0.3333333333333333, shows that a number is written with sixteen
    // digits.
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
  ~QRVHeadedModelTest() override {
    caller.DbTerminate();
    // Some tests set ISO-8859-1, and reading with a given encoding changes the default too. The
    // next test would otherwise start in that code page.
    QRVString::setDefaultConverter("UTF-8");
  }

  // The number of the message that was raised since the last call.
  static int32_t raised() {
    const int32_t number = QRVMsg::getInstance()->currentError().number;
    QRVMsg::getInstance()->iresetMessage();
    return number;
  }

  // The document of a model in UTF-8, or the number of the message.
  std::string documentOf(const std::unique_ptr<QRVHeadedModel> &model) {
    // A null model and a model that cannot give its document both end in the message number, so a
    // test can compare either with a string such as "1804".
    const auto pmml = model ? model->getPMMLUTF16BEInBuffer() : std::nullopt;
    if (!pmml) return std::to_string(raised());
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
  EXPECT_EQ(built->copyHeadedModelIntoDb(caller, locator), built->getHeadedModelLength());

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
  // XML 1.0 cannot hold the control character 1, not even as a character reference.
  EXPECT_EQ(documentOf(QRVHeadedModel::fromResult(Result("\x01"))), "1818");
}

TEST_F(QRVHeadedModelTest, ReadsPlainPMMLInItsEncoding) {
  // The view is copied into a string within the same expression, while the temporaries behind it
  // still live.
  const auto in = [](const char *encoding, const std::string &text) {
    int ok;
    return std::string(QRVString(text).toCodepage(ok, *QRVString::createConverter(encoding)).view());
  };
  // The declaration names UTF-16 but no byte order, and no mark stands in front, so the order has
  // to be found from the bytes themselves.
  const std::string declared = "<?xml version='1.0' encoding='UTF-16'?><PMML version='2'>ä</PMML>";
  // Input bytes and the expected document, or a message number. A byte order mark is dropped,
  // while a declaration stays as it was, even one of ISO-8859-1 above text that has been
  // converted.
  const std::pair<std::string, std::string> cases[] = {
      {"<PMML version='2'>ä</PMML>", "<PMML version='2'>ä</PMML>"},
      {"\xEF\xBB\xBF<PMML version='2'>ä</PMML>", "<PMML version='2'>ä</PMML>"},
      {"\xFF\xFE" + in("UTF-16LE", "<PMML version='2'>ä</PMML>"), "<PMML version='2'>ä</PMML>"},
      {in("UTF-16LE", declared), declared},
      {in("UTF-16BE", declared), declared},
      {"<?xml version='1.0' encoding='ISO-8859-1'?><PMML version='2'>\xE4</PMML>",
       "<?xml version='1.0' encoding='ISO-8859-1'?><PMML version='2'>ä</PMML>"},
      {"<PMML version='2'>", "1830"},
      {"QRV\0\0\0\0\0\0\0\0\0\0"s, "1830"},
      {"", "1830"},
  };
  for (const auto &[bytes, document] : cases)
    EXPECT_EQ(documentOf(QRVHeadedModel::fromBuffer(bytes)), document) << bytes;
}

TEST_F(QRVHeadedModelTest, ReadsPlainPMMLInAGivenEncoding) {
  // The byte E4 is ä in ISO-8859-1 but not valid UTF-8 in front of a quote, so the read without an
  // encoding fails with 1830. An unknown encoding gives 1803.
  const std::string latin1 =
      "<PMML version='2'><Cluster name='\xE4'/>"
      "<ClusteringModel modelClass='centerBased' numberOfClusters='1'/></PMML>";
  const std::string path = folder / "plain";
  std::ofstream(path) << latin1;
  EXPECT_EQ(documentOf(QRVHeadedModel::fromFile(path, "")), "1830");
  EXPECT_EQ(documentOf(QRVHeadedModel::fromFile(path, "no such")), "1803");
  EXPECT_TRUE(QRVHeadedModel::fromBuffer("<PMML version='2'/>", "System"));

  for (const char *encoding : {"ISO-8859-1", "819"}) {
    // Reading with an encoding makes it the default converter, as checked below. Without this line
    // the second round would find ISO-8859-1 left over from the first.
    QRVString::setDefaultConverter("UTF-8");
    const auto model = QRVHeadedModel::fromFile(path, encoding);
    ASSERT_TRUE(model);
    EXPECT_EQ(QRVString::getConverterName(), "ISO-8859-1");
    short rc;
    EXPECT_EQ(model->getClusterName(rc, 1), "ä");  // in the code page of the call
    // The model keeps to UTF-8, the default when fromFile was called, although the default is
    // ISO-8859-1 by now.
    EXPECT_THAT(std::string(*model->getPMMLInBuffer()), testing::HasSubstr("name='ä'"));
  }
}

TEST_F(QRVHeadedModelTest, GivesItsDocumentInTheCodePageOfTheCall) {
  QRVString::setDefaultConverter("ISO-8859-1");
  const auto model = QRVHeadedModel::fromBuffer(
      "<?xml version='1.0' encoding='UTF-8'?><PMML version='2'>ä"
      "<ClusteringModel modelClass='distributionBased'/></PMML>");
  // The ä takes two bytes in the input and one here, and the length counts the bytes given out.
  // The declaration is not rewritten, so it still says UTF-8.
  const std::string text =
      "<?xml version='1.0' encoding='UTF-8'?><PMML version='2'>\xE4"
      "<ClusteringModel modelClass='distributionBased'/></PMML>";
  EXPECT_EQ(model->getPMMLInBuffer(), text);
  EXPECT_EQ(model->getPMMLLength(), std::ssize(text));

  const std::string path = folder / "plain";
  // Longer than the document, so old bytes would show if the copy did not shorten the file.
  std::ofstream(path) << std::string(1000, 'x');
  EXPECT_EQ(model->copyPMMLModelIntoFile(path), std::ssize(text));
  EXPECT_EQ(contentOf(path), text);
  // /dev/full can be opened but refuses every write. That gives -3, while a file that cannot be
  // created gives -2.
  EXPECT_EQ(model->copyPMMLModelIntoFile("/dev/full"), -3);
  EXPECT_EQ(raised(), 1801);

  database.run("CREATE TABLE PLAIN (ID INTEGER, MODEL BLOB)");
  EXPECT_EQ(model->copyPMMLModelIntoDb(caller, {"PLAIN", "MODEL", "ID", "1"}), std::ssize(text));
  EXPECT_EQ(QRVDBLobHandler(caller).readLOBIntoBuffer({"PLAIN", "MODEL", "ID", "1"}), text);
  EXPECT_EQ(model->copyPMMLModelIntoDb(caller, {"NONE", "MODEL", "ID", "1"}), -2);
  locator.id.reset();
  EXPECT_EQ(model->copyPMMLModelIntoDb(caller, locator), -15);
}

TEST_F(QRVHeadedModelTest, ConvertsWideTextToAnyCodePage) {
  // Four big-endian units: a, ä, null and b. The expected text ends in front of the null unit.
  const std::string wide = "\0a\0\xE4\0\0\0b"s;
  int ok = 0;
  EXPECT_EQ(QRVHeadedModel::convertToCodepage(wide, "ISO-8859-1", ok), "a\xE4");
  EXPECT_TRUE(ok);
  EXPECT_EQ(QRVHeadedModel::convertToCodepage(wide, "no such", ok), "");
  EXPECT_FALSE(ok);
}

TEST_F(QRVHeadedModelTest, TellsOfDamageEachTimeAndCanStillBeCopied) {
  const auto built = QRVHeadedModel::fromResult(Result("a"));
  std::string bytes(built->getHeadedModelInBuffer());
  // The check value ends the header. Adding one to its last byte changes it even on overflow and
  // leaves the rest intact.
  ++bytes[built->getHeaderLength() - 1];  // of the check value
  const auto damaged = QRVHeadedModel::fromBuffer(bytes);
  // raised clears the message, so 1811 in the second round must have been raised anew.
  for (int i = 0; i < 2; ++i) {
    short rc = 0;
    EXPECT_FALSE(damaged->getPMMLVersion(rc));
    EXPECT_EQ(rc, QRV_ERROR);
    EXPECT_EQ(raised(), 1811);
  }
  EXPECT_EQ(damaged->getPMMLLength(), -11);
  EXPECT_EQ(damaged->copyPMMLModelIntoFile(folder / "plain"), -11);
  EXPECT_EQ(damaged->copyPMMLModelIntoDb(caller, locator), -1);
  EXPECT_EQ(damaged->copyHeadedModelIntoDb(caller, locator), std::ssize(bytes));
}

TEST_F(QRVHeadedModelTest, TracesItsWay) {
  const TraceFile trace(folder);
  const char *document =
      "<PMML version='2'><ClusteringModel modelName='M' modelClass='distributionBased'/></PMML>";
  // The model is a temporary that dies with this statement, so the line of its destructor is in
  // the trace before the loop looks for it. The document has 18 + 63 + 7 = 88 bytes, the number in
  // the first line.
  QRVHeadedModel::fromBuffer(document, "UTF-8")->copyHeadedModelIntoDb(caller, locator);
  for (const char *line :
       {"reading model from memory, 88 bytes", "encoding was provided, converting to UTF-16BE",
        "Allocated memory for model name", "Allocated memory for PMML", "compress PMML, ratio=0.2, actual=0.",
        "copy headed model into DB, name=MODELS, modelcol=MODEL, idcol=ID, id=1", "optimized case",
        "Exiting destructor"})
    EXPECT_THAT(trace.text(), testing::HasSubstr(line));
}

TEST_F(QRVHeadedModelTest, TracesWhatTheScanFindsAndMisses) {
  const std::pair<std::string, const char *> cases[] = {
      {"<AssociationModel numberOfRules='3'/>", "found number of association rules=3"},
      {"<TreeModel x-type='validation'/>", "found tree classification test model"},
      {"<TreeModel x-costRate='12.5'/>", "found cost rate=12.5"},
      {"<ClusteringModel/>", "WARNING: found incomplete clustering model"},
      {"<NeuralNetwork/>", "WARNING: found incomplete neural network model"},
      {"<X-ConfusionMatrix><Array type='real'/></X-ConfusionMatrix>", "WARNING: found non-int array"},
      {"<X-ConfusionMatrix><Array n='x'/></X-ConfusionMatrix>", "WARNING: could not convert to integer!"},
      {"\n<A>", "PMML fatal error in line 2"},
  };
  const TraceFile trace(folder);
  for (const auto &[content, line] : cases) {
    // Just the text added by this case is searched, or a line from an earlier case could satisfy
    // it. fromBuffer scans by itself here, so no question has to be asked.
    const size_t before = trace.text().size();
    QRVHeadedModel::fromBuffer("<PMML version='2'>" + content + "</PMML>");
    EXPECT_THAT(trace.text().substr(before), testing::HasSubstr(line));
  }
}

TEST_F(QRVHeadedModelTest, TakesLineBreaksOutOfDocuments) {
  // A run of blanks that contains a line feed vanishes between two tags and becomes one space
  // elsewhere. Blanks without a line feed stay. Of two carriage returns before a line feed, the
  // first stays and the second goes with the line feed.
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
  const int32_t length = QRVHeadedModel::fromResult(Result("a"))->copyHeadedModelIntoFile(first.c_str());
  EXPECT_EQ(length, std::ssize(contentOf(first)));
  std::ofstream(first, std::ios::app) << "trailer";
  std::ofstream(second) << std::string(100'000, 'x');
  const auto read = QRVHeadedModel::fromFile(first.c_str());
  // 34 bytes up to the name, 8 characters of SEGMENTS at 2 bytes each and a data header of 22
  // bytes: 34 + 16 + 22 = 72.
  EXPECT_EQ(read->getHeaderLength(), 72);
  // The 7 bytes of the trailer count here. The copy writes them too, as the comparison of the
  // files shows, but leaves them out of the length it returns.
  EXPECT_EQ(read->getHeadedModelLength(), length + 7);
  EXPECT_EQ(read->copyHeadedModelIntoFile(second.c_str()), length);
  {
    const FullDisk full(100);
    EXPECT_EQ(read->copyHeadedModelIntoFile(second.c_str()), -3);
    EXPECT_EQ(raised(), 1801);
  }
  // Also shows that the failed copy left the earlier content of the second file in place.
  EXPECT_EQ(contentOf(second), contentOf(first));

  EXPECT_EQ(documentOf(QRVHeadedModel::fromFile((folder / "none").c_str())), "1801");
  EXPECT_EQ(QRVHeadedModel::fromResult(Result("a"))->copyHeadedModelIntoFile((folder / "no/file").c_str()),
            -2);
  EXPECT_EQ(raised(), 1801);
}

TEST_F(QRVHeadedModelTest, MakesNoFileThatEverybodyMayWrite) {
  const auto model = QRVHeadedModel::fromResult(Result("a"));
  // Without a mask, new files get just the permissions that the code asks for. The mask belongs to
  // the process, so it is put back before the checks.
  const mode_t mask = umask(0);
  model->copyHeadedModelIntoFile((folder / "stored").c_str());
  model->copyPMMLModelIntoFile((folder / "plain").c_str());
  umask(mask);
  for (const char *name : {"stored", "plain"})
    EXPECT_EQ(std::filesystem::status(folder / name).permissions(), std::filesystem::perms(0664)) << name;
}

}  // namespace
