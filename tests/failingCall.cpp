/*
 * Stands between a test and the call-level interface, so that one chosen call answers SQL_ERROR
 * without being made. FailingCall fills the plan, each wrapper asks fails() first and otherwise
 * passes its arguments on, and SQLError then tells the diagnostics of the made-up failure. Two
 * wrappers do more: SQLColAttributes can answer with sizes set by DeclaredSizes, and
 * SQLBindParameter notes the sizes of large objects. This state is kept per thread, so a test
 * influences only the calls of its own thread.
 */
#include "failingCall.h"

#include <cstdio>
#include <cstring>
#include <utility>

#include "hrxcli.h"

namespace {

struct Plan {
  // Only a view: the characters must live as long as the FailingCall, as those of a literal do.
  std::string_view name;
  int passing = 0;  // below 0 once the call has failed
  bool hasDiagnostics = false;
};
thread_local Plan plan;
thread_local std::vector<SQLINTEGER> declaredSizes;
thread_local std::pair<SQLUINTEGER, SQLINTEGER> boundSizes;

// Counts only calls of the planned name, since the comparison comes before the decrement. With
// passing = 1 the first call finds 1 and passes, the second finds 0 and fails, and the third finds
// -1 and passes again. So just one call fails, and a negative count means that it has happened.
bool fails(std::string_view name) {
  if (name != plan.name || plan.passing-- != 0) return false;
  plan.hasDiagnostics = name != "SQLError";
  return true;
}

}  // namespace

FailingCall::FailingCall(std::string_view name, int passing) {
  plan = {name, passing};
}
FailingCall::~FailingCall() {
  // Also drops diagnostics that nobody has fetched, so they cannot turn up in a later test.
  plan = {};
}
bool FailingCall::hasFailed() const {
  return plan.passing < 0;
}

DeclaredSizes::DeclaredSizes(std::vector<int32_t> sizes) {
  declaredSizes = std::move(sizes);
}
DeclaredSizes::~DeclaredSizes() {
  declaredSizes.clear();
}

std::pair<uint32_t, int32_t> sizesOfBoundObject() {
  return boundSizes;
}

// With the linker's option --wrap=F, a call of F reaches __wrap_F, and one of __real_F reaches F.
extern "C" decltype(SQLError) __real_SQLError;
extern "C" SQLRETURN __wrap_SQLError(SQLHANDLE env, SQLHANDLE dbc, SQLHANDLE stmt, char *sqlState,
                                     SQLINTEGER *nativeError, char *text, SQLSMALLINT size,
                                     SQLSMALLINT *length) {
  if (fails("SQLError")) return SQL_ERROR;
  // The diagnostics are told once; the next SQLError goes to the real function again. This ends
  // loops that fetch messages until there are none.
  if (!std::exchange(plan.hasDiagnostics, false))
    return __real_SQLError(env, dbc, stmt, sqlState, nativeError, text, size, length);
  // Needs room for five characters and the final zero. The length set below is that of the whole
  // text, 19, even when size cuts it short.
  std::strcpy(sqlState, FailingCall::sqlState);
  *length = static_cast<SQLSMALLINT>(std::snprintf(text, size, "%s", FailingCall::text));
  return SQL_SUCCESS;
}

extern "C" decltype(SQLColAttributes) __real_SQLColAttributes;
extern "C" SQLRETURN __wrap_SQLColAttributes(SQLHANDLE stmt, SQLUSMALLINT column, SQLUSMALLINT what,
                                             char *text, SQLSMALLINT textSize, SQLSMALLINT *textLength,
                                             SQLINTEGER *number) {
  if (fails("SQLColAttributes")) return SQL_ERROR;
  // Only the display size is replaced, and only while sizes are declared. Columns count from 1, so
  // column 2 takes the second size; at() throws for a column without one.
  if (what != SQL_COLUMN_DISPLAY_SIZE || declaredSizes.empty())
    return __real_SQLColAttributes(stmt, column, what, text, textSize, textLength, number);
  *number = declaredSizes.at(column - 1u);
  return SQL_SUCCESS;
}

extern "C" decltype(SQLBindParameter) __real_SQLBindParameter;
extern "C" SQLRETURN __wrap_SQLBindParameter(SQLHANDLE stmt, SQLUSMALLINT number, SQLSMALLINT direction,
                                             SQLSMALLINT cType, SQLSMALLINT sqlType, SQLUINTEGER size,
                                             SQLSMALLINT scale, void *value, SQLINTEGER bufferLength,
                                             SQLINTEGER *indicator) {
  if (fails("SQLBindParameter")) return SQL_ERROR;
  // Noted before the real call, so the sizes are known even if that one refuses them. They stay
  // until the next large object is bound.
  if (sqlType == SQL_BLOB) boundSizes = {size, bufferLength};
  return __real_SQLBindParameter(stmt, number, direction, cType, sqlType, size, scale, value, bufferLength,
                                 indicator);
}

// The parameters and arguments come in parentheses of their own, so their commas do not split the
// macro's arguments. The definition gets its C linkage from the declaration before it, and only if
// both have the same parameters. With a differing list it would be a C++ overload, and the linker
// would not find __wrap_ for that name.
#define WRAP(name, parameters, arguments)                                 \
  extern "C" decltype(name) __real_##name, __wrap_##name;                 \
  SQLRETURN __wrap_##name parameters {                                    \
    return fails(#name) ? SQLRETURN{SQL_ERROR} : __real_##name arguments; \
  }

// CMakeLists.txt reads the names from here.
WRAP(SQLAllocEnv, (SQLHANDLE * a), (a))
WRAP(SQLFreeEnv, (SQLHANDLE a), (a))
WRAP(SQLAllocConnect, (SQLHANDLE a, SQLHANDLE *b), (a, b))
WRAP(SQLFreeConnect, (SQLHANDLE a), (a))
WRAP(SQLConnect,
     (SQLHANDLE a, const char *b, SQLSMALLINT c, const char *d, SQLSMALLINT e, const char *f, SQLSMALLINT g),
     (a, b, c, d, e, f, g))
WRAP(SQLDisconnect, (SQLHANDLE a), (a))
WRAP(SQLSetConnectOption, (SQLHANDLE a, SQLUSMALLINT b, SQLUINTEGER c), (a, b, c))
WRAP(SQLGetInfo, (SQLHANDLE a, SQLUSMALLINT b, void *c, SQLSMALLINT d, SQLSMALLINT *e), (a, b, c, d, e))
WRAP(SQLTransact, (SQLHANDLE a, SQLHANDLE b, SQLUSMALLINT c), (a, b, c))
WRAP(SQLAllocStmt, (SQLHANDLE a, SQLHANDLE *b), (a, b))
WRAP(SQLAllocHandle, (SQLSMALLINT a, SQLHANDLE b, SQLHANDLE *c), (a, b, c))
WRAP(SQLFreeStmt, (SQLHANDLE a, SQLUSMALLINT b), (a, b))
WRAP(SQLExecDirect, (SQLHANDLE a, const char *b, SQLINTEGER c), (a, b, c))
WRAP(SQLPrepare, (SQLHANDLE a, const char *b, SQLINTEGER c), (a, b, c))
WRAP(SQLExecute, (SQLHANDLE a), (a))
WRAP(SQLParamData, (SQLHANDLE a, void **b), (a, b))
WRAP(SQLPutData, (SQLHANDLE a, const void *b, SQLINTEGER c), (a, b, c))
WRAP(SQLBindFileToParam,
     (SQLHANDLE a, SQLUSMALLINT b, SQLSMALLINT c, const char *d, SQLSMALLINT *e, SQLUINTEGER *f,
      SQLSMALLINT g, SQLINTEGER *h),
     (a, b, c, d, e, f, g, h))
WRAP(SQLBindCol, (SQLHANDLE a, SQLUSMALLINT b, SQLSMALLINT c, void *d, SQLINTEGER e, SQLINTEGER *f),
     (a, b, c, d, e, f))
WRAP(SQLBindFileToCol,
     (SQLHANDLE a, SQLUSMALLINT b, const char *c, SQLSMALLINT *d, SQLUINTEGER *e, SQLSMALLINT f,
      SQLINTEGER *g, SQLINTEGER *h),
     (a, b, c, d, e, f, g, h))
WRAP(SQLSetStmtOption, (SQLHANDLE a, SQLUSMALLINT b, SQLUINTEGER c), (a, b, c))
WRAP(SQLFetch, (SQLHANDLE a), (a))
WRAP(SQLExtendedFetch, (SQLHANDLE a, SQLUSMALLINT b, SQLINTEGER c, SQLUINTEGER *d, SQLUSMALLINT *e),
     (a, b, c, d, e))
WRAP(SQLGetData, (SQLHANDLE a, SQLUSMALLINT b, SQLSMALLINT c, void *d, SQLINTEGER e, SQLINTEGER *f),
     (a, b, c, d, e, f))
WRAP(SQLNumResultCols, (SQLHANDLE a, SQLSMALLINT *b), (a, b))
WRAP(SQLDescribeCol,
     (SQLHANDLE a, SQLUSMALLINT b, char *c, SQLSMALLINT d, SQLSMALLINT *e, SQLSMALLINT *f, SQLUINTEGER *g,
      SQLSMALLINT *h, SQLSMALLINT *i),
     (a, b, c, d, e, f, g, h, i))
