// A name mapping tells what people call the values of a field: "1" is "married". It is a table with a value
// in one column and its name in another.
#pragma once

#include "QRVDataInput.h"

class QRV_EXPORT QRVDNameMapping {
public:
  // With a negative rc the source lacks one of the two fields, which has been raised; the mapping can only be
  // destroyed then.
  QRVDNameMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source, const QRVString &valueName,
                  const QRVString &descriptionName);
  QRVDNameMapping(short &rc, QRVBuffer &in);  // from a keyword text (factory/QRVMappingTexts.cpp)

  const QRVString &getName() const { return ivSource->getName(); }
  QRVDataSourceInput &getSource() const { return *ivSource; }
  const QRVField &getValueField() const { return *ivValueField; }
  const QRVField &getDescriptionField() const { return *ivDescriptionField; }

  // Calls take(value, name) with two texts for each record that has both. A value may come again; its last
  // name counts.
  template <class Take>
  QRVDataInput::Pass forEachName(Take take) const {
    return ivSource->readAll([&] {
      if (ivValueField->isValidValue() && ivDescriptionField->isValidValue())
        take(ivValueField->getStringValue(), ivDescriptionField->getStringValue());
    });
  }

private:
  std::unique_ptr<QRVDataSourceInput> ivSource;
  const QRVField *ivValueField = nullptr, *ivDescriptionField = nullptr;
};
