#include "result.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>

#include "prepared.h"

namespace hrx {

namespace {

constexpr size_t blockSize = 16 << 10;  // bytes
constexpr size_t fewestRows = 64;       // in a block, whatever their size

// Turns the values of SQLite into cells.
class Cells {
public:
  explicit Cells(Storage &storage) : ivStorage(storage) {}

  Cell keep(sqlite3_value *value) {
    switch (sqlite3_value_type(value)) {
      case SQLITE_INTEGER:
        return {{.integer = sqlite3_value_int64(value)}, Kind::Integer};
      case SQLITE_FLOAT:
        return {{.real = sqlite3_value_double(value)}, Kind::Real};
      case SQLITE_TEXT:
        return {{.bytes = keepText(textOf(value))}, Kind::Text};
      case SQLITE_BLOB:
        return {{.bytes = keepBytes(bytesOf(value, sqlite3_value_blob(value)))}, Kind::Bytes};
      default:
        return {{.integer = 0}, Kind::Null};
    }
  }

private:
  static std::string_view bytesOf(sqlite3_value *value, const void *bytes) {
    const auto size = static_cast<size_t>(sqlite3_value_bytes(value));
    if (size == 0) return "";
    if (!bytes) throw std::bad_alloc();
    return {static_cast<const char *>(bytes), size};
  }

  // To give out a text, SQLite copies it and puts a NUL behind it; its bytes alone come as they lie.
  static std::string_view textOf(sqlite3_value *value) {
    const bool isReady = sqlite3_value_encoding(value) == SQLITE_UTF8;
    return bytesOf(value, isReady ? sqlite3_value_blob(value) : sqlite3_value_text(value));
  }

  // Categories come again and again: a text that was there a moment ago is kept once.
  const char *keepText(std::string_view text) {
    const char *&recent = ivRecent[std::hash<std::string_view>()(text) % ivRecent.size()];
    if (!recent || keptBytes(recent) != text) recent = keepBytes(text);
    return recent;
  }

  const char *keepBytes(std::string_view bytes) {
    const auto size = static_cast<uint32_t>(bytes.size());
    char *const room = ivStorage.allocate(sizeof size + size);
    std::memcpy(room, &size, sizeof size);
    std::memcpy(room + sizeof size, bytes.data(), size);
    return room;
  }

  Storage &ivStorage;
  std::array<const char *, 1024> ivRecent{};
};

}  // namespace

Result::Result(Prepared &statement) {
  sqlite3_stmt *const row = statement.handle();
  const int columns = statement.columns();
  for (int i = 0; i < columns; ++i) {
    const char *const declared = sqlite3_column_decltype(row, i);
    ivTypes.push_back(columnTypeOf(declared ? declared : ""));
  }
  ivLongestTexts.resize(ivTypes.size());
  const size_t rowSize = ivTypes.size() * (sizeof(Word) + sizeof(Kind));
  ivBlockShift = static_cast<unsigned>(std::bit_width(std::max(blockSize / rowSize, fewestRows)) - 1);

  Cells cells(ivStorage);
  for (; statement.step(); ++ivRows) {
    const size_t place = ivRows & (blockRows() - 1);
    if (place == 0) addBlock();
    Part *const parts = &ivParts[ivParts.size() - ivTypes.size()];
    for (int i = 0; i < columns; ++i) {
      const Cell cell = cells.keep(sqlite3_column_value(row, i));
      parts[i].words[place] = cell.word;
      parts[i].kinds[place] = cell.kind;
      if (cell.kind != Kind::Text && cell.kind != Kind::Bytes) continue;
      const size_t size = cell.text().size();
      ivLongestTexts[i] = std::max(ivLongestTexts[i], cell.kind == Kind::Text ? size : 2 * size);
      // Where a file of values has a gap, SQLite's import puts an empty text even among numbers.
      if (size == 0 && cell.kind == Kind::Text && isNumber(ivTypes[i].sqlType))
        parts[i].kinds[place] = Kind::Null;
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

}  // namespace hrx
