/*
 * Checks steps between DOM elements that pass over text, processing instructions and elements of
 * other names.
 */
#include "QRVDTreeDOM.h"

#include "results/pmml.h"

TEST(TreeDOM, StepsKeepToTheNameThatTheyStartFrom) {
  const QRVDOMDocument document =
      parsed("<Node>text<True/><Node id='1'><True/></Node><?Node?><node/><Node id='2'/><End/></Node>");
  // The name is that of top, so the step skips True. Lower-case node does not match either, and
  // End after the second Node yields null.
  const DOM_Node top = document.getDOMDocumentElement(), first = getFirstElementChild(top);
  EXPECT_EQ(getAttributeText(first, u"id", document), "1");
  EXPECT_EQ(getAttributeText(getNextElementSibling(first), u"id", document), "2");
  EXPECT_FALSE(getNextElementSibling(getNextElementSibling(first)));
  EXPECT_FALSE(getFirstElementChild(first));
  EXPECT_EQ(getElementChildrenNamed(u"Node", top).size(), 2u);
  EXPECT_EQ(getElementAtPath(top, {u"Node", u"True"}), first.getFirstChild());
  EXPECT_FALSE(getElementAtPath(top, {u"Nothing", u"True"}));
  EXPECT_EQ(getElementAttribute(top.getFirstChild(), u"id"), u"");
}
