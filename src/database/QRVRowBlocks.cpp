#include "QRVRowBlocks.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr size_t blockSize = 100'000;  // bytes, unless its rows are wide
// Texts seldom fill the room that a wide column declares, and the rest of it is never touched. So wide rows share a
// larger block, which costs less than a fetch for every few of them.
constexpr size_t rowsOfWideBlock = 64, largestBlock = 10'000'000;

constexpr SQLINTEGER bytesOfCharacter = 4;  // at most

}  // namespace

QRVRowBlocks::QRVRowBlocks(QRVHRXDatabaseDescr &connection, size_t nbNumbers,
                           std::vector<SQLINTEGER> declaredSizes)
    : QRVStatement(connection, "SELECT"),
      ivNbNumbers(nbNumbers),
      ivTextsAt(nbNumbers * sizeof(double) + (nbNumbers + declaredSizes.size()) * sizeof(SQLINTEGER)),
      ivDeclaredSizes(std::move(declaredSizes)),
      ivToldSizes(ivDeclaredSizes.size()),
      ivTextRooms(ivDeclaredSizes.size()),
      ivFetchesBlocks(connection.isAtLeast("02.01.0000")) {}

bool QRVRowBlocks::open(const std::string &select) {
  if (!execute(select) || !measureTexts()) return false;
  makeRoom();
  if (ivFetchesBlocks &&
      !(check(SQLSetStmtOption(ivHandle, SQL_ROWSET_SIZE, ivStatus.size()), "Rowset size of SELECT") &&
        check(SQLSetStmtOption(ivHandle, SQL_BIND_TYPE, ivWidth), "Row width of SELECT")))
    return false;
  return bindColumns();
}

bool QRVRowBlocks::measureTexts() {
  for (size_t i = 0; i < ivToldSizes.size(); ++i) {
    const auto column = static_cast<SQLUSMALLINT>(ivNbNumbers + i + 1);
    const SQLRETURN result =
        SQLColAttributes(ivHandle, column, SQL_COLUMN_DISPLAY_SIZE, nullptr, 0, nullptr, &ivToldSizes[i]);
    if (!check(result, "Width of column " + std::to_string(column) + " of SELECT")) return false;
    const SQLINTEGER characters = std::min(ivToldSizes[i], ivDeclaredSizes[i]);
    ivTextRooms[i] = std::max(ivToldSizes[i], bytesOfCharacter * characters) + 1;  // for the NUL
  }
  return true;
}

void QRVRowBlocks::makeRoom() {
  ivWidth = std::accumulate(ivTextRooms.begin(), ivTextRooms.end(), ivTextsAt);
  ivWidth =
      (ivWidth + sizeof(double) - 1) / sizeof(double) * sizeof(double);  // for the doubles of the next row
  const size_t width = std::max<size_t>(ivWidth, 1);
  const size_t rows =
      std::max({blockSize / width, std::min(rowsOfWideBlock, largestBlock / width), size_t{1}});
  ivStatus.resize(ivFetchesBlocks ? rows : 1);
  ivBuffer = std::make_unique_for_overwrite<char[]>(ivStatus.size() * ivWidth);
}

// The server is told the places in the first row, and finds those of the others by the width of a row.
bool QRVRowBlocks::bindColumns() {
  char *value = ivBuffer.get();
  auto *length = reinterpret_cast<SQLINTEGER *>(value + ivNbNumbers * sizeof(double));
  SQLUSMALLINT column = 0;
  const auto bind = [&](SQLSMALLINT type, SQLINTEGER size) {
    const SQLRETURN result = SQLBindCol(ivHandle, ++column, type, value, size, length++);
    value += size;
    return check(result, "Binding of column " + std::to_string(column) + " to SELECT");
  };
  for (size_t i = 0; i < ivNbNumbers; ++i)
    if (!bind(SQL_C_DOUBLE, sizeof(double))) return false;
  value = ivBuffer.get() + ivTextsAt;
  return std::ranges::all_of(ivTextRooms, [&](SQLINTEGER size) { return bind(SQL_C_CHAR, size); });
}

QRVRowBlocks::Fetched QRVRowBlocks::fetch() {
  ivNbRows = 0;
  const SQLRETURN result = ivFetchesBlocks
                               ? SQLExtendedFetch(ivHandle, SQL_FETCH_NEXT, 0, &ivNbRows, ivStatus.data())
                               : SQLFetch(ivHandle);
  if (result == SQL_NO_DATA_FOUND) return NO_MORE_ROWS;
  const bool hasRows = result == SQL_SUCCESS || result == SQL_SUCCESS_WITH_INFO;
  if (!ivFetchesBlocks) {
    ivNbRows = 1;
    ivStatus[0] = hasRows ? SQL_ROW_SUCCESS : SQL_ROW_ERROR;
  }
  if (result == SQL_SUCCESS) return ROWS;

  // A value that does not convert or fit makes its row a faulty one, and the reading goes on. But when the
  // fetch gave no rows, the next one would fail at the same place.
  if (!hasRows && ivNbRows == 0) {
    ivConnection.reportFailure(ivHandle);
    return FAILED;
  }
  QRVString state;
  ivConnection.getSqlErrorMsg(ivHandle, &state);
  // A number out of range, a value of the wrong type, a text that was cut.
  const bool isFaultOfRow = state == "22003" || state == "22005" || state == "01004";
  return hasRows || isFaultOfRow ? ROWS : FAILED;
}
