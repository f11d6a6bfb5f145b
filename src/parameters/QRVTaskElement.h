// An element of a task document, as the parameter objects read it.
//
//   for (const QRVTaskElement &column : data.all("Column"))
//     if (const std::optional<QRVString> name = column.name("alias")) ...
//
// An element that the document lacks is false and has nothing in it.
#pragma once

#include <optional>
#include <vector>

#include "QRVDMessages.h"
#include "QRVDOMDocument.h"

// A table as it stands in a document: SALES.CUSTOMERS, or CUSTOMERS with an empty schema.
struct QRVTableLocator {
  QRVString schema, table;
  QRVString text() const { return schema + "." + table; }  // in messages
};

class QRV_EXPORT QRVTaskElement {
public:
  QRVTaskElement(const QRVDOMDocument &document, const DOM_Node &node)
      : ivDocument(&document), ivNode(node) {}

  explicit operator bool() const { return !ivNode.isNull(); }
  const QRVDOMDocument &document() const { return *ivDocument; }
  const DOM_Node &node() const { return ivNode; }

  // ---- Other elements -------------------------------------------------------------------------------------
  bool is(const char *tag) const { return ivDocument->elementHasTagName(ivNode, tag); }
  QRVTaskElement firstChild() const;
  QRVTaskElement child(const char *tag) const;  // the first one of them
  QRVTaskElement next() const;
  std::vector<QRVTaskElement> all(const char *tag) const;  // below this one, at any depth

  // ---- Attributes -----------------------------------------------------------------------------------------
  // Many callers write the XML entities twice: the second ones are resolved here.
  std::optional<QRVString> text(const char *attribute) const;
  // The name of a table, a column, a field and the like, which databases pad with blanks.
  std::optional<QRVString> name(const char *attribute) const;
  std::optional<QRVTableLocator> table(const char *attribute) const;
  // False for what is absent or no number. An absent one leaves the value as it was, and so does a text that
  // is no whole number; a real number receives the part of the text that could be read.
  template <class Number>  // long or double
  bool number(const char *attribute, Number &value) const {
    return ivDocument->getAttributeValue(ivNode, attribute, value) == 0;
  }
  // A factor. Without the attribute it is the given one; for a text that is no finite number, 0.
  double factor(const char *attribute, double otherwise) const;

private:
  const QRVDOMDocument *ivDocument;
  DOM_Node ivNode;
};

// Puts the characters for the five XML entities, once, and removes trailing blanks. dotPosition receives the place
// of the first full stop in the result, from 0, and stays as it is without one.
QRV_EXPORT QRVString processSQLNameXML(QRVString name, unsigned int *dotPosition = nullptr);

// ---- Words ------------------------------------------------------------------------------------------------

// One of the words that an attribute may be, and what it means.
template <class Meaning>
struct QRVTaskWord {
  const char *word;
  Meaning meaning;
};

// Nothing for a text that is none of the words.
template <class Meaning, size_t count>
std::optional<Meaning> meaningOf(const QRVString &text, const QRVTaskWord<Meaning> (&words)[count]) {
  for (const auto &[word, meaning] : words) {
    if (text == word) return meaning;
  }
  return std::nullopt;
}

// ---- Faults of a task -------------------------------------------------------------------------------------

// Raises an error in a function whose result tells of a failure by being empty or null.
template <class Result>
Result taskFailure(msg::Number number, const QRVInserts &inserts = {}) {
  static_assert(std::is_class_v<Result>);
  qrvRefuse(number, inserts);
  return {};
}
