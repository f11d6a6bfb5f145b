#include "QRVDValueMapping.h"

#include <algorithm>

#include "QRVMsg.h"

QRVDValueMapping::QRVDValueMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source,
                                   QRVDataInput::Names argumentNames, const QRVString &valueName)
    : ivSource(std::move(source)) {
  argumentNames.push_back(valueName);
  ivArgumentFields = ivSource->bindFields(argumentNames);
  rc = std::ranges::count(ivArgumentFields, nullptr) == 0 ? 0 : QRV_ERROR;
  ivValueField = ivArgumentFields.back();
  ivArgumentFields.pop_back();
}
