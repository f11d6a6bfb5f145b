/*
 * Translates between SQL values and the raw bytes that a routine reads and writes. memoryOf checks
 * and lays out an input. For a result, roomFor prepares memory before the call and resultIn reads
 * it afterwards; both must get the same parameter and room, since the memory itself does not
 * record its size. NULL leaves no trace in the bytes, so the caller has to keep it in an
 * indicator.
 */
#include "argumentMemory.h"

#include <cstring>
#include <limits>
#include <utility>

namespace hrx {
namespace {

constexpr size_t callIdLength = 19;
constexpr size_t clobHead = sizeof(uint32_t);

// Left as it comes: most of the room for a long text is never touched.
ArgumentMemory reserve(size_t size) {
  return std::make_unique_for_overwrite<char[]>(size);
}

// Copies the bytes of the number, so the memory is exactly as long as the type: 2 bytes for an
// int16_t, 8 for a double.
template <typename Number>
ArgumentMemory holding(Number number) {
  ArgumentMemory memory = reserve(sizeof number);
  std::memcpy(memory.get(), &number, sizeof number);
  return memory;
}

template <typename Number>
Number numberIn(const ArgumentMemory &memory) {
  Number number;
  std::memcpy(&number, memory.get(), sizeof number);
  return number;
}

[[noreturn]] void fail(const Parameter &parameter, const std::string &expected) {
  throw DatabaseError("42804", "The argument \"" + parameter.name + "\" must be " + expected + ".");
}

// The value as one of the types that the database knows; an empty or zero one for NULL.
template <typename Type>
Type valueAs(const Parameter &parameter, const Value &value, const std::string &expected) {
  // NULL passes for every type, so the checks in the callers must accept an empty or zero value.
  if (std::holds_alternative<std::monostate>(value)) return Type();
  // Only the very type that the value holds matches; an int64_t is not found as a double.
  if (const Type *found = std::get_if<Type>(&value)) return *found;
  fail(parameter, expected);
}

template <typename Number>
ArgumentMemory integer(const Parameter &parameter, const Value &value) {
  const auto number = valueAs<int64_t>(parameter, value, "an integer");
  // Compared before the cast, which would change the number silently: 40000 for a SMALLINT fails
  // with "between -32768 and 32767".
  if (!std::in_range<Number>(number)) {
    fail(parameter, "between " + std::to_string(std::numeric_limits<Number>::min()) + " and " +
                        std::to_string(std::numeric_limits<Number>::max()));
  }
  return holding(static_cast<Number>(number));
}

}  // namespace

ArgumentMemory memoryOf(const Parameter &parameter, const Value &value) {
  switch (parameter.type) {
    case ParameterType::Varchar: {
      const auto text = valueAs<std::string>(parameter, value, "a text");
      // The routine finds the end of the text by its zero byte, so one inside would cut off the
      // rest.
      if (text.find('\0') != std::string::npos) fail(parameter, "a text without zero bytes");
      ArgumentMemory memory = reserve(text.size() + 1);
      std::memcpy(memory.get(), text.c_str(), text.size() + 1);
      return memory;
    }
    case ParameterType::Clob: {
      const auto text = valueAs<std::string>(parameter, value, "a text");
      const auto length = static_cast<uint32_t>(text.size());
      ArgumentMemory memory = reserve(clobHead + length);
      // The length does not count its own 4 bytes: "abc" takes 7 bytes, begins with the number 3
      // and has no zero byte at its end.
      std::memcpy(memory.get(), &length, clobHead);
      std::memcpy(memory.get() + clobHead, text.data(), length);
      return memory;
    }
    case ParameterType::CallId: {
      auto id = valueAs<Blob>(parameter, value, "a binary value");
      // NULL has become an empty Blob here. It is spared the check, and resize then fills it up
      // with 19 zeros.
      if (!std::holds_alternative<std::monostate>(value) && id.size() != callIdLength) {
        fail(parameter, std::to_string(callIdLength) + " bytes long");
      }
      id.resize(callIdLength);
      ArgumentMemory memory = reserve(callIdLength);
      std::memcpy(memory.get(), id.data(), callIdLength);
      return memory;
    }
    case ParameterType::Integer:
      return integer<int32_t>(parameter, value);
    case ParameterType::SmallInt:
      return integer<int16_t>(parameter, value);
    case ParameterType::Double:
      // Whole numbers suit a DOUBLE too, but valueAs<double> would refuse them, so they are
      // converted first.
      if (const auto *whole = std::get_if<int64_t>(&value)) return holding(static_cast<double>(*whole));
      return holding(valueAs<double>(parameter, value, "a number"));
  }
  return nullptr;
}

ArgumentMemory roomFor(const Parameter &parameter, uint32_t room) {
  switch (parameter.type) {
    case ParameterType::Clob: {
      ArgumentMemory memory = reserve(clobHead + room);
      // Tells the routine how many bytes it may write behind the head; it puts the length of its
      // result in the same place.
      std::memcpy(memory.get(), &room, clobHead);
      return memory;
    }
    case ParameterType::Varchar: {
      ArgumentMemory memory = reserve(room);
      // A routine that writes nothing leaves an empty text. This needs a room of at least 1.
      memory[0] = '\0';
      return memory;
    }
    default:
      return std::make_unique<char[]>(callIdLength);  // zeros, enough for every short type
  }
}

Value resultIn(const ArgumentMemory &memory, const Parameter &parameter, uint32_t room) {
  switch (parameter.type) {
    case ParameterType::Varchar:
      // The search for the zero byte stops at the end of the room, so a text that fills it
      // completely is still read within bounds.
      return std::string(memory.get(), strnlen(memory.get(), room));
    case ParameterType::Clob: {
      const auto length = numberIn<uint32_t>(memory);
      // The length comes from the routine and is checked before the copy: with a room of 100, a
      // claim of 101 would read past the memory.
      if (length > room) {
        throw DatabaseError("39000", "The result \"" + parameter.name + "\" is longer than its room.");
      }
      return std::string(memory.get() + clobHead, length);
    }
    case ParameterType::CallId:
      return Blob(memory.get(), memory.get() + callIdLength);
    case ParameterType::Integer:
      // Value keeps integers in 64 bits; widening preserves the sign.
      return int64_t{numberIn<int32_t>(memory)};
    case ParameterType::SmallInt:
      return int64_t{numberIn<int16_t>(memory)};
    case ParameterType::Double:
      return numberIn<double>(memory);
  }
  return {};
}

}  // namespace hrx
