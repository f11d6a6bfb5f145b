// How the failure of a file operation becomes a message. All return -2.
#pragma once

#include <string>

#include "QRVMsg.h"

// With the name of the file and errno, as in 0x001c.
short qrvRaiseWithErrno(msg::Number message, const std::string &fileName);
// The failure that QRVUFile has kept.
short qrvRaiseFileError();
