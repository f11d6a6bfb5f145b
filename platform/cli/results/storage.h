// Memory for results: it only grows, never moves and is given back as a whole.
//
// All results of the process together hold at most HRX_RESULT_MEMORY MiB (256 by default) in memory. What
// goes beyond lies in temporary files that have no name, mapped into memory: readers see no difference, and
// the operating system writes their pages out when it needs the room.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

namespace hrx {

class Storage {
public:
  Storage();
  ~Storage();
  Storage(Storage &&) = delete;

  // Room for this many bytes, aligned to 8. Throws DatabaseError when no file can take it.
  char *allocate(size_t size) {
    size = (size + 7) & ~size_t{7};
    if (size > ivFree) addChunk(size);
    char *const room = ivNext;
    ivNext += size;
    ivFree -= size;
    return room;
  }

private:
  struct Release {
    size_t size;
    bool isMapped;
    void operator()(char *memory) const;
  };
  using Chunk = std::unique_ptr<char, Release>;

  void addChunk(size_t size);
  static Chunk chunkInMemory(size_t size);
  Chunk chunkInFile(size_t size);

  std::vector<Chunk> ivChunks;
  char *ivNext = nullptr;
  size_t ivFree = 0;
  size_t ivLimit;
  size_t ivTotal = 0;
  int ivFile = -1;
  size_t ivFileSize = 0;
};

}  // namespace hrx
