// A chunk of training records on their way from the data into the attribute lists.
#pragma once

#include <atomic>

#include "AttArray.h"
#include "DataVector.h"

class QRV_EXPORT DataArray {
public:
  DataArray(const QRVDTreeFeatures &features, TreeGlobal &global, long capacity)
      : ivFeatures(features), ivGlobal(global), ivCapacity(capacity) {}

  // Reads the next records in the place of those that it has, each with the probability fraction, and reports
  // each hundredth of the data. True at the end of the data, which is rewound then, and with a negative rc.
  bool fill(short &rc, float fraction);
  long count() const { return ivCount; }
  // Appends the records to the lists, of which each belongs to the feature at its position, and counts them
  // in the statistics of all features.
  short distribute(std::span<const std::unique_ptr<AttArray>> lists);

  // All builds of a process draw their samples from one sequence, of numbers from 0 to below 1.
  static double draw();
  static std::atomic<uint32_t> _rand;

private:
  const QRVDTreeFeatures &ivFeatures;
  TreeGlobal &ivGlobal;
  long ivCapacity, ivCount = 0;
  std::vector<float> ivValues;  // record after record
  long ivRecordsRead = 0;       // in all chunks, taken or not
};
