// What happens when memory runs out: the new-handler reports message 1003 through the messaging object of the
// thread, out of memory that this object has held back for the purpose, and throws QRVMemoryException. Every
// routine that the server calls catches it.
#pragma once

#include <memory>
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

// The memory held back for the report.
class QRVMemoryReserve {
public:
  static constexpr size_t Size = 10000;  // bytes

  // Gives the memory back to the allocator: true the first time, false ever after.
  bool spend();

private:
  std::unique_ptr<char[]> ivBlock = std::make_unique_for_overwrite<char[]>(Size);
};
