/*
 * Reads a shared result into the caller's bound variables, by row or by block, or piece by piece
 * through getData(). Both kinds of fetch go through fetchRows(), which moves the position and then
 * fills one bound column after the other. ivFirst is the first row of the last fetch and ivNext
 * the row behind it; getData() and the messages count from ivFirst. Of the problems in a fetch one
 * is kept and worded at the end: fetch() throws a fault, while fetchBlock() marks its row and goes
 * on.
 */
#include "cursor.h"

#include <algorithm>
#include <utility>

#include "database.h"

namespace hrx {

namespace {

constexpr const char *noIndicator = "22002";
constexpr const char *noSuchColumn = "There is no such column.";

// The name that a column has in its table, also when the statement converts it: DAYS ("SINCE").
std::string_view plainName(std::string_view name) {
  const size_t begin = name.find("(\"");
  if (begin == name.npos || !name.ends_with("\")")) return name;
  // In DAYS("SINCE") the bracket is at 4 and the size is 13, so 13 - 4 - 4 = 5 characters from 6
  // on give SINCE. A further quote inside means more than one name, and the whole is kept.
  const std::string_view column = name.substr(begin + 2, name.size() - begin - 4);
  return column.find('"') == column.npos ? column : name;
}

// Whether a blank text in such a column is a missing value.
bool hasBlankGaps(const ColumnType &type) {
  return isNumber(type.sqlType) || isMoment(type.sqlType);
}

// A blank text is missing, too, for a caller who expects a number or a moment.
bool isGap(const Cell &cell, const ColumnType &type, SQLSMALLINT cType) {
  // A blank text in a number column is missing for every caller; in a VARCHAR column it is missing
  // for a double but stays a text for SQL_C_CHAR.
  if (cell.kind != Kind::Text) return cell.kind == Kind::Null;
  return (fixedSizeOf(cType) != 0 || hasBlankGaps(type)) && isBlank(cell.text());
}

}  // namespace

bool Cursor::Problem::isCut(const char *sqlState) {
  return std::string_view(sqlState).starts_with("01");
}

// Bindings are left alone, so they serve the next result too. With ivNext at 0, getData() refuses
// until a row is fetched.
void Cursor::open(std::shared_ptr<const Result> result) {
  ivResult = std::move(result);
  ivNext = 0;
}

const Result &Cursor::result() const {
  if (!ivResult) throw DatabaseError("24000", "There is no result to read.");
  return *ivResult;
}

void Cursor::bind(SQLUSMALLINT column, const Target &target) {
  if (column == 0) throw DatabaseError("07009", "Columns are counted from 1.");
  // The column is not compared with the result, which may not exist yet; fetchRows() passes over
  // targets beyond its columns.
  if (ivTargets.size() < column) ivTargets.resize(column);
  ivTargets[column - 1] = target;
}

size_t Cursor::textSize(SQLUSMALLINT column) const {
  if (column == 0 || column > result().types().size()) throw DatabaseError("07009", noSuchColumn);
  return std::max(ivResult->longestText(column - 1u), leastTextSize(ivResult->types()[column - 1u]));
}

SQLRETURN Cursor::fetch() {
  if (ivNext == result().rows()) return SQL_NO_DATA;
  SQLUSMALLINT status = SQL_ROW_SUCCESS;
  // The position has moved on even when this ends in a fault, so the next call reads the following
  // row.
  const Problem problem = fetchRows(1, &status);
  if (problem.isFault()) throw DatabaseError(problem.sqlState, textOf(problem));
  return report(problem);
}

SQLRETURN Cursor::fetchBlock(SQLUINTEGER *rows, SQLUSMALLINT *rowStatus) {
  // With 250 rows and a rowset of 100, four calls count 100, 100, 50 and 0.
  const size_t count = std::min(ivRowsetSize, result().rows() - ivNext);
  std::vector<SQLUSMALLINT> ownStatus(rowStatus ? 0 : ivRowsetSize);
  if (!rowStatus) rowStatus = ownStatus.data();
  std::fill_n(rowStatus, count, SQL_ROW_SUCCESS);
  // rowStatus needs room for the whole rowset, also when fewer rows are left. Both fills come
  // before the fetch, which writes faults only.
  std::fill_n(rowStatus + count, ivRowsetSize - count, SQL_ROW_NOROW);
  if (rows) *rows = static_cast<SQLUINTEGER>(count);
  if (count == 0) return SQL_NO_DATA;
  return report(fetchRows(count, rowStatus));
}

SQLRETURN Cursor::report(const Problem &problem) {
  if (!problem.sqlState) return SQL_SUCCESS;
  ivDiagnostics.add(problem.sqlState, textOf(problem));
  return SQL_SUCCESS_WITH_INFO;
}

Cursor::Problem Cursor::fetchRows(size_t count, SQLUSMALLINT *rowStatus) {
  // ivFirst takes the old ivNext. This precedes the conversion because fetchColumn() and the
  // messages count from ivFirst.
  ivFirst = std::exchange(ivNext, ivNext + count);
  // A new row starts getData() afresh; column 0 matches no real column.
  ivPieces = {};
  Problem problem;
  for (size_t i = 0; i < std::min(ivTargets.size(), result().types().size()); ++i) {
    if (ivTargets[i].isBound()) fetchColumn(i, count, rowStatus, problem);
  }
  return problem;
}

void Cursor::fetchColumn(size_t column, size_t count, SQLUSMALLINT *rowStatus, Problem &problem) {
  const Target &target = ivTargets[column];
  const bool isDouble = target.variable.cType == SQL_C_DOUBLE;
  const ColumnType &type = ivResult->types()[column];
  const bool isPlainText = target.variable.cType == SQL_C_CHAR && !target.file.name &&
                           type.sqlType != SQL_CHAR;  // which is filled up with blanks
  const bool mayBeGap = hasBlankGaps(type);
  // With a row width, the values of a column lie one caller's row apart; without it they form an
  // array of their own, one variable size apart.
  const size_t valueStep = ivRowWidth ? ivRowWidth : target.variable.size;
  size_t indicatorStep = ivRowWidth ? ivRowWidth : sizeof(SQLINTEGER);
  if (!target.indicator) indicatorStep = 0;  // all rows write to "unread"
  SQLINTEGER unread = 0;
  char *value = target.variable.value;
  char *indicator = reinterpret_cast<char *>(target.indicator ? target.indicator : &unread);
  for (size_t row = 0; row < count;) {
    // The result hands out a column in runs of rows: i counts within the run, while row, value and
    // indicator go on across runs.
    const Result::Column cells = ivResult->column(column, ivFirst + row);
    const size_t end = std::min(count, row + cells.rows);
    for (size_t i = 0; row < end; ++i, ++row, value += valueStep, indicator += indicatorStep) {
      // Numbers as doubles are the bulk of what is mined: they take no way through the general conversion.
      if (isDouble && cells[i].isNumber()) {
        put(value, cells[i].asDouble());
        put(indicator, SQLINTEGER{sizeof(double)});
        continue;
      }
      // The same holds for texts that fit.
      if (isPlainText && cells[i].kind == Kind::Text && cells[i].text().size() < target.variable.size &&
          !(mayBeGap && isBlank(cells[i].text()))) {
        const std::string_view text = cells[i].text();
        text.copy(value, text.size());
        value[text.size()] = '\0';
        put(indicator, static_cast<SQLINTEGER>(text.size()));
        continue;
      }
      // Stays so when fetchValue() finds a gap, which is how NULL reaches the indicator.
      SQLINTEGER length = SQL_NULL_DATA;
      const char *const sqlState = fetchValue(cells[i], column, value, length);
      put(indicator, length);
      if (!sqlState) continue;
      const bool isFault = !Problem::isCut(sqlState);
      if (isFault) rowStatus[row] = SQL_ROW_ERROR;
      // A fault replaces an earlier cut but not an earlier fault. Otherwise a cut in column 1
      // would hide a fault in column 2 from fetch(), which throws for faults only.
      if (!problem.sqlState || (isFault && !problem.isFault())) problem = {sqlState, row, column};
    }
  }
}

const char *Cursor::fetchValue(const Cell &cell, size_t column, char *value, SQLINTEGER &length) {
  const Target &target = ivTargets[column];
  const ColumnType &type = ivResult->types()[column];
  if (isGap(cell, type, target.variable.cType)) return target.indicator ? nullptr : noIndicator;
  if (!target.file.name) {
    return store(cell, type, {target.variable.cType, value, target.variable.size}, length, ivRoom);
  }
  // Asking for the binary form keeps bytes from becoming hexadecimal digits in the file and CHAR
  // values from being filled up.
  const std::string_view bytes = bytesOf(cell, type, SQL_C_BINARY, ivRoom);
  target.file.write(bytes);
  if (target.fileLength) *target.fileLength = static_cast<SQLINTEGER>(bytes.size());
  length = 0;
  return nullptr;
}

std::string Cursor::textOf(const Problem &problem) const {
  // Problem rows count from the start of the block: with ivFirst at 200, row 4 is reported as "Row
  // 205".
  const size_t row = ivFirst + problem.row;
  const Cell cell = ivResult->cell(row, problem.column);
  const std::string where = "Row " + std::to_string(row + 1) + ", column " +
                            std::string(plainName(ivResult->name(problem.column))) + ": ";
  // Compared as text, since == on two char pointers would compare addresses.
  if (problem.sqlState == std::string_view(noIndicator)) return where + "NULL needs an indicator.";
  std::string room;
  const std::string value(fitting(hrx::textOf(cell, {}, room), 60));
  if (Problem::isCut(problem.sqlState)) return where + "the value was cut to fit: " + value;
  return where + "the value does not convert: " + value;
}

SQLRETURN Cursor::getData(SQLUSMALLINT column, const Variable &variable, SQLINTEGER *indicator) {
  if (ivNext == 0 || ivFirst >= result().rows()) throw DatabaseError("24000", "No row has been fetched.");
  if (column == 0 || column > ivResult->types().size()) throw DatabaseError("07009", noSuchColumn);
  // Turning to another column forgets how far the last one was read, so coming back to it starts
  // at its first byte.
  if (column != ivPieces.column) ivPieces = {column, 0, false};
  if (ivPieces.isEnded) return SQL_NO_DATA;

  const Cell cell = ivResult->cell(ivFirst, column - 1u);
  const ColumnType &type = ivResult->types()[column - 1u];
  SQLINTEGER length = SQL_NULL_DATA;
  SQLRETURN answer = SQL_SUCCESS;
  if (isGap(cell, type, variable.cType)) {
    if (!indicator) throw DatabaseError(noIndicator, "NULL needs an indicator.");
  } else if (fixedSizeOf(variable.cType) == 0) {
    answer = nextPiece(cell, type, variable, length);
  } else if (const char *const sqlState = store(cell, type, variable, length, ivRoom)) {
    // Row 0, because getData() reads the first row of the last fetch. The throw leaves isEnded
    // unset, so the value can be asked for again with another type.
    throw DatabaseError(sqlState, textOf({sqlState, 0, column - 1u}));
  }
  if (indicator) *indicator = length;
  // A value delivered whole, NULL included, is ended: the next call for the same column answers
  // SQL_NO_DATA.
  ivPieces.isEnded = answer == SQL_SUCCESS;
  return answer;
}

// Pieces are joined again: none of them ends early for the sake of a whole character.
SQLRETURN Cursor::nextPiece(const Cell &cell, const ColumnType &type, const Variable &variable,
                            SQLINTEGER &left) {
  const bool isText = variable.cType == SQL_C_CHAR;
  // The whole value is formed anew at each call, and start skips what was delivered. A text of 10
  // bytes read into 5 arrives as 4, 4 and 2 bytes, with 10, 6 and 2 in the indicator.
  const std::string_view rest = bytesOf(cell, type, variable.cType, ivRoom).substr(ivPieces.start);
  const std::string_view piece = rest.substr(0, isText ? variable.size - 1 : variable.size);
  std::memcpy(variable.value, piece.data(), piece.size());
  if (isText) variable.value[piece.size()] = '\0';
  left = static_cast<SQLINTEGER>(rest.size());
  ivPieces.start += piece.size();
  if (piece.size() == rest.size()) return SQL_SUCCESS;
  ivDiagnostics.add("01004", "More of the value is to come.");
  return SQL_SUCCESS_WITH_INFO;
}

}  // namespace hrx
