/*
 * Binds a mapping to the value and name columns of its source; when one of them is lacking, rc is
 * negative.
 */
#include "QRVDNameMapping.h"

#include "QRVMsg.h"

QRVDNameMapping::QRVDNameMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source,
                                 const QRVString &valueName, const QRVString &descriptionName)
    : ivSource(std::move(source)) {
  const std::vector<QRVField *> fields = ivSource->bindFields({valueName, descriptionName});
  ivValueField = fields[0];
  ivDescriptionField = fields[1];
  rc = ivValueField && ivDescriptionField ? 0 : QRV_ERROR;
}
