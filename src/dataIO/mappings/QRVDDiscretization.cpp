#include "QRVDDiscretization.h"

#include "QRVMsg.h"
#include "QRVRegistry.h"

short QRVDDiscretization::declare() {
  if (QRVRegistry<QRVDDiscretization>::add(getName(), *this)) return 0;
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2013, {getName()});
}

QRVDDiscretization::~QRVDDiscretization() {
  QRVRegistry<QRVDDiscretization>::remove(*this);
}

const QRVDDiscretization *QRVDDiscretization::get(const QRVString &name) {
  return QRVRegistry<QRVDDiscretization>::find(name);
}
