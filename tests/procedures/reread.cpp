// A clustering that SQL has built is read from its PMML and written again.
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

std::string writtenAgain(const std::string &document) {
  QRVDClusteringResult result;
  EXPECT_EQ(result.loadResults(QRVDMemData{document}, nullptr), 0);
  return documentsIn(documentOf(result)).at(0);
}

// Takes the numbers out of a document that a reader works out again from the sums of the buckets.
std::vector<double> takeDerivedNumbers(std::string &document) {
  std::vector<double> numbers;
  for (const std::string start : {" mean=\"", " standardDeviation=\"", "Sum=\""}) {
    for (size_t at = document.find(start); at != document.npos; at = document.find(start, at)) {
      at += start.size();
      size_t length;
      numbers.push_back(std::stod(document.substr(at, 30), &length));
      document.erase(at, length);
    }
  }
  return numbers;
}

using StoredClustering = Customers;

TEST_F(StoredClustering, IsWrittenAgainAsItWas) {
  const std::string command =
      "TMPDIR='" + folder.path() + "' '" HRX_PROGRAM "' :memory: '" SCRIPTS "/reread.sql' >'" + file + "'";
  ASSERT_EQ(std::system(command.c_str()), 0);
  const std::vector<std::string> documents = documentsIn(textOfFile(file));
  ASSERT_EQ(documents.size(), 3u);
  const std::string &apart = documents[0], &discrete = documents[1];
  EXPECT_THAT(apart, HasSubstr("kind=\"diagonal\""));
  EXPECT_EQ(writtenAgain(apart), apart);
  EXPECT_THAT(discrete, HasSubstr("<Comparisons>"));
  EXPECT_EQ(writtenAgain(discrete), discrete);

  std::string mixed = documents[2], again = writtenAgain(mixed);
  const std::vector<double> numbers = takeDerivedNumbers(mixed);
  EXPECT_FALSE(numbers.empty());
  const auto isNearlyEqual = [](const std::tuple<double, double> &pair) {
    const auto [read, built] = pair;
    return std::abs(read - built) <= 1e-10 * std::abs(built);
  };
  EXPECT_THAT(takeDerivedNumbers(again), testing::Pointwise(testing::Truly(isNearlyEqual), numbers));
  EXPECT_EQ(again, mixed);
}

}  // namespace
