// Dates and times, which the database keeps as texts: "2001-02-03", "10:11:12" and "2001-02-03
// 10:11:12.123456".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "hrxcli.h"

namespace hrx {

struct Moment {
  bool hasDate = false;
  bool hasTime = false;
  TIMESTAMP_STRUCT value{};
};

// Reads a date, a time or both. Points may stand for the colons, and 'T' or '-' for the blank between date
// and time. A time zone may follow the time, and changes nothing: the date and the hour are those of the place where
// something happened, as they stand in the text. Nothing when the text is no valid date or time.
std::optional<Moment> momentOf(std::string_view text);

// The 26 characters of a timestamp.
std::string textOf(const TIMESTAMP_STRUCT &value);

// The number of the day, 0001-01-01 being 1.
int64_t dayNumber(const TIMESTAMP_STRUCT &value);

}  // namespace hrx
