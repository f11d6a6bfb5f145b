// The rows of a SELECT, fetched in blocks into one buffer. A row in it begins with the doubles of the numeric
// columns; then come the lengths of all values, SQL_NULL_DATA for NULL, and then the texts, each with a NUL:
//
//   | double ... | SQLINTEGER ... | text ... |
//
// A text has room for the size that the server tells for its column. Most servers tell the declared one, in characters,
// which take up to four bytes each. The small server tells the bytes of the longest text in this result, which may be
// more than the column declares.
#pragma once

#include <memory>
#include <span>

#include "QRVStatement.h"

class QRVRowBlocks : private QRVStatement {
public:
  // The select list has nbNumbers numeric columns, and behind them those of the texts, which declare these sizes.
  QRVRowBlocks(QRVHRXDatabaseDescr &connection, size_t nbNumbers, std::vector<SQLINTEGER> declaredSizes);

  bool open(const std::string &select);

  enum Fetched { ROWS, NO_MORE_ROWS, FAILED };
  Fetched fetch();  // puts the next block in the place of the last one

  size_t nbRows() const { return ivNbRows; }
  bool isFaulty(size_t row) const { return ivStatus[row] == SQL_ROW_ERROR; }
  const char *row(size_t row) const { return ivBuffer.get() + row * ivWidth; }
  // Within a row.
  static const double *numbers(const char *row) { return reinterpret_cast<const double *>(row); }
  const SQLINTEGER *lengths(const char *row) const {
    return reinterpret_cast<const SQLINTEGER *>(row + ivNbNumbers * sizeof(double));
  }
  const char *texts(const char *row) const { return row + ivTextsAt; }
  std::span<const SQLINTEGER> textRooms() const { return ivTextRooms; }  // in bytes, with the NUL
  std::span<const SQLINTEGER> toldSizes() const { return ivToldSizes; }  // of the texts, by the server

private:
  bool measureTexts();
  void makeRoom();
  bool bindColumns();

  const size_t ivNbNumbers;
  const size_t ivTextsAt;  // bytes from the begin of a row
  std::vector<SQLINTEGER> ivDeclaredSizes, ivToldSizes, ivTextRooms;
  size_t ivWidth = 0;  // of a row, in bytes

  const bool ivFetchesBlocks;  // or single rows, from an old server
  SQLUINTEGER ivNbRows = 0;
  std::vector<SQLUSMALLINT> ivStatus;  // of each row
  std::unique_ptr<char[]> ivBuffer;
};
