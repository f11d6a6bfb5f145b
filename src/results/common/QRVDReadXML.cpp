/*
 * Helps readers walk a document, report a wrong element and read numbers. The search for a section
 * uses a stack instead of recursion and gets the children of each node from qrvElementChildren. A
 * null element is reported under the name NULL, so a missing and a wrong one raise the same
 * message.
 */
#include "QRVDReadXML.h"

#include <cmath>
#include <ostream>

#include "QRVMessages.h"

short XWrongType(short severity, const DOM_Element &found, const char *expected) {
  const QRVString name = found ? QRVString(QRVUTF16ptr{found.getNodeName()}) : "NULL";
  return QRVMsg::exception(severity, QRV_DATA_ACCESS, msg::elementMissing, {expected, name});
}

std::ostream &operator<<(std::ostream &out, const DOMString &text) {
  return out << QRVString(QRVUTF16ptr{text});
}

DOM_NodeList qrvElementChildren(const DOM_Node &node) {
  DOM_NodeList children;
  for (DOM_Node child = node.getFirstChild(); child; child = child.getNextSibling())
    if (child.isElement()) children.push_back(child);
  return children;
}

DOM_Element qrvFindSection(const QRVDOMDocument &document, const QRVString &name) {
  const DOMString wanted = document.QRVStringToDOMString(name);
  DOM_Element section;
  DOM_NodeList pending = {document.getDOMDocumentElement()};  // the next in document order is the last
  while (!pending.empty()) {
    const DOM_Element element = std::move(pending.back());
    pending.pop_back();
    if (element.getNodeName() == u"Extension") continue;
    if (element.getNodeName() == wanted) {
      // The search goes on after the first match only to detect a second; even then the first is
      // returned.
      if (section) {
        qrvRefuse(msg::elementRepeated, {name});
        break;
      }
      section = element;
    }
    const DOM_NodeList children = qrvElementChildren(element);
    // Reversed, so that of children A, B, C the first, A, lies on top and is taken next.
    pending.insert(pending.end(), children.rbegin(), children.rend());
  }
  return section;
}

void qrvReadReal(const QRVDOMDocument &document, const DOM_Element &element, const char *name,
                 double &value) {
  double read = 0;
  if (document.getAttributeValue(element, name, read) == 0 && std::isfinite(read)) value = read;
}
