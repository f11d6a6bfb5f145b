/*
 * Sets up the data source of a build and, if a taxonomy is wanted, reads the data once to fill the
 * dictionary. The order matters: the item level goes into every key, so it is found before the
 * pass, and the dictionary is closed before the taxonomy is built over it. Until that has
 * succeeded taxonomy() is null, so this first pass delivers plain items.
 */
#include "Db.h"

#include <random>

#include "DbIter.h"
#include "KernelTrace.h"
#include "QRVDTaxonomyPath.h"
#include "QRVKProgressIndicator.h"
#include "QRVMessages.h"
#include "QRVMsg.h"

namespace assoc {

std::string tempName(const std::optional<std::string> &directory) {
  std::random_device chance;
  return directory.value_or(".") + format("/file%08x%08x", chance(), chance());
}

Db::Db(short &rc, const TransactionRows &source, Options settings)
    : rows(source), options(std::move(settings)), kept(options.keptBytes) {
  if (options.sample_freq != 0) set_sample_freq(options.sample_freq);
  set_space(options.workDirectory);
  rc = options.withTaxonomy ? readTaxonomy() : 0;
}

// With paths from parent to child 1 to 2, 2 to 3 and 1 to 5, the item level becomes 2, then 3, and
// stays 3.
short Db::readTaxonomy() {
  // The items of the data are on the lowest level. A path leads down to it when its parents are on the lowest
  // level so far.
  for (const std::unique_ptr<QRVDTaxonomyPath> &path : options.taxonomyPaths)
    if (item_level == -1 || item_level == path->parentLevel().number) item_level = path->childLevel().number;

  // The pass is made for its effect on the dictionary; the transactions themselves are only used
  // to ask whether to go on.
  short rc = DbIter(*this).forEach([this](const Transaction &) { return goesOn(); });
  if (rc >= 0) rc = closeDictionary();
  Taxonomy taxonomy;
  if (rc >= 0) rc = taxonomy.init(item_dict, item_level, options.taxonomyPaths);
  if (rc < 0) return rc;
  // Set only now, so that a failure leaves no half-built taxonomy behind.
  ivTaxonomy = std::move(taxonomy);
  if (item_dict.nitems() == item_dict.orig_nitems)
    QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::taxonomyAddsNothing);
  return 0;
}

short Db::closeDictionary() {
  // A later call must not count again, because nitems() may include categories by then.
  if (item_dict.orig_nitems < 0) item_dict.orig_nitems = item_dict.nitems();
  return item_dict.orig_nitems > 0 ? 0 : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noItems);
}

bool Db::goesOn() const {
  return !options.progress || options.progress->goesOn();
}

void Db::set_sample_freq(int32_t frequency) {
  options.sample_freq = frequency;
  sample_file = tempName(options.workDirectory);
}

void Db::set_space(const std::optional<std::string> &directory) {
  if (directory) conv_db = tempName(directory);
}

}  // namespace assoc
