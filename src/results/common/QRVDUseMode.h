// What a model is being used for. The numbers stand in text files and never change.
#pragma once

#include <cstdint>

enum QRV_UseMode : int32_t {
  QRV_BUILD_MODE = 0,  // also while a build tests its model with validation data
  QRV_TEST_MODE = 1,
  QRV_APPLY_MODE = 2,  // also of a prediction that was read from a document
};
