/*
 * Wraps DOM nodes so that task readers can move through a document without testing each step. An
 * element is a node with a pointer to its document, which therefore has to outlive it. What is
 * missing comes back as a false element or an empty optional, and both can be passed on. Names and
 * table locators are built on text, so they share its resolving of entities.
 */
#include "QRVTaskElement.h"

#include <cmath>

#include "QRVRecordText.h"
#include "QRVSqlName.h"

QRVTaskElement QRVTaskElement::firstChild() const {
  DOM_Node child;
  // The status is not needed: a node that stays null makes the result false.
  ivDocument->getFirstElementChild(ivNode, child);
  return {*ivDocument, child};
}

QRVTaskElement QRVTaskElement::child(const char *tag) const {
  DOM_Node child;
  ivDocument->getFirstElementChildWithName(ivNode, tag, child);
  return {*ivDocument, child};
}

QRVTaskElement QRVTaskElement::next() const {
  DOM_Node sibling;
  ivDocument->getNextElementSibling(ivNode, sibling);
  return {*ivDocument, sibling};
}

std::vector<QRVTaskElement> QRVTaskElement::all(const char *tag) const {
  DOM_NodeList nodes;
  ivDocument->getElementsByTagName(ivNode, tag, nodes);
  std::vector<QRVTaskElement> elements;
  for (const DOM_Node &node : nodes) elements.emplace_back(*ivDocument, node);
  return elements;
}

std::optional<QRVString> QRVTaskElement::text(const char *attribute) const {
  QRVString text;
  if (ivDocument->getAttributeValue(ivNode, attribute, text) < 0) return std::nullopt;
  return qrvParseEscapedString(text.view());
}

std::optional<QRVString> QRVTaskElement::name(const char *attribute) const {
  std::optional<QRVString> name = text(attribute);
  if (name) name = QRVString(qrvTrimName(name->view()));
  return name;
}

std::optional<QRVTableLocator> QRVTaskElement::table(const char *attribute) const {
  const std::optional<QRVString> locator = name(attribute);
  if (!locator) return std::nullopt;
  QRVTableLocator table;
  qrvExtractSchemaAndTableName(*locator, table.schema, table.table);
  return table;
}

double QRVTaskElement::factor(const char *attribute, double otherwise) const {
  // otherwise is a copy and serves as the target, so an absent attribute leaves the given value in
  // it.
  number(attribute, otherwise);
  return std::isfinite(otherwise) ? otherwise : 0;
}

QRVString processSQLNameXML(QRVString name, unsigned int *dotPosition) {
  name = QRVString(qrvTrimName(qrvParseEscapedString(name.view())));
  // For "SALES.CUSTOMERS" the position is 5.
  if (dotPosition && name.find(".") != QRVString::npos) *dotPosition = name.find(".");
  return name;
}
