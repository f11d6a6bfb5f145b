/*
 * Sends texts through the writer and the parser and compares them with the originals, so that the
 * quoting on one side and the unquoting on the other have to agree.
 */
#include "QRVArrayXML.h"

#include <gmock/gmock.h>

#include <sstream>

#include "QRVDOMDocument.h"

namespace {

TEST(QRVArrayXML, TextsComeBackFromTheDocument) {
  QRVArray<QRVString> texts;
  for (const char *text : {"", " ", "a \"b\"", "\"", "<&>", "C:\\new\\x", "two  blanks"})
    texts.addAsLast(text);
  texts.addAsLast("C:\\");  // comes back with a blank behind it
  // Follows the text with the backslash at its end, to show that its closing quote is still found.
  texts.addAsLast("last");
  std::ostringstream out;
  QRVUXMLostream xml(out);
  qrvWriteArrayXML(xml, &texts);
  xml.flushPendingStuff();

  const std::string bytes = out.str();
  QRVDOMDocument document;
  std::unique_ptr<QRVArray<QRVString>> read;
  ASSERT_EQ(QRVDOMDocument::parseDocument({bytes}, {}, document), 0);
  ASSERT_EQ(document.getContentArray(document.getDOMDocumentElement(), read, ""), 0) << bytes;
  // Position 7 holds the text whose added blank is expected.
  texts.replaceAtPosition(7, "C:\\ ");
  EXPECT_THAT(*read, testing::ElementsAreArray(texts));
}

}  // namespace
