/*
 * Feeds a tree document in pieces of UTF-16 to the filter that leaves out pruned nodes, and
 * compares what remains. leftOf calls take for each piece in order and then finish; a refusal by
 * take or an empty result both mean that the document has to be read whole.
 */
#include "QRVPrunedNodes.h"

#include <gtest/gtest.h>

#include "QRVString.h"
#include "results/pmml.h"

namespace {

// Holds what could mislead a search for tags: a > inside an attribute value, an Extension nested
// in a pruned node and a prunedNodes element that is already empty.
const std::string tree =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?><PMML version=\"2.0\"><Header copyright=\"Copyright Quarrox. "
    "1999\"/>"
    "<TreeModel><Extension><X-TreeModelExtension/></Extension><Node score=\"ä>\"><True/>"
    "<Node score=\"a\"><Extension name=\"prunedNodes\"><Node "
    "score=\"b\"><Extension><Partition/></Extension></Node>"
    "<Node score=\"c\"/></Extension></Node>"
    "<Node score=\"d\"><Extension name=\"prunedNodes\"/></Node></Node></TreeModel></PMML>";

// The document that is left when it comes in such pieces; "whole" when it has to be read whole.
std::string leftOf(const std::string &document, size_t pieceSize = 1000) {
  const std::u16string units = QRVString(document).asUTF16BE();
  QRVPrunedNodes nodes;
  for (size_t at = 0; at < units.size(); at += pieceSize)
    if (!nodes.take(std::u16string_view(units).substr(at, pieceSize))) return "whole";
  const std::u16string left = nodes.finish();
  return left.empty() ? "whole" : QRVString(QRVUTF16BEptr{left}, QRVString::getDefaultConverter()).c_str();
}

}  // namespace

TEST(PrunedNodes, AreLeftOutHoweverTheDocumentIsDivided) {
  // Just the content goes; the tags of the Extension around it stay.
  const size_t begin = tree.find("<Node score=\"b\">"),
               end = tree.find("</Extension></Node><Node score=\"d\"");
  const std::string left = std::string(tree).erase(begin, end - begin);
  // From 120 units on, the first piece holds everything through the TreeModel tag, 114 units. The
  // largest size takes the document in one piece, since ä is two bytes but one unit.
  for (size_t size = 120; size < tree.size(); ++size) EXPECT_EQ(leftOf(tree, size), left) << size;
}

TEST(PrunedNodes, StayInADocumentThatTheSystemDoesNotWrite) {
  // Each case changes one thing in the tree.
  const std::pair<const char *, const char *> cases[] = {
      {"Quarrox", "Other"},
      {"\"2.0\"", "\"1.1\""},
      {"<PMML", "<!DOCTYPE PMML><PMML"},
      {"<Node score=\"b\">", "<!--</Extension>--><Node score=\"b\">"},
      {"<Extension><Partition/>", "<Extension name=\"other\"><Partition/>"},
      {"</Extension></Node><Node score=\"d\">", "</Node><Node score=\"d\">"},
  };
  for (const auto &[piece, other] : cases) EXPECT_EQ(leftOf(replaced(tree, piece, other)), "whole") << other;
}
