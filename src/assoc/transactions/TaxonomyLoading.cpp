// From the tables of a task to the taxonomy. Each path links the values of one level to those of the next,
// and is read when its lower level has been reached.
#include <algorithm>

#include "QRVDTaxonomyPath.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "Taxonomy.h"
#include "statusOfPass.h"

namespace assoc {

namespace {

// "shoes" => "footwear" => "shoes"
std::string textOfChain(Items chain, const ItemHash &items) {
  std::string text;
  for (const Item item : chain)
    text.append(text.empty() ? "\"" : " => \"").append(valueOfKey(items.gen_map()[item])).append("\"");
  return text;
}

}  // namespace

short Taxonomy::init(ItemHash &items, int32_t itemLevel, TaxonomyPaths paths) {
  std::vector<long> levels = {itemLevel};  // that have been reached
  for (size_t next = 0; next < levels.size(); ++next) {
    for (const std::unique_ptr<QRVDTaxonomyPath> &path : paths) {
      if (path->childLevel().number != levels[next]) continue;
      const long parentLevel = path->parentLevel().number;
      if (std::ranges::find(levels, parentLevel) == levels.end()) levels.push_back(parentLevel);
      if (const short rc = readPath(*path, items, itemLevel); rc < 0) return rc;
    }
  }
  const std::vector<Item> cycle = calc_levels();
  if (!cycle.empty())
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::taxonomyWithCycle, {textOfChain(cycle, items)});
  collect_stat();
  return 0;
}

short Taxonomy::readPath(const QRVDTaxonomyPath &path, ItemHash &items, int32_t itemLevel) {
  const int32_t childLevel = path.childLevel().number, parentLevel = path.parentLevel().number;

  // In a recursive path, a value that is a parent somewhere is the same item where it is a child.
  ItemHash parents;
  if (path.isRecursive()) {
    const QRVDataInput::Pass pass = path.forEachParent(
        [&](const QRVString &, const QRVString &parent) { parents.convert(parent.view()); });
    if (const short rc = statusOfPass(pass, msg::taxonomyTableNotRead); rc < 0) return rc;
  }

  const QRVDataInput::Pass pass = path.forEachParent([&](const QRVString &child, const QRVString &parent) {
    if (child.isEmpty() || parent.isEmpty()) return;
    const int32_t level = parents.lookup(child.view()) != NoItem ? parentLevel : childLevel;
    const std::string key = itemKey(level, child.view());
    // An item that occurs in no transaction is left out. Categories are new here, and get their ids.
    const Item id = level == itemLevel ? items.lookup(key) : items.convert(key);
    if (id != NoItem) add(items.convert(itemKey(parentLevel, parent.view())), id);
  });
  return statusOfPass(pass, msg::taxonomyTableNotRead);
}

}  // namespace assoc
