// The fields of a logical data specification.
#include "QRVDMLogicalDataSpec.h"

#include "QRVMessages.h"
#include "QRVTrace.h"

QRVDMValue::ParseRules QRVDMLogicalDataSpec::parseRules() const {
  return {.emptyValue = "<DataMining><LogicalDataSpec/></DataMining>",
          .malformedMessage = msg::dataSpecNotReadable,
          .tracesText = true};
}

// Clears the error state first, so that a failure with the former text is not held against the new
// one.
void QRVDMLogicalDataSpec::setXml(const QRVString &xml) {
  resetErrorState();
  QRVDMValue::setXml(xml);
}

// Takes the data specification in the settings out of the text of a task.
short QRVDMLogicalDataSpec::completeParse() {
  // The specification is copied before the reset, because it lies inside the task that the reset
  // removes. Afterwards the value holds a specification of its own, and the rest of the task is
  // gone.
  if (ivDocument.miningTask.contains()) {
    openLogicalDataSpec() = ivDocument.miningTask.get(0).miningSettings.get().logicalDataSpec.get();
    ivDocument.miningTask.reset();
  }
  return 0;
}

short QRVDMLogicalDataSpec::addDataSpecFld(const QRVString &field) {
  if (beginChange() < 0) return QRV_ERROR;
  // Asked before add(), which puts a blank field into the list at once; a refusal after it would
  // leave that field behind.
  if (findFld(field)) return refuse(msg::fieldExists, {field});
  QRVMiningField &added = openLogicalDataSpec().miningField.add();
  added.name.set(field);
  return added.type.set(QRVMiningField::CATEGORICAL);
}

// Takes out the field alone. The name mapping and the taxonomy that it referred to stay in the
// specification for other fields.
short QRVDMLogicalDataSpec::remDataSpecFld(const QRVString &field) {
  if (beginChange() < 0) return QRV_ERROR;
  auto &fields = openLogicalDataSpec().miningField;
  const QRVMiningField *found = fields.find(field);
  if (!found) return refuse(msg::noFieldInDataSpec, {field});
  fields.erase(found);
  return 0;
}

// Goes through getDocument() because getLogicalDataSpec() would show no fields while the value is
// still text.
int32_t QRVDMLogicalDataSpec::getNOFields() const {
  return static_cast<int32_t>(getDocument().logicalDataSpec.get().miningField.get().size());
}

std::optional<QRVString> QRVDMLogicalDataSpec::getFieldName(int32_t position) const {
  return nameAt(getLogicalDataSpec().miningField, position, msg::noFieldAtPosition);
}

// No type means categorical, as for a new field.
short QRVDMLogicalDataSpec::setFieldType(const QRVString &field, std::optional<int32_t> type) {
  if (beginChange() < 0) return QRV_ERROR;
  QRVMiningField *found = openLogicalDataSpec().miningField.find(field);
  if (!found) return refuse(msg::noFieldInDataSpec, {field});
  return found->type.set(type.value_or(QRVMiningField::CATEGORICAL)) < 0 ? refuse(msg::fieldTypeNotValid) : 0;
}

std::optional<int16_t> QRVDMLogicalDataSpec::getFieldType(const QRVString &field) const {
  if (parsedCheck() < 0) return std::nullopt;
  const QRVMiningField *found = getLogicalDataSpec().miningField.find(field);
  if (!found) return refuseAnswer(msg::noFieldInDataSpec, {field});
  return found->type.get();
}

// The comparison goes one way: further fields in the other specification do no harm. With age and
// sex here and age, sex and city there the answer is 1; asked from the other side it is 0, as city
// is not found. Null means that one of the two could not be read.
std::optional<int32_t> QRVDMLogicalDataSpec::compatibleData(const QRVDMXml &other) const {
  if (parsedCheck() < 0) return std::nullopt;
  short rc = 0;
  QRVDMLogicalDataSpec theirs(rc, *this, other.text);
  // The explicit parse is needed, since getLogicalDataSpec() below works on the elements as they
  // are.
  if (rc < 0 || theirs.parse() < 0) return refuseAnswer(msg::otherDataSpecNotReadable);
  for (const QRVMiningField &field : getLogicalDataSpec().miningField.get()) {
    const QRVString name = field.name.get().value_or("");
    const QRVMiningField *same = theirs.getLogicalDataSpec().miningField.find(name);
    if (!same || same->type.get() != field.type.get().value_or(QRVMiningField::CATEGORICAL)) {
      QRVTRACE(QRV_MODELING, QRVTRC_ALL, "QRVDMLogicalDataSpec::compatibleData failed at " << name);
      return 0;
    }
  }
  return 1;
}

// ---- What the values of a field mean ---------------------------------------------------------------------------

namespace {

// Removes one of the two properties, and the element around them once both are gone, so that no
// empty element stays. If a field has a name mapping and a taxonomy, removing the first keeps the
// element for the second; removing that too drops the element.
void removeProperty(QRVMiningField &field, QRVXMLText QRVCategoricalProperties::*property) {
  // Has to come before open(), which would make the element for a field that has none.
  if (!field.categoricalProperties.contains()) return;
  QRVCategoricalProperties &properties = field.categoricalProperties.open();
  (properties.*property).reset();
  if (!properties.nameMapping.contains() && !properties.taxonomy.contains())
    field.categoricalProperties.reset();
}

}  // namespace

// Refuses only a field marked as numerical; one that gives no type passes. numericalField() is the
// opposite and wants the type to be numerical, so no field passes both.
const QRVMiningField *QRVDMLogicalDataSpec::categoricalField(const QRVString &field) const {
  if (parsedCheck() < 0) return nullptr;
  const QRVMiningField *found = getLogicalDataSpec().miningField.find(field);
  if (!found) return refuseAnswer(msg::noFieldInDataSpec, {field});
  if (found->type.get() == QRVMiningField::NUMERICAL) return refuseAnswer(msg::fieldNotCategorical, {field});
  return found;
}

const QRVMiningField *QRVDMLogicalDataSpec::numericalField(const QRVString &field) const {
  if (parsedCheck() < 0) return nullptr;
  const QRVMiningField *found = getLogicalDataSpec().miningField.lookUp(field);
  if (!found) return refuseAnswer(msg::noFieldInDataSpec, {field});
  if (found->type.get() != QRVMiningField::NUMERICAL) return refuseAnswer(msg::fieldNotNumerical, {field});
  return found;
}

// Expects that the caller has called beginChange(), and has checked the type of the field and the
// name if there is one.
short QRVDMLogicalDataSpec::setProperty(const QRVString &field, Property property, const Text &name) {
  QRVMiningField *found = openLogicalDataSpec().miningField.find(field);
  if (!found) return refuse(msg::noFieldInDataSpec, {field});
  if (name) {
    (found->categoricalProperties.open().*property).set(*name);
  } else {
    removeProperty(*found, property);
  }
  return 0;
}

// Called after a name mapping or taxonomy has been erased, so that no field goes on naming it. The
// test reads through get(), which leaves fields without properties as they are.
void QRVDMLogicalDataSpec::removeReferences(Property property, const QRVString &name) {
  for (QRVMiningField &field : openLogicalDataSpec().miningField) {
    if ((field.categoricalProperties.get().*property).get() == name) removeProperty(field, property);
  }
}

short QRVDMLogicalDataSpec::setFldNmp(const QRVString &field, const Text &nameMapping) {
  if (beginChange() < 0) return QRV_ERROR;
  // Only setting a name needs a categorical field and a known name mapping. Removing one skips
  // both tests, so a mapping left over from before setFieldType() made the field numerical can
  // still be taken away.
  if (nameMapping) {
    if (!categoricalField(field)) return QRV_ERROR;
    if (!findNmp(*nameMapping)) return refuse(msg::noNameMappingForField, {*nameMapping});
  }
  return setProperty(field, &QRVCategoricalProperties::nameMapping, nameMapping);
}

short QRVDMLogicalDataSpec::setFldTax(const QRVString &field, const Text &taxonomy) {
  if (beginChange() < 0) return QRV_ERROR;
  if (taxonomy) {
    if (!categoricalField(field)) return QRV_ERROR;
    if (!findTax(*taxonomy)) return refuse(msg::noTaxonomyForField, {*taxonomy});
  }
  return setProperty(field, &QRVCategoricalProperties::taxonomy, taxonomy);
}

// Null has two meanings: the field was refused, with a message, or it has no name mapping, without
// one.
std::optional<QRVString> QRVDMLogicalDataSpec::getFldNmp(const QRVString &field) const {
  const QRVMiningField *found = categoricalField(field);
  return found ? found->categoricalProperties.get().nameMapping.get() : std::nullopt;
}

std::optional<QRVString> QRVDMLogicalDataSpec::getFldTax(const QRVString &field) const {
  const QRVMiningField *found = categoricalField(field);
  return found ? found->categoricalProperties.get().taxonomy.get() : std::nullopt;
}

// The limits come and go as a pair. 0 and 100 are stored; 0 without an upper limit removes both; 5
// and 5 are refused, since the upper one must be greater, and the former limits stay.
short QRVDMLogicalDataSpec::setFldOutlLim(const QRVString &field, std::optional<double> lower,
                                          std::optional<double> upper) {
  if (beginChange() < 0) return QRV_ERROR;
  if (!numericalField(field)) return QRV_ERROR;
  // The result of lookUp() needs no test, as numericalField() has just found the field.
  auto &properties = openLogicalDataSpec().miningField.lookUp(field)->numericalProperties;
  if (!lower || !upper) {
    properties.reset();
  } else if (*upper > *lower) {  // which is false too when one of them is not a number
    properties.open().lowerBound.set(*lower);
    properties.open().upperBound.set(*upper);
  } else {
    return refuse(msg::limitsInWrongOrder);
  }
  return 0;
}

std::optional<double> QRVDMLogicalDataSpec::getFldOutlLimLo(const QRVString &field) const {
  const QRVMiningField *found = numericalField(field);
  return found ? found->numericalProperties.get().lowerBound.get() : std::nullopt;
}

std::optional<double> QRVDMLogicalDataSpec::getFldOutlLimUp(const QRVString &field) const {
  const QRVMiningField *found = numericalField(field);
  return found ? found->numericalProperties.get().upperBound.get() : std::nullopt;
}
