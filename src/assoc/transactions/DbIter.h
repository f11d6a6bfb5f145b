// One pass over the transactions. It delivers each with its items in ascending order and without repeats,
// extended by their ancestors and reduced to those that the pass counts. One that is left empty is passed
// over.
//
// The first whole pass reads the table and keeps what it reads, if that fits; later ones read from there.
#pragma once

#include "Db.h"
#include "FlatTax.h"
#include "QRVSeverity.h"
#include "export.h"

namespace assoc {

// What a pass wants to see of the transactions.
struct Scope {
  const FlatTax *ftax = nullptr;   // the items and ancestors in its lists; null: all
  const BitMap *filter = nullptr;  // these items; null: all
  // What an earlier pass has left of the transactions, ancestors included; null: the whole data.
  const KeptTransactions *rest = nullptr;
};

class QRV_EXPORT DbIter {
public:
  // With an index length the transactions have their index, and no ids that lie beyond it.
  explicit DbIter(Db &db, const Scope &scope = {}, int32_t indexLength = 0);

  // The next transaction, valid until the next call. Null at the end, and with a negative rc after a failure
  // that has been raised.
  const Transaction *operator()(short &rc);

  // Calls take(transaction) as long as it answers true. False is a failure, which it has raised.
  template <class Take>
  short forEach(Take take) {
    short rc = 0;
    while (const Transaction *transaction = (*this)(rc))
      if (!take(*transaction)) return QRV_ERROR;
    return rc;
  }

  // Lengths before and after the extension and the reduction. The averages are 0 without either.
  int32_t get_orig_tlen() const { return ivOrigLength; }  // of the last transaction
  double orig_avg_tlen() const { return ivMeasured > 0 ? static_cast<double>(ivOrigSum) / ivMeasured : 0; }
  double avg_tlen() const { return ivMeasured > 0 ? static_cast<double>(ivSum) / ivMeasured : 0; }

private:
  bool read(short &rc);
  bool readTable(short &rc);
  void add_anc();

  Db &ivDb;
  Scope ivScope;
  Transaction ivTransaction{64};
  std::vector<Item> ivExtended;

  const KeptTransactions *ivKept;  // null: the table is read
  size_t ivPosition = 0;
  std::optional<DaccDbIter> ivReader;
  int32_t ivRead = 0;
  bool ivEnded = false;

  int32_t ivOrigLength = 0;
  int64_t ivMeasured = 0, ivOrigSum = 0, ivSum = 0;
};

}  // namespace assoc
