/*
 * Fetches the CDATA text of the first check section in a result document.
 */
#include "QRVCheckSection.h"

std::optional<QRVString> getnewV6Section(const QRVDOMDocument &document) {
  const DOM_NodeList sections = document.getDOMDocument().getElementsByTagName(u"X-QRVCheckSection");
  if (sections.empty()) return std::nullopt;
  DOM_Node text = sections.front().getFirstChild();
  // Skips at most one node; an empty section gives null handles here.
  if (text.getNodeType() != DOM_CDATA_SECTION) text = text.getNextSibling();
  if (text.getNodeType() != DOM_CDATA_SECTION) return std::nullopt;
  return document.DOMStringToQRVString(text.getNodeValue());
}
