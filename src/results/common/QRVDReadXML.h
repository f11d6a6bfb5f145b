// What all readers of PMML results stand on, and the readers that need no result: of one field, of one
// statistics element.
//
// A reader returns 0, 1 when something optional is absent or not taken, or -2 after an error that it has
// raised. It stops at the first error; what it has read until then stays. Counts that a document gives of its
// own elements are never believed.
#pragma once

#include <limits>

#include "QRVDOMDocument.h"
#include "QRVNumericField.h"

// ---- Elements ---------------------------------------------------------------------------------------------

// Raises that an element is not the expected one, or null. Returns the severity.
QRV_EXPORT short XWrongType(short severity, const DOM_Element &found, const char *expected);
QRV_EXPORT std::ostream &operator<<(std::ostream &out, const DOMString &text);

QRV_EXPORT DOM_NodeList qrvElementChildren(const DOM_Node &node);
// The first child of that name; null for none, and when the parent is null.
QRV_EXPORT DOM_Element qrvChildOf(const QRVDOMDocument &document, const DOM_Element &parent,
                                  const char *name);
// The section of that name, wherever it stands; null without one. That there are more is raised as an error.
// What an Extension holds does not count: a tree keeps the whole model of its validation in one.
QRV_EXPORT DOM_Element qrvFindSection(const QRVDOMDocument &document, const QRVString &name);

// ---- Fields -----------------------------------------------------------------------------------------------

// The field that a DataField element describes, with its values and its cycle; null after an error.
QRV_EXPORT std::unique_ptr<QRVField> readDataField(const QRVDOMDocument &document,
                                                   const DOM_Element &element);
// Closes the value range of a discrete field on the valid ones of its Value elements, or else on the others
// of its statistics. Returns 1 when there are none.
QRV_EXPORT short readDiscrValues(const QRVDOMDocument &document, const DOM_NodeList &values, QRVField &field);
// Closes it on the values that the field's statistics list. Returns 1 when they list none, and -2 for a
// continuous field.
QRV_EXPORT short searchDiscrValues(const QRVDOMDocument &document, QRVField &field);

// ---- Statistics -------------------------------------------------------------------------------------------
// What is wrong with an element is raised, and that part is left out of the statistics.

// Of a UnivariateStats element.
QRV_EXPORT QRVDiscreteStatistics readUnivariateStatsDiscr(const QRVDOMDocument &document,
                                                          const DOM_Element &element, const QRVField &field);
QRV_EXPORT QRVContinuousStatistics readUnivariateStatsCont(const QRVDOMDocument &document,
                                                           const DOM_Element &element, const QRVField &field);
// Of a PartitionFieldStats element. A histogram has the buckets of the whole, that of all records.
QRV_EXPORT QRVDiscreteStatistics readPartitionStatsDiscr(const QRVDOMDocument &document,
                                                         const DOM_Element &element, const QRVField &field);
QRV_EXPORT QRVContinuousStatistics readPartitionStatsCont(const QRVDOMDocument &document,
                                                          const DOM_Element &element, const QRVField &field,
                                                          const QRVContinuousStatistics &whole);

inline constexpr double QRV_ABSENT_MARGIN = std::numeric_limits<double>::min();
// Sets both margins, also when it returns -2 for an Interval without closure.
QRV_EXPORT short readInterval(const QRVDOMDocument &document, const DOM_Element &interval, double &left,
                              double &right);
