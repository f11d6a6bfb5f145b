// The categories of one feature. Through the tree code a category or a class travels as its id: 0, 1, 2 ...
// in the order in which the texts were entered. Counts, sets, distributions and costs are indexed by it, so
// an id never changes. Texts are compared byte by byte.
#pragma once

#include "QRVHashTable.h"
#include "QRVString.h"

class QRVDOMDocument;

class QRV_EXPORT QRVDTreeHashTable {
public:
  int size() const { return static_cast<int>(ivTexts.numberOfValues()); }

  // The id of a text. A new one is entered; with lookupOnly it is not, and gets size() + 1, which is no id.
  int convert(std::string_view text, bool lookupOnly) {
    if (!lookupOnly) return static_cast<int>(ivTexts.convert(text));
    const int id = lookup(text);
    return id < 0 ? size() + 1 : id;
  }
  int convert(float number, bool lookupOnly);  // of its text with six decimals

  int lookup(std::string_view text) const { return static_cast<int>(ivTexts.lookup(text)); }  // -1: unknown
  // Null when no text has the id. Valid until the next text is entered.
  const char *lookup(int id) const {
    const std::string *text = ivTexts.original(id);
    return text ? text->c_str() : nullptr;
  }
  const char *textOf(int id) const { return lookup(id) ? lookup(id) : ""; }
  void display(std::ostream &out) const;
  std::vector<QRVString> gen_map() const;  // all texts, by id
  int maxSize() const;                     // the bytes of the longest text and its NUL; 0 without texts

  // Enters the values that an attribute has in all elements of one name, in their order, but for empty ones.
  void addAttrValues(const QRVDOMDocument &document, std::u16string_view element,
                     std::u16string_view attribute);

private:
  QRVHashTable ivTexts{QRVHashTable::TEXTS};
};
