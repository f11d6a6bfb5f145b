// Lets allocations of the calling thread fail, to see what becomes of the work that they interrupt.
#pragma once

#include <new>

// What the system's new-handler throws is derived from std::bad_alloc, too.
struct MemoryException : std::bad_alloc {};

// How many allocations succeed from now on; negative: as many as wanted.
extern thread_local long allocationsLeft;
