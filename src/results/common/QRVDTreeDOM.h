// The steps by which the readers of results walk the tree of a document. Unlike those of QRVDOMDocument they
// keep to one name: from a Node they lead to Nodes only, past predicates, score distributions and extensions.
//
// What is not there is the null node, or the empty text.
#pragma once

#include <initializer_list>

#include "QRVDOMDocument.h"

QRV_EXPORT DOM_Node getFirstElementChildNamed(std::u16string_view name, const DOM_Node &parent);
QRV_EXPORT DOM_Node getFirstElementChild(const DOM_Node &node);   // with the node's own name
QRV_EXPORT DOM_Node getNextElementSibling(const DOM_Node &node);  // likewise
// All children of that name, in their order.
QRV_EXPORT DOM_NodeList getElementChildrenNamed(std::u16string_view name, const DOM_Node &parent);
// The first child with the first name, its first child with the second name, and so on.
QRV_EXPORT DOM_Node getElementAtPath(DOM_Node top, std::initializer_list<std::u16string_view> path);
// The first in document order, at any depth.
QRV_EXPORT DOM_Node getFirstElementNamed(std::u16string_view name, const QRVDOMDocument &document);

inline std::u16string_view getElementAttribute(const DOM_Node &node, std::u16string_view name) {
  return node.isElement() ? node.getAttribute(name) : std::u16string_view();
}
inline JString DOMStringToJString(std::u16string_view text, const QRVDOMDocument &document) {
  return document.DOMStringToQRVString(text);
}
inline DOMString JStringToDOMString(const JString &text, const QRVDOMDocument &document) {
  return document.QRVStringToDOMString(text);
}
inline JString getAttributeText(const DOM_Node &node, std::u16string_view name,
                                const QRVDOMDocument &document) {
  return DOMStringToJString(getElementAttribute(node, name), document);
}
