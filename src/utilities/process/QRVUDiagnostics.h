// For whoever looks into a server process that misbehaves: an assertion that leaves a record behind, and a
// report on the process's environment. The report tells a failure where it happens, and goes on.
#pragma once

#include <iosfwd>
#include <string>

#include "export.h"

using QRVAssertHandler = void (*)(const char *expression, const char *file, int line);

// The handler (null for none) hears of a failed assertion in place of standard error. Returns the old one.
QRV_EXPORT QRVAssertHandler qrvSetAssertHandler(QRVAssertHandler handler);
// Records the failed assertion in a new file qrvAssertion... in the temporary directory, and aborts.
[[noreturn]] QRV_EXPORT void qrvCatchAssertException(const char *expression, const char *file, int line);
QRV_EXPORT void qrvFlushAllStreams();

// Accounts, variables, directories with their permissions, and whether temporary files can be written.
QRV_EXPORT void qrvEnvChecks(std::ostream &out);

// ---- What the report is made of ---------------------------------------------------------------------------

// Writes errno after the label, and clears it; nothing when it is 0.
QRV_EXPORT void qrvTraceErrnoCheck(const std::string &label, std::ostream &out);
QRV_EXPORT void qrvTraceShowEnvVar(const std::string &name, std::ostream &out);
// Runs a shell command and copies what it prints.
QRV_EXPORT void qrvTraceSystemCall(const std::string &command, std::ostream &out);
// Tries to write this many bytes to a new file, and removes it. Returns 0, or -1 when that fails.
QRV_EXPORT int qrvTraceTryWrite(const std::string &path, int bytes, std::ostream &out);
