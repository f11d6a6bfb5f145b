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
constexpr size_t largePage = 2 * MiB;

// Chunks grow with the result: the next one is as large as all before it, within these limits. Small results
// stay in memory whatever the limit says.
constexpr size_t smallestChunk = 16 << 10, largestChunk = 2 * largePage;
constexpr size_t smallestChunkInFile = MiB, largestChunkInFile = 64 * MiB;

std::atomic<size_t> bytesInMemory = 0;

size_t roundedUp(size_t size, size_t unit) {
  return (size + unit - 1) / unit * unit;
}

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
  const bool isInFile = ivTotal + size > smallestChunkInFile && bytesInMemory + size > ivLimit;
  ivChunks.push_back(
      isInFile ? chunkInFile(std::max(size, std::clamp(ivTotal, smallestChunkInFile, largestChunkInFile)))
               : chunkInMemory(std::max(size, std::clamp(ivTotal, smallestChunk, largestChunk))));
  ivNext = ivChunks.back().get();
  ivFree = ivChunks.back().get_deleter().size;
  ivTotal += ivFree;
}

// Large chunks lie in large pages: to touch thousands of small ones for the first time takes longer than to
// fill them.
Storage::Chunk Storage::chunkInMemory(size_t size) {
  const bool isLarge = size >= largePage;
  if (isLarge) size = roundedUp(size, largePage);
  void *const memory = isLarge ? std::aligned_alloc(largePage, size) : std::malloc(size);
  if (!memory) throw std::bad_alloc();
  if (isLarge) madvise(memory, size, MADV_HUGEPAGE);
  bytesInMemory += size;
  return {static_cast<char *>(memory), Release{size, false}};
}

Storage::Chunk Storage::chunkInFile(size_t size) {
  if (ivFile < 0) ivFile = temporaryFile();
  size = roundedUp(size, MiB);  // mappings begin at whole pages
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
