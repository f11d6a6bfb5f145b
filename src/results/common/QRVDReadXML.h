// What all readers of PMML results stand on. The reader of a section stands beside its writer.
//
// A reader returns 0, 1 when something optional is absent or not taken, or -2 after an error that it has
// raised. It stops at the first error; what it has read until then stays. Counts that a document gives of its
// own elements are never believed.
#pragma once

#include <optional>
#include <vector>

#include "QRVDMessages.h"
#include "QRVDTreeDOM.h"

// Raises that an element is not the expected one, or null. Returns the severity.
QRV_EXPORT short XWrongType(short severity, const DOM_Element &found, const char *expected);
QRV_EXPORT std::ostream &operator<<(std::ostream &out, const DOMString &text);

QRV_EXPORT DOM_NodeList qrvElementChildren(const DOM_Node &node);
// The section of that name, wherever it stands; null without one. That there are more is raised as an error.
// What an Extension holds does not count: a tree keeps the whole model of its validation in one.
QRV_EXPORT DOM_Element qrvFindSection(const QRVDOMDocument &document, const QRVString &name);

// The value stays as it is unless the whole attribute is a finite number.
void qrvReadReal(const QRVDOMDocument &document, const DOM_Element &element, const char *name, double &value);

// The items of an Array element; nothing when it is null or cannot be read.
template <class T>
std::optional<std::vector<T>> qrvReadArray(const QRVDOMDocument &document, const DOM_Element &array) {
  std::unique_ptr<QRVArray<T>> items;
  if (document.getContentArray(array, items, T()) < 0) return std::nullopt;
  return std::vector<T>(items->begin(), items->end());
}
