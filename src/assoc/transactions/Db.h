// The transactions of a build: where they come from, the ids of their items, and the taxonomy over these.
// Each pass over them is a DbIter.
#pragma once

#include <optional>

#include "DaccDbIter.h"
#include "KeptTransactions.h"
#include "Taxonomy.h"
#include "export.h"

namespace assoc {

class QRVKProgressIndicator;

// A name for a temporary file in a directory, without one in the current. No file is made.
QRV_EXPORT std::string tempName(const std::optional<std::string> &directory);

class QRV_EXPORT Db {
public:
  struct Options {
    bool withTaxonomy = false;
    TaxonomyPaths taxonomyPaths = {};
    int32_t max_trans = 0;  // a pass ends after this many transactions, if above 0
    DateFormat date_format = DateFormat::none;
    int64_t keptBytes = 0;                      // transactions that fit are read from the table only once
    QRVKProgressIndicator *progress = nullptr;  // through which a pass without reports can be stopped
    std::optional<std::string> workDirectory = {};
    int32_t sample_freq = 0;
  };
  // With a taxonomy the data is read at once: the ids of its items come before those of the categories. A
  // negative rc has been raised; the object can only be destroyed then.
  Db(short &rc, const TransactionRows &rows, Options options);

  const Taxonomy *taxonomy() const { return ivTaxonomy ? &*ivTaxonomy : nullptr; }
  // Ends the first reading of the data: from now on no item is new. An error when it has found none.
  short closeDictionary();
  bool goesOn() const;  // false when the build has to stop, which has been raised

  // A sample is only noted, with the name of its file. Every pass reads all transactions.
  void set_sample_freq(int32_t frequency);
  // Names conv_db, a work file that is never made.
  void set_space(const std::optional<std::string> &directory);

  const TransactionRows rows;
  Options options;
  ItemHash item_dict;
  int32_t item_level = -1;  // in the keys of the items of the data
  KeptTransactions kept;    // without ancestors
  std::optional<std::string> sample_file, conv_db;

private:
  short readTaxonomy();

  std::optional<Taxonomy> ivTaxonomy;
};

}  // namespace assoc
