// What people call the items. The model shows these names beside the values, and item constraints use them.
#pragma once

#include <unordered_map>

#include "ItemHash.h"
#include "export.h"

class QRVDNameMapping;

namespace assoc {

class QRV_EXPORT Names {
public:
  Names() = default;
  explicit Names(const ItemHash &items) : ivNames(items.gen_map()) {}  // each item is called by its key
  Names(const Names &) = delete;

  int32_t size() const { return static_cast<int32_t>(ivNames.size()); }  // one more than the highest id
  const char *get_name(Item id) const;                                   // null for none
  const char *operator[](Item id) const { return get_name(id); }
  Item lookup(std::string_view name) const;  // the lowest id of that name, or NoItem

  int64_t memUsed() const;
  void display() const;  // in the trace

protected:
  std::vector<std::string> ivNames;  // by id; empty: none

private:
  mutable std::unordered_map<std::string_view, Item> ivIds;  // made by the first lookup
};

// The names from name mappings. The first that is given for an item counts; an item without one is called by
// its value.
class QRV_EXPORT NumName : public Names {
public:
  struct Mapping {
    const QRVDNameMapping *mapping;
    int32_t level;  // of the items that it names
  };
  // With withItemId the key stands before the name: "0@A12 Apples". A negative rc has been raised.
  NumName(short &rc, const ItemHash &items, std::span<const Mapping> mappings, bool withItemId);

  // The names of the count items that have a number in the model; map gives that by id, or -1.
  std::vector<QRVString> newNameMap(std::span<const int32_t> map, int32_t count) const;

private:
  short readNameMapping(const Mapping &mapping, const ItemHash &items, bool withItemId);
};

}  // namespace assoc
