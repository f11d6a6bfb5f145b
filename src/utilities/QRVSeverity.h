// How bad a message is. The same value travels as the status code of operations: callers stop at a negative one.
#pragma once

enum QRVSeverity : short { QRV_INFORMATION = 0, QRV_WARNING = 1, QRV_ERROR = -2, QRV_SEVERE = -3 };
