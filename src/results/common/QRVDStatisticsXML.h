// The statistics of one field as PMML elements, the same for all records of a result and for each of its
// groups:
//
//   of all values together       <Counts totalFreq="10" invalidFreq="0" missingFreq="1"/>
//                                <NumericInfo minimum="18" .../> for continuous ones
//   of each value by itself,     <Array n="2" type="int"> 6 3</Array>
//   or of each bucket            and two more, with the sums of its values and of their squares
#pragma once

#include <limits>

#include "QRVDOMDocument.h"
#include "QRVNumericField.h"
#include "QRVUXMLostream.h"

// ---- Writing ----------------------------------------------------------------------------------------------

void writeAggregateXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics);
void writeAggregateXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics);

// At least nbValues frequencies: those of values that do not occur are 0.
void qrvWriteValuesXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics, long nbValues);
void qrvWriteValuesXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics);

void writeInterval(QRVUXMLostream &out, std::optional<double> left, std::optional<double> right);

// ---- Reading ----------------------------------------------------------------------------------------------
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

// Stands for a margin that an Interval does not have. It is the smallest normal number above 0.
inline constexpr double QRV_ABSENT_MARGIN = std::numeric_limits<double>::min();
// Sets both margins, also when it returns -2 for an Interval without closure.
QRV_EXPORT short readInterval(const QRVDOMDocument &document, const DOM_Element &interval, double &left,
                              double &right);
