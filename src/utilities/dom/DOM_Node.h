// An XML document in memory: a tree of nodes, walked with handles.
//
//   for (DOM_Node child = table.getFirstChild(); child; child = child.getNextSibling())
//     if (child.getNodeName() == u"Column") names.emplace_back(child.getAttribute(u"name"));
//
// A handle is a value that refers to one node and keeps its whole document alive. The null handle refers to
// none and has the empty answer to every question. Names and texts are UTF-16, unescaped, and stay as long as
// the document: a view of them needs a handle beside it. A reference to an entity of the document's own is a
// node, with what it stands for as its children.
//
// A document belongs to one thread at a time.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "export.h"

// The numbers are those of the DOM standard.
enum DOM_NodeType : short {
  DOM_NO_NODE = 0,
  DOM_ELEMENT = 1,
  DOM_TEXT = 3,
  DOM_CDATA_SECTION = 4,
  DOM_ENTITY_REFERENCE = 5,
  DOM_PROCESSING_INSTRUCTION = 7,
  DOM_COMMENT = 8,
  DOM_DOCUMENT = 9,
  DOM_DOCUMENT_TYPE = 10  // its ids are the attributes PUBLIC and SYSTEM, its value is the internal subset
};

// Why an edit is refused; these numbers, too, are the standard's.
enum DOM_Error : short {
  DOM_NO_ERROR = 0,
  DOM_HIERARCHY = 3,         // a document has only one root element
  DOM_WRONG_DOCUMENT = 4,    // the node belongs to another document
  DOM_INVALID_CHARACTER = 5  // this is no name in XML
};

struct DOM_Attribute {
  std::u16string_view name, value;
};

class DOM_Node;
using DOM_Element = DOM_Node;  // where an element is expected
using DOM_NodeList = std::vector<DOM_Node>;
using DOMString = std::u16string;
struct DOM_Record;
class DOM_Store;

class QRV_EXPORT DOM_Node {
public:
  DOM_Node() = default;  // the null handle
  bool isNull() const { return !ivRecord; }
  explicit operator bool() const { return !isNull(); }
  friend bool operator==(const DOM_Node &, const DOM_Node &) = default;

  DOM_NodeType getNodeType() const;
  bool isElement() const { return getNodeType() == DOM_ELEMENT; }
  // The name of an element as it is written, the target of a processing instruction.
  std::u16string_view getNodeName() const;
  // The text of a text node, a CDATA section or a comment, the data of a processing instruction.
  std::u16string_view getNodeValue() const;

  DOM_Node getParentNode() const;
  DOM_Node getFirstChild() const;
  DOM_Node getNextSibling() const;
  // The elements of that name anywhere below this node, in document order.
  DOM_NodeList getElementsByTagName(std::u16string_view name) const;
  // The node itself, for code that walks many of them; the null handle has an empty one.
  const DOM_Record &record() const;

  std::span<const DOM_Attribute> getAttributes() const;
  const DOM_Attribute *getAttributeNode(std::u16string_view name) const;  // null when there is none
  std::u16string_view getAttribute(std::u16string_view name) const;       // empty when there is none

protected:
  explicit DOM_Node(std::shared_ptr<DOM_Record> record) : ivRecord(std::move(record)) {}
  DOM_Node at(DOM_Record *record) const;

  std::shared_ptr<DOM_Record> ivRecord;  // shares in the ownership of the whole document

  friend class DOM_Document;
};

// The document node, which makes and changes the others. Handles to nodes that are removed stay good.
class QRV_EXPORT DOM_Document : public DOM_Node {
public:
  DOM_Document() = default;  // the null handle
  explicit DOM_Document(std::shared_ptr<DOM_Store> store);
  static DOM_Document createDocument();

  DOM_Element getDocumentElement() const;

  // Adds an element in front of a child of the parent, or with a null handle as its last child.
  DOM_Error insertElement(const DOM_Node &parent, const DOM_Node &before, std::u16string_view name,
                          DOM_Element &element);
  DOM_Error removeNode(const DOM_Node &node);
  DOM_Error setAttribute(const DOM_Element &element, std::u16string_view name, std::u16string_view value);
  DOM_Error removeAttribute(const DOM_Element &element, std::u16string_view name);

private:
  bool owns(const DOM_Node &node) const;
  DOM_Store &store() const;
};
