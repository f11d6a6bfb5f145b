// The name mappings and taxonomies of a logical data specification.
#include "QRVDMLogicalDataSpec.h"
#include "QRVMessages.h"

namespace {

// An attribute of a name mapping, if that has been found; the empty text for an absent one.
std::optional<QRVString> textOf(const QRVNameMapping *found, QRVXMLText QRVNameMapping::*attribute) {
  // Null thus says that the name mapping was not found, for which nameMappingNamed() has already
  // raised the message.
  if (!found) return std::nullopt;
  return (found->*attribute).get().value_or("");
}

}  // namespace

// ---- Name mappings -------------------------------------------------------------------------------------------

short QRVDMLogicalDataSpec::addNmp(const Text &name, const Text &table, const Text &valueCol,
                                   const Text &displayValueCol) {
  if (beginChange() < 0) return QRV_ERROR;
  // All refusals come before add(), so a failed call leaves no half-filled name mapping.
  if (!name || !table || !valueCol || !displayValueCol) return refuse(msg::nameMappingArgumentNull);
  if (getLogicalDataSpec().nameMapping.lookUp(*name)) return refuse(msg::nameMappingExists, {*name});
  QRVNameMapping &added = openLogicalDataSpec().nameMapping.add();
  added.name.set(*name);
  added.tableName.set(*table);
  added.valueCol.set(*valueCol);
  added.displayValueCol.set(*displayValueCol);
  return 0;
}

// Removes the name mapping together with the references to it, which lie in two places: in the
// categorical properties of fields and in the category maps of taxonomies. A category map loses
// only this reference and stays in its taxonomy.
short QRVDMLogicalDataSpec::remNmp(const QRVString &name) {
  if (beginChange() < 0) return QRV_ERROR;
  const QRVNameMapping *found = nameMappingNamed(name);
  if (!found) return QRV_ERROR;
  openLogicalDataSpec().nameMapping.erase(found);
  removeReferences(&QRVCategoricalProperties::nameMapping, name);
  for (QRVTaxonomy &taxonomy : openLogicalDataSpec().taxonomy) {
    for (QRVCategoryMap &map : taxonomy.categoryMap) {
      if (map.nameMapping.get() == name) map.nameMapping.reset();
    }
  }
  return 0;
}

int32_t QRVDMLogicalDataSpec::getNONmp() const {
  return static_cast<int32_t>(getDocument().logicalDataSpec.get().nameMapping.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpName(int32_t position) const {
  return nameAt(getLogicalDataSpec().nameMapping, position, msg::noNameMappingAtPosition);
}

// Parses if needed and raises the message itself, so a caller that gets null only has to return.
const QRVNameMapping *QRVDMLogicalDataSpec::nameMappingNamed(const QRVString &name) const {
  if (parsedCheck() < 0) return nullptr;
  const QRVNameMapping *found = getLogicalDataSpec().nameMapping.lookUp(name);
  if (!found) refuse(msg::noNameMapping, {name});
  return found;
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpTabName(const QRVString &name) const {
  return textOf(nameMappingNamed(name), &QRVNameMapping::tableName);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpValCol(const QRVString &name) const {
  return textOf(nameMappingNamed(name), &QRVNameMapping::valueCol);
}

std::optional<QRVString> QRVDMLogicalDataSpec::getNmpMapValCol(const QRVString &name) const {
  return textOf(nameMappingNamed(name), &QRVNameMapping::displayValueCol);
}

// ---- Taxonomies ----------------------------------------------------------------------------------------------

std::optional<QRVCategoryMap> QRVDMLogicalDataSpec::newCategoryMap(const Text &taxonomy, const Text &table,
                                                                   const Text &childCol,
                                                                   const Text &parentCol,
                                                                   const Text &nameMapping,
                                                                   std::optional<int32_t> mapType) const {
  // Builds a category map apart from the specification, so that a refusal changes nothing there.
  // The map has no name yet; addTax() and addTaxMap() give it one. A name mapping is optional, but
  // one that is named must already be in the specification.
  if (!taxonomy || !table || !childCol || !parentCol || !mapType)
    return refuseAnswer(msg::taxonomyArgumentNull);
  QRVCategoryMap map;
  if (map.mapType.set(*mapType) < 0) return refuseAnswer(msg::mapTypeNotValid);
  if (nameMapping) {
    if (!findNmp(*nameMapping)) return refuseAnswer(msg::noNameMappingForTaxonomy, {*nameMapping});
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
  if (beginChange() < 0) return QRV_ERROR;
  std::optional<QRVCategoryMap> map =
      newCategoryMap(taxonomy, table, childCol, parentCol, nameMapping, mapType);
  // This test also covers the taxonomy name: newCategoryMap() returns nothing when that is null,
  // so it can be dereferenced from here on.
  if (!map) return QRV_ERROR;
  if (findTax(*taxonomy)) return refuse(msg::taxonomyExists, {*taxonomy});
  // The first map is number 1, and addTaxMap() counts on from there.
  map->name.set("1");
  QRVTaxonomy &added = openLogicalDataSpec().taxonomy.add();
  added.name.set(*taxonomy);
  added.categoryMap.add(std::move(*map));
  return 0;
}

// Maps are numbered: a new one comes after the last, whatever has been removed before.
short QRVDMLogicalDataSpec::addTaxMap(const Text &taxonomy, const Text &table, const Text &childCol,
                                      const Text &parentCol, const Text &nameMapping,
                                      std::optional<int32_t> mapType) {
  if (beginChange() < 0) return QRV_ERROR;
  std::optional<QRVCategoryMap> map =
      newCategoryMap(taxonomy, table, childCol, parentCol, nameMapping, mapType);
  if (!map) return QRV_ERROR;
  // Makes sure that find() in the next step has a result to dereference.
  if (!findTax(*taxonomy)) return refuse(msg::noTaxonomy, {*taxonomy});
  auto &maps = openLogicalDataSpec().taxonomy.find(*taxonomy)->categoryMap;
  long last = 1;
  for (const QRVCategoryMap &other : maps) {
    // Two maps are the same when table, child column and parent column agree. A different name
    // mapping or map type does not make a second one acceptable.
    if (other.tableName.get() == table && other.childCol.get() == childCol &&
        other.parentCol.get() == parentCol)
      return refuse(msg::categoryMapExists);
    int ok;
    // Each pass overwrites the number, so that of the last map remains. If map 2 of three has been
    // removed, the names are 1 and 3, last ends as 3 and the new map becomes 4. Counting the maps
    // would give 3 a second time.
    last = other.name.get().value_or("").asInteger(ok);
  }
  map->name.set(QRVString::fromInt(last + 1));
  maps.add(std::move(*map));
  return 0;
}

// The category maps lie inside the taxonomy and go with it, while the name mappings they used
// stay. Fields that referred to the taxonomy lose that reference.
short QRVDMLogicalDataSpec::remTax(const QRVString &taxonomy) {
  if (beginChange() < 0) return QRV_ERROR;
  const QRVTaxonomy *found = taxonomyNamed(taxonomy);
  if (!found) return QRV_ERROR;
  openLogicalDataSpec().taxonomy.erase(found);
  removeReferences(&QRVCategoricalProperties::taxonomy, taxonomy);
  return 0;
}

short QRVDMLogicalDataSpec::remTaxMap(const QRVString &taxonomy, int32_t position) {
  if (beginChange() < 0) return QRV_ERROR;
  // Positions begin with 1 but remove() counts from 0, so position 2 becomes index 1 and anything
  // below 1 has to be refused first.
  if (position < 1) return refuse(msg::positionBelowOne);
  if (!taxonomyNamed(taxonomy)) return QRV_ERROR;
  auto &maps = openLogicalDataSpec().taxonomy.lookUp(taxonomy)->categoryMap;
  // Later maps move up but keep their names: when position 2 of the maps 1, 2 and 3 is removed,
  // map 3 is then at position 2.
  if (maps.remove(position - 1) < 0)
    return refuse(msg::noCategoryMapAtPosition, {position, maps.get().size()});
  // A taxonomy that has lost its last map goes too, by way of remTax(), which also clears the
  // references in the fields.
  return maps.contains() ? 0 : remTax(taxonomy);
}

int32_t QRVDMLogicalDataSpec::getNOTax() const {
  return static_cast<int32_t>(getDocument().logicalDataSpec.get().taxonomy.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getTaxName(int32_t position) const {
  const int32_t count = getNOTax();
  if (position < 1) return refuseAnswer(msg::positionBelowOne);
  // Comes after getNOTax(), so that a count obtained with a negative status is not reported as a
  // position beyond the end.
  if (getStatus() < 0) return std::nullopt;
  if (position > count) return refuseAnswer(msg::noTaxonomyAtPosition, {position, count});
  return getLogicalDataSpec().taxonomy.get(position - 1).name.get().value_or("");
}

// Null stands for a taxonomy that was not found, whereas 0 is the answer for one that has no
// category maps.
std::optional<int32_t> QRVDMLogicalDataSpec::getNOTaxMap(const QRVString &taxonomy) const {
  const QRVTaxonomy *found = taxonomyNamed(taxonomy);
  if (!found) return std::nullopt;
  return found->categoryMap.get().size();
}

const QRVTaxonomy *QRVDMLogicalDataSpec::taxonomyNamed(const QRVString &taxonomy) const {
  if (parsedCheck() < 0) return nullptr;
  const QRVTaxonomy *found = getLogicalDataSpec().taxonomy.lookUp(taxonomy);
  if (!found) refuse(msg::noTaxonomy, {taxonomy});
  return found;
}

// The pointer leads into the list of the taxonomy itself, so it must not be kept across a change
// to the maps. With two maps, position 2 gives the second and position 3 is refused with both
// numbers in the message.
const QRVCategoryMap *QRVDMLogicalDataSpec::categoryMapAt(const QRVString &taxonomy, int32_t position) const {
  if (parsedCheck() < 0) return nullptr;
  if (position < 1) return refuseAnswer(msg::positionBelowOne);
  const QRVTaxonomy *found = taxonomyNamed(taxonomy);
  if (!found) return nullptr;
  const std::vector<QRVCategoryMap> &maps = found->categoryMap.get();
  if (maps.empty()) return refuseAnswer(msg::taxonomyWithoutCategoryMap, {taxonomy});
  // The cast to an unsigned type is harmless only because positions below 1 have been refused
  // above.
  if (size_t(position) > maps.size())
    return refuseAnswer(msg::noCategoryMapAtPosition, {position, maps.size()});
  return &maps[position - 1];
}

const QRVCategoryMap &QRVDMLogicalDataSpec::mapAt(const QRVString &taxonomy, int32_t position) const {
  // One blank map serves all calls. It is made on first use and never deleted, so the reference
  // stays valid until the program ends. Its attributes are unset, which lets the getters in the
  // header read from it without testing for null.
  static const QRVCategoryMap &blank = *new QRVCategoryMap;
  const QRVCategoryMap *found = categoryMapAt(taxonomy, position);
  return found ? *found : blank;
}
