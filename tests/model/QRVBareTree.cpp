/*
 * Feeds PMML tree models to QRVBareTree in pieces and compares what is left of them. treeWith puts
 * optional parts at fixed places: the constant tree has them filled in, and the expected result is
 * the same document with them empty. leftOf passes the pieces to take and then calls finish, and
 * answers "whole" as soon as the reduction is refused.
 */
#include "QRVBareTree.h"

#include <gtest/gtest.h>

#include "QRVString.h"
#include "results/pmml.h"

namespace {

// A document with such parts at their places.
std::string treeWith(const std::string &distributions, const std::string &prunedNodes,
                     const std::string &validation) {
  // The first score holds a character of two bytes and a bare > within the attribute, which must
  // not end the tag. The empty prunedNodes element of node d belongs to the expected result, so it
  // has to stay.
  return "<?xml version=\"1.0\" encoding=\"UTF-8\"?><PMML version=\"2.0\"><Header copyright=\"Copyright "
         "Quarrox. "
         "1999\"/><TreeModel><Extension><X-TreeModelExtension/></Extension><Node score=\"\xC3\xA4>\">" +
         distributions + "<True/><Node score=\"a\">" + prunedNodes +
         "</Node><Node score=\"d\"><Extension name=\"prunedNodes\"/></Node></Node>" + validation +
         "</TreeModel></PMML>";
}

const std::string partition = "<Extension><Partition name=\"1\"><Array>1</Array></Partition></Extension>";
const std::string pruned =
    "<Extension name=\"prunedNodes\"><Node score=\"b\"><Extension><Partition/></Extension></Node>"
    "<Node score=\"c\"/></Extension>";
// The validation part repeats partitions and pruned nodes inside its own extension, so the end
// tags of inner extensions must not be taken for the outer one.
const std::string tree =
    treeWith(partition, pruned,
             "<Extension><TreeModel><Node>" + partition + "<Node>" + pruned +
                 "</Node><Node><Extension name=\"prunedNodes\"/></Node></Node></TreeModel></Extension>");

// The document that is left when it comes in such pieces; "whole" when it has to be read whole.
std::string leftOf(const std::string &document, size_t pieceSize = 1000) {
  // The pieces are cut in UTF-16 units, so a cut may fall within a tag but not within one of these
  // characters.
  const std::u16string units = QRVString(document).asUTF16BE();
  QRVBareTree bare;
  for (size_t at = 0; at < units.size(); at += pieceSize)
    if (!bare.take(std::u16string_view(units).substr(at, pieceSize))) return "whole";
  const std::u16string left = bare.finish();
  return left.empty() ? "whole" : QRVString(QRVUTF16BEptr{left}, QRVString::getDefaultConverter()).c_str();
}

}  // namespace

TEST(BareTree, LacksWhatNoRecordNeedsHoweverTheDocumentIsDivided) {
  const std::string left = treeWith("", "", "");
  // Moves the cuts through the document one size at a time. The document has one unit fewer than
  // bytes, so the last size hands it over in a single piece.
  for (size_t size = 120; size < tree.size(); ++size) EXPECT_EQ(leftOf(tree, size), left) << size;
}

TEST(BareTree, IsOnlyTakenFromADocumentThatTheSystemWrites) {
  // Each pair changes one spot of a document that could be reduced, such as the maker, the
  // version, a comment or a missing end tag. A single departure is enough for the document to be
  // read whole.
  const std::pair<std::string, const char *> cases[] = {
      {"Quarrox", "Other"},
      {"\"2.0\"", "\"1.1\""},
      {"<PMML", "<!DOCTYPE PMML><PMML"},
      {"<Node score=\"b\">", "<!--</Extension>--><Node score=\"b\">"},
      {"<Extension><Partition/>", "<Extension name=\"other\"><Partition/>"},
      {partition, "<Extension><Other/><Extension><Partition/></Extension ></Extension>"},
      {"</Extension></TreeModel>", "</TreeModel>"},
  };
  for (const auto &[piece, other] : cases) EXPECT_EQ(leftOf(replaced(tree, piece, other)), "whole") << other;
}
