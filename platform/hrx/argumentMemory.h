// The memory of one argument, as a routine reads it or leaves its result there:
//
//   VARCHAR               the text and a zero byte
//   CLOB, mining value    its length in 32 bits, then that many bytes; a result begins as the length of its room
//   CALLID                19 bytes
//   INTEGER, SMALLINT     32 and 16 bits
//   DOUBLE                64 bits
//
// Only its null indicator tells a NULL: the memory holds an empty text or zeros then.
#pragma once

#include <memory>

#include "database.h"
#include "routines.h"

namespace hrx {

using ArgumentMemory = std::unique_ptr<char[]>;

// An input. Throws DatabaseError when the value does not suit the parameter.
ArgumentMemory memoryOf(const Parameter &parameter, const Value &value);

// Memory for a result. For a text, room tells its bytes.
ArgumentMemory roomFor(const Parameter &parameter, uint32_t room);

// The result that a routine left in its room. Throws DatabaseError when it claims more than there was.
Value resultIn(const ArgumentMemory &memory, const Parameter &parameter, uint32_t room);

}  // namespace hrx
