/*
 * Copies all rows of a statement into storage of its own, column by column within blocks. The
 * constructor first fixes the column types and the number of rows in a block, then steps to the
 * end; addBlock makes room whenever a new block begins, and keep turns each SQLite value into a
 * word and a kind. The bytes of texts and blobs go through keepBytes, and the word points to them.
 */
#include "result.h"

#include <algorithm>
#include <bit>

#include "prepared.h"

namespace hrx {

namespace {

constexpr size_t blockSize = 16 << 10;  // bytes, unless a single row is longer

// SQLite keeps the values of a row side by side, but to find each one by its number takes as long as to read
// it. The distance from one to the next, or 0 when they do not lie like that.
ptrdiff_t distanceOfValues(sqlite3_stmt *row) {
  const auto place = [&](int i) { return reinterpret_cast<char *>(sqlite3_column_value(row, i)); };
  const int count = sqlite3_column_count(row);
  // A single column gives 0 too; its value is then asked for by number.
  const ptrdiff_t distance = count > 1 ? place(1) - place(0) : 0;
  for (int i = 2; i < count; ++i) {
    if (place(i) - place(i - 1) != distance) return 0;
  }
  return distance;
}

}  // namespace

Result::Result(Prepared &statement) {
  sqlite3_stmt *const row = statement.handle();
  const int columns = statement.columns();
  for (int i = 0; i < columns; ++i) {
    const char *const declared = sqlite3_column_decltype(row, i);
    ivTypes.push_back(columnTypeOf(declared ? declared : ""));
  }
  const size_t rowSize = ivTypes.size() * (sizeof(Word) + sizeof(Kind));
  // Rounds down to a power of two, which the mask for place relies on. If a Word has 8 bytes, 3
  // columns make 27 bytes a row: 16384 / 27 = 606, bit_width 10, shift 9, so 512 rows. A row
  // longer than a block still gets 1. There must be a column, or this divides by 0.
  ivBlockShift = static_cast<unsigned>(std::bit_width(std::max<size_t>(blockSize / rowSize, 1)) - 1);

  ptrdiff_t distance = 0;
  for (; statement.step(); ++ivRows) {
    if (ivRows == 0) distance = distanceOfValues(row);
    const size_t place = ivRows & (blockRows() - 1);
    if (place == 0) addBlock();
    // The current block owns the last parts, one a column.
    Part *const parts = &ivParts[ivParts.size() - ivTypes.size()];
    sqlite3_value *const first = sqlite3_column_value(row, 0);
    for (int i = 0; i < columns; ++i) {
      const Cell cell =
          keep(distance ? reinterpret_cast<sqlite3_value *>(reinterpret_cast<char *>(first) + i * distance)
                        : sqlite3_column_value(row, i));
      parts[i].words[place] = cell.word;
      parts[i].kinds[place] = cell.kind;
    }
  }
}

void Result::addBlock() {
  auto *words = reinterpret_cast<Word *>(ivStorage.allocate(ivTypes.size() * blockRows() * sizeof(Word)));
  auto *kinds = reinterpret_cast<Kind *>(ivStorage.allocate(ivTypes.size() * blockRows() * sizeof(Kind)));
  for (size_t i = 0; i < ivTypes.size(); ++i, words += blockRows(), kinds += blockRows()) {
    ivParts.push_back({words, kinds});
  }
}

inline Cell Result::keep(sqlite3_value *value) {
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      return {{.integer = sqlite3_value_int64(value)}, Kind::Integer};
    case SQLITE_FLOAT:
      return {{.real = sqlite3_value_double(value)}, Kind::Real};
    case SQLITE_TEXT:
      return {{.bytes = keepBytes(sqlite3_value_text(value), sqlite3_value_bytes(value))}, Kind::Text};
    case SQLITE_BLOB:
      return {{.bytes = keepBytes(sqlite3_value_blob(value), sqlite3_value_bytes(value))}, Kind::Bytes};
    default:
      return {{.integer = 0}, Kind::Null};
  }
}

const char *Result::keepBytes(const void *bytes, int length) {
  const auto size = static_cast<uint32_t>(length);
  // SQLite gives null for an empty blob, which is fine; null with a length means that memory ran
  // out.
  if (!bytes && size != 0) throw std::bad_alloc();
  char *const room = ivStorage.allocate(sizeof size + size);
  std::memcpy(room, &size, sizeof size);
  if (size != 0) std::memcpy(room + sizeof size, bytes, size);
  return room;
}

}  // namespace hrx
