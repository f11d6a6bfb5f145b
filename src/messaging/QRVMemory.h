// What happens when memory runs out: the new-handler reports msg::noMemory through the messaging object of the
// thread, out of memory that this object has held back for the purpose, and throws QRVMemoryException. Every
// routine that the server calls catches it.
//
// The handler runs in the middle of anything, perhaps under a lock of the call-level interface: it runs no SQL.
// The row of the error table follows with the next one, or at the end of the call.
#pragma once

#include <new>

#include "export.h"

class QRV_EXPORT QRVMemoryException : public std::bad_alloc {};

// While one of these objects lives, in any thread, the process's new-handler is the one of this system; the
// last one puts the host's handler back.
class QRV_EXPORT QRVNewHandler {
public:
  QRVNewHandler();
  ~QRVNewHandler();
  QRVNewHandler(const QRVNewHandler &) = delete;
  QRVNewHandler &operator=(const QRVNewHandler &) = delete;

  [[noreturn]] static void baseNewHandler();
};

// Runs a step of a destructor. Nobody is there to be told that it fails, which it may when memory is gone; the
// new-handler has reported that.
template <class Step>
void qrvCleanUp(Step step) noexcept {
  try {
    step();
  } catch (const std::exception &) {
  }
}
