#include "result.h"

#include <algorithm>
#include <bit>

#include "prepared.h"

namespace hrx {

namespace {

constexpr size_t blockSize = 16 << 10;  // bytes, unless a single row is longer

}  // namespace

Result::Result(Prepared &statement) {
  const int columns = statement.columns();
  for (int i = 0; i < columns; ++i) {
    const char *const declared = sqlite3_column_decltype(statement.handle(), i);
    ivTypes.push_back(columnTypeOf(declared ? declared : ""));
  }
  ivRowSize = (ivTypes.size() * (sizeof(int64_t) + 1) + 7) & ~size_t{7};
  ivBlockShift = static_cast<unsigned>(std::bit_width(std::max<size_t>(blockSize / ivRowSize, 1)) - 1);

  while (statement.step()) {
    char *const row = addRow();
    char *const kinds = row + ivTypes.size() * sizeof(int64_t);
    for (int i = 0; i < columns; ++i) {
      const Cell cell = keep(sqlite3_column_value(statement.handle(), i));
      std::memcpy(row + static_cast<size_t>(i) * sizeof(int64_t), &cell.integer, sizeof(int64_t));
      kinds[i] = static_cast<char>(cell.kind);
    }
  }
}

inline Cell Result::keep(sqlite3_value *value) {
  Cell cell;
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      cell.integer = sqlite3_value_int64(value);
      cell.kind = Kind::Integer;
      break;
    case SQLITE_FLOAT:
      cell.real = sqlite3_value_double(value);
      cell.kind = Kind::Real;
      break;
    case SQLITE_TEXT:
      cell.bytes = keepBytes(sqlite3_value_text(value), sqlite3_value_bytes(value));
      cell.kind = Kind::Text;
      break;
    case SQLITE_BLOB:
      cell.bytes = keepBytes(sqlite3_value_blob(value), sqlite3_value_bytes(value));
      cell.kind = Kind::Bytes;
      break;
    default:
      cell.integer = 0;
      cell.kind = Kind::Null;
  }
  return cell;
}

char *Result::addRow() {
  const size_t place = ivRows & ((size_t{1} << ivBlockShift) - 1);
  if (place == 0) ivBlocks.push_back(ivStorage.allocate(ivRowSize << ivBlockShift));
  ++ivRows;
  return ivBlocks.back() + place * ivRowSize;
}

const char *Result::keepBytes(const void *bytes, int length) {
  const auto size = static_cast<uint32_t>(length);
  if (!bytes && size != 0) throw std::bad_alloc();
  char *const room = ivStorage.allocate(sizeof size + size);
  std::memcpy(room, &size, sizeof size);
  if (size != 0) std::memcpy(room + sizeof size, bytes, size);
  return room;
}

}  // namespace hrx
