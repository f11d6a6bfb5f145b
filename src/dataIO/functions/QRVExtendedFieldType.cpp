/*
 * Compares the arguments of a call with a signature, first their number and then one by one, and
 * words the expected cardinality and types for the message that refuses a misfit.
 */
#include "QRVExtendedFieldType.h"

#include "QRVDMessages.h"
#include "QRVFieldText.h"
#include "QRVMessages.h"

const char *QRVExtendedFieldType::cardinalityName() const {
  return qrvCardinalityWord(ivCardinality);
}

const char *QRVExtendedFieldType::fieldTypeNames() const {
  if (ivType == QRV_OTHER_DATA) return "QRVCHAR*, QRVREAL";
  return ivType == QRV_TEXT_DATA ? "QRVCHAR*" : "QRVREAL";
}

short QRVExtendedFieldType::checkSignature(const QRVString &name, QRVArgumentList arguments,
                                           const QRVSignature &signature, long expectedCount) {
  if (expectedCount > 0 && expectedCount != std::ssize(arguments))
    return qrvRefuse(msg::argumentCountWrong, {name, expectedCount, arguments.size()});
  for (size_t i = 0; i < arguments.size() && !signature.empty(); ++i) {
    // Arguments past the end of the signature meet its last element: with two elements, four
    // arguments use 0, 1, 1, 1. The loop's test for an empty signature keeps size() - 1 from
    // wrapping.
    const QRVExtendedFieldType &admitted = signature[std::min(i, signature.size() - 1)];
    if (!admitted.checkCardinality(arguments[i]->getCardinality()) ||
        !admitted.checkType(QRVField::fieldTypeToDataType(arguments[i]->getFieldType())))
      return qrvRefuse(msg::argumentDoesNotFit,
                       {name, i + 1, admitted.cardinalityName(), admitted.fieldTypeNames()});
  }
  return 0;
}
