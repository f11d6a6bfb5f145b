// An error table and a progress table, as a user would make them.
#pragma once

#include <string>

// The columns an error table must have. Those for the inserts are left out because they are
// optional; tests append them where needed.
inline constexpr char errorColumns[] =
    "CALLID CHAR(19) FOR BIT DATA, RC CHAR(1), SQLSTATE CHAR(5), EXCID INTEGER, PROCNAME VARCHAR(100), "
    "COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(1000)";
// CALLID has to stay first with this very definition: a test replaces the first 15 characters to
// get a column that is too short.
inline constexpr char progressColumns[] =
    "CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER, KERNELPHASE VARCHAR(500), "
    "KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER, "
    "QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, "
    "MESSAGE VARCHAR(1000), CANCELREQUEST INTEGER";

inline const std::string createErrorTable = std::string("CREATE TABLE ERRORS (") + errorColumns + ")";
inline const std::string createProgressTable = std::string("CREATE TABLE PROGRESS (") + progressColumns + ")";
