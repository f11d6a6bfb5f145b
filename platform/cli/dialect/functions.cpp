/*
 * Puts scalar functions into a SQLite connection and turns SQLite's values into the program's and
 * back. A program's function goes through defineFunction: SQLite holds a heap copy of it as user
 * data, and callFunction builds its arguments with valueOf, runs it and passes the result to
 * answer. The server functions are plain callbacks that work on SQLite's own values and read dates
 * and times with momentOf. A failure while defining leaves as a DatabaseError, one during a call
 * as the error of that call.
 */
#include "functions.h"

#include <cinttypes>
#include <cstdio>

#include "columntype.h"
#include "errors.h"
#include "moment.h"

namespace hrx {

namespace {

// Nothing may be thrown through SQLite.
void callFunction(sqlite3_context *call, int count, sqlite3_value **values) {
  try {
    std::vector<Value> arguments;
    arguments.reserve(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) arguments.push_back(valueOf(values[i]));
    answer(call, (*static_cast<Database::Function *>(sqlite3_user_data(call)))(arguments));
  } catch (...) {
    // Keeps the SQLSTATE of a DatabaseError beside its text, so that failureOf can give both back
    // once the statement has ended.
    endWithException(call);
  }
}

// A text that holds no date or time comes back as it is: the fetch then refuses it as a number, and its row
// alone is faulty.
template <int64_t (*Number)(const Moment &), bool Moment::*Part>
void numberOfMoment(sqlite3_context *call, int, sqlite3_value **values) {
  // With no result set, SQLite answers NULL.
  if (isGap(values[0])) return;
  // The text has to be asked for before its byte count: asking may convert the value, and the
  // count must be that of the converted form.
  const char *text = reinterpret_cast<const char *>(sqlite3_value_text(values[0]));
  if (!text) return sqlite3_result_error_nomem(call);
  const std::optional<Moment> moment = momentOf({text, static_cast<size_t>(sqlite3_value_bytes(values[0]))});
  // DAYS of '10:11:12' lacks a date and HOUR of '2001-02-03' lacks a time, so both give the text
  // back.
  if (moment && (*moment).*Part) {
    sqlite3_result_int64(call, Number(*moment));
  } else {
    sqlite3_result_text(call, text, -1, SQLITE_TRANSIENT);
  }
}

int64_t days(const Moment &moment) {
  return dayNumber(moment.value);
}
// 10:11:12 gives 36672; the end of a day, 24:00:00, gives 86400.
int64_t midnightSeconds(const Moment &moment) {
  return moment.value.hour * 3600 + moment.value.minute * 60 + moment.value.second;
}
template <auto Part>
int64_t partOf(const Moment &moment) {
  return moment.value.*Part;
}

// ---- Conversions; what has no such form comes back as it is, like a faulty date ---------------------------

void asItIs(sqlite3_context *call, int, sqlite3_value **values) {
  sqlite3_result_value(call, values[0]);
}

void asFloat(sqlite3_context *call, int count, sqlite3_value **values) {
  if (isGap(values[0])) return;
  // A text that reads as a number counts as one: '12.5' becomes 12.5, while 'abc' stays a text and
  // goes back unchanged.
  const int type = sqlite3_value_numeric_type(values[0]);
  if (type != SQLITE_INTEGER && type != SQLITE_FLOAT) return asItIs(call, count, values);
  sqlite3_result_double(call, sqlite3_value_double(values[0]));
}

// Without the sign, and ten at least, as an INTEGER has them.
void asDigits(sqlite3_context *call, int count, sqlite3_value **values) {
  // NULL also leaves here and stays NULL, as does 1.5, which is no integer.
  if (sqlite3_value_numeric_type(values[0]) != SQLITE_INTEGER) return asItIs(call, count, values);
  const int64_t number = sqlite3_value_int64(values[0]);
  const auto bits = static_cast<uint64_t>(number);
  char digits[24];
  // Subtracting in unsigned arithmetic also holds for the lowest int64_t, whose positive
  // counterpart would overflow. So -42 gives 0000000042, and that lowest number gives 19 digits,
  // which fit the buffer.
  std::snprintf(digits, sizeof digits, "%010" PRIu64, number < 0 ? 0 - bits : bits);
  sqlite3_result_text(call, digits, -1, SQLITE_TRANSIENT);
}

// The bytes of a text in UTF-8 become the blob unchanged; numbers, blobs and NULL pass through.
void asBlob(sqlite3_context *call, int count, sqlite3_value **values) {
  if (sqlite3_value_type(values[0]) != SQLITE_TEXT) return asItIs(call, count, values);
  const unsigned char *text = sqlite3_value_text(values[0]);
  if (!text) return sqlite3_result_error_nomem(call);
  sqlite3_result_blob(call, text, sqlite3_value_bytes(values[0]), SQLITE_TRANSIENT);
}

void theOneNode(sqlite3_context *call, int, sqlite3_value **) {
  sqlite3_result_int(call, 0);
}

}  // namespace

// A text for which SQLite has no memory counts as no gap, so that numberOfMoment goes on to its
// own null check and reports the shortage.
bool isGap(sqlite3_value *value) {
  const int type = sqlite3_value_type(value);
  if (type != SQLITE_TEXT) return type == SQLITE_NULL;
  const char *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
  return text && isBlank(text);
}

// Copies texts and blobs, because SQLite lends them only for a while. It can throw std::bad_alloc,
// so callers that SQLite runs must catch.
Value valueOf(sqlite3_value *value) {
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      return static_cast<int64_t>(sqlite3_value_int64(value));
    case SQLITE_FLOAT:
      return sqlite3_value_double(value);
    case SQLITE_TEXT:
      return std::string(textIn(value));
    case SQLITE_BLOB: {
      const std::string_view bytes = blobIn(value);
      const auto *const first = reinterpret_cast<const unsigned char *>(bytes.data());
      return Blob(first, first + bytes.size());
    }
    default:
      return {};
  }
}

void answer(sqlite3_context *call, const Value &value) {
  struct Answer {
    sqlite3_context *call;
    void operator()(std::monostate) const { sqlite3_result_null(call); }
    void operator()(int64_t number) const { sqlite3_result_int64(call, number); }
    void operator()(double number) const { sqlite3_result_double(call, number); }
    void operator()(const std::string &text) const {
      // SQLITE_TRANSIENT makes SQLite copy the bytes at once: in callFunction the value is a
      // temporary that is gone when the call returns.
      sqlite3_result_text64(call, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
    }
    // A null pointer would answer NULL for an empty blob.
    void operator()(const Blob &bytes) const {
      sqlite3_result_blob64(call, bytes.empty() ? reinterpret_cast<const unsigned char *>("") : bytes.data(),
                            bytes.size(), SQLITE_TRANSIENT);
    }
  };
  std::visit(Answer{call}, value);
}

// Promises SQLite nothing about equal arguments giving equal answers, unlike
// defineServerFunctions, since a program's function may depend on anything.
void defineFunction(sqlite3 *database, const std::string &name, int argumentCount,
                    Database::Function function) {
  auto *kept = new Database::Function(std::move(function));
  const auto drop = [](void *old) { delete static_cast<Database::Function *>(old); };
  // SQLite drops the function itself, also when it refuses it.
  if (sqlite3_create_function_v2(database, name.c_str(), argumentCount, SQLITE_UTF8, kept, callFunction,
                                 nullptr, nullptr, drop)) {
    throw failureOf(database);
  }
}

void defineServerFunctions(sqlite3 *database) {
  static constexpr struct {
    const char *name;
    void (*function)(sqlite3_context *, int, sqlite3_value **);
  } functions[] = {
      {"DAYS", numberOfMoment<days, &Moment::hasDate>},
      {"MIDNIGHT_SECONDS", numberOfMoment<midnightSeconds, &Moment::hasTime>},
      {"HOUR", numberOfMoment<partOf<&TIMESTAMP_STRUCT::hour>, &Moment::hasTime>},
      {"MINUTE", numberOfMoment<partOf<&TIMESTAMP_STRUCT::minute>, &Moment::hasTime>},
      {"SECOND", numberOfMoment<partOf<&TIMESTAMP_STRUCT::second>, &Moment::hasTime>},
      {"FLOAT", asFloat},
      {"DIGITS", asDigits},
      {"BLOB", asBlob},
      {"TIMESTAMP", asItIs},
      {"DBCLOB", asItIs},
      {"NODENUMBER", theOneNode},
  };
  const int flags = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS;
  // Each is registered for exactly one argument, which is why the callbacks read values[0] without
  // looking at the count.
  for (const auto &[name, function] : functions) {
    if (sqlite3_create_function_v2(database, name, 1, flags, nullptr, function, nullptr, nullptr, nullptr))
      throw failureOf(database);
  }
}

}  // namespace hrx
