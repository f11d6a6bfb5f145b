/*
 * Loads a matrix of texts from the description and then reads the fields that point at its
 * columns. The matrix has to come first, since readField checks each column against it and
 * measures the texts there. For a record, setValues turns the texts of one row into field values.
 */
#include "QRVMatrixDataCursor.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVFieldText.h"
#include "QRVMessages.h"
#include "QRVTextValue.h"

QRVMatrixDataCursor::QRVMatrixDataCursor(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type)
    : QRVMatrixCursor(name, type) {
  rc = readParameters(in);
}

short QRVMatrixDataCursor::readParameters(QRVBuffer &in) {
  if (const msg::Number message = ivMatrix.load(in.getStream()); message != msg::none)
    return qrvRefuse(message);
  // Rows without columns take no room in the text, which could claim any number of them.
  if (ivMatrix.getNbRows() > 0 && ivMatrix.getNbColumns() == 0)
    return qrvRefuse(msg::recordLayoutNotValid, {0});

  return qrvReadDataFields(in, [&] { return readField(in); });
}

short QRVMatrixDataCursor::readField(QRVBuffer &in) {
  const std::optional<QRVFieldDeclaration> declared = qrvReadFieldDeclaration(in);
  const std::optional<long> column = declared ? in.readInteger() : std::nullopt;
  if (!column) return QRV_ERROR;
  if (*column < 1 || *column > ivMatrix.getNbColumns())
    return qrvRefuse(msg::recordLayoutNotValid, {*column});

  long width = 0;
  // The width is that of the longest text in the column, so single and married give 7; without
  // rows it stays 0.
  for (long row = 1; row <= ivMatrix.getNbRows(); ++row)
    width = std::max(width, std::ssize(ivMatrix.getValue(row, *column)));
  std::unique_ptr<QRVField> field =
      qrvReadField(in, declared->name, declared->type, std::make_unique<QRVMatrixFieldDescr>(width, *column));
  if (!field) return QRV_ERROR;
  addField(std::move(field));
  return 0;
}

void QRVMatrixDataCursor::setValues(long record) {
  // Records count from 0 and matrix rows from 1, so record 0 is row 1. A field with another kind
  // of descriptor is passed over.
  for (QRVField *field : ivFields)
    if (const auto *descr = dynamic_cast<const QRVMatrixFieldDescr *>(field->getFieldDescr()))
      qrvSetValueFromText(*field, ivMatrix.getValue(record + 1, descr->getColumn()));
}
