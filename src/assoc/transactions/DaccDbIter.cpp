/*
 * Groups the rows of a cursor into transactions and turns their item texts into ids. The iterator
 * is always one row ahead: the constructor moves to the first complete row, and get_trans()
 * collects rows until the group changes, then moves on to the next complete one. So the row that
 * ends one transaction is still there to begin another. The time of a transaction is its running
 * number or is read from the group text, by date functions that count days.
 */
#include "DaccDbIter.h"

#include <algorithm>
#include <numeric>

#include "QRVDataInput.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

namespace assoc {

// ---- Dates ------------------------------------------------------------------------------------------------

namespace {

// Negative when the text has fewer than count digits there.
int32_t digits(std::string_view text, size_t position, size_t count) {
  // Checked first, because substr() would quietly give a shorter text.
  if (text.size() < position + count) return -1;
  int32_t number = 0;
  for (const char digit : text.substr(position, count)) {
    if (digit < '0' || digit > '9') return -1;
    number = 10 * number + (digit - '0');
  }
  return number;
}

int32_t daysBefore(int32_t year) {
  // Adds a leap day for each earlier year that 4 divides, year 0 included: 0 for year 0, 366 for
  // year 1, 1461 for year 4.
  return 365 * year + (year + 3) / 4;
}

}  // namespace

int32_t convert_yymmdd(std::string_view text) {
  static constexpr int32_t days_per_month[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  const int32_t year = digits(text, 0, 2), month = digits(text, 2, 2), day = digits(text, 4, 2);
  if (year < 0 || month < 1 || month > 12 || day < 0) return 0;
  const bool isAfterLeapDay = year % 4 == 0 && month > 2;
  // For 040301 this is 1461 days before the year, 31 + 28 for the two full months, 1 for the leap
  // day and 1 for the day: 1522.
  return daysBefore(year) + std::reduce(days_per_month, days_per_month + month - 1) + isAfterLeapDay + day;
}

int32_t convert_yyddd(std::string_view text) {
  const int32_t year = digits(text, 0, 2), day = digits(text, 3, 3);
  return year < 0 || day < 0 ? 0 : daysBefore(year) + day;
}

int32_t DaccDbIter::timeOfGroup() const {
  switch (ivDateFormat) {
    case DateFormat::simpleInteger:
      // A number too large for the time is cut to the nearest limit, and a text that begins with
      // no number gives 0.
      return std::clamp<long>(std::strtol(ivGroup.c_str(), nullptr, 10), INT32_MIN, INT32_MAX);
    case DateFormat::yymmdd:
      return convert_yymmdd(ivGroup);
    case DateFormat::yyddd:
      return convert_yyddd(ivGroup);
    case DateFormat::none:
      break;
  }
  return ivCount;
}

// ---- Rows -------------------------------------------------------------------------------------------------

namespace {

bool isPresent(const QRVCategoricalField &field) {
  return field.isValidValue() && !qrvIsNullOrOnlyBlanks(field.getValue());
}

}  // namespace

DaccDbIter::DaccDbIter(short &rc, const TransactionRows &rows, ItemHash &items, DateFormat dateFormat,
                       int32_t itemLevel)
    : ivRows(rows),
      ivItems(items),
      ivDateFormat(dateFormat),
      ivKey(itemKey(itemLevel, "")),
      ivLevelLength(ivKey.size()) {
  ivRows.cursor.close();  // an earlier pass may have been broken off
  rc = ivRows.cursor.open() != 0 ? QRV_ERROR : 0;
  // ivHasRow must tell before the first get_trans() whether there is a transaction at all.
  if (rc == 0 && nextRow()) skipIncompleteRows();
  if (ivRows.cursor.getState() == QRVDataInput::FAILED) rc = QRV_ERROR;
}

bool DaccDbIter::nextRow() {
  ivHasRow = ivRows.cursor.getNextRecord();
  return ivHasRow;
}

// Afterwards the cursor is on a row with both a group and an item, or ivHasRow is false.
void DaccDbIter::skipIncompleteRows() {
  while (ivHasRow && !(isPresent(ivRows.group) && isPresent(ivRows.item))) nextRow();
}

// Only a new item is tested for being blank. Nearly all are known, and a known one was tested when it was
// new.
Item DaccDbIter::currentItem() {
  if (!ivRows.item.isValidValue()) return NoItem;
  // Only the level prefix stays, so that the string is not built anew for each row: "1@shoes"
  // becomes "1@", then "1@hats".
  ivKey.resize(ivLevelLength);
  ivKey += ivRows.item.getValue();
  const Item item = ivItems.lookup(ivKey);
  const bool isNew = item == NoItem && ivItems.orig_nitems < 0 && isPresent(ivRows.item);
  return isNew ? ivItems.convert(ivKey) : item;
}

bool DaccDbIter::get_trans(Transaction &transaction, short &rc) {
  transaction.ivItems.clear();
  const bool hasTransaction = ivHasRow;
  if (hasTransaction) {
    // A copy, since the field shows another row after nextRow().
    ivGroup = ivRows.group.getValue();
    // Must come before timeOfGroup(), which returns this count when there is no date format.
    transaction.cust_id = ++ivCount;
    transaction.trans_id = timeOfGroup();
    do {
      if (const Item item = currentItem(); item != NoItem) transaction.ivItems.push_back(item);
    } while (nextRow() && ivRows.group.isValidValue() && ivRows.group.getValue() == ivGroup);
    skipIncompleteRows();
  }
  // If reading fails within a group, the items collected so far are not delivered: the answer is
  // false.
  rc = !ivHasRow && ivRows.cursor.getState() == QRVDataInput::FAILED ? QRV_ERROR : 0;
  if (!hasTransaction) ivRows.cursor.close();
  return hasTransaction && rc == 0;
}

}  // namespace assoc
