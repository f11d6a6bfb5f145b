#include "scarceMemory.h"

#include <cstdlib>

thread_local long allocationsLeft = -1;

void *operator new(size_t size) {
  if (allocationsLeft == 0) throw MemoryException();
  if (allocationsLeft > 0) --allocationsLeft;
  if (void *memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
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
