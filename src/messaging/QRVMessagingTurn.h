// The messaging object of a routine is that of the thread only while the routine runs. The server may run one
// routine within the SQL of another, on the same thread: a method in a trigger, the table function in a view that
// is mined. And it goes on with an open table function after others have run, on whatever thread. None of them
// may see the tables, the progress or the errors of another. So every entry point begins with
//
//   const QRVMessagingTurn turn;
//
// and the thread has its former object back when that ends. A routine of several calls keeps its object between them:
//
//   const QRVMessagingTurn turn(ivMessaging);
#pragma once

#include "QRVMsg.h"

class QRV_EXPORT QRVMessagingTurn {
public:
  // The thread has no messaging until the routine starts its own, which ends with the turn at the latest.
  QRVMessagingTurn();
  // The object of the routine, null at first, changes places with that of the thread. Throws std::bad_alloc when a
  // new thread has no memory for it.
  explicit QRVMessagingTurn(std::unique_ptr<QRVMsg> &messaging);
  ~QRVMessagingTurn();
  QRVMessagingTurn(const QRVMessagingTurn &) = delete;
  QRVMessagingTurn &operator=(const QRVMessagingTurn &) = delete;

private:
  std::unique_ptr<QRVMsg> ivOwn;
  std::unique_ptr<QRVMsg> &ivWaiting;  // holds the thread's former object meanwhile
};
