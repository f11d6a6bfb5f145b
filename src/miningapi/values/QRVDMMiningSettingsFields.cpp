// What each field is for. The first property of a field makes its usage entry. When its last clustering
// property is removed and nothing else is left, the entry goes too. One that never had such a property stays,
// even when it has nothing but the name of its field.
#include <algorithm>

#include "QRVDMMiningSettings.h"
#include "QRVMessages.h"

namespace {

using Entry = QRVFieldUsageEntry;
using Clus = QRVFieldUsageClus;

// Each of these leads from a usage entry to one property, so that setFieldUsage can write and
// remove them all in the same way. A QRVDMSetting also has the name and the range that allows
// needs; the values behind a plain QRVDMPath are checked by their setters.
constexpr QRVDMSetting outlierTreat{"outlierTreatment", {"0, 1, 2", 0, 2}, &Entry::outlierTreatment};
constexpr QRVDMSetting weight{"weight", QRV_POSITIVE, &Entry::weight};
constexpr QRVDMSetting simScale{"simScale", QRV_POSITIVE, &Entry::fieldUsageClus, &Clus::similarityScale};
constexpr QRVDMPath usageType{&Entry::usageType};
constexpr QRVDMPath simMat{&Entry::fieldUsageClus, &Clus::similarityMatrix};
constexpr QRVDMPath valWeight{&Entry::fieldUsageClus, &Clus::fieldUsageDemClus,
                              &QRVFieldUsageDemClus::valueWeighting};

}  // namespace

// ---- What all of them do ----------------------------------------------------------------------------------

QRVDMMiningSettings::Position QRVDMMiningSettings::findMiningField(const QRVString &field) const {
  return settings().logicalDataSpec.get().miningField.positionOf(field);
}

QRVDMMiningSettings::Position QRVDMMiningSettings::findFldUsageEntry(const QRVString &field) const {
  return settings().fieldUsageEntry.positionOf(field, &Entry::field);
}

// False when the field is not there or is known to be of the other type, which has been raised.
bool QRVDMMiningSettings::checkFldExistence(const char *operation, const QRVString &name,
                                            FieldType wanted) const {
  const auto &dataSpec = settings().logicalDataSpec;
  const QRVMiningField *field = dataSpec.get().miningField.find(name);
  // Tested before the missing field, so that the message names the specification as the cause and
  // not the field.
  if (!dataSpec.contains()) {
    refuse(msg::settingsWithoutDataSpec, {operation});
  } else if (!field) {
    refuse(msg::noElementWithName, {"MiningField", name, operation});
  } else if (wanted == QRVMiningField::CATEGORICAL && field->type.get() == QRVMiningField::NUMERICAL) {
    refuse(msg::fieldNotCategorical, {name});
  } else if (wanted == QRVMiningField::NUMERICAL && field->type.get() == QRVMiningField::CATEGORICAL) {
    refuse(msg::fieldNotNumerical, {name});
  } else {
    return true;
  }
  return false;
}

// Blank for a field without an entry, and when the question is refused.
const Entry &QRVDMMiningSettings::getFieldUsage(const char *operation, const Text &field,
                                                FieldType wanted) const {
  // The method returns a reference, so the blank entry has to outlive the call. It is made once,
  // shared by all calls and not destroyed at the end of the program.
  static const Entry &blank = *new Entry;
  if (parsedCheck() < 0) return blank;
  if (!ivDocument.miningSettings.contains()) {
    refuse(msg::valueWithoutMiningSettings, {operation});
    return blank;
  }
  // A missing name is looked up as an empty one, so checkFldExistence decides on it as on any
  // other.
  const QRVString name = field.value_or("");
  if (!checkFldExistence(operation, name, wanted)) return blank;
  const Entry *entry = settings().fieldUsageEntry.find(name, &Entry::field);
  // A field without an entry is no error: its getters answer from the blank one, as with a weight
  // of 1.
  return entry ? *entry : blank;
}

Entry &QRVDMMiningSettings::createOrFindFldUsageEntry(const QRVString &field) {
  auto &entries = openMiningSettings().fieldUsageEntry;
  if (Entry *entry = entries.find(field, &Entry::field)) return *entry;
  Entry &entry = entries.add();
  entry.field.set(field);
  return entry;
}

// Removes the clustering properties that are blank, and with them an entry in which nothing else is left.
void QRVDMMiningSettings::removeFldUsageEntryIfEmpty(Entry &entry) {
  if (!entry.fieldUsageClus.contains()) return;
  Clus &clus = entry.fieldUsageClus.open();
  // Works from the inside out: first the inner element, then the clustering element, then the
  // entry, each only when nothing is left in it. If a field with a weight of 2 loses its
  // similarity scale and has no other clustering property, the clustering element goes but the
  // entry stays for the weight.
  if (!clus.fieldUsageDemClus.get().valueWeighting.contains()) clus.fieldUsageDemClus.reset();
  if (!clus.saysNothing()) return;
  entry.fieldUsageClus.reset();
  // The reference is dead after this, so a caller must not use the entry again.
  if (entry.saysNothing()) openMiningSettings().fieldUsageEntry.erase(&entry);
}

// Checks neither the field nor the value, so callers do that first.
short QRVDMMiningSettings::setFieldUsage(const QRVString &field, const auto &path, const auto &value) {
  auto &entries = openMiningSettings().fieldUsageEntry;
  if (value) {
    path.in(createOrFindFldUsageEntry(field)).set(*value);
  } else if (Entry *entry = entries.find(field, &Entry::field)) {
    path.in(*entry).reset();
    removeFldUsageEntryIfEmpty(*entry);
  }
  return 0;
}

// ---- Each of them -----------------------------------------------------------------------------------------

short QRVDMMiningSettings::setFldOutlTreat(const QRVString &field, std::optional<int32_t> treatment) {
  if (beginChange() < 0) return QRV_ERROR;
  // Null passes allows and then removes the treatment.
  if (!checkFldExistence(__func__, field, QRVMiningField::NUMERICAL) ||
      !allows(__func__, outlierTreat, treatment))
    return QRV_ERROR;
  return setFieldUsage(field, outlierTreat, treatment);
}

std::optional<int32_t> QRVDMMiningSettings::getFldOutlTreat(const Text &field) const {
  // A refused question gets the default as well, because the blank entry has no treatment. Only
  // the error that was raised tells the two apart.
  return getFieldUsage(__func__, field, QRVMiningField::NUMERICAL)
      .outlierTreatment.get()
      .value_or(Entry::AS_IS);
}

short QRVDMMiningSettings::setFldUsageType(const QRVString &field, std::optional<int32_t> code) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!checkFldExistence(__func__, field)) return QRV_ERROR;
  // In this class convertUsageTypeToDTD knows no code, so each one is refused unless a derived
  // class overrides it. Null isn't tested and removes the type.
  if (code && !isValidUsageType(*code)) return refuse(msg::valueNotAllowed, {"usageType", "1, 2", __func__});
  // The document stores the converted type, not the number that SQL uses; getFldUsageType converts
  // it back.
  return setFieldUsage(field, usageType, code ? convertUsageTypeToDTD(*code) : std::nullopt);
}

std::optional<int32_t> QRVDMMiningSettings::getFldUsageType(const Text &field) const {
  const std::optional<int32_t> type = getFieldUsage(__func__, field).usageType.get();
  // A field without a type gives null and is not converted, which keeps it apart from the -1 that
  // convertUsageTypeFromDTD returns in this class.
  return type ? std::optional(convertUsageTypeFromDTD(*type)) : std::nullopt;
}

short QRVDMMiningSettings::setFldWeight(const QRVString &field, std::optional<double> number) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!checkFldExistence(__func__, field) || !allows(__func__, weight, number)) return QRV_ERROR;
  return setFieldUsage(field, weight, number);
}

std::optional<double> QRVDMMiningSettings::getFldWeight(const Text &field) const {
  return getFieldUsage(__func__, field).weight.get().value_or(1);
}

short QRVDMMiningSettings::setFldSimScale(const QRVString &field, std::optional<double> scale) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!checkFldExistence(__func__, field, QRVMiningField::NUMERICAL) || !allows(__func__, simScale, scale))
    return QRV_ERROR;
  return setFieldUsage(field, simScale, scale);
}

std::optional<double> QRVDMMiningSettings::getFldSimScale(const Text &field) const {
  return simScale.in(getFieldUsage(__func__, field, QRVMiningField::NUMERICAL)).get();
}

short QRVDMMiningSettings::setFldSimMat(const QRVString &field, const Text &matrix) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!checkFldExistence(__func__, field, QRVMiningField::CATEGORICAL)) return QRV_ERROR;
  // The matrix has to be added before a field can name it. Null skips the lookup and removes the
  // name from the field.
  if (matrix && !findCmx(*matrix))
    return refuse(msg::noElementWithName, {"CategoryMatrix", *matrix, __func__});
  return setFieldUsage(field, simMat, matrix);
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getFldSimMat(const Text &field) const {
  return simMat.in(getFieldUsage(__func__, field, QRVMiningField::CATEGORICAL)).get();
}

short QRVDMMiningSettings::setFldValWeight(const QRVString &field, const Text &weighting) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!checkFldExistence(__func__, field)) return QRV_ERROR;
  // A scratch element turns the word into the value that the document stores, so a wrong word is
  // refused before the entry is touched. Without a word it stays blank, its get gives nothing, and
  // setFieldUsage removes the weighting.
  QRVFieldUsageDemClus words;
  if (weighting && words.valueWeighting.setWord(*weighting) < 0)
    return refuse(msg::valueNotAllowed, {"valWeight", "log,prob,compLog,compProb", __func__});
  return setFieldUsage(field, valWeight, words.valueWeighting.get());
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getFldValWeight(const QRVString &field) const {
  return valWeight.in(getFieldUsage(__func__, field)).getWord();
}

// ---- Usage types that one field has at a time -------------------------------------------------------------

short QRVDMMiningSettings::setUsageType(const char *operation, const Text &field, Entry::UsageType type) {
  if (beginChange() < 0) return QRV_ERROR;
  // Without a field there is nothing to check: the type is only taken from the field that has it.
  if (field && !checkFldExistence(operation, *field)) return QRV_ERROR;
  auto &entries = openMiningSettings().fieldUsageEntry;
  // The result of find can be used without a test, because checkFldExistence has just found the
  // field. The type is tested here and not there, as this refusal has a message of its own. A
  // field of unknown type is accepted.
  if (field &&
      settings().logicalDataSpec.get().miningField.find(*field)->type.get() == QRVMiningField::NUMERICAL)
    return refuse(msg::matrixFieldNotCategorical, {*field});

  // The field that had it loses its other properties too.
  const auto holder =
      std::ranges::find(entries, type, [](const Entry &entry) { return entry.usageType.get(); });
  // Has to come before the type is set below, or the search could hit the entry of the new holder.
  if (holder != entries.end()) entries.erase(&*holder);
  if (field) createOrFindFldUsageEntry(*field).usageType.set(type);
  return 0;
}

QRVDMMiningSettings::Text QRVDMMiningSettings::getUsageType(Entry::UsageType type) const {
  for (const Entry &entry : settings().fieldUsageEntry.get()) {
    // An entry without a usage type never matches, as its empty optional differs from each type.
    if (entry.usageType.get() == type) return entry.field.get();
  }
  return std::nullopt;
}
