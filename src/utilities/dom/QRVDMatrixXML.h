// A matrix as a PMML Matrix element. What the matrix stores decides the form of its element:
//
//   <Matrix kind="diagonal" nbRows="3" nbCols="3" offDiagDefault="0">     the diagonal
//    <Array n="3" type="real"> 1 0.5 1</Array>
//   </Matrix>
//   <Matrix kind="symmetric" nbRows="9" nbCols="9" diagDefault="1" offDiagDefault="0">    single cells
//    <MatCell row="1" col="0">0.5</MatCell>
//   </Matrix>
//   <Matrix kind="symmetric" nbRows="2" nbCols="2">     a dense matrix: an Array for each row, which ends
//    <Array n="1" type="real"> 1</Array>                at the diagonal when the matrix is symmetric
//    <Array n="2" type="real"> 0.5 1</Array>
//   </Matrix>
//
// The kind "any" stands for all other matrices. Rows and columns count from 0.
#pragma once

#include "QRVDMatrix.h"
#include "QRVDOMDocument.h"
#include "QRVUXMLostream.h"

QRV_EXPORT void saveXML(const QRVDMatrix<double> &matrix, QRVUXMLostream &out);

// Reads a Matrix element into a matrix of doubles or longs that stores nothing yet, and gives it the element's shape.
// Values and defaults that the element does not have stay as they are. Returns 0, or -2 for an element that is none or
// contradicts itself; what was read before the contradiction stays in the matrix.
template <class T>
QRV_EXPORT short loadXML(QRVDMatrix<T> &matrix, const QRVDOMDocument &document, const DOM_Node &node);
