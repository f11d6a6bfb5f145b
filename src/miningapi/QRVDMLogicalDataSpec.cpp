// The fields of a logical data specification.
#include "QRVDMLogicalDataSpec.h"

#include "QRVTrace.h"

// Of a task these are the fields in its settings.
short QRVDMLogicalDataSpec::completeParse() {
  // The fields are copied out before the task is dropped, as they are part of it. They replace a
  // specification that stands beside the task.
  if (ivDocument.miningTask.contains()) {
    openSpec() = ivDocument.miningTask.get(0).miningSettings.get().logicalDataSpec.get();
    ivDocument.miningTask.reset();
  }
  return 0;
}

short QRVDMLogicalDataSpec::addDataSpecFld(const QRVString &field) {
  if (spec().miningField.find(field)) return refuse(1200, {field});
  QRVMiningField &added = openSpec().miningField.add();
  added.name.set(field);
  // A new field is categorical until setFieldType changes it.
  return added.type.set(QRVMiningField::CATEGORICAL);
}

short QRVDMLogicalDataSpec::remDataSpecFld(const QRVString &field) {
  auto &fields = openSpec().miningField;
  const QRVMiningField *found = fields.find(field);
  if (!found) return refuse(1201, {field});
  fields.erase(found);
  return 0;
}

int32_t QRVDMLogicalDataSpec::getNOFields() const {
  return static_cast<int32_t>(spec().miningField.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getFieldName(int32_t position) const {
  return nameAt(spec().miningField, position, 1202);
}

short QRVDMLogicalDataSpec::setFieldType(const QRVString &field, std::optional<int32_t> type) {
  QRVMiningField *found = openSpec().miningField.find(field);
  if (!found) return refuse(1201, {field});
  // Without a type the field becomes categorical. A number that the attribute doesn't accept is
  // refused with 1222.
  return found->type.set(type.value_or(QRVMiningField::CATEGORICAL)) < 0 ? refuse(1222) : 0;
}

std::optional<int16_t> QRVDMLogicalDataSpec::getFieldType(const QRVString &field) const {
  const QRVMiningField *found = spec().miningField.find(field);
  if (!found) return refuse(1201, {field}), std::nullopt;
  return found->type.get();
}

// Gives 1 when each field of this specification is also in the other one with the same type, 0
// when one is not, and null when the other text can't be read. The comparison goes one way: with
// fields A and B here and A, B and C there the answer is 1, but asked from the other side it is 0,
// because C is not found.
std::optional<int32_t> QRVDMLogicalDataSpec::compatibleData(const QRVDMXml &other) const {
  short rc = 0;
  QRVDMLogicalDataSpec theirs(rc, *this, other.text);
  if (rc < 0 || theirs.parse() < 0) return refuse(1223), std::nullopt;
  for (const QRVMiningField &field : spec().miningField.get()) {
    const QRVString name = field.name.get().value_or("");
    const QRVMiningField *same = theirs.spec().miningField.find(name);
    if (!same || same->type.get() != field.type.get().value_or(QRVMiningField::CATEGORICAL)) {
      QRVTRACE(QRV_MODELING, QRVTRC_ALL, "QRVDMLogicalDataSpec::compatibleData failed at " << name);
      return 0;
    }
  }
  return 1;
}

// ---- What the values of a field mean ---------------------------------------------------------------------------

namespace {

// Takes one property, chosen by a pointer to member, away from a field. The same code thus serves
// name mappings and taxonomies.
void removeProperty(QRVMiningField &field, QRVXMLText QRVCategoricalProperties::*property) {
  if (!field.categoricalProperties.contains()) return;
  QRVCategoricalProperties &properties = field.categoricalProperties.open();
  (properties.*property).reset();
  // The element goes with its last property. A field with a mapping and a taxonomy keeps it when
  // the mapping is removed, and loses it when the taxonomy follows.
  if (!properties.nameMapping.contains() && !properties.taxonomy.contains())
    field.categoricalProperties.reset();
}

}  // namespace

// Finds a field and checks that it suits a property of the given type; otherwise it reports the
// reason and gives null. A field that has no type counts as not numerical, so it may have a name
// mapping or taxonomy but no outlier limits.
const QRVMiningField *QRVDMLogicalDataSpec::findField(const QRVString &field,
                                                      QRVMiningField::Type type) const {
  const QRVMiningField *found = spec().miningField.find(field);
  if (!found) return refuse(1201, {field}), nullptr;
  const bool isNumerical = found->type.get() == QRVMiningField::NUMERICAL;
  if (isNumerical && type == QRVMiningField::CATEGORICAL) return refuse(1204, {field}), nullptr;
  if (!isNumerical && type == QRVMiningField::NUMERICAL) return refuse(1206, {field}), nullptr;
  return found;
}

// Sets the property, or removes it when there is no name. The type of the field and the existence
// of the named element are not checked here, so setFldNmp and setFldTax do that first.
short QRVDMLogicalDataSpec::setProperty(const QRVString &field, Property property, const Text &name) {
  QRVMiningField *found = openSpec().miningField.find(field);
  if (!found) return refuse(1201, {field});
  name ? (found->categoricalProperties.open().*property).set(*name) : removeProperty(*found, property);
  return 0;
}

// Clears this property in the fields that name the given element. remNmp and remTax call it after
// erasing the element, so that no field goes on naming something that is gone.
void QRVDMLogicalDataSpec::removeReferences(Property property, const QRVString &name) {
  for (QRVMiningField &field : openSpec().miningField) {
    if ((field.categoricalProperties.get().*property).get() == name) removeProperty(field, property);
  }
}

short QRVDMLogicalDataSpec::setFldNmp(const QRVString &field, const Text &nameMapping) {
  // The checks apply to setting alone: a mapping can be removed from a field of either type. The
  // field is checked before the mapping, so a numerical field gives 1204 even when the mapping is
  // unknown too.
  if (nameMapping) {
    if (!findField(field, QRVMiningField::CATEGORICAL)) return QRV_ERROR;
    if (!spec().nameMapping.find(*nameMapping)) return refuse(1203, {*nameMapping});
  }
  return setProperty(field, &QRVCategoricalProperties::nameMapping, nameMapping);
}

short QRVDMLogicalDataSpec::setFldTax(const QRVString &field, const Text &taxonomy) {
  if (taxonomy) {
    if (!findField(field, QRVMiningField::CATEGORICAL)) return QRV_ERROR;
    if (!spec().taxonomy.find(*taxonomy)) return refuse(1205, {*taxonomy});
  }
  return setProperty(field, &QRVCategoricalProperties::taxonomy, taxonomy);
}

// Null has two meanings: the field has no mapping, or findField has refused it. In the second case
// there is a message.
std::optional<QRVString> QRVDMLogicalDataSpec::getFldNmp(const QRVString &field) const {
  const QRVMiningField *found = findField(field, QRVMiningField::CATEGORICAL);
  return found ? found->categoricalProperties.get().nameMapping.get() : std::nullopt;
}

std::optional<QRVString> QRVDMLogicalDataSpec::getFldTax(const QRVString &field) const {
  const QRVMiningField *found = findField(field, QRVMiningField::CATEGORICAL);
  return found ? found->categoricalProperties.get().taxonomy.get() : std::nullopt;
}

// Limits come as a pair: when either is missing, both are removed. The upper one must be greater,
// so 5 and 5 are refused with 1207, and the limits set before stay.
short QRVDMLogicalDataSpec::setFldOutlLim(const QRVString &field, std::optional<double> lower,
                                          std::optional<double> upper) {
  if (!findField(field, QRVMiningField::NUMERICAL)) return QRV_ERROR;
  // The result of find needs no check, because findField has just found the same field.
  auto &properties = openSpec().miningField.find(field)->numericalProperties;
  if (!lower || !upper) {
    properties.reset();
  } else if (*upper > *lower) {  // which is false too when one of them is not a number
    properties.open().lowerBound.set(*lower);
    properties.open().upperBound.set(*upper);
  } else {
    return refuse(1207);
  }
  return 0;
}

// A field without limits gives null and no message; an unknown or non-numerical one gives null
// with the message of findField.
std::optional<double> QRVDMLogicalDataSpec::getFldOutlLimLo(const QRVString &field) const {
  const QRVMiningField *found = findField(field, QRVMiningField::NUMERICAL);
  return found ? found->numericalProperties.get().lowerBound.get() : std::nullopt;
}

std::optional<double> QRVDMLogicalDataSpec::getFldOutlLimUp(const QRVString &field) const {
  const QRVMiningField *found = findField(field, QRVMiningField::NUMERICAL);
  return found ? found->numericalProperties.get().upperBound.get() : std::nullopt;
}
