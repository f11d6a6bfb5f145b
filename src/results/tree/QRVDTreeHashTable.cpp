/*
 * Fills the table of categories from numbers and XML attributes and lists its texts by id.
 */
#include "QRVDTreeHashTable.h"

#include <algorithm>

#include "QRVDOMDocument.h"

// Numbers whose texts agree to six decimals share one id.
int QRVDTreeHashTable::convert(float number, bool lookupOnly) {
  return convert(QRVString::fromRealCDecimal(number, 6).view(), lookupOnly);
}

std::vector<QRVString> QRVDTreeHashTable::gen_map() const {
  std::vector<QRVString> texts;
  for (int id = 0; id < size(); ++id) texts.emplace_back(*ivTexts.original(id));
  return texts;
}

int QRVDTreeHashTable::maxSize() const {
  size_t bytes = 0;
  // The 1 is for the NUL, so a buffer of this size holds any of the texts.
  for (int id = 0; id < size(); ++id) bytes = std::max(bytes, ivTexts.original(id)->size() + 1);
  return static_cast<int>(bytes);
}

void QRVDTreeHashTable::addAttrValues(const QRVDOMDocument &document, std::u16string_view element,
                                      std::u16string_view attribute) {
  for (const DOM_Node &node : document.getDOMDocument().getElementsByTagName(element)) {
    const QRVString text = document.DOMStringToQRVString(node.getAttribute(attribute));
    // A text that occurs again keeps the id of its first occurrence.
    if (!text.isEmpty()) convert(text.view(), false);
  }
}
