// The statistics of one field as PMML elements, the same for all records of a result and for each of its
// groups:
//
//   of all values together       <Counts totalFreq="10" invalidFreq="0" missingFreq="1"/>
//                                <NumericInfo minimum="18" .../> for continuous ones
//   of each value by itself,     <Array n="2" type="int"> 6 3</Array>
//   or of each bucket            and two more, with the sums of its values and of their squares
#pragma once

#include "QRVNumericField.h"
#include "QRVUXMLostream.h"

void writeAggregateXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics);
void writeAggregateXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics);

// At least so many frequencies: those of values that do not occur are 0.
void qrvWriteValuesXML(QRVUXMLostream &out, const QRVDiscreteStatistics &statistics, long nbValues);
void qrvWriteValuesXML(QRVUXMLostream &out, const QRVContinuousStatistics &statistics);
