// The log files that people may choose from SQL: those right in the temporary directory whose names end in ".log".
// No other file of the server's account can be made or written that way.
//
// Anybody can plant a link or a pipe under such a name. So QRVULogFile always takes it for a WELL_KNOWN one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "export.h"

// The path of such a file, whose name may come without the directory; nothing for any other file.
QRV_EXPORT std::optional<std::string> qrvSharedLog(std::string_view name);
