/*
 * Reads dates and times from text and writes them back. A Reader eats the text from the front:
 * momentOf decides from its shape whether a date comes first, lets readDate and readTime fill the
 * structure, and accepts what is left only if it is a time zone. The calendar work of checking a
 * date and numbering a day rests on std::chrono.
 */
#include "moment.h"

#include <chrono>
#include <cstdio>

namespace hrx {

namespace {

// A step that fails consumes nothing and leaves its output alone, so a caller may try another
// reading at the same place.
class Reader {
public:
  explicit Reader(std::string_view text) : rest(text) {}

  // A number of exactly this many digits.
  template <class Number>
  bool number(size_t digits, Number &value) {
    if (rest.size() < digits) return false;
    unsigned read = 0;
    for (const char c : rest.substr(0, digits)) {
      if (c < '0' || c > '9') return false;
      read = read * 10 + static_cast<unsigned>(c - '0');
    }
    value = static_cast<Number>(read);
    rest.remove_prefix(digits);
    return true;
  }

  bool oneOf(std::string_view characters) {
    if (rest.empty() || characters.find(rest.front()) == std::string_view::npos) return false;
    rest.remove_prefix(1);
    return true;
  }

  std::string_view rest;
};

std::chrono::year_month_day dateOf(const TIMESTAMP_STRUCT &value) {
  return {std::chrono::year(value.year), std::chrono::month(value.month), std::chrono::day(value.day)};
}

// The calendar has the last word: 2001-02-29 has the right digits and is still refused.
bool readDate(Reader &text, TIMESTAMP_STRUCT &value) {
  return text.number(4, value.year) && text.oneOf("-") && text.number(2, value.month) && text.oneOf("-") &&
         text.number(2, value.day) && dateOf(value).ok();
}

// The fraction has up to nine digits; 24:00:00 is the end of a day.
bool readTime(Reader &text, TIMESTAMP_STRUCT &value) {
  if (!(text.number(2, value.hour) && text.oneOf(":.") && text.number(2, value.minute))) return false;
  // Seconds may be missing, but a separator behind the minutes demands them: "10:11" is good,
  // "10:11:" is not.
  if (text.oneOf(":.") && !text.number(2, value.second)) return false;
  if (text.oneOf(".")) {
    uint32_t digit = 0;
    // Fractions count in billionths: ".12" adds 100000000 and 20000000. A tenth digit stays unread
    // and is then refused as no zone.
    for (uint32_t unit = 100'000'000; unit != 0 && text.number(1, digit); unit /= 10)
      value.fraction += digit * unit;
  }
  const bool isEndOfDay = value.hour == 24 && value.minute == 0 && value.second == 0 && value.fraction == 0;
  return (value.hour < 24 || isEndOfDay) && value.minute < 60 && value.second < 60;
}

// "Z", "UTC", or the distance from it: "+02:00", "+0200" or "+02".
bool isZone(std::string_view text) {
  Reader zone(text);
  while (zone.oneOf(" ")) continue;
  if (zone.rest == "Z" || zone.rest == "z" || zone.rest == "UTC") return true;
  unsigned hours = 0, minutes = 0;
  if (!zone.oneOf("+-") || !zone.number(2, hours)) return false;
  // Anything left behind the hours must be minutes, with or without a colon; "+02:" therefore
  // fails.
  const bool hasMinutes = zone.oneOf(":") || !zone.rest.empty();
  if (hasMinutes && !zone.number(2, minutes)) return false;
  return zone.rest.empty() && hours <= 14 && minutes < 60;
}

}  // namespace

std::optional<Moment> momentOf(std::string_view text) {
  // For an empty or wholly blank text the search gives npos, and npos + 1 is 0: the text becomes
  // empty and readTime refuses it.
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  Moment moment;
  Reader reader(text);
  // A hyphen in fifth place tells "2001-02-03" from "10:11:12".
  moment.hasDate = text.size() > 4 && text[4] == '-';
  if (moment.hasDate && !readDate(reader, moment.value)) return std::nullopt;
  moment.hasTime = !moment.hasDate || reader.oneOf(" T-");
  if (moment.hasTime && !readTime(reader, moment.value)) return std::nullopt;
  if (reader.rest.empty()) return moment;
  // Behind a mere "08:00", "-12:00" is no zone: these are opening hours.
  const bool isRange =
      text.size() - reader.rest.size() == 5 && reader.rest.find('-') != std::string_view::npos;
  // A zone needs a time before it, so "2001-02-03Z" is refused.
  if (!moment.hasTime || isRange || !isZone(reader.rest)) return std::nullopt;
  return moment;
}

std::string textOf(const TIMESTAMP_STRUCT &value) {
  char text[64];
  // Billionths are cut to millionths, not rounded: 123456789 is written as 123456.
  std::snprintf(text, sizeof text, "%04d-%02u-%02u %02u:%02u:%02u.%06u", value.year, value.month, value.day,
                value.hour, value.minute, value.second, value.fraction / 1000);
  return text;
}

// The value must hold a valid date. 2001-02-03 gives 730519.
int64_t dayNumber(const TIMESTAMP_STRUCT &value) {
  using namespace std::chrono;
  return (sys_days(dateOf(value)) - sys_days(year(1) / January / 1)).count() + 1;
}

}  // namespace hrx
