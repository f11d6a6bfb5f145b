/*
 * Builds the text of a row by appending to a single string: the start tag, an element for each
 * name and value, the end tag. With an odd number of arguments the first is a record from an
 * earlier call, which gives up its end tag so that the new columns follow its own. Names and texts
 * are escaped as they go in.
 */
#include "record.h"

#include "number.h"

namespace hrx {
namespace {

constexpr std::string_view startTag = "<row>", endTag = "</row>";

// An empty result means that the character stands for itself.
std::string_view entityOf(char character) {
  switch (character) {
    case '&':
      return "&amp;";
    case '<':
      return "&lt;";
    case '>':
      return "&gt;";
    case '\'':
      return "&apos;";
    case '"':
      return "&quot;";
    default:
      return {};
  }
}

void appendEscaped(std::string &record, std::string_view text) {
  for (const char character : text) {
    const std::string_view entity = entityOf(character);
    if (entity.empty()) {
      record += character;
    } else {
      record += entity;
    }
  }
}

void appendColumn(std::string &record, const std::string &name, const Value &value) {
  record += "<column name=\"";
  appendEscaped(record, name);
  // NULL is marked by an attribute, since an element without content already stands for a text of
  // length 0.
  if (std::holds_alternative<std::monostate>(value)) {
    record += "\" null=\"true\"/>";
    return;
  }
  record += "\">";
  if (const auto *whole = std::get_if<int64_t>(&value)) {
    appendNumber(record, *whole);
  } else if (const auto *real = std::get_if<double>(&value)) {
    appendNumber(record, *real);
  } else if (const auto *text = std::get_if<std::string>(&value)) {
    appendEscaped(record, *text);
  } else {
    throw DatabaseError("42804", "The value of \"" + name + "\" must be a text or a number.");
  }
  record += "</column>";
}

// Looks at both ends only; the columns between them are kept as they are, not escaped again. The
// result is a view into the argument, which must outlive it.
std::string_view withoutEndTag(const Value &record) {
  const auto *text = std::get_if<std::string>(&record);
  if (!text || !text->starts_with(startTag) || !text->ends_with(endTag))
    throw DatabaseError("42884", "qrv_record takes a value for each name.");
  return std::string_view(*text).substr(0, text->size() - endTag.size());
}

}  // namespace

std::string recordText(std::span<const Value> arguments) {
  constexpr size_t usualColumn = 48;  // bytes
  // A name without its value also makes the count odd: for 'AGE', 31, 'JOB' the text AGE is taken
  // for a record and refused.
  const bool continues = arguments.size() % 2 != 0;
  std::string record(continues ? withoutEndTag(arguments.front()) : startTag);
  record.reserve(record.size() + (arguments.size() / 2 + 1) * usualColumn);
  // The start at 0 or 1 leaves an even number of arguments, so i + 1 stays in range.
  for (size_t i = continues ? 1 : 0; i < arguments.size(); i += 2) {
    const auto *name = std::get_if<std::string>(&arguments[i]);
    if (!name)
      throw DatabaseError("42804", "Argument " + std::to_string(i + 1) + " of qrv_record must be a name.");
    appendColumn(record, *name, arguments[i + 1]);
  }
  record += endTag;
  return record;
}

}  // namespace hrx
