// Lets allocations of the calling thread fail as the system's allocator does: by way of the new-handler.
#pragma once

struct ScarceMemory {
  enum Way { FAILS_ONCE, STAYS_AWAY };

  // From now on, for as long as this object lives, the allocation with this number fails; the first is 0.
  explicit ScarceMemory(long number = -1, Way how = FAILS_ONCE);
  ~ScarceMemory();

  long failing;
  Way way;
  long allocations = 0;  // so far
};
