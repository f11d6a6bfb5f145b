// A discretization divides the numbers into intervals and gives each a value. It is a table with a record for each
// interval: its upper boundary, a flag that is "<" when the boundary itself belongs to the next interval, and the
// value. A record without a boundary is for all that lies above.
#pragma once

#include "QRVDataInput.h"

class QRV_EXPORT QRVDDiscretization {
public:
  // From a keyword text (factory/QRVMappingTexts.cpp). From then on terms find it by the name of its source, which
  // no other may have. With a negative rc, which has been raised, it can only be destroyed.
  QRVDDiscretization(short &rc, QRVBuffer &in);
  ~QRVDDiscretization();

  static const QRVDDiscretization *get(const QRVString &name);  // null: none

  const QRVString &getName() const { return ivSource->getName(); }
  QRVDataSourceInput &getSource() const { return *ivSource; }
  const QRVNumericField &getBoundaryField() const { return *ivBoundaryField; }
  const QRVCategoricalField &getIntervalFlagField() const { return *ivIntervalFlagField; }
  const QRVField &getValueField() const { return *ivValueField; }

private:
  short declare();

  std::unique_ptr<QRVDataSourceInput> ivSource;
  const QRVNumericField *ivBoundaryField = nullptr;
  const QRVCategoricalField *ivIntervalFlagField = nullptr;
  const QRVField *ivValueField = nullptr;
};
