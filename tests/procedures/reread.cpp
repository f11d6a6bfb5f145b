// A clustering that SQL has built is read from its PMML and written again, also by way of its text form.
#include <cstdlib>

#include "QRVDClusteringResult.h"
#include "results/customers.h"

using testing::HasSubstr;

namespace {

// Each from its root element on, and without indentation, of which the function pmml has its own.
std::vector<std::string> documentsIn(const std::string &indented) {
  std::string text;
  for (const char next : indented)
    if (next != ' ' || !text.ends_with('\n')) text += next;
  std::vector<std::string> documents;
  for (size_t begin = text.find("<PMML"); begin != text.npos; begin = text.find("<PMML", begin + 1))
    documents.push_back(text.substr(begin, text.find("</PMML>", begin) - begin) + "</PMML>");
  return documents;
}

std::string textFormOf(const QRVDClusteringResult &result) {
  std::ostringstream text;
  text.precision(16);
  EXPECT_EQ(result.saveResultsV6(text), 0);
  return text.str();
}

using StoredClustering = Customers;

TEST_F(StoredClustering, IsWrittenAgainAsItWas) {
  const std::string command =
      "TMPDIR='" + folder.path() + "' '" HRX_PROGRAM "' :memory: '" SCRIPTS "/reread.sql' >'" + file + "'";
  ASSERT_EQ(std::system(command.c_str()), 0);
  const std::vector<std::string> documents = documentsIn(contentOf(file));
  EXPECT_THAT(documents, testing::ElementsAre(HasSubstr("kind=\"diagonal\""), HasSubstr("<Comparisons>"),
                                              HasSubstr("<ContStats")));
  for (const std::string &document : documents) {
    QRVDClusteringResult result, fromText;
    ASSERT_EQ(result.loadResults(QRVDMemData{document}, nullptr), 0);
    EXPECT_EQ(documentsIn(documentOf(result)).at(0), document);

    std::istringstream text(textFormOf(result));
    ASSERT_EQ(fromText.loadResultsV6(text), 0) << messageText();
    EXPECT_EQ(textFormOf(fromText), text.str());
  }
}

}  // namespace
