// The steps of writing and reading a DataDictionary that need no result. QRVDReadXML.h tells the rules of readers.
#pragma once

#include "QRVDOMDocument.h"
#include "QRVField.h"

// Refuses a text with which a document could not be read again.
short qrvCheckTextXML(const QRVString &text, bool mayHaveLineEnds);

// Closes the value range of a discrete field on the valid ones of its Value elements, or else on the others
// of its statistics. Returns 1 when there are none.
QRV_EXPORT short readDiscrValues(const QRVDOMDocument &document, const DOM_NodeList &values, QRVField &field);
// Closes it on the values that the field's statistics list. Returns 1 when they list none, and -2 for a
// continuous field.
QRV_EXPORT short searchDiscrValues(const QRVDOMDocument &document, QRVField &field);
