// The calls of the interface: each finds the object behind its handle and lets it work.
#include "hrxcli.h"

#include <cstdlib>
#include <cstring>

#include "description.h"
#include "handles.h"
#include "statement.h"

namespace {

using namespace hrx;

// A text argument: by its length, or up to its NUL.
std::string_view textFrom(const void *text, SQLINTEGER length) {
  if (!text) return {};
  const char *const characters = static_cast<const char *>(text);
  if (length == SQL_NTS) return characters;
  if (length < 0) throw DatabaseError("HY090", "A length is negative.");
  return {characters, static_cast<size_t>(length)};
}

// Copies a text into the caller's buffer; a cut text leaves a record.
SQLRETURN giveText(Diagnostics &diagnostics, std::string_view text, void *buffer, SQLSMALLINT size,
                   SQLSMALLINT *length) {
  if (length) *length = static_cast<SQLSMALLINT>(text.size());
  if (!buffer || size <= 0) return SQL_SUCCESS;
  const std::string_view part = fitting(text, static_cast<size_t>(size) - 1);
  std::memcpy(buffer, part.data(), part.size());
  static_cast<char *>(buffer)[part.size()] = '\0';
  if (part.size() == text.size()) return SQL_SUCCESS;
  diagnostics.add("01004", "The text was cut to fit.");
  return SQL_SUCCESS_WITH_INFO;
}

void checkType(SQLSMALLINT cType) {
  if (cType != SQL_C_CHAR && cType != SQL_C_BINARY && fixedSizeOf(cType) == 0) {
    throw DatabaseError("HY003", "The type " + std::to_string(cType) + " of the variable is unknown.");
  }
}

Variable variableOf(SQLSMALLINT cType, void *value, SQLINTEGER bufferLength) {
  checkType(cType);
  const size_t fixedSize = fixedSizeOf(cType);
  if (fixedSize == 0 && value && bufferLength <= 0) throw DatabaseError("HY090", "The variable has no room.");
  return {cType, static_cast<char *>(value), fixedSize ? fixedSize : static_cast<size_t>(bufferLength)};
}

void checkFile(const char *name, const SQLUINTEGER *option, SQLUINTEGER known) {
  if (!name) throw DatabaseError("HY009", "The file has no name.");
  if (!option || *option != known) throw DatabaseError("HY092", "The file option is unknown.");
}

std::string setting(const char *name, const char *standard) {
  const char *const value = std::getenv(name);
  return value ? value : standard;
}

}  // namespace

// ---- Environment and connection -----------------------------------------------------------------

SQLRETURN SQLAllocEnv(SQLHANDLE *env) {
  return SQLAllocHandle(SQL_HANDLE_ENV, 0, env);
}

SQLRETURN SQLFreeEnv(SQLHANDLE env) {
  return SQLFreeHandle(SQL_HANDLE_ENV, env);
}

SQLRETURN SQLAllocConnect(SQLHANDLE env, SQLHANDLE *dbc) {
  return SQLAllocHandle(SQL_HANDLE_DBC, env, dbc);
}

SQLRETURN SQLFreeConnect(SQLHANDLE dbc) {
  return SQLFreeHandle(SQL_HANDLE_DBC, dbc);
}

SQLRETURN SQLConnect(SQLHANDLE dbc, const char *database, SQLSMALLINT databaseLength, const char *user,
                     SQLSMALLINT userLength, const char *, SQLSMALLINT) {
  return on<Connection>(dbc, [&](Connection &connection) {
    if (!database && !user) return connection.attachToCaller();
    connection.open(std::string(textFrom(database, databaseLength)), textFrom(user, userLength));
  });
}

SQLRETURN SQLDisconnect(SQLHANDLE dbc) {
  return on<Connection>(dbc, [&](Connection &connection) {
    connection.close();
    Handles::all().removeStatementsOf(connection);
  });
}

SQLRETURN SQLSetConnectOption(SQLHANDLE dbc, SQLUSMALLINT option, SQLUINTEGER value) {
  return on<Connection>(dbc, [&](Connection &connection) {
    // Every isolation is kept: readers see committed data alone, whatever less they ask for.
    if (option == SQL_TXN_ISOLATION) return;
    if (option != SQL_AUTOCOMMIT) throw DatabaseError("HY092", "The option is unknown.");
    connection.setAutocommit(value != SQL_AUTOCOMMIT_OFF);
  });
}

SQLRETURN SQLGetInfo(SQLHANDLE dbc, SQLUSMALLINT what, void *buffer, SQLSMALLINT bufferLength,
                     SQLSMALLINT *length) {
  return on<Connection>(dbc, [&](Connection &connection) {
    std::string text;
    switch (what) {
      case SQL_DBMS_NAME:
        text = setting("HRX_PRODUCT", "HRX/TEST");
        break;
      case SQL_DBMS_VER:
        text = setting("HRX_RELEASE", "02.01.0000");
        break;
      case SQL_USER_NAME:
        text = connection.database().schema();
        break;
      default:
        throw DatabaseError("HY096", "The information is unknown.");
    }
    return giveText(connection.diagnostics, text, buffer, bufferLength, length);
  });
}

SQLRETURN SQLTransact(SQLHANDLE, SQLHANDLE dbc, SQLUSMALLINT completion) {
  return on<Connection>(dbc, [&](Connection &connection) {
    if (completion == SQL_COMMIT) return connection.commit();
    if (completion == SQL_ROLLBACK) return connection.rollback();
    throw DatabaseError("HY012", "A unit of work ends with a commit or a rollback.");
  });
}

SQLRETURN SQLError(SQLHANDLE env, SQLHANDLE dbc, SQLHANDLE stmt, char *sqlState, SQLINTEGER *nativeError,
                   char *message, SQLSMALLINT messageLength, SQLSMALLINT *length) {
  SQLHANDLE innermost = env;
  if (dbc) innermost = dbc;
  if (stmt) innermost = stmt;
  Handle *const object = Handles::all().find<Handle>(innermost);
  if (!object) return SQL_INVALID_HANDLE;
  Diagnostics::Record record;
  if (!object->diagnostics.take(record)) return SQL_NO_DATA;
  if (sqlState) std::strcpy(sqlState, record.sqlState.c_str());
  if (nativeError) *nativeError = 0;
  Diagnostics unread;
  return giveText(unread, record.text, message, messageLength, length);
}

// ---- Statements ---------------------------------------------------------------------------------

SQLRETURN SQLAllocStmt(SQLHANDLE dbc, SQLHANDLE *stmt) {
  return SQLAllocHandle(SQL_HANDLE_STMT, dbc, stmt);
}

SQLRETURN SQLAllocHandle(SQLSMALLINT type, SQLHANDLE input, SQLHANDLE *output) {
  *output = 0;
  switch (type) {
    case SQL_HANDLE_ENV:
      try {
        *output = Handles::all().add(std::make_unique<Environment>());
        return SQL_SUCCESS;
      } catch (...) {  // no memory, and no object yet to tell it
        return SQL_ERROR;
      }
    case SQL_HANDLE_DBC:
      return on<Environment>(
          input, [&](Environment &) { *output = Handles::all().add(std::make_unique<Connection>()); });
    case SQL_HANDLE_STMT:
      return on<Connection>(input, [&](Connection &connection) {
        connection.database();  // there must be one
        *output = Handles::all().add(std::make_unique<Statement>(connection));
      });
    default:
      return SQL_ERROR;
  }
}

SQLRETURN SQLFreeHandle(SQLSMALLINT type, SQLHANDLE handle) {
  const auto remove = [&](Handle &) { Handles::all().remove(handle); };
  switch (type) {
    case SQL_HANDLE_ENV:
      return on<Environment>(handle, remove);
    case SQL_HANDLE_DBC:
      return on<Connection>(handle, [&](Connection &connection) {
        if (connection.isOpen()) throw DatabaseError("HY010", "The connection is still in use.");
        Handles::all().remove(handle);
      });
    case SQL_HANDLE_STMT:
      return on<Statement>(handle, remove);
    default:
      return SQL_ERROR;
  }
}

SQLRETURN SQLFreeStmt(SQLHANDLE stmt, SQLUSMALLINT option) {
  if (option == SQL_DROP) return SQLFreeHandle(SQL_HANDLE_STMT, stmt);
  return on<Statement>(stmt, [&](Statement &statement) {
    if (option != SQL_CLOSE) throw DatabaseError("HY092", "The option is unknown.");
    statement.close();
  });
}

SQLRETURN SQLCloseCursor(SQLHANDLE stmt) {
  return SQLFreeStmt(stmt, SQL_CLOSE);
}

SQLRETURN SQLExecDirect(SQLHANDLE stmt, const char *text, SQLINTEGER length) {
  return on<Statement>(stmt,
                       [&](Statement &statement) { return statement.executeDirect(textFrom(text, length)); });
}

SQLRETURN SQLPrepare(SQLHANDLE stmt, const char *text, SQLINTEGER length) {
  return on<Statement>(stmt, [&](Statement &statement) { statement.prepare(textFrom(text, length)); });
}

SQLRETURN SQLExecute(SQLHANDLE stmt) {
  return on<Statement>(stmt, [](Statement &statement) { return statement.execute(); });
}

SQLRETURN SQLRowCount(SQLHANDLE stmt, SQLINTEGER *rows) {
  return on<Statement>(stmt,
                       [&](Statement &statement) { *rows = static_cast<SQLINTEGER>(statement.rowCount()); });
}

SQLRETURN SQLBindParameter(SQLHANDLE stmt, SQLUSMALLINT number, SQLSMALLINT direction, SQLSMALLINT cType,
                           SQLSMALLINT sqlType, SQLUINTEGER, SQLSMALLINT, void *value,
                           SQLINTEGER bufferLength, SQLINTEGER *indicator) {
  return on<Statement>(stmt, [&](Statement &statement) {
    if (direction != SQL_PARAM_INPUT) throw DatabaseError("HY105", "Statements take parameters in only.");
    checkType(cType);
    statement.bind(number, Parameter(cType, sqlType, value, bufferLength, indicator));
  });
}

SQLRETURN SQLParamData(SQLHANDLE stmt, void **token) {
  return on<Statement>(stmt, [&](Statement &statement) { return statement.nextData(token); });
}

SQLRETURN SQLPutData(SQLHANDLE stmt, const void *data, SQLINTEGER length) {
  return on<Statement>(stmt, [&](Statement &statement) { statement.putData(textFrom(data, length)); });
}

SQLRETURN SQLBindFileToParam(SQLHANDLE stmt, SQLUSMALLINT number, SQLSMALLINT sqlType, const char *fileName,
                             SQLSMALLINT *nameLength, SQLUINTEGER *fileOption, SQLSMALLINT,
                             SQLINTEGER *indicator) {
  return on<Statement>(stmt, [&](Statement &statement) {
    checkFile(fileName, fileOption, SQL_FILE_READ);
    statement.bind(number, Parameter(sqlType, {fileName, nameLength}, indicator));
  });
}

// ---- Results ------------------------------------------------------------------------------------

SQLRETURN SQLBindCol(SQLHANDLE stmt, SQLUSMALLINT column, SQLSMALLINT cType, void *value,
                     SQLINTEGER bufferLength, SQLINTEGER *indicator) {
  return on<Statement>(stmt, [&](Statement &statement) {
    statement.cursor.bind(column, {variableOf(cType, value, bufferLength), indicator, {}, nullptr});
  });
}

SQLRETURN SQLBindFileToCol(SQLHANDLE stmt, SQLUSMALLINT column, const char *fileName, SQLSMALLINT *nameLength,
                           SQLUINTEGER *fileOption, SQLSMALLINT, SQLINTEGER *stringLength,
                           SQLINTEGER *indicator) {
  return on<Statement>(stmt, [&](Statement &statement) {
    checkFile(fileName, fileOption, SQL_FILE_OVERWRITE);
    statement.cursor.bind(column, {{}, indicator, {fileName, nameLength}, stringLength});
  });
}

SQLRETURN SQLSetStmtOption(SQLHANDLE stmt, SQLUSMALLINT option, SQLUINTEGER value) {
  return on<Statement>(stmt, [&](Statement &statement) {
    if (option == SQL_BIND_TYPE) return statement.cursor.setRowWidth(value);
    if (option != SQL_ROWSET_SIZE || value == 0)
      throw DatabaseError("HY092", "The option or its value is unknown.");
    statement.cursor.setRowsetSize(value);
  });
}

SQLRETURN SQLFetch(SQLHANDLE stmt) {
  return on<Statement>(stmt, [](Statement &statement) { return statement.cursor.fetch(); });
}

SQLRETURN SQLExtendedFetch(SQLHANDLE stmt, SQLUSMALLINT fetchType, SQLINTEGER, SQLUINTEGER *rows,
                           SQLUSMALLINT *rowStatus) {
  return on<Statement>(stmt, [&](Statement &statement) {
    if (fetchType != SQL_FETCH_NEXT) throw DatabaseError("HY106", "Rows are read forward only.");
    return statement.cursor.fetchBlock(rows, rowStatus);
  });
}

SQLRETURN SQLGetData(SQLHANDLE stmt, SQLUSMALLINT column, SQLSMALLINT cType, void *value,
                     SQLINTEGER bufferLength, SQLINTEGER *indicator) {
  return on<Statement>(stmt, [&](Statement &statement) {
    return statement.cursor.getData(column, variableOf(cType, value, bufferLength), indicator);
  });
}

// ---- Description of a prepared statement --------------------------------------------------------

SQLRETURN SQLNumResultCols(SQLHANDLE stmt, SQLSMALLINT *columns) {
  return on<Statement>(stmt, [&](Statement &statement) {
    *columns = static_cast<SQLSMALLINT>(statement.prepared().columns());
  });
}

SQLRETURN SQLDescribeCol(SQLHANDLE stmt, SQLUSMALLINT column, char *name, SQLSMALLINT nameSize,
                         SQLSMALLINT *nameLength, SQLSMALLINT *type, SQLUINTEGER *size, SQLSMALLINT *scale,
                         SQLSMALLINT *nullable) {
  return on<Statement>(stmt, [&](Statement &statement) {
    const Description description(statement.connection().database(), statement.prepared(), column);
    if (type) *type = description.sqlType;
    if (size) *size = static_cast<SQLUINTEGER>(description.type.length);
    if (scale) *scale = static_cast<SQLSMALLINT>(description.type.scale);
    if (nullable) *nullable = description.nullable;
    return giveText(statement.diagnostics, description.name, name, nameSize, nameLength);
  });
}

SQLRETURN SQLColAttributes(SQLHANDLE stmt, SQLUSMALLINT column, SQLUSMALLINT what, char *text,
                           SQLSMALLINT textSize, SQLSMALLINT *textLength, SQLINTEGER *number) {
  return on<Statement>(stmt, [&](Statement &statement) {
    if (what == SQL_COLUMN_DISPLAY_SIZE) {
      *number = static_cast<SQLINTEGER>(statement.cursor.textSize(column));
      return SQLRETURN{SQL_SUCCESS};
    }
    const Description description(statement.connection().database(), statement.prepared(), column);
    if (what == SQL_COLUMN_TYPE_NAME)
      return giveText(statement.diagnostics, description.type.typeName, text, textSize, textLength);
    if (what != SQL_COLUMN_DISTINCT_TYPE) throw DatabaseError("HY091", "The attribute is unknown.");
    return giveText(statement.diagnostics, description.distinctType, text, textSize, textLength);
  });
}
