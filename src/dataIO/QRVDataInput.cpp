#include "QRVDataInput.h"

#include <algorithm>

#include "QRVMsg.h"

short QRVDataSourceInput::open() {
  ivRecordNumber = 0;
  return open2();
}

bool QRVDataSourceInput::getNextRecord() {
  if (ivState != OPEN || !getNextRecord2()) return false;
  ++ivRecordNumber;
  return true;
}

bool QRVDataSourceInput::skipRecord(long count) {
  if (ivState != OPEN) return false;
  if (count < 1) return true;
  if (!skipRecord2(count)) return false;
  ivRecordNumber += count;
  return true;
}

short QRVDataSourceInput::rewind() {
  if (ivState != OPEN && ivState != END_OF_DATA)
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2049, {ivName});
  ivRecordNumber = 0;
  return rewind2();
}

void QRVDataSourceInput::close() {
  if (ivState != OPEN && ivState != END_OF_DATA) return;
  close2();
  ivState = CLOSED;
}

QRVInputFilter::QRVInputFilter(QRVDataInput &input) : ivInput(input) {
  ivFields = input.getFields();
  std::ranges::stable_partition(ivFields, &QRVField::isNumeric);
}
