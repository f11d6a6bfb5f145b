/*
 * Lets an element handle its attributes and children without knowing its concrete type. Attributes
 * and lists of children enter themselves in their owner while it is constructed; reset(),
 * compliesToDTD() and buildXML() then walk these two registries and descend through the lists into
 * the child elements. Texts are held in escaped form, and words as their number in a list
 * separated by spaces. Checking and writing are separate steps: buildXML() does not ask whether
 * the element is complete.
 */
#include "QRVXMLElement.h"

#include <algorithm>

namespace {

// In the order of QRVXMLElementID.
constexpr const char *elementNames[QRV_ELEMENT_COUNT] = {
    "XML_element",
    "DataMining",
    "Column",
    "MiningData",
    "CategoryMap",
    "Taxonomy",
    "CategoricalProperties",
    "NumericalProperties",
    "MiningField",
    "NameMapping",
    "LogicalDataSpec",
    "MiningCategories",
    "CategoryTable",
    "MatCell",
    "Matrix",
    "CategoryMatrix",
    "Item",
    "ItemConstraints",
    "RuleSettings",
    "TreeClasSettings",
    "ClasSettings",
    "DemClusSettings",
    "ClusSettings",
    "FieldUsageDemClus",
    "FieldUsageClus",
    "FieldUsageEntry",
    "MiningSettings",
    "TaskControl",
    "MiningTask",
    "ModelLocator",
    "ClasTestTask",
};

// Takes the first word off a list.
std::string_view takeWord(std::string_view &words) {
  const std::string_view word = words.substr(0, words.find(' '));
  // Drops the space too, but the last word has none: for "asExtreme" the minimum of 10 and 9
  // leaves an empty list, which ends the callers' loops.
  words.remove_prefix(std::min(word.size() + 1, words.size()));
  return word;
}

void append(QRVString &out, std::initializer_list<std::string_view> pieces) {
  for (const std::string_view piece : pieces) out += piece;
}

}  // namespace

// ---- Attributes ----------------------------------------------------------------------------------------------

QRVXMLAttribute::QRVXMLAttribute(QRVXMLElement *owner, const char *name, QRVXMLUse use)
    : ivName(name), ivUse(use) {
  // Members are constructed in the order of their declaration, so that order is also the one in
  // which buildXML() writes them.
  owner->ivAttributes.add(this);
}

std::optional<QRVString> QRVXMLText::get() const {
  // A missing text is no value, which differs from an empty one.
  if (!ivText) return std::nullopt;
  return QRVXMLElement::convertFromESCAPE(*ivText);
}

void QRVXMLText::set(const QRVString &text) {
  ivText = QRVXMLElement::convertToESCAPE(text);
}

// Compares whole words, with case. In "categorical numerical" the word "numerical" gives 1, which
// matches the enum NUMERICAL; an unknown word gives -1.
int32_t QRVXMLWord::idOf(const QRVString &word) const {
  std::string_view words = ivWords;
  for (int32_t number = 0; !words.empty(); ++number) {
    if (takeWord(words) == word.view()) return number;
  }
  return -1;
}

// A number outside the list gives an empty string.
QRVString QRVXMLWord::nameOf(long number) const {
  std::string_view words = ivWords;
  for (long place = 0; !words.empty(); ++place) {
    const std::string_view word = takeWord(words);
    if (place == number) return QRVString(word);
  }
  return {};
}

std::optional<QRVString> QRVXMLWord::getWord() const {
  if (!contains()) return std::nullopt;
  return nameOf(ivNumber);
}

short QRVXMLWord::set(long number) {
  // The number of spaces is the number of the last word: "asIs asMissing asExtreme" has two, so 0
  // to 2 are accepted. After an error the former value stays.
  if (number < 0 || number > std::ranges::count(std::string_view(ivWords), ' ')) return QRV_ERROR;
  ivNumber = number;
  return 0;
}

// An unknown word arrives in set() as -1 and is refused there.
short QRVXMLWord::setWord(const QRVString &word) {
  return set(idOf(word));
}

// ---- Children ------------------------------------------------------------------------------------------------

QRVXMLChildren::QRVXMLChildren(QRVXMLElement *owner, QRVXMLElementID kind, bool single, QRVXMLUse use)
    : ivKind(kind), ivSingle(single), ivRequired(use.required) {
  owner->ivChildren.add(this);
}

// ---- Elements ------------------------------------------------------------------------------------------------

const char *QRVXMLElement::nameOf(QRVXMLElementID kind) {
  // The kind is used as an index unchecked, so it must be below QRV_ELEMENT_COUNT.
  return elementNames[kind];
}

void QRVXMLElement::reset() {
  for (QRVXMLAttribute &attribute : ivAttributes) attribute.reset();
  for (QRVXMLChildren &children : ivChildren) children.reset();
}

bool QRVXMLElement::compliesToDTD() const {
  for (const QRVXMLAttribute &attribute : ivAttributes) {
    // Only presence is checked here; whether a name that refers to another element finds one is
    // not.
    if (attribute.ivUse.required && !attribute.contains()) return false;
  }
  for (const QRVXMLChildren &children : ivChildren) {
    if (children.ivRequired && !children.contains()) return false;
    for (size_t i = 0; i < children.count(); ++i) {
      if (!children.at(i).compliesToDTD()) return false;
    }
  }
  // Comes last, when the parts are known to be complete one by one; an element with alternatives
  // overrides it to judge their combination.
  return hasValidChoice();
}

// Every element gets a start tag and an end tag, also an empty one, and nothing stands between two tags. Those
// who read these texts rely on that form.
void QRVXMLElement::buildXML(QRVString &out) const {
  const std::string_view name = getThisElementsName();
  append(out, {"<", name});
  const QRVXMLAttribute *content = nullptr;
  for (const QRVXMLAttribute &attribute : ivAttributes) {
    if (!attribute.contains()) continue;
    if (attribute.isContent()) {
      // Content belongs behind the start tag, which is still open for further attributes, so it is
      // kept until the loop is done.
      content = &attribute;
      continue;
    }
    append(out, {" ", attribute.ivName, "=\""});
    attribute.write(out);
    out += "\"";
  }
  out += ">";
  if (content) {
    out += " ";
    content->write(out);
  }
  for (const QRVXMLChildren &children : ivChildren) {
    for (size_t i = 0; i < children.count(); ++i) children.at(i).buildXML(out);
  }
  append(out, {"</", name, ">"});
}
