// Fields as text.
//
// A declaration names type and cardinality: "cont", "num", "cat", "discr-num" or "bin", then "single" or
// "multiple".
//
// The par form follows it in the description of a data source. The constructors of the fields read it, and
// writeFieldParFormat writes it. Everything may be left out, but the order is fixed:
//
//   precision 6 cycle-length 24 cycle-begin 0      of numbers
//   bucket-limits 3 0 10 50                        of numbers that are or may turn continuous:
//     or bucket-width 2.5                            one of the three layouts,
//     or nb-buckets 5 lowest-highest-limits 0 50
//   width-unit nice-stand-dev                        and its unit
//   value-range 2                                  of discrete values, each on a line of its own
//   single
//   married
//   name-mapping STATES                            only written; the field's reader stops before it
//
// The mnb form lists the same without keywords, and is only written:
//
//   type cycle-length cycle-begin nb-buckets bucket-width unit precision lowest highest cardinality
//   the number of bucket limits, and the limits
//   the number of values of a closed range; a line for each
//   0, or 1 and a line with the name mapping
#pragma once

#include <functional>
#include <iosfwd>

#include "QRVBuffer.h"
#include "QRVField.h"

// A text on a line of its own. One with a line end in it is refused, and fails the stream.
void qrvWriteLine(std::ostream &out, const QRVString &text);
// Their number, and such a line for each.
void qrvWriteLines(std::ostream &out, const std::vector<QRVString> &texts);

// Reads the two words of a declaration. Returns -2 for a word that is none, which has been raised.
QRV_EXPORT short qrvReadFieldParams(QRVBuffer &in, QRV_FieldType &type, QRV_Cardinality &cardinality);
QRV_EXPORT const char *qrvFieldTypeWord(QRV_FieldType type);  // empty for QRV_FROM_COLUMN
QRV_EXPORT const char *qrvCardinalityWord(QRV_Cardinality cardinality);

// A line with the name of a field, and its declaration. Nothing after a failure, which has been raised.
struct QRVFieldDeclaration {
  QRVString name;
  QRV_FieldType type = QRV_CATEGORICAL;
  QRV_Cardinality cardinality = QRV_SINGLE;
};
QRV_EXPORT std::optional<QRVFieldDeclaration> qrvReadFieldDeclaration(QRVBuffer &in);

// A field of the class that the type calls for, with its par form. Null after a failure, which has been raised.
QRV_EXPORT std::unique_ptr<QRVField> qrvReadField(QRVBuffer &in, const QRVString &name, QRV_FieldType type,
                                                  std::unique_ptr<QRVFieldDescr> descr);

// The word "datafields", their number, and the fields, which each kind of source reads in its own way.
short qrvReadDataFields(QRVBuffer &in, const std::function<short()> &readField);
