#include "result.h"

#include <algorithm>
#include <array>
#include <bit>
#include <functional>

#include "functions.h"
#include "prepared.h"

namespace hrx {

namespace {

constexpr size_t blockSize = 16 << 10;  // bytes
constexpr size_t fewestRows = 64;       // in a block, whatever their size

// The distance from one value of a row to the next, or 0 when they do not lie side by side, as no one promises that
// they do. SQLite's own call, which finds a value by its number, takes as long as it takes to read it: with it alone
// a whole clustering of 1,000,000 rows with 10 columns takes 1.68 s instead of 1.37 s.
ptrdiff_t distanceOfValues(sqlite3_stmt *row) {
  const auto place = [&](int i) { return reinterpret_cast<char *>(sqlite3_column_value(row, i)); };
  const int count = sqlite3_column_count(row);
  const ptrdiff_t distance = count > 1 ? place(1) - place(0) : 0;
  for (int i = 2; i < count; ++i) {
    if (place(i) - place(i - 1) != distance) return 0;
  }
  return distance;
}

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
        return {{.bytes = keepText(textIn(value))}, Kind::Text};
      case SQLITE_BLOB:
        return {{.bytes = keepBytes(blobIn(value))}, Kind::Bytes};
      default:
        return {{.integer = 0}, Kind::Null};
    }
  }

private:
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
  // SQLite compiles the statement anew in its first step when a table has changed: "*" may stand for other columns then.
  bool hasRow = statement.step();
  const int columns = statement.columns();
  for (int i = 0; i < columns; ++i) {
    ivTypes.push_back(statement.declaredTypeOf(i));
    ivNames.push_back(statement.nameOf(i));
  }
  ivLongestTexts.resize(ivTypes.size());
  const size_t rowSize = ivTypes.size() * (sizeof(Word) + sizeof(Kind));
  ivBlockShift = static_cast<unsigned>(std::bit_width(std::max(blockSize / rowSize, fewestRows)) - 1);

  Cells cells(ivStorage);
  const ptrdiff_t distance = hasRow ? distanceOfValues(row) : 0;
  for (; hasRow; ++ivRows, hasRow = statement.step()) {
    const size_t place = ivRows & (blockRows() - 1);
    if (place == 0) addBlock();
    Part *const parts = &ivParts[ivParts.size() - ivTypes.size()];
    sqlite3_value *const first = sqlite3_column_value(row, 0);
    for (int i = 0; i < columns; ++i) {
      const Cell cell = cells.keep(
          distance ? reinterpret_cast<sqlite3_value *>(reinterpret_cast<char *>(first) + i * distance)
                   : sqlite3_column_value(row, i));
      parts[i].words[place] = cell.word;
      parts[i].kinds[place] = cell.kind;
      if (cell.kind != Kind::Text && cell.kind != Kind::Bytes) continue;
      const size_t size = cell.text().size();
      ivLongestTexts[i] = std::max(ivLongestTexts[i], cell.kind == Kind::Text ? size : 2 * size);
      if (cell.kind == Kind::Text && ivTypes[i].isOpen && !isBlank(cell.text()))
        ivTypes[i] = columnTypeOf("VARCHAR");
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
