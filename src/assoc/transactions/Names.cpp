/*
 * Gives items readable names by id and finds ids by name. NumName fills the array from the
 * mappings in their order, then puts the item's value wherever no name came. The reverse index of
 * lookup holds views into ivNames, so the names must not change once a lookup has built it.
 */
#include "Names.h"

#include "KernelTrace.h"
#include "QRVDNameMapping.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "statusOfPass.h"

namespace assoc {

const char *Names::get_name(Item id) const {
  return id < 0 || id >= size() || ivNames[id].empty() ? nullptr : ivNames[id].c_str();
}

Item Names::lookup(std::string_view name) const {
  if (ivIds.empty()) {
    // Ids ascend and try_emplace keeps an entry that is already there, so of two items with one
    // name the lower id wins.
    for (Item id = 0; id < size(); ++id)
      if (get_name(id)) ivIds.try_emplace(ivNames[id], id);
  }
  const auto found = ivIds.find(name);
  return found == ivIds.end() ? NoItem : found->second;
}

int64_t Names::memUsed() const {
  int64_t bytes = sizeof(Names);
  for (const std::string &name : ivNames)
    if (!name.empty()) bytes += name.size() + 1;
  return bytes;
}

void Names::display() const {
  for (Item id = 0; id < size(); ++id)
    if (get_name(id)) trace("%d %s", id, get_name(id));
}

NumName::NumName(short &rc, const ItemHash &items, std::span<const Mapping> mappings, bool withItemId) {
  rc = 0;
  ivNames.resize(items.nitems() + 1);
  for (const Mapping &mapping : mappings) {
    rc = readNameMapping(mapping, items, withItemId);
    if (rc < 0) return;
  }
  // Has to follow all mappings: a value filled in earlier would make readNameMapping skip the name
  // given for the item.
  for (Item id = 1; id < size(); ++id)
    if (ivNames[id].empty()) ivNames[id] = valueOfKey(items.gen_map()[id]);
}

short NumName::readNameMapping(const Mapping &mapping, const ItemHash &items, bool withItemId) {
  const QRVDataInput::Pass pass =
      mapping.mapping->forEachName([&](const QRVString &value, const QRVString &description) {
        const std::string key = itemKey(mapping.level, value.view());
        const Item id = items.lookup(key);
        if (id == NoItem || !ivNames[id].empty() || qrvIsNullOrOnlyBlanks(description.view())) return;
        if (withItemId) ivNames[id] = key + " ";
        ivNames[id] += qrvRemoveTrailingBlanks(description.view());
      });
  if (pass == QRVDataInput::Pass::NOT_OPENED) trace("Cannot access name mapping");
  return statusOfPass(pass, msg::nameMappingTableNotRead);
}

std::vector<QRVString> NumName::newNameMap(std::span<const int32_t> map, int32_t count) const {
  std::vector<QRVString> names(count);
  // With map {-1, 1, -1, 0} and count 2, item 3 gives names[0] and item 1 gives names[1].
  for (size_t id = 1; id < std::min(ivNames.size(), map.size()); ++id)
    if (map[id] >= 0) names[map[id]] = ivNames[id];
  return names;
}

}  // namespace assoc
