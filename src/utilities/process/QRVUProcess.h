// Functions that run when the process ends: at normal exit, and on the twelve signals that usually end it.
//
// The database server has its own handlers for these signals. Ours runs our functions and then the server's
// handler, or has the default action take place. A signal that the server ignores ends nothing: there our
// functions don't run.
#pragma once

#include "export.h"

class QRV_EXPORT QRVUProcess {
public:
  using EndCallback = void (*)();
  using SignalCallback = void (*)(int signal);

  static constexpr int stackMax = 10;  // registrations that a signal takes

  // The functions run newest first. Returns 0, or another value when there is no room.
  static int atNormalExit(EndCallback callback);
  // On this signal (1 to 64) runs the signal callback or, when that is null, the end callback, the newest
  // first. They must be safe in a signal handler. Returns 0, or -2 when the signal takes no more.
  static short atSignal(int signal, SignalCallback signalCallback, EndCallback endCallback);
  // The same for all twelve signals. Returns 1, or the first negative result.
  static short atEndSignal(SignalCallback signalCallback, EndCallback endCallback);
  // At normal exit and on the twelve signals.
  static short atTheEnd(EndCallback callback);
};
