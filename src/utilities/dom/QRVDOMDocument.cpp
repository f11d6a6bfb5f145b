// Navigation, attributes and changes.
#include "QRVDOMDocument.h"

#include "QRVMessages.h"
#include "QRVMsg.h"

namespace {

// Goes along the siblings from a node on, to the first element that will do.
template <class Test>
short findElement(DOM_Node node, DOM_Node &found, Test willDo) {
  while (node && !(node.isElement() && willDo(node))) node = node.getNextSibling();
  // The walk has its own copy of the node, so the result handle may be the very one the caller
  // started from. It is set once the walk is over, and is null when the siblings ran out.
  found = std::move(node);
  return found ? 0 : QRV_ERROR;
}

// For the searches that take an element of whatever name; text and comments are still passed over
// by findElement.
bool any(const DOM_Node &) {
  return true;
}

// The test keeps a reference to the name, not a copy. The callers pass a temporary that lives
// until their findElement call has returned, so the test must not be stored for later. With
// expected false it accepts the elements of all other names.
auto hasName(const DOMString &name, bool expected = true) {
  return [&name, expected](const DOM_Node &node) { return (node.getNodeName() == name) == expected; };
}

// A null result makes findElement fail at once, which is how the searches refuse a node that is
// null or no element.
DOM_Node firstChildOf(const DOM_Node &node) {
  return node.isElement() ? node.getFirstChild() : DOM_Node();
}
DOM_Node nextAfter(const DOM_Node &node) {
  return node.isElement() ? node.getNextSibling() : DOM_Node();
}

// Fails for the root element, whose parent is the document and no element. That keeps the root
// from being removed and from getting an element beside it.
bool isBelowElement(const DOM_Node &node) {
  return node.isElement() && node.getParentNode().isElement();
}

// Turns the outcome of a change into a status: success is silent, a refusal is reported with its
// text and its number. An error without a case here would be reported with an empty text and the
// number.
short report(DOM_Error error) {
  const char *text = "";
  switch (error) {
    case DOM_NO_ERROR:
      return 0;
    case DOM_HIERARCHY:
      text = "a document has only one root element";
      break;
    case DOM_WRONG_DOCUMENT:
      text = "the node belongs to another document";
      break;
    case DOM_INVALID_CHARACTER:
      text = "this is no XML name";
      break;
  }
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::xmlLibraryReports, {text, int(error)});
}

}  // namespace

// ---- Navigation -------------------------------------------------------------------------------------------

bool QRVDOMDocument::elementHasTagName(const DOM_Element &element, const QRVString &name) const {
  return element.getNodeName() == QRVStringToDOMString(name);
}

short QRVDOMDocument::getFirstElementChild(const DOM_Node &node, DOM_Node &child) const {
  return findElement(firstChildOf(node), child, any);
}
short QRVDOMDocument::getFirstElementChildWithName(const DOM_Node &node, const QRVString &name,
                                                   DOM_Node &child) const {
  return findElement(firstChildOf(node), child, hasName(QRVStringToDOMString(name)));
}
short QRVDOMDocument::getFirstElementChildWithoutName(const DOM_Node &node, const QRVString &name,
                                                      DOM_Node &child) const {
  return findElement(firstChildOf(node), child, hasName(QRVStringToDOMString(name), false));
}
short QRVDOMDocument::getNextElementSibling(const DOM_Node &node, DOM_Node &sibling) const {
  // nextAfter has fetched its node before the sibling is written, so a loop may pass one handle
  // for both.
  return findElement(nextAfter(node), sibling, any);
}
short QRVDOMDocument::getNextElementSiblingWithName(const DOM_Node &node, const QRVString &name,
                                                    DOM_Node &sibling) const {
  return findElement(nextAfter(node), sibling, hasName(QRVStringToDOMString(name)));
}

short QRVDOMDocument::getParentElement(const DOM_Node &node, DOM_Node &parent) const {
  // The root element counts as having no parent element: the result is null and the status an
  // error.
  parent = isBelowElement(node) ? node.getParentNode() : DOM_Node();
  return parent ? 1 : QRV_ERROR;
}

DOM_Element QRVDOMDocument::getUniqueElementByTagName(const QRVString &name) const {
  const DOM_NodeList elements = ivDocument.getElementsByTagName(QRVStringToDOMString(name));
  // The repetition is reported, yet the first element is still returned. A name that does not
  // occur gives a null element without a report, so the caller has to check for it.
  if (elements.size() > 1) QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::elementRepeated, {name});
  return elements.empty() ? DOM_Element() : elements.front();
}

short QRVDOMDocument::getElementsByTagName(const DOM_Node &node, const QRVString &name,
                                           DOM_NodeList &elements) const {
  if (!node.isElement()) return QRV_ERROR;
  // Finding nothing is a success with an empty list; an error means that the node was no element.
  elements = node.getElementsByTagName(QRVStringToDOMString(name));
  return 0;
}

// ---- Attributes and changes -------------------------------------------------------------------------------

short QRVDOMDocument::getAttributeNames(const DOM_Node &node,
                                        std::unique_ptr<QRVArray<QRVString>> &values) const {
  // Cleared before the check, so a refused node leaves a null pointer, while an element without
  // attributes gives an empty array.
  values.reset();
  if (!node.isElement()) return QRV_ERROR;
  values = std::make_unique<QRVArray<QRVString>>(QRVString(), node.getAttributes().size());
  for (const DOM_Attribute &attribute : node.getAttributes()) {
    values->addAsLast(DOMStringToQRVString(attribute.value));
  }
  return 0;
}

short QRVDOMDocument::setAttribute(const DOM_Node &node, const QRVString &name, const QRVString &value) {
  // Refused here without a report; what the DOM itself refuses goes through report.
  if (!node.isElement()) return QRV_ERROR;
  return report(ivDocument.setAttribute(node, QRVStringToDOMString(name), QRVStringToDOMString(value)));
}

short QRVDOMDocument::setAttribute(const DOM_Node &node, const QRVString &name, double value) {
  int ok;
  const QRVString text = QRVString::fromRealC(value, ok);
  // A number that cannot be written as text leaves the attribute untouched.
  if (!ok) return QRV_ERROR;
  return setAttribute(node, name, text);
}

short QRVDOMDocument::removeAttribute(const DOM_Node &node, const QRVString &name) {
  if (!node.isElement()) return QRV_ERROR;
  return report(ivDocument.removeAttribute(node, QRVStringToDOMString(name)));
}

short QRVDOMDocument::appendNewElement(const DOM_Node &parent, const QRVString &name, DOM_Node &element) {
  // The document is admitted as a parent because newDocument makes the root element this way. A
  // second root is refused by the DOM.
  if (!parent.isElement() && parent.getNodeType() != DOM_DOCUMENT) return QRV_ERROR;
  // The null node in the place of the sibling means that the element goes to the end.
  return report(ivDocument.insertElement(parent, DOM_Node(), QRVStringToDOMString(name), element));
}

short QRVDOMDocument::insertNewElementBefore(const DOM_Node &sibling, const QRVString &name,
                                             DOM_Node &element) {
  // The sibling must itself lie below an element, since its parent receives the new one.
  if (!isBelowElement(sibling)) return QRV_ERROR;
  return report(
      ivDocument.insertElement(sibling.getParentNode(), sibling, QRVStringToDOMString(name), element));
}

short QRVDOMDocument::removeElement(const DOM_Node &node) {
  if (!isBelowElement(node)) return QRV_ERROR;
  return report(ivDocument.removeNode(node));
}
