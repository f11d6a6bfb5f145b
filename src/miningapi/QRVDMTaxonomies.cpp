// The name mappings and taxonomies of a logical data specification.
#include "QRVDMLogicalDataSpec.h"

namespace {

// An attribute of an element, if that has been found.
template <class Element, class Attribute>
auto valueOf(const Element *found, Attribute Element::*attribute) {
  // Null stands for a missing element as well as for a missing attribute. The find methods report
  // the first case; the second leaves no message.
  return found ? (found->*attribute).get() : std::nullopt;
}

}  // namespace

// ---- Name mappings -------------------------------------------------------------------------------------------

short QRVDMLogicalDataSpec::addNmp(const Text &name, const Text &table, const Text &valueCol,
                                   const Text &displayValueCol) {
  // All four texts are needed, and the name must be new, because fields and category maps refer to
  // a mapping by its name.
  if (!name || !table || !valueCol || !displayValueCol) return refuse(1209);
  if (spec().nameMapping.find(*name)) return refuse(1210, {*name});
  QRVNameMapping &added = openSpec().nameMapping.add();
  added.name.set(*name);
  added.tableName.set(*table);
  added.valueCol.set(*valueCol);
  added.displayValueCol.set(*displayValueCol);
  return 0;
}

// Removes a mapping and then each reference to it. Both fields and the maps of taxonomies can name
// one, so both are searched; otherwise they would go on naming a mapping that is gone.
short QRVDMLogicalDataSpec::remNmp(const QRVString &name) {
  const QRVNameMapping *found = findNameMapping(name);
  if (!found) return QRV_ERROR;
  openSpec().nameMapping.erase(found);
  removeReferences(&QRVCategoricalProperties::nameMapping, name);
  for (QRVTaxonomy &taxonomy : openSpec().taxonomy) {
    for (QRVCategoryMap &map : taxonomy.categoryMap) {
      // The map itself stays, as its name mapping is optional.
      if (map.nameMapping.get() == name) map.nameMapping.reset();
    }
  }
  return 0;
}

int32_t QRVDMLogicalDataSpec::getNONmp() const {
  return static_cast<int32_t>(spec().nameMapping.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpName(int32_t position) const {
  return nameAt(spec().nameMapping, position, 1211);
}

// Reports 1212 for an unknown name, so the callers just pass the null on.
const QRVNameMapping *QRVDMLogicalDataSpec::findNameMapping(const QRVString &name) const {
  const QRVNameMapping *found = spec().nameMapping.find(name);
  if (!found) refuse(1212, {name});
  return found;
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpTabName(const QRVString &name) const {
  return valueOf(findNameMapping(name), &QRVNameMapping::tableName);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpValCol(const QRVString &name) const {
  return valueOf(findNameMapping(name), &QRVNameMapping::valueCol);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpMapValCol(const QRVString &name) const {
  return valueOf(findNameMapping(name), &QRVNameMapping::displayValueCol);
}

// ---- Taxonomies ----------------------------------------------------------------------------------------------

std::optional<QRVCategoryMap> QRVDMLogicalDataSpec::newCategoryMap(const Text &taxonomy, const Text &table,
                                                                   const Text &childCol,
                                                                   const Text &parentCol,
                                                                   const Text &nameMapping,
                                                                   std::optional<int32_t> mapType) const {
  // Builds a map outside the document, so a refusal leaves nothing behind. Only the name mapping
  // may be missing, but one that is given must exist. The map has no name yet: addTax and
  // addTaxMap number it.
  if (!taxonomy || !table || !childCol || !parentCol || !mapType) return refuse(1213), std::nullopt;
  QRVCategoryMap map;
  // The attribute itself checks the number of the type; one that it doesn't accept is refused with
  // 1214.
  if (map.mapType.set(*mapType) < 0) return refuse(1214), std::nullopt;
  if (nameMapping) {
    if (!spec().nameMapping.find(*nameMapping)) return refuse(1215, {*nameMapping}), std::nullopt;
    map.nameMapping.set(*nameMapping);
  }
  map.tableName.set(*table);
  map.childCol.set(*childCol);
  map.parentCol.set(*parentCol);
  return map;
}

short QRVDMLogicalDataSpec::addTax(const Text &taxonomy, const Text &table, const Text &childCol,
                                   const Text &parentCol, const Text &nameMapping,
                                   std::optional<int32_t> mapType) {
  std::optional<QRVCategoryMap> map =
      newCategoryMap(taxonomy, table, childCol, parentCol, nameMapping, mapType);
  if (!map) return QRV_ERROR;
  // The name can be read without a check, because newCategoryMap has refused a missing one.
  if (spec().taxonomy.find(*taxonomy)) return refuse(1216, {*taxonomy});
  // The first map of a taxonomy is number 1, from which addTaxMap counts on.
  map->name.set("1");
  QRVTaxonomy &added = openSpec().taxonomy.add();
  added.name.set(*taxonomy);
  added.categoryMap.add(std::move(*map));
  return 0;
}

// Maps are numbered: a new one comes after the last, whatever has been removed before.
short QRVDMLogicalDataSpec::addTaxMap(const Text &taxonomy, const Text &table, const Text &childCol,
                                      const Text &parentCol, const Text &nameMapping,
                                      std::optional<int32_t> mapType) {
  std::optional<QRVCategoryMap> map =
      newCategoryMap(taxonomy, table, childCol, parentCol, nameMapping, mapType);
  // The order matters: newCategoryMap refuses a missing taxonomy name before findTaxonomy reads
  // it.
  if (!map || !findTaxonomy(*taxonomy)) return QRV_ERROR;
  auto &maps = openSpec().taxonomy.find(*taxonomy)->categoryMap;
  long last = 1;
  for (const QRVCategoryMap &other : maps) {
    // Two maps are the same when table, child column and parent column agree. A different name
    // mapping or map type doesn't make a second one acceptable.
    if (other.tableName.get() == table && other.childCol.get() == childCol &&
        other.parentCol.get() == parentCol)
      return refuse(1218);
    int ok;
    last = other.name.get().value_or("").asInteger(ok);
  }
  // The number comes from the name of the last map, not from the count. When map 1 of maps 1 and 2
  // has been removed, the next becomes 3; the count would give 2 a second time.
  map->name.set(QRVString::fromInt(last + 1));
  maps.add(std::move(*map));
  return 0;
}

short QRVDMLogicalDataSpec::remTax(const QRVString &taxonomy) {
  const QRVTaxonomy *found = findTaxonomy(taxonomy);
  if (!found) return QRV_ERROR;
  // The taxonomy is erased first, then the fields that name it lose their reference.
  openSpec().taxonomy.erase(found);
  removeReferences(&QRVCategoricalProperties::taxonomy, taxonomy);
  return 0;
}

short QRVDMLogicalDataSpec::remTaxMap(const QRVString &taxonomy, int32_t position) {
  const QRVCategoryMap *map = findCategoryMap(taxonomy, position);
  if (!map) return QRV_ERROR;
  auto &maps = openSpec().taxonomy.find(taxonomy)->categoryMap;
  maps.erase(map);
  // A taxonomy doesn't outlive its last map: removing the one map that is left also removes the
  // taxonomy and the references of fields to it.
  return maps.contains() ? 0 : remTax(taxonomy);
}

int32_t QRVDMLogicalDataSpec::getNOTax() const {
  return static_cast<int32_t>(spec().taxonomy.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getTaxName(int32_t position) const {
  return nameAt(spec().taxonomy, position, 1220);
}

// Null means that the taxonomy is unknown, so it differs from a count of 0.
std::optional<int32_t> QRVDMLogicalDataSpec::getNOTaxMap(const QRVString &taxonomy) const {
  const QRVTaxonomy *found = findTaxonomy(taxonomy);
  if (!found) return std::nullopt;
  return found->categoryMap.get().size();
}

const QRVTaxonomy *QRVDMLogicalDataSpec::findTaxonomy(const QRVString &taxonomy) const {
  const QRVTaxonomy *found = spec().taxonomy.find(taxonomy);
  if (!found) refuse(1217, {taxonomy});
  return found;
}

// Finds a map by its position, which counts from 1 and is not the number in its name: after map 1
// of maps 1 and 2 has been removed, position 1 is map 2. The pointer leads into the vector of the
// taxonomy, so it must not be used after maps have been added or removed.
const QRVCategoryMap *QRVDMLogicalDataSpec::findCategoryMap(const QRVString &taxonomy,
                                                            int32_t position) const {
  // Position 0 would pass the comparison with the size and then index before the first map.
  if (position < 1) return refuse(1104), nullptr;
  const QRVTaxonomy *found = findTaxonomy(taxonomy);
  if (!found) return nullptr;
  const std::vector<QRVCategoryMap> &maps = found->categoryMap.get();
  if (maps.empty()) return refuse(1221, {taxonomy}), nullptr;
  // With two maps, position 2 gives index 1, and position 3 is refused with both numbers in the
  // message.
  if (size_t(position) > maps.size()) return refuse(1219, {position, maps.size()}), nullptr;
  return &maps[position - 1];
}

std::optional<QRVString> QRVDMLogicalDataSpec::getTaxTabName(const QRVString &taxonomy,
                                                             int32_t position) const {
  return valueOf(findCategoryMap(taxonomy, position), &QRVCategoryMap::tableName);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getTaxChildCol(const QRVString &taxonomy,
                                                              int32_t position) const {
  return valueOf(findCategoryMap(taxonomy, position), &QRVCategoryMap::childCol);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getTaxParentCol(const QRVString &taxonomy,
                                                               int32_t position) const {
  return valueOf(findCategoryMap(taxonomy, position), &QRVCategoryMap::parentCol);
}

// A map without a name mapping gives null and no message, as the mapping is optional in
// newCategoryMap.
std::optional<QRVString> QRVDMLogicalDataSpec::getTaxNameMap(const QRVString &taxonomy,
                                                             int32_t position) const {
  return valueOf(findCategoryMap(taxonomy, position), &QRVCategoryMap::nameMapping);
}

std::optional<int32_t> QRVDMLogicalDataSpec::getTaxMapType(const QRVString &taxonomy,
                                                           int32_t position) const {
  return valueOf(findCategoryMap(taxonomy, position), &QRVCategoryMap::mapType);
}
