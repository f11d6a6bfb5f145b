// The engine's lines in the trace. Many are columns of a table, so they are made as printf makes them.
#pragma once

#include <string>

namespace assoc {

[[gnu::format(printf, 1, 2)]] std::string format(const char *pattern, ...);

// One line of the component "Kernel" at the basic level. No text is built while that is off.
[[gnu::format(printf, 1, 2)]] void trace(const char *pattern, ...);
bool isTracing();

}  // namespace assoc
