// The identity of a thread, which stands in the logs as "TID", and a lock for callers in C++: one for the whole process,
// held as long as an object lives. The libraries do not take it, and a thread must not take it twice.
#pragma once

#include <pthread.h>

#include <cstdint>

#include "QRVSeverity.h"
#include "export.h"

class QRV_EXPORT QRVMutex {
public:
  QRVMutex() { lockResource(); }
  ~QRVMutex() { unlockResource(); }
  QRVMutex(const QRVMutex &) = delete;
  QRVMutex &operator=(const QRVMutex &) = delete;

  // 0, or -2 when the system refuses.
  static short lockResource() { return pthread_mutex_lock(&ivGlobalMutex) == 0 ? 0 : QRV_ERROR; }
  static short unlockResource() { return pthread_mutex_unlock(&ivGlobalMutex) == 0 ? 0 : QRV_ERROR; }

  static uint64_t getCurrentThreadID() { return pthread_self(); }

private:
  static inline pthread_mutex_t ivGlobalMutex = PTHREAD_MUTEX_INITIALIZER;
};
