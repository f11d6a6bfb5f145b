#include "QRVDResult.h"

#include "QRVMsg.h"

namespace {

bool isComplete(const QRVField &field) {
  const QRVDiscreteStatistics *statistics = field.getDiscrStatistics();
  return statistics && statistics->complete;
}

bool isComplete(const QRVNumericField &field) {
  const QRVContinuousStatistics *statistics = field.getContStatistics();
  return statistics && statistics->isComplete();
}

// The message that tells what a field lacks to be a field of a result; 0 when it lacks nothing.
int32_t messageFor(const QRVField &field) {
  const bool kindIsOpen = field.getFieldType() == QRV_NUMERIC && !isComplete(field);
  const int32_t message = !field.getDiscrStatistics() ? 2111 : kindIsOpen ? 2114 : 0;
  return message;
}

int32_t messageFor(const QRVNumericField &field) {
  const QRVContinuousStatistics *statistics = field.getContStatistics();
  const bool hasBuckets = statistics && (statistics->isComplete() || statistics->isCountedInFirstPass());
  const int32_t message = !statistics ? 2112 : !hasBuckets ? 2113 : 0;
  return message;
}

}  // namespace

short QRVDResult::initialize(QRVDDiscreteFields discreteFields, QRVDContinuousFields continuousFields) {
  if (!ivDiscreteFields.empty() || !ivContinuousFields.empty())
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2115, {ivName});
  if (discreteFields.empty() && continuousFields.empty())
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2068, {ivName});

  const auto check = [this](const auto &fields) {
    short rc = 0;
    for (const auto &[field, usage] : fields)
      if (const int32_t message = messageFor(*field))
        rc = QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, {ivName, field->getName()});
    return rc;
  };
  if (const short rc = check(discreteFields)) return rc;
  if (const short rc = check(continuousFields)) return rc;

  ivDiscreteFields = std::move(discreteFields);
  ivContinuousFields = std::move(continuousFields);
  return 0;
}

std::vector<QRVDUsedField<QRVField>> QRVDResult::getFields() const {
  std::vector<QRVDUsedField<QRVField>> fields = ivDiscreteFields;
  for (const auto &[field, usage] : ivContinuousFields) fields.push_back({field, usage});
  return fields;
}

const QRVField *QRVDResult::findFieldWithoutStatistics() const {
  for (const auto &[field, usage] : ivDiscreteFields)
    if (!isComplete(*field)) return field;
  for (const auto &[field, usage] : ivContinuousFields)
    if (!isComplete(*field)) return field;
  return nullptr;
}
