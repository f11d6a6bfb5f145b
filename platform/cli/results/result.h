// The complete result of one statement, read when it is executed: no commit can disturb the rows that are
// still to be fetched, and no lock stays on the database meanwhile.
//
// Rows lie in blocks of equal size. In a block each column is an array of 8-byte words beside an array of
// bytes that tell what the words hold. A number is the word itself; a text or blob lies elsewhere in the same
// storage, behind its 4-byte length, and the word points to it.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "columntype.h"
#include "storage.h"

namespace hrx {

class Prepared;

enum class Kind : uint8_t { Null, Integer, Real, Text, Bytes };

union Word {
  int64_t integer;
  double real;
  const char *bytes;
};

// The bytes behind their length.
inline std::string_view keptBytes(const char *place) {
  uint32_t size;
  std::memcpy(&size, place, sizeof size);
  return {place + sizeof size, size};
}

struct Cell {
  Word word;
  Kind kind;

  bool isNumber() const { return kind == Kind::Integer || kind == Kind::Real; }
  double asDouble() const { return kind == Kind::Real ? word.real : static_cast<double>(word.integer); }
  // The bytes of a text or blob.
  std::string_view text() const { return keptBytes(word.bytes); }
};

class Result {
public:
  // Reads all rows of a statement that is ready to run.
  explicit Result(Prepared &statement);

  size_t rows() const { return ivRows; }
  // One a column, as declared. Where that leaves it open, a text that is not blank makes it a column of texts.
  const std::vector<ColumnType> &types() const { return ivTypes; }
  const std::string &name(size_t column) const { return ivNames[column]; }
  // The bytes of the longest text in a column; a blob counts with its hexadecimal digits.
  size_t longestText(size_t column) const { return ivLongestTexts[column]; }

  // A column within one block, from some row on.
  struct Column {
    const Word *words;
    const Kind *kinds;
    size_t rows;

    Cell operator[](size_t row) const { return {words[row], kinds[row]}; }
  };
  Column column(size_t number, size_t firstRow) const {
    const Part &part = ivParts[(firstRow >> ivBlockShift) * ivTypes.size() + number];
    const size_t place = firstRow & (blockRows() - 1);
    return {part.words + place, part.kinds + place, blockRows() - place};
  }
  Cell cell(size_t row, size_t column) const { return this->column(column, row)[0]; }

private:
  struct Part {
    Word *words;
    Kind *kinds;
  };

  size_t blockRows() const { return size_t{1} << ivBlockShift; }
  void addBlock();

  std::vector<ColumnType> ivTypes;
  std::vector<std::string> ivNames;
  std::vector<size_t> ivLongestTexts;
  Storage ivStorage;
  std::vector<Part> ivParts;  // one a column for the first block, then for the next
  unsigned ivBlockShift;      // a block has 2 to this power rows
  size_t ivRows = 0;
};

}  // namespace hrx
