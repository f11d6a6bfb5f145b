// The identity of a thread: it keys the maps that hold one object a thread, and stands in the logs as "TID".
#pragma once

#include <pthread.h>

#include <cstdint>

struct QRVMutex {
  static uint64_t getCurrentThreadID() { return pthread_self(); }
};
