/*
 * Makes discretizations known by name: declare enters one in the registry, get finds it, and the
 * destructor takes it out.
 */
#include "QRVDDiscretization.h"

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVRegistry.h"

short QRVDDiscretization::declare() {
  // The name comes from ivSource, which must be set before this call.
  if (QRVRegistry<QRVDDiscretization>::add(getName(), *this)) return 0;
  return qrvRefuse(msg::discretizationExists, {getName()});
}

QRVDDiscretization::~QRVDDiscretization() {
  QRVRegistry<QRVDDiscretization>::remove(*this);
}

const QRVDDiscretization *QRVDDiscretization::get(const QRVString &name) {
  return QRVRegistry<QRVDDiscretization>::find(name);
}
