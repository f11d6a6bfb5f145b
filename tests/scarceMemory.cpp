/*
 * Puts the global allocation functions on malloc and free, and lets a living ScarceMemory, found
 * by a pointer of the thread's own, count that thread's allocations and refuse those it names.
 */
#include "scarceMemory.h"

#include <cstdlib>
#include <new>

namespace {
thread_local ScarceMemory *scarce = nullptr;

bool isRefused() {
  if (!scarce) return false;
  // Counted even when failing is negative, so such an object just measures how many allocations a
  // piece of code makes.
  const long number = scarce->allocations++;
  if (scarce->failing < 0) return false;
  return scarce->way == ScarceMemory::STAYS_AWAY ? number >= scarce->failing : number == scarce->failing;
}
}  // namespace

ScarceMemory::ScarceMemory(long number, Way how) : failing(number), way(how) {
  scarce = this;
}
ScarceMemory::~ScarceMemory() {
  scarce = nullptr;
}

void *operator new(size_t size) {
  if (void *memory = isRefused() ? nullptr : std::malloc(size)) return memory;
  // The handler gets one call, and its return leads to the throw, not to another try.
  if (const std::new_handler handler = std::get_new_handler()) handler();
  throw std::bad_alloc();
}
void *operator new(size_t size, const std::nothrow_t &) noexcept {
  return isRefused() ? nullptr : std::malloc(size);
}
void operator delete(void *memory) noexcept {
  std::free(memory);
}
void operator delete(void *memory, size_t) noexcept {
  std::free(memory);
}

// A start of the XML library that is tried again forgets a few bytes of the first try.
extern "C" [[gnu::visibility("default")]] const char *__lsan_default_suppressions() {
  return "leak:XMLInitializer::initializeEncodingValidator";
}
