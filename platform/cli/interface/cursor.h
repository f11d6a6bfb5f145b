// Reads the rows of a result into the variables that the caller has bound to its columns. The bindings
// outlive the result.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "convert.h"
#include "handle.h"
#include "parameter.h"

namespace hrx {

// What takes the values of a column: a variable, or a file for each row.
struct Target {
  Variable variable{};
  SQLINTEGER *indicator = nullptr;
  NamedFile file;
  SQLINTEGER *fileLength = nullptr;

  bool isBound() const { return variable.value || file.name; }
};

class Cursor {
public:
  // Warnings go to the diagnostics; errors are thrown.
  explicit Cursor(Diagnostics &diagnostics) : ivDiagnostics(diagnostics) {}

  void open(std::shared_ptr<const Result> result);
  void close() { ivResult.reset(); }

  void bind(SQLUSMALLINT column, const Target &target);
  void setRowsetSize(size_t rows) { ivRowsetSize = rows; }
  void setRowWidth(size_t width) { ivRowWidth = width; }
  // The bytes that no value of a column exceeds as text.
  size_t textSize(SQLUSMALLINT column) const;

  // A row with a faulty value is passed over: it throws, and the next call reads the row behind it.
  SQLRETURN fetch();
  // Tells the faulty rows of a block in their status.
  SQLRETURN fetchBlock(SQLUINTEGER *rows, SQLUSMALLINT *rowStatus);
  SQLRETURN getData(SQLUSMALLINT column, const Variable &variable, SQLINTEGER *indicator);

private:
  // The worst that happened to the values of a block: a fault rather than a cut, the first one of its kind.
  struct Problem {
    const char *sqlState = nullptr;
    size_t row = 0, column = 0;

    bool isFault() const { return sqlState && !isCut(sqlState); }
    static bool isCut(const char *sqlState);
  };

  const Result &result() const;
  Problem fetchRows(size_t count, SQLUSMALLINT *rowStatus);
  SQLRETURN report(const Problem &problem);
  void fetchColumn(size_t column, size_t count, SQLUSMALLINT *rowStatus, Problem &problem);
  const char *fetchValue(const Cell &cell, size_t column, char *value, SQLINTEGER &length);
  SQLRETURN nextPiece(const Cell &cell, const ColumnType &type, const Variable &variable, SQLINTEGER &left);
  std::string textOf(const Problem &problem) const;

  Diagnostics &ivDiagnostics;
  std::vector<Target> ivTargets;
  size_t ivRowsetSize = 1;
  // Bytes from a variable to that of the next row; 0 when each column has an array of its own.
  size_t ivRowWidth = 0;

  std::shared_ptr<const Result> ivResult;
  size_t ivNext = 0;   // the row that the next fetch begins with
  size_t ivFirst = 0;  // the first row of the last fetch

  // The value that getData hands out piece by piece.
  struct Pieces {
    SQLUSMALLINT column = 0;
    size_t start = 0;
    bool isEnded = false;
  } ivPieces;
  std::string ivRoom;
};

}  // namespace hrx
