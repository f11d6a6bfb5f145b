// What the server passes with every call, whatever the routine: two texts in which it looks for a failure, and a
// record about the database.
#pragma once

#include "QRVDMError.h"

// The texts belong to the server. A success leaves them alone.
struct QRV_EXPORT QRVStpAnswer {
  char *sqlState;        // 5 characters and a NUL
  char *diagText;        // a message and a NUL
  int longestText = 70;  // bytes of the message

  // These two allocate nothing.
  void set(const char *state, const char *text) const;
  void setOutOfMemory() const { set(QRV_ERROR_SQLSTATE, "S 1003: Memory allocation error occurred."); }

  void set(const QRVMessage &message) const;
  // The last message of an error object. Without one memory has run out.
  void set(const QRVDMError *error) const;
};

// A text of any length, as the server passes it.
struct QRVClob {
  uint32_t length;
  char text[1];  // length bytes, without a NUL

  std::string_view view() const { return {text, length}; }
};

// The code page of the call as the objects of the call take it: a CCSID in decimal.
QRV_EXPORT QRVString qrvCodePageOf(const void *databaseInformation);

// The first step of every call. ICU and the XML library load their data on first use, and cope badly with a lack
// of memory then: the first call of the process has them do it before its work takes any.
QRV_EXPORT void qrvStartLibraries();
