// How a document lies in memory: records that point to each other, in one store that only grows and is freed
// at once. What an edit removes or replaces keeps its place until then.
#pragma once

#include <algorithm>
#include <memory_resource>

#include "DOM_Node.h"

struct DOM_Record {
  DOM_NodeType type;
  std::u16string_view name = {}, value = {};
  std::span<DOM_Attribute> attributes = {};
  DOM_Record *parent = nullptr, *firstChild = nullptr, *lastChild = nullptr, *nextSibling = nullptr;

  // The record that follows in document order, among those below top; null at the end.
  DOM_Record *following(const DOM_Record *top) {
    if (firstChild) return firstChild;
    DOM_Record *record = this;
    while (record != top && !record->nextSibling) record = record->parent;
    return record == top ? nullptr : record->nextSibling;
  }
};

// The record of the document node, with the store of all other records and texts.
class DOM_Store : public DOM_Record {
public:
  DOM_Store() : DOM_Record{DOM_DOCUMENT} {}

  // Adds a record below another: in front of a child of it, or as its last child.
  DOM_Record *insert(DOM_Record *below, const DOM_Record &content, DOM_Record *before = nullptr) {
    auto *record = new (ivMemory.allocate(sizeof(DOM_Record), alignof(DOM_Record))) DOM_Record(content);
    DOM_Record *previous = before ? previousOf(before) : below->lastChild;
    record->parent = below;
    record->nextSibling = before;
    if (previous) {
      previous->nextSibling = record;
    } else {
      below->firstChild = record;
    }
    if (!before) below->lastChild = record;
    return record;
  }

  // The record stays whole, with all below it.
  void remove(DOM_Record *record) {
    DOM_Record *previous = previousOf(record), *above = record->parent;
    if (previous) {
      previous->nextSibling = record->nextSibling;
    } else {
      above->firstChild = record->nextSibling;
    }
    if (!record->nextSibling) above->lastChild = previous;
    record->parent = record->nextSibling = nullptr;
  }

  std::u16string_view keep(std::u16string_view text) {
    if (text.empty()) return {};
    auto *copy =
        static_cast<char16_t *>(ivMemory.allocate(text.size() * sizeof(char16_t), alignof(char16_t)));
    std::copy(text.begin(), text.end(), copy);
    return {copy, text.size()};
  }

  std::span<DOM_Attribute> makeAttributes(size_t count) {
    if (count == 0) return {};
    auto *first = static_cast<DOM_Attribute *>(
        ivMemory.allocate(count * sizeof(DOM_Attribute), alignof(DOM_Attribute)));
    std::uninitialized_value_construct_n(first, count);
    return {first, count};
  }

private:
  static DOM_Record *previousOf(const DOM_Record *record) {
    DOM_Record *previous = nullptr;
    for (DOM_Record *next = record->parent->firstChild; next != record; next = next->nextSibling)
      previous = next;
    return previous;
  }

  std::pmr::monotonic_buffer_resource ivMemory;
};
