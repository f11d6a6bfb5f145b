#include "storage.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <string>

#include "database.h"

namespace hrx {

namespace {

constexpr size_t MiB = 1 << 20;
constexpr size_t smallestChunk = 16 << 10;
constexpr size_t largePage = 2 * MiB;
constexpr size_t largestChunk = 2 * largePage;
// The operating system allows a process some ten thousand mappings.
constexpr size_t smallestChunkInFile = 64 * MiB;

std::atomic<size_t> bytesInMemory = 0;

size_t memoryLimit() {
  size_t limit = 256;
  if (const char *setting = std::getenv("HRX_RESULT_MEMORY")) {
    std::from_chars(setting, setting + std::strlen(setting), limit);
  }
  return limit * MiB;
}

int temporaryFile() {
  const char *folder = std::getenv("TMPDIR");
  std::string name = std::string(folder && *folder ? folder : "/tmp") + "/hrxXXXXXX";
  const int file = mkostemp(name.data(), O_CLOEXEC);
  if (file < 0)
    throw DatabaseError("58030",
                        "No temporary file can be made: " + name + ": " + std::strerror(errno) + ".");
  unlink(name.c_str());
  return file;
}

}  // namespace

Storage::Storage() : ivLimit(memoryLimit()) {}

Storage::~Storage() {
  if (ivFile >= 0) close(ivFile);
}

void Storage::Release::operator()(char *memory) const {
  if (isMapped) {
    munmap(memory, size);
  } else {
    std::free(memory);
    bytesInMemory -= size;
  }
}

void Storage::addChunk(size_t size) {
  size = std::max(size, std::clamp(ivTotal, smallestChunk, largestChunk));
  if (size > largePage) size = (size + largePage - 1) / largePage * largePage;
  if (bytesInMemory + size > ivLimit) {
    size = std::max((size + MiB - 1) / MiB * MiB, smallestChunkInFile);  // mappings begin at whole pages
    ivChunks.push_back(chunkInFile(size));
  } else {
    ivChunks.push_back(chunkInMemory(size));
    bytesInMemory += size;
  }
  ivNext = ivChunks.back().get();
  ivFree = size;
  ivTotal += size;
}

// Large chunks lie in large pages: to touch ten thousands of small ones for the first time takes longer than
// to fill them.
Storage::Chunk Storage::chunkInMemory(size_t size) {
  const bool isLarge = size >= largePage;
  void *const memory = isLarge ? std::aligned_alloc(largePage, size) : std::malloc(size);
  if (!memory) throw std::bad_alloc();
  if (isLarge) madvise(memory, size, MADV_HUGEPAGE);
  return {static_cast<char *>(memory), Release{size, false}};
}

Storage::Chunk Storage::chunkInFile(size_t size) {
  if (ivFile < 0) ivFile = temporaryFile();
  // Without blocks of its own the file would end the process when the disk runs full.
  const int error = posix_fallocate(ivFile, static_cast<off_t>(ivFileSize), static_cast<off_t>(size));
  if (error)
    throw DatabaseError("58030", std::string("A temporary file cannot grow: ") + std::strerror(error) + ".");
  void *const memory =
      mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, ivFile, static_cast<off_t>(ivFileSize));
  if (memory == MAP_FAILED) throw std::bad_alloc();
  ivFileSize += size;
  return {static_cast<char *>(memory), Release{size, true}};
}

}  // namespace hrx
