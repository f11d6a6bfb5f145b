#include "QRVMessagingTurn.h"

#include "QRVPerThread.h"

QRVMessagingTurn::QRVMessagingTurn() : QRVMessagingTurn(ivOwn) {}

QRVMessagingTurn::QRVMessagingTurn(std::unique_ptr<QRVMsg> &messaging) : ivWaiting(messaging) {
  QRVPerThread<QRVMsg>::swap(ivWaiting);
}

// Cannot fail: the swap needs memory only for the first object of a thread.
QRVMessagingTurn::~QRVMessagingTurn() {
  QRVPerThread<QRVMsg>::swap(ivWaiting);
}
