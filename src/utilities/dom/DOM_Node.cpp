/*
 * Answers questions about a document tree through handles and carries out edits on it. Reading
 * goes through record(), which puts an empty record in place of a null handle, and at() turns a
 * neighbouring record into a handle with the same owner. Edits first test that the node belongs to
 * this document, then relink records or change attributes, taking new memory from the store.
 */
#include "DOM_Node.h"

#include <xercesc/util/XMLChar.hpp>

#include "DOM_Store.h"

// ---- Handles ----------------------------------------------------------------------------------------------

const DOM_Record &DOM_Node::record() const {
  static const DOM_Record nothing{DOM_NO_NODE};
  return ivRecord ? *ivRecord : nothing;
}

DOM_NodeType DOM_Node::getNodeType() const {
  return record().type;
}
std::u16string_view DOM_Node::getNodeName() const {
  return record().name;
}
std::u16string_view DOM_Node::getNodeValue() const {
  return record().value;
}

DOM_Node DOM_Node::at(DOM_Record *record) const {
  // The new pointer aims at another record but shares the owner of this handle, so a handle to a
  // single child keeps the whole document alive.
  return record ? DOM_Node(std::shared_ptr<DOM_Record>(ivRecord, record)) : DOM_Node();
}
DOM_Node DOM_Node::getParentNode() const {
  return at(record().parent);
}
DOM_Node DOM_Node::getFirstChild() const {
  return at(record().firstChild);
}
DOM_Node DOM_Node::getNextSibling() const {
  return at(record().nextSibling);
}

DOM_NodeList DOM_Node::getElementsByTagName(std::u16string_view name) const {
  DOM_NodeList found;
  DOM_Record *const top = ivRecord.get();
  // A null handle never enters the loop, and top itself is not tested, so an element does not find
  // itself.
  for (DOM_Record *below = top; below && (below = below->following(top));) {
    if (below->type == DOM_ELEMENT && below->name == name) found.push_back(at(below));
  }
  return found;
}

std::span<const DOM_Attribute> DOM_Node::getAttributes() const {
  return record().attributes;
}

const DOM_Attribute *DOM_Node::getAttributeNode(std::u16string_view name) const {
  const auto attributes = getAttributes();
  const auto found = std::ranges::find(attributes, name, &DOM_Attribute::name);
  return found == attributes.end() ? nullptr : &*found;
}

std::u16string_view DOM_Node::getAttribute(std::u16string_view name) const {
  const DOM_Attribute *attribute = getAttributeNode(name);
  return attribute ? attribute->value : std::u16string_view();
}

// ---- The document -----------------------------------------------------------------------------------------

DOM_Document::DOM_Document(std::shared_ptr<DOM_Store> store) : DOM_Node(std::move(store)) {}
DOM_Document DOM_Document::createDocument() {
  return DOM_Document(std::make_shared<DOM_Store>());
}
DOM_Store &DOM_Document::store() const {
  // The cast holds because a document handle is built from a DOM_Store. The handle must not be
  // null.
  return static_cast<DOM_Store &>(*ivRecord);
}

DOM_Element DOM_Document::getDocumentElement() const {
  DOM_Record *child = record().firstChild;
  while (child && child->type != DOM_ELEMENT) child = child->nextSibling;
  return at(child);
}

bool DOM_Document::owns(const DOM_Node &node) const {
  // Compares owners, not addresses: handles to one document share one owner, whichever records
  // they point to. A null node has no owner, so a document that is not null refuses it.
  return !node.ivRecord.owner_before(ivRecord) && !ivRecord.owner_before(node.ivRecord);
}

DOM_Error DOM_Document::insertElement(const DOM_Node &parent, const DOM_Node &before,
                                      std::u16string_view name, DOM_Element &element) {
  if (!xercesc::XMLChar1_0::isValidName(name.data(), name.size())) return DOM_INVALID_CHARACTER;
  if (!owns(parent)) return DOM_WRONG_DOCUMENT;
  if (parent == *this && getDocumentElement()) return DOM_HIERARCHY;
  const DOM_Record content{.type = DOM_ELEMENT, .name = store().keep(name)};
  element = at(store().insert(parent.ivRecord.get(), content, before.ivRecord.get()));
  return DOM_NO_ERROR;
}

DOM_Error DOM_Document::removeNode(const DOM_Node &node) {
  if (!owns(node)) return DOM_WRONG_DOCUMENT;
  store().remove(node.ivRecord.get());
  return DOM_NO_ERROR;
}

DOM_Error DOM_Document::setAttribute(const DOM_Element &element, std::u16string_view name,
                                     std::u16string_view value) {
  if (!xercesc::XMLChar1_0::isValidName(name.data(), name.size())) return DOM_INVALID_CHARACTER;
  if (!owns(element)) return DOM_WRONG_DOCUMENT;
  std::span<DOM_Attribute> &attributes = element.ivRecord->attributes;
  auto attribute = std::ranges::find(attributes, name, &DOM_Attribute::name);
  if (attribute == attributes.end()) {
    // The span has a fixed length, so a new name needs a longer array. With two attributes, more
    // has three places and attribute ends at index 2, behind the copies.
    const auto more = store().makeAttributes(attributes.size() + 1);
    attribute = std::ranges::copy(attributes, more.begin()).out;
    attribute->name = store().keep(name);
    attributes = more;
  }
  attribute->value = store().keep(value);
  return DOM_NO_ERROR;
}

DOM_Error DOM_Document::removeAttribute(const DOM_Element &element, std::u16string_view name) {
  if (!owns(element)) return DOM_WRONG_DOCUMENT;
  std::span<DOM_Attribute> &attributes = element.ivRecord->attributes;
  // Kept attributes move to the front and removed covers the leftover tail: taking one of three
  // leaves a span of two. An unknown name gives an empty tail and is no error.
  const auto removed = std::ranges::remove(attributes, name, &DOM_Attribute::name);
  attributes = attributes.first(attributes.size() - removed.size());
  return DOM_NO_ERROR;
}
