// One pass over the rows of the data, which makes transactions of them: rows that follow each other with the
// same group value are one. A row without a group or an item, or with a blank one, adds nothing.
#pragma once

#include "ItemHash.h"
#include "Itemset.h"
#include "export.h"

class QRVCategoricalField;
class QRVDataInput;

namespace assoc {

// How the group value becomes the time of the transaction.
enum class DateFormat : int32_t {
  none,           // transactions are numbered from 1
  simpleInteger,  // the number that it begins with
  yymmdd,         // these two give the day, where 1 January 00 is day 1
  yyddd           // with any character between year and day
};

// Each gives 0 for a text that is no such date.
QRV_EXPORT int32_t convert_yymmdd(std::string_view text);
QRV_EXPORT int32_t convert_yyddd(std::string_view text);

// The rows, and two of their fields. All outlive the build.
struct TransactionRows {
  QRVDataInput &cursor;
  const QRVCategoricalField &group, &item;
};

class QRV_EXPORT DaccDbIter {
public:
  // Opens the cursor; a negative rc has been raised by it. New items get an id only until the dictionary has
  // its orig_nitems. Later they are those of a table that has changed, and are left out.
  DaccDbIter(short &rc, const TransactionRows &rows, ItemHash &items, DateFormat dateFormat,
             int32_t itemLevel);

  // The items as they come, with repeats; each transaction is a customer of its own. False at the end, where
  // the cursor is closed, and with a negative rc when that fails.
  bool get_trans(Transaction &transaction, short &rc);

private:
  bool nextRow();
  void skipIncompleteRows();
  Item currentItem();
  int32_t timeOfGroup() const;

  TransactionRows ivRows;
  ItemHash &ivItems;
  DateFormat ivDateFormat;
  bool ivHasRow = false;  // the cursor is on the first one of the next transaction
  int32_t ivCount = 0;    // of transactions
  std::string ivGroup;
  std::string ivKey;  // of the last item
  size_t ivLevelLength;
};

}  // namespace assoc
