// The thirteen parts of the system that raise messages and write trace lines. The numbers travel in catalogs,
// error tables and settings; they never change.
#pragma once

#include <cstdint>

enum QRV_Component : int {
  QRV_ALL_COMPONENTS = -2,  // accepted only where trace components are switched on and off
  QRV_NO_COMPONENT = -1,    // likewise
  QRV_UTILITIES = 0,
  QRV_DATA_ACCESS = 1,
  QRV_PROCESSING_LIBRARY = 2,
  QRV_KERNEL = 3,
  QRV_STATISTICS = 4,
  QRV_ENVIRONMENT_LAYER = 5,
  QRV_CLIENT_SERVER = 6,
  QRV_CLASS_LIBRARY = 7,
  QRV_CALL_LEVEL_INTERFACE = 8,
  QRV_RESULT = 9,
  QRV_USER_INTERFACE = 10,
  QRV_SCORING = 11,
  QRV_MODELING = 12,
  QRV_COMPONENT_COUNT = 13
};

// The numbers of messages. QRVMessages.h names them; who only hands one on need not see them all.
namespace msg {
enum Number : int32_t;
}
