#include "QRVMemory.h"

#include <mutex>

#include "QRVMsg.h"

namespace {

// Server threads run calls at the same time, and there is one new-handler for all of them: the first call
// puts it in, the last one takes it out.
std::mutex handlerLock;
int handlerUsers = 0;
std::new_handler hostHandler = nullptr;

}  // namespace

QRVNewHandler::QRVNewHandler() {
  std::lock_guard lock(handlerLock);
  if (handlerUsers++ == 0) hostHandler = std::set_new_handler(baseNewHandler);
}

QRVNewHandler::~QRVNewHandler() {
  std::lock_guard lock(handlerLock);
  if (--handlerUsers == 0) std::set_new_handler(hostHandler);
}

void QRVNewHandler::baseNewHandler() {
  QRVMsg::newHandlerExtended();
}
