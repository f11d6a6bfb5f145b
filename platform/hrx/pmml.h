// A mining model as text that people can read: the function pmml of the server process.
#pragma once

#include <string>
#include <string_view>

namespace hrx {

// The PMML document of a model in UTF-8, an element a line. The bytes are what lies in a model column: a stored
// model or a plain document. Throws DatabaseError for anything else, and for a text above that many bytes.
std::string readablePMML(std::string_view model, size_t longestText);

}  // namespace hrx
