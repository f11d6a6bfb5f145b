/*
 * Walks the tree by element name, with firstNamed as the common step: it passes over siblings that
 * are no elements or have another name. The null node ends a walk and can be handed to the next
 * step, so callers may chain these functions and test only the last result.
 */
#include "QRVDTreeDOM.h"

namespace {

// The node itself, or a sibling behind it.
DOM_Node firstNamed(std::u16string_view name, DOM_Node node) {
  while (node && !(node.isElement() && node.getNodeName() == name)) node = node.getNextSibling();
  return node;
}

}  // namespace

DOM_Node getFirstElementChildNamed(std::u16string_view name, const DOM_Node &parent) {
  return parent.isElement() ? firstNamed(name, parent.getFirstChild()) : DOM_Node();
}

DOM_Node getFirstElementChild(const DOM_Node &node) {
  return getFirstElementChildNamed(node.getNodeName(), node);
}

DOM_Node getNextElementSibling(const DOM_Node &node) {
  return node.isElement() ? firstNamed(node.getNodeName(), node.getNextSibling()) : DOM_Node();
}

DOM_NodeList getElementChildrenNamed(std::u16string_view name, const DOM_Node &parent) {
  DOM_NodeList children;
  // The next sibling is sought by the child's own name, which is the name asked for.
  for (DOM_Node child = getFirstElementChildNamed(name, parent); child; child = getNextElementSibling(child))
    children.push_back(child);
  return children;
}

DOM_Node getElementAtPath(DOM_Node top, std::initializer_list<std::u16string_view> path) {
  // Once a name is not found, top stays null for the rest of the path. An empty path gives top
  // itself.
  for (const std::u16string_view name : path) top = getFirstElementChildNamed(name, top);
  return top;
}

DOM_Node getFirstElementNamed(std::u16string_view name, const QRVDOMDocument &document) {
  const DOM_NodeList elements = document.getDOMDocument().getElementsByTagName(name);
  return elements.empty() ? DOM_Node() : elements.front();
}
