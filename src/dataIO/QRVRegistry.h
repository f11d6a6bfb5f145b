// Keyword texts call functions, predicates, discretizations and value mappings by name. For each kind the process
// has one registry, which any thread may use. It owns nothing: an entry is found for as long as it lives.
#pragma once

#include <algorithm>
#include <mutex>
#include <thread>
#include <vector>

#include "QRVString.h"

template <class Entry>
class QRVRegistry {
public:
  // A name that is taken either stays with its entry, and the answer is false, or goes to the new one while that
  // lives. Such an entry is found on its own thread only: others may use the same name at the same time.
  enum IfTaken { KEEP, HIDE };
  static bool add(const QRVString &name, Entry &entry, IfTaken ifTaken = KEEP) {
    const std::lock_guard lock(cvMutex);
    if (ifTaken == KEEP && newest(name)) return false;
    all().push_back({name, &entry, ifTaken == HIDE ? std::this_thread::get_id() : std::thread::id()});
    return true;
  }
  static void remove(const Entry &entry) noexcept {
    const std::lock_guard lock(cvMutex);
    if (cvAll) std::erase_if(*cvAll, [&](const Named &named) { return named.entry == &entry; });
  }

  static Entry *find(const QRVString &name) {  // null: none
    const std::lock_guard lock(cvMutex);
    return newest(name);
  }
  static std::vector<QRVString> names() {  // the oldest first
    const std::lock_guard lock(cvMutex);
    std::vector<QRVString> found;
    for (const Named &named : all()) found.push_back(named.name);
    return found;
  }

private:
  struct Named {
    QRVString name;
    Entry *entry;
    std::thread::id thread;  // none: all of them
  };
  static std::vector<Named> &all() {
    if (!cvAll) cvAll = new std::vector<Named>;
    return *cvAll;
  }
  static Entry *newest(const QRVString &name) {
    const auto isMeant = [&, own = std::this_thread::get_id()](const Named &named) {
      return named.name == name && (named.thread == own || named.thread == std::thread::id());
    };
    const auto found = std::find_if(all().rbegin(), all().rend(), isMeant);
    return found == all().rend() ? nullptr : found->entry;
  }

  static inline std::mutex cvMutex;
  static inline std::vector<Named> *cvAll = nullptr;  // never destroyed: static entries leave at the very end
};
