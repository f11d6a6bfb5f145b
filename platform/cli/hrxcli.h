// The call-level interface of the HRX server: the one header through which the extender speaks to the
// database. Its calls, constants and return codes are those that routines of the server use; lengths and
// indicators are 32 bits wide on every machine, handles are numbers (0 = none), texts are bytes in the code
// page of the database.
//
// Most callers accept SQL_SUCCESS only. SQL_SUCCESS_WITH_INFO is therefore answered in three cases alone:
// a text that was cut, a piece of a large object with more to come, a fetched block with faulty rows.
#pragma once

#include <cstdint>

#define HRX_API extern "C" __attribute__((visibility("default")))

using SQLRETURN = int16_t;
using SQLSMALLINT = int16_t;
using SQLUSMALLINT = uint16_t;
using SQLINTEGER = int32_t;
using SQLUINTEGER = uint32_t;
using SQLHANDLE = long;

enum : SQLRETURN {
  SQL_SUCCESS = 0,
  SQL_SUCCESS_WITH_INFO = 1,
  SQL_STILL_EXECUTING = 2,
  SQL_NEED_DATA = 99,
  SQL_NO_DATA = 100,
  SQL_NO_DATA_FOUND = 100,
  SQL_ERROR = -1,
  SQL_INVALID_HANDLE = -2
};

// Lengths and indicators.
enum : SQLINTEGER { SQL_NULL_DATA = -1, SQL_DATA_AT_EXEC = -2, SQL_NTS = -3, SQL_NO_TOTAL = -4 };

enum : SQLSMALLINT { SQL_HANDLE_ENV = 1, SQL_HANDLE_DBC = 2, SQL_HANDLE_STMT = 3 };
enum : SQLUSMALLINT { SQL_CLOSE = 0, SQL_DROP = 1 };
enum : SQLSMALLINT { SQL_PARAM_INPUT = 1 };
enum : SQLUSMALLINT { SQL_COMMIT = 0, SQL_ROLLBACK = 1 };

// Connection options and their values.
enum : SQLUSMALLINT { SQL_AUTOCOMMIT = 102, SQL_TXN_ISOLATION = 108 };
enum : SQLUINTEGER { SQL_AUTOCOMMIT_OFF = 0, SQL_AUTOCOMMIT_ON = 1, SQL_TXN_READ_UNCOMMITTED = 1 };

// Statement options. Both are set after execution and before the columns are bound.
enum : SQLUSMALLINT { SQL_BIND_TYPE = 5, SQL_ROWSET_SIZE = 9 };

enum : SQLUSMALLINT { SQL_FETCH_NEXT = 1 };
enum : SQLUSMALLINT { SQL_ROW_SUCCESS = 0, SQL_ROW_NOROW = 3, SQL_ROW_ERROR = 5 };

enum : SQLUSMALLINT { SQL_DBMS_NAME = 17, SQL_DBMS_VER = 18, SQL_USER_NAME = 47 };
enum : SQLUSMALLINT {
  SQL_COLUMN_DISPLAY_SIZE = 6,
  SQL_COLUMN_TYPE_NAME = 14,
  SQL_COLUMN_DISTINCT_TYPE = 1250
};
enum : SQLSMALLINT { SQL_NO_NULLS = 0, SQL_NULLABLE = 1, SQL_NULLABLE_UNKNOWN = 2 };
enum : SQLUINTEGER { SQL_FILE_READ = 2, SQL_FILE_OVERWRITE = 16 };

// Types of the caller's variables.
enum : SQLSMALLINT {
  SQL_C_CHAR = 1,
  SQL_C_LONG = 4,  // 32 bits
  SQL_C_SHORT = 5,
  SQL_C_SSHORT = -15,
  SQL_C_DOUBLE = 8,
  SQL_C_TIMESTAMP = 11,
  SQL_C_BINARY = -2
};

// Types of columns and parameters.
enum : SQLSMALLINT {
  SQL_CHAR = 1,
  SQL_NUMERIC = 2,
  SQL_DECIMAL = 3,
  SQL_INTEGER = 4,
  SQL_SMALLINT = 5,
  SQL_FLOAT = 6,
  SQL_REAL = 7,
  SQL_DOUBLE = 8,
  SQL_DATE = 9,
  SQL_TIME = 10,
  SQL_TIMESTAMP = 11,
  SQL_VARCHAR = 12,
  SQL_LONGVARCHAR = -1,
  SQL_BINARY = -2,
  SQL_VARBINARY = -3,
  SQL_LONGVARBINARY = -4,
  SQL_BIGINT = -5,
  SQL_GRAPHIC = -95,
  SQL_VARGRAPHIC = -96,
  SQL_LONGVARGRAPHIC = -97,
  SQL_BLOB = -98,
  SQL_CLOB = -99,
  SQL_DBCLOB = -350
};

struct TIMESTAMP_STRUCT {
  int16_t year;
  uint16_t month, day, hour, minute, second;
  uint32_t fraction;  // nanoseconds
};

// ---- Environment and connection -----------------------------------------------------------------

HRX_API SQLRETURN SQLAllocEnv(SQLHANDLE *env);
HRX_API SQLRETURN SQLFreeEnv(SQLHANDLE env);
HRX_API SQLRETURN SQLAllocConnect(SQLHANDLE env, SQLHANDLE *dbc);
HRX_API SQLRETURN SQLFreeConnect(SQLHANDLE dbc);

// Three null names attach the handle to the connection of the routine's caller, which the server lends to the
// thread; a database name opens a connection of its own.
HRX_API SQLRETURN SQLConnect(SQLHANDLE dbc, const char *database, SQLSMALLINT databaseLength,
                             const char *user, SQLSMALLINT userLength, const char *password,
                             SQLSMALLINT passwordLength);
// On the caller's connection this only detaches: it neither commits nor rolls back.
HRX_API SQLRETURN SQLDisconnect(SQLHANDLE dbc);
HRX_API SQLRETURN SQLSetConnectOption(SQLHANDLE dbc, SQLUSMALLINT option, SQLUINTEGER value);
HRX_API SQLRETURN SQLGetInfo(SQLHANDLE dbc, SQLUSMALLINT what, void *buffer, SQLSMALLINT bufferLength,
                             SQLSMALLINT *length);
// Neither a commit nor a rollback disturbs an open result: it stays readable to its end.
HRX_API SQLRETURN SQLTransact(SQLHANDLE env, SQLHANDLE dbc, SQLUSMALLINT completion);
// Gives and removes the oldest record of the statement, or of the connection when stmt is 0; SQL_NO_DATA
// when there is none. sqlState has room for 6 bytes.
HRX_API SQLRETURN SQLError(SQLHANDLE env, SQLHANDLE dbc, SQLHANDLE stmt, char *sqlState,
                           SQLINTEGER *nativeError, char *message, SQLSMALLINT messageLength,
                           SQLSMALLINT *length);

// ---- Statements ---------------------------------------------------------------------------------

HRX_API SQLRETURN SQLAllocStmt(SQLHANDLE dbc, SQLHANDLE *stmt);
HRX_API SQLRETURN SQLAllocHandle(SQLSMALLINT type, SQLHANDLE input, SQLHANDLE *output);
HRX_API SQLRETURN SQLFreeHandle(SQLSMALLINT type, SQLHANDLE handle);
HRX_API SQLRETURN SQLFreeStmt(SQLHANDLE stmt, SQLUSMALLINT option);
HRX_API SQLRETURN SQLCloseCursor(SQLHANDLE stmt);

HRX_API SQLRETURN SQLExecDirect(SQLHANDLE stmt, const char *text, SQLINTEGER length);
HRX_API SQLRETURN SQLPrepare(SQLHANDLE stmt, const char *text, SQLINTEGER length);
HRX_API SQLRETURN SQLExecute(SQLHANDLE stmt);
HRX_API SQLRETURN SQLRowCount(SQLHANDLE stmt, SQLINTEGER *rows);

// Bindings belong to the handle, not to the text: they may come before the statement and outlive it. Values
// are read when the statement is executed.
HRX_API SQLRETURN SQLBindParameter(SQLHANDLE stmt, SQLUSMALLINT number, SQLSMALLINT direction,
                                   SQLSMALLINT cType, SQLSMALLINT sqlType, SQLUINTEGER size,
                                   SQLSMALLINT digits, void *value, SQLINTEGER bufferLength,
                                   SQLINTEGER *indicator);
HRX_API SQLRETURN SQLParamData(SQLHANDLE stmt, void **token);
HRX_API SQLRETURN SQLPutData(SQLHANDLE stmt, const void *data, SQLINTEGER length);
HRX_API SQLRETURN SQLBindFileToParam(SQLHANDLE stmt, SQLUSMALLINT number, SQLSMALLINT sqlType,
                                     const char *fileName, SQLSMALLINT *nameLength, SQLUINTEGER *fileOption,
                                     SQLSMALLINT maxNameLength, SQLINTEGER *indicator);

// ---- Results ------------------------------------------------------------------------------------

HRX_API SQLRETURN SQLBindCol(SQLHANDLE stmt, SQLUSMALLINT column, SQLSMALLINT cType, void *value,
                             SQLINTEGER bufferLength, SQLINTEGER *indicator);
HRX_API SQLRETURN SQLBindFileToCol(SQLHANDLE stmt, SQLUSMALLINT column, const char *fileName,
                                   SQLSMALLINT *nameLength, SQLUINTEGER *fileOption,
                                   SQLSMALLINT maxNameLength, SQLINTEGER *stringLength,
                                   SQLINTEGER *indicator);
HRX_API SQLRETURN SQLSetStmtOption(SQLHANDLE stmt, SQLUSMALLINT option, SQLUINTEGER value);
HRX_API SQLRETURN SQLFetch(SQLHANDLE stmt);
// Row k of the block: its value lies at value + k * row width, its indicator at indicator + k * row width,
// neither of them aligned.
HRX_API SQLRETURN SQLExtendedFetch(SQLHANDLE stmt, SQLUSMALLINT fetchType, SQLINTEGER offset,
                                   SQLUINTEGER *rows, SQLUSMALLINT *rowStatus);
// The indicator gives the bytes still unread before the call.
HRX_API SQLRETURN SQLGetData(SQLHANDLE stmt, SQLUSMALLINT column, SQLSMALLINT cType, void *value,
                             SQLINTEGER bufferLength, SQLINTEGER *indicator);

// ---- Description of a prepared statement, without executing it ----------------------------------

HRX_API SQLRETURN SQLNumResultCols(SQLHANDLE stmt, SQLSMALLINT *columns);
HRX_API SQLRETURN SQLDescribeCol(SQLHANDLE stmt, SQLUSMALLINT column, char *name, SQLSMALLINT nameSize,
                                 SQLSMALLINT *nameLength, SQLSMALLINT *type, SQLUINTEGER *size,
                                 SQLSMALLINT *scale, SQLSMALLINT *nullable);
// SQL_COLUMN_DISPLAY_SIZE is a number, and known once the statement is executed: the bytes that the longest value
// of its result takes as text, without the NUL.
HRX_API SQLRETURN SQLColAttributes(SQLHANDLE stmt, SQLUSMALLINT column, SQLUSMALLINT what, char *text,
                                   SQLSMALLINT textSize, SQLSMALLINT *textLength, SQLINTEGER *number);
