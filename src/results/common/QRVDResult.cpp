/*
 * Keeps the discrete and continuous fields of a result with their usages, and answers questions
 * about them. The two lists hold plain pointers; fields of the result's own belong to
 * ivOwnedFields as well, and addOwnedField keeps both in step. Fields from outside come in through
 * initialize, which checks their statistics and refuses a second call until resetFields has run.
 * Pointers that are not in ivOwnedFields must outlive their use here.
 */
#include "QRVDResult.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"

namespace {

bool hasCompleteFrequencies(const QRVField &field) {
  const QRVDiscreteStatistics *statistics = field.getDiscrStatistics();
  return statistics && statistics->complete;
}

bool hasCompleteHistogram(const QRVNumericField &field) {
  const QRVContinuousStatistics *statistics = field.getContStatistics();
  return statistics && statistics->isComplete();
}

// Both raise what a field lacks to be a field of a result.
short checkDiscrete(const QRVField &field, const QRVString &resultName) {
  if (!field.getDiscrStatistics())
    return qrvRefuse(msg::discreteStatisticsMissing, {resultName, field.getName()});
  // A numeric field in the discrete list needs complete frequencies; for other types it is enough
  // that statistics exist.
  const bool kindIsOpen = field.getFieldType() == QRV_NUMERIC && !hasCompleteFrequencies(field);
  return kindIsOpen ? qrvRefuse(msg::numericStatisticsIncomplete, {resultName, field.getName()}) : 0;
}

short checkContinuous(const QRVNumericField &field, const QRVString &resultName) {
  const QRVContinuousStatistics *statistics = field.getContStatistics();
  if (!statistics) return qrvRefuse(msg::continuousStatisticsMissing, {resultName, field.getName()});
  // Less strict than basicStatsComplete: frequencies from the first pass are enough here, but not
  // there.
  const bool hasBuckets = statistics->isComplete() || statistics->freqInFirstPass();
  return hasBuckets ? 0 : qrvRefuse(msg::continuousStatisticsIncomplete, {resultName, field.getName()});
}

}  // namespace

QRVDResult::~QRVDResult() = default;

short QRVDResult::updateResultFile(const QRVString &fileName) {
  if (fileName.isEmpty()) return qrvRefuse(msg::noResultFileName);
  ivResultFile = fileName;
  return 0;
}

short QRVDResult::loadResults(const QRVDMemData &, const QRVLangContext *) {
  return QRV_ERROR;
}

// Version 0 makes readSettings return a warning until a header has been read.
void QRVDResult::forgetTold() {
  ivMiningSettings.forget();
  ivVersionNumber.forget();
  ivOutlierTreatment = QRV_AS_IS;
  ivPMMLVersion = 0;
  ivOwnModel = true;
}

short QRVDResult::exceptionMessageNL(const QRVString &text) {
  return qrvRefuse(msg::textWithControlCharacter, {text});
}

// ---- Fields -----------------------------------------------------------------------------------------------

short QRVDResult::initialize(QRVDDiscreteFields discreteFields, QRVDContinuousFields continuousFields) {
  if (ivInitialized) return qrvRefuse(msg::resultHasFieldsAlready, {ivName});
  const auto isMissing = [](const auto &used) { return !used.field; };
  // Entries without a field go first, since the checks below dereference each pointer.
  std::erase_if(discreteFields, isMissing);
  std::erase_if(continuousFields, isMissing);
  if (discreteFields.empty() && continuousFields.empty())
    return qrvRefuse(msg::resultWithoutFields, {ivName});

  // Errors are negative, so the minimum keeps them while the loop goes on and reports every
  // discrete field that lacks something. The continuous ones are checked only if all of these
  // pass, and the lists change only after both.
  short rc = 0;
  for (const auto &[field, usage] : discreteFields) rc = std::min(rc, checkDiscrete(*field, ivName));
  if (rc < 0) return rc;
  for (const auto &[field, usage] : continuousFields) rc = std::min(rc, checkContinuous(*field, ivName));
  if (rc < 0) return rc;

  ivDiscreteFields = std::move(discreteFields);
  ivContinuousFields = std::move(continuousFields);
  ivInitialized = true;
  return 0;
}

std::vector<QRVDUsedField<QRVField>> QRVDResult::getFields() const {
  std::vector<QRVDUsedField<QRVField>> fields = ivDiscreteFields;
  for (const auto &[field, usage] : ivContinuousFields) fields.push_back({field, usage});
  return fields;
}

// Stops at the first field that lacks something, so at most one message is raised.
bool QRVDResult::basicStatsComplete(bool report) const {
  const auto lacking = [&](const QRVField &field) {
    if (report) qrvRefuse(msg::fieldStatisticsIncomplete, {ivName, field.getName()});
    return false;
  };
  for (const auto &[field, usage] : ivDiscreteFields)
    if (!hasCompleteFrequencies(*field)) return lacking(*field);
  for (const auto &[field, usage] : ivContinuousFields)
    if (!hasCompleteHistogram(*field)) return lacking(*field);
  return true;
}

// Looks in the discrete list first, whereas findFieldByIndicator and setFieldIndicator begin with
// the continuous one. The order matters only if both lists have a match.
const QRVField *QRVDResult::findFieldByName(const QRVString &name) const {
  if (const long i = findIndexOfField(ivDiscreteFields, name); i >= 0) return ivDiscreteFields[i].field;
  if (const long i = findIndexOfField(ivContinuousFields, name); i >= 0) return ivContinuousFields[i].field;
  return nullptr;
}

const QRVField *QRVDResult::findFieldByIndicator(QRV_FieldUsage wanted) const {
  for (const auto &[field, usage] : ivContinuousFields)
    if (usage == wanted) return field;
  for (const auto &[field, usage] : ivDiscreteFields)
    if (usage == wanted) return field;
  return nullptr;
}

short QRVDResult::setFieldIndicator(const QRVString &name, QRV_FieldUsage usage) {
  if (const long continuous = findIndexOfField(ivContinuousFields, name); continuous >= 0)
    ivContinuousFields[continuous].usage = usage;
  else if (const long discrete = findIndexOfField(ivDiscreteFields, name); discrete >= 0)
    ivDiscreteFields[discrete].usage = usage;
  else
    return QRVMsg::exception(QRV_ERROR, QRV_RESULT, msg::fieldNotUsedByResult, {name, ivName});
  return 0;
}

short QRVDResult::setFieldIndicators(const std::vector<QRVString> &names, QRV_FieldUsage usage) {
  short rc = 0;
  // An unknown name does not stop the loop; the other names still get the usage, and the error is
  // returned at the end.
  for (const QRVString &name : names) rc = std::min(rc, setFieldIndicator(name, usage));
  return rc;
}

// ---- Fields of the result's own ---------------------------------------------------------------------------

QRVField &QRVDResult::addOwnedField(std::unique_ptr<QRVField> field, QRV_FieldUsage usage) {
  // The list entries point at the field itself, not at its unique_ptr, so they stay valid when
  // ivOwnedFields grows or is moved.
  QRVField &added = *ivOwnedFields.emplace_back(std::move(field));
  if (added.getFieldType() == QRV_CONTINUOUS)
    ivContinuousFields.push_back({static_cast<const QRVNumericField *>(&added), usage});
  else
    ivDiscreteFields.push_back({&added, usage});
  return added;
}

// Gives write access and therefore searches the owned fields only; findFieldByName also finds
// those that belong to others.
QRVField *QRVDResult::findOwnedField(const QRVString &name) {
  for (const std::unique_ptr<QRVField> &field : ivOwnedFields)
    if (field->getName() == name) return field.get();
  return nullptr;
}

// The usages of the other result are not carried over. Clearing this result first lets initialize
// accept the fields, and other must be a different object, as that step would empty it.
short QRVDResult::takeFieldsOf(QRVDResult &other) {
  resetFields();
  QRVDDiscreteFields discrete;
  QRVDContinuousFields continuous;
  for (const auto &[field, usage] : other.ivDiscreteFields) discrete.push_back({field});
  for (const auto &[field, usage] : other.ivContinuousFields) continuous.push_back({field});
  // Ownership has to move before other is reset, or the fields just listed would be destroyed. If
  // initialize then fails, they stay owned here but are in neither list.
  ivOwnedFields = std::move(other.ivOwnedFields);
  other.resetFields();
  return initialize(std::move(discrete), std::move(continuous));
}

// The lists go before the fields they point to, and clearing ivInitialized lets initialize run
// again.
void QRVDResult::resetFields() {
  ivDiscreteFields.clear();
  ivContinuousFields.clear();
  ivOwnedFields.clear();
  ivInitialized = false;
}
