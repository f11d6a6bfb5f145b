// The complete result of one statement, read when it is executed: no commit can disturb the rows that are
// still to be fetched, and no lock stays on the database meanwhile.
//
// A row is one 8-byte cell a column, followed by one byte a column that tells what the cell holds. A number
// lies in its cell; a text or blob lies elsewhere in the same storage, behind its 4-byte length, and the cell
// points to it. Rows lie in blocks of equal size, so that a row is found by arithmetic.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>
#include <vector>

#include "catalog.h"
#include "storage.h"

namespace hrx {

class Prepared;

enum class Kind : uint8_t { Null, Integer, Real, Text, Bytes };

struct Cell {
  union {
    int64_t integer;
    double real;
    const char *bytes;
  };
  Kind kind;

  bool isNumber() const { return kind == Kind::Integer || kind == Kind::Real; }
  // The bytes of a text or blob.
  std::string_view text() const {
    uint32_t length;
    std::memcpy(&length, bytes, sizeof length);
    return {bytes + sizeof length, length};
  }
};

class Result {
public:
  // Reads all rows of a statement that is ready to run.
  explicit Result(Prepared &statement);

  size_t rows() const { return ivRows; }
  const std::vector<ColumnType> &types() const { return ivTypes; }

  Cell cell(size_t row, size_t column) const {
    const char *const at =
        ivBlocks[row >> ivBlockShift] + (row & ((size_t{1} << ivBlockShift) - 1)) * ivRowSize;
    Cell cell;
    std::memcpy(&cell.integer, at + column * sizeof(int64_t), sizeof(int64_t));
    cell.kind = static_cast<Kind>(at[ivTypes.size() * sizeof(int64_t) + column]);
    return cell;
  }

private:
  char *addRow();
  Cell keep(sqlite3_value *value);
  const char *keepBytes(const void *bytes, int length);

  std::vector<ColumnType> ivTypes;  // as declared, one a column
  Storage ivStorage;
  std::vector<char *> ivBlocks;
  size_t ivRowSize;
  unsigned ivBlockShift;  // a block has 2 to this power rows
  size_t ivRows = 0;
};

}  // namespace hrx
