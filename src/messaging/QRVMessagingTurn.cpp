#include "QRVMessagingTurn.h"

#include "QRVPerThread.h"

QRVMessagingTurn::QRVMessagingTurn() : QRVMessagingTurn(ivOwn) {}

QRVMessagingTurn::QRVMessagingTurn(std::unique_ptr<QRVMsg> &messaging) : ivWaiting(messaging) {
  QRVPerThread<QRVMsg>::swap(ivWaiting);
}

// A thread that had an object has room for it.
QRVMessagingTurn::~QRVMessagingTurn() {
  QRVPerThread<QRVMsg>::swap(ivWaiting);
}
