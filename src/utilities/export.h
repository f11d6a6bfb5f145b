// What a library shows to the others. Exceptions that cross a library border and shared static members must
// carry it too, or a catch in the other library does not match.
#pragma once

#define QRV_EXPORT __attribute__((visibility("default")))
