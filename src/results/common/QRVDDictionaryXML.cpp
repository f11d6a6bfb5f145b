// The DataDictionary of a document, written and read. It has an entry for each field:
//
//   <DataField name="JOB" displayName="Job" optype="categorical">      categories
//    <Value value="c" displayValue="clerk"/>
//    <Value value="?" property="missing"/>
//   </DataField>
//   <DataField name="ROOMS" optype="continuous"><Value value="1"/></DataField>     with values: discrete numbers
//   <DataField name="HOUR" optype="continuous" isCyclic="1">                       without: continuous
//    <Interval closure="closedOpen" leftMargin="0" rightMargin="24"/>
//   </DataField>
//   <Taxonomy name="0"><ChildParent/> ...       where a taxonomy of the values lies; it is only written
#include "QRVDDictionaryXML.h"

#include <algorithm>
#include <set>

#include "QRVCategoricalField.h"
#include "QRVDReadXML.h"
#include "QRVDResult.h"
#include "QRVDStatisticsXML.h"
#include "QRVDTaxonomyPath.h"
#include "QRVMessages.h"

// ---- Writing ----------------------------------------------------------------------------------------------

// XML has no place for most control characters, nor for U+FFFE and U+FFFF.
short qrvCheckTextXML(const QRVString &text, bool mayHaveLineEnds) {
  // The line end is decided first, so that the caller's flag alone governs it. Of the rest, U+001F
  // is refused while U+0020 and U+FFFD pass. Each UTF-16 unit is tested on its own, so a surrogate
  // pair passes as two units below U+FFFE. An empty text passes as well.
  const auto isAllowed = [&](char16_t unit) {
    if (unit == '\n') return mayHaveLineEnds;
    return unit == '\t' || unit == '\r' || (unit >= ' ' && unit < 0xFFFE);
  };
  if (std::ranges::all_of(text.asUTF16(), isAllowed)) return 0;
  return QRVDResult::exceptionMessageNL(text);
}

namespace {

// A model finds its data again by names and values, so these must not hold line ends.
short writeKey(QRVUXMLostream &out, std::string_view name, const QRVString &key) {
  // The check comes before the attribute is written, so a refused key never reaches the stream.
  // The negative code has to be handed up by each caller, which then leaves its open elements
  // without an end.
  if (const short rc = qrvCheckTextXML(key, false); rc < 0) return rc;
  out.writeAttr(name, key.view());
  return 0;
}

// The two lists run in parallel: descriptions[i] belongs to values[i]. An empty list of
// descriptions means that no Value gets a displayValue.
short writeValues(QRVUXMLostream &out, const QRVField &field) {
  const std::vector<QRVString> values = field.getAllStringValues(),
                               descriptions = field.getAllDescriptionsOnly();
  for (size_t i = 0; i < values.size(); ++i) {
    out.startElem("Value");
    short rc = writeKey(out, "value", values[i]);
    // The code of the first key must survive to the test below, so the second key is only tried
    // when the first was accepted.
    if (rc >= 0 && !descriptions.empty()) rc = writeKey(out, "displayValue", descriptions[i]);
    if (rc < 0) return rc;
    out.endElem("Value");
  }
  return 0;
}

constexpr const char *cvTaxonomyName = "0";  // a result has one at most

short writeDataField(QRVUXMLostream &out, const QRVField &field, bool withValues, bool hasTaxonomy) {
  // The cast relies on isNumeric() being true for QRVNumericField objects only. For other fields
  // the pointer stays null, and that also keeps them from being asked for a cycle.
  const auto *numeric = field.isNumeric() ? static_cast<const QRVNumericField *>(&field) : nullptr;
  // A cycle length of 0 stands for a field without a cycle.
  const bool isCyclic = numeric && numeric->getCycleLength() != 0;
  out.startElem("DataField");
  short rc = writeKey(out, "name", field.getName());
  if (rc >= 0) rc = writeKey(out, "displayName", field.getDisplayName());
  if (rc < 0) return rc;
  // The optype only separates numbers from categories. Discrete numbers are written as continuous
  // too, and it is their Value elements that let readDataField tell them apart.
  out.writeAttr("optype", numeric ? "continuous" : "categorical");
  if (isCyclic) out.writeAttr("isCyclic", "1");
  // Attributes belong to the start tag, so the reference to the taxonomy has to be written before
  // the first Value or Interval element.
  if (field.getFieldType() != QRV_CONTINUOUS) {
    if (hasTaxonomy) out.writeAttr("taxonomy", cvTaxonomyName);
    if (withValues) rc = writeValues(out, field);
    if (rc < 0) return rc;
  } else if (isCyclic) {
    // The field keeps its cycle as begin and length, the document as two margins: begin 0 and
    // length 24 become an interval from 0 to 24. setCycle turns this back when reading.
    const double begin = numeric->getCycleBegin();
    writeInterval(out, begin, begin + numeric->getCycleLength());
  }
  out.endElem("DataField");
  return 0;
}

// The document only tells where the taxonomy lies.
void writeTaxonomy(QRVUXMLostream &out, const std::vector<const QRVDTaxonomyPath *> &paths) {
  out.startElem("Taxonomy");
  // This must be the same name that writeDataField puts into the taxonomy attribute of a field, as
  // the two are tied together by nothing else.
  out.writeAttr("name", cvTaxonomyName);
  for (const QRVDTaxonomyPath *path : paths) {
    out.startElem("ChildParent");
    out.writeAttr("childField", path->childLevel().field->getName().view());
    out.writeAttr("parentField", path->parentLevel().field->getName().view());
    if (path->isRecursive()) out.writeAttr("isRecursive", "yes");
    out.startElem("TableLocator");
    out.startElem("Extension");
    out.writePCDATA(path->getSource().getLocator().view());
    out.endElem("Extension");
    out.endElem("TableLocator");
    out.endElem("ChildParent");
  }
  out.endElem("Taxonomy");
}

}  // namespace

// Writes one entry for each field and then the taxonomy, if there is one. After a negative code
// the DataDictionary element has not been ended, so what was written so far is no complete
// document.
short QRVDResult::writeDataDictionary(QRVUXMLostream &out, bool withValues) const {
  out.startElem("DataDictionary");
  if (out.hasFailed()) return QRV_ERROR;
  // The count stands in the start tag and therefore has to be known before the loop writes the
  // first entry.
  out.writeAttr("numberOfFields", ivDiscreteFields.size() + ivContinuousFields.size());
  for (const auto &[field, usage] : getFields()) {
    // Only active fields refer to the taxonomy, and writeDataField drops the reference again for
    // continuous ones.
    const bool hasTaxonomy = !ivTaxonomyPaths.empty() && qrvIsActive(usage);
    if (const short rc = writeDataField(out, *field, withValues, hasTaxonomy); rc < 0) return rc;
  }
  if (!ivTaxonomyPaths.empty()) writeTaxonomy(out, ivTaxonomyPaths);
  out.endElem("DataDictionary");
  return 0;
}

// ---- Reading ----------------------------------------------------------------------------------------------

namespace {

// Values are read alike as numbers and as texts.
void setValueRange(QRVField &field, const std::vector<double> &values) {
  // The cast is not checked. It holds because readDiscrValues and searchDiscrValues choose double
  // just for fields whose isNumeric() is true, and QRVString for the others.
  static_cast<QRVNumericField &>(field).setValueRange(values);
}
void setValueRange(QRVField &field, const std::vector<QRVString> &values) {
  static_cast<QRVCategoricalField &>(field).setValueRange(values);
}

// A number must both be readable and pass canHold(). Otherwise it counts as unreadable, and the
// callers pass over it without a message.
bool readValue(const QRVDOMDocument &document, const DOM_Element &element, double &value) {
  return document.getAttributeValue(element, "value", value) == 0 && QRVNumericField::canHold(value);
}
bool readValue(const QRVDOMDocument &document, const DOM_Element &element, QRVString &value) {
  return document.getAttributeValue(element, "value", value) == 0;
}

// The values that the field's statistics list, in the first of two arrays; none without such a list.
template <class Value>
std::vector<Value> valuesOfStatistics(const QRVDOMDocument &document, const QRVField &field) {
  // A field without an entry in the statistics gives an empty result silently, whereas an entry
  // without a usable list also gives a warning. Callers see the same empty vector in both cases.
  const DOM_NodeList all = qrvFindSection(document, "ModelStats").getElementsByTagName(u"UnivariateStats");
  const DOMString name = document.QRVStringToDOMString(field.getName());
  const auto own =
      std::ranges::find(all, name, [](const DOM_Element &e) { return e.getAttribute(u"field"); });
  if (own == all.end()) return {};

  const DOM_NodeList arrays = getFirstElementChildNamed(u"DiscrStats", *own).getElementsByTagName(u"Array");
  // The first array is taken only if there are exactly two. With any other number an empty element
  // is passed on instead, so that no array is mistaken for the list of values.
  const auto values = qrvReadArray<Value>(document, arrays.size() == 2 ? arrays[0] : DOM_Element());
  if (values && !values->empty()) return *values;
  qrvWarn(msg::noValidValues, {field.getName()});
  return {};
}

// Closes the range on the values of the statistics less the excluded ones. If the statistics list
// c, s and ?, and ? is excluded, the range becomes c and s. When the exclusion would leave
// nothing, the full list is used with a warning. Without any list it returns 1 and does not touch
// the field.
template <class Value>
short searchValues(const QRVDOMDocument &document, const DOM_NodeList &excluded, QRVField &field) {
  std::vector<Value> values = valuesOfStatistics<Value>(document, field);
  if (values.empty()) return 1;
  std::vector<Value> others = values;
  for (const DOM_Element &element : excluded) {
    Value value;
    if (readValue(document, element, value)) std::erase(others, value);
  }
  setValueRange(field, others.empty() ? values : others);
  return others.empty() ? qrvWarn(msg::noValidValues, {field.getName()}) : 0;
}

// Collects the valid values in document order and sets the range once, then the descriptions. If
// no element is valid, the same elements go to searchValues, where they serve as the values to
// exclude.
template <class Value>
short readValues(const QRVDOMDocument &document, const DOM_NodeList &elements, QRVField &field) {
  std::vector<Value> values;
  std::vector<std::pair<size_t, QRVString>> displayValues;  // with the index of their value
  std::set<Value> known;
  bool listsAny = false;
  for (const DOM_Element &element : elements) {
    if (!element.getAttributeNode(u"value")) {
      qrvWarn(msg::valueMissing, {nullptr, field.getName()});
      continue;
    }
    const std::u16string_view property = element.getAttribute(u"property");
    if (property == u"invalid" || property == u"missing") continue;
    // This is set before the value is read. An entry whose valid values all turn out unreadable
    // therefore does not fall back on the statistics.
    listsAny = true;

    // A value that is unreadable or repeated gets no index. It must have no place among the descriptions
    // either, or those of all later values would be wrong.
    Value value;
    // The order of the two tests matters: a value enters the set only after it was read
    // successfully.
    if (!readValue(document, element, value) || !known.insert(value).second) continue;
    // The size before push_back is the index that this value is about to get. For c with "clerk",
    // c again and s with "sales", the pairs are 0 with "clerk" and 1 with "sales".
    if (QRVString text; document.getAttributeValue(element, "displayValue", text) == 0)
      displayValues.emplace_back(values.size(), text);
    values.push_back(value);
  }
  if (!listsAny) return searchValues<Value>(document, elements, field);
  setValueRange(field, values);
  if (displayValues.empty()) return 0;

  // The values' own texts are the default, so a value without displayValue is described by itself.
  // The indexes fit only as long as the field lists its values in the order in which setValueRange
  // received them.
  std::vector<QRVString> descriptions = field.getAllStringValues();
  for (const auto &[index, text] : displayValues) descriptions[index] = text;
  field.setDescriptions(std::move(descriptions));
  return 0;
}

// An end that is not above the begin sets no cycle, so a length of zero or less never reaches the
// field. This also covers an interval whose margins both stayed 0.
void setCycle(QRVNumericField &field, double begin, double end) {
  if (end > begin) field.setCycle(begin, end - begin);
}

// The cycle runs from the smallest to the largest value, so 1 to 12 gives begin 1 and length 11.
// It needs the value range to be set already. The test for empty is necessary because min and max
// of an empty range are undefined.
void takeCycleFromValues(QRVNumericField &field) {
  const std::vector<double> values = field.getAllRealValues();
  if (!values.empty()) setCycle(field, std::ranges::min(values), std::ranges::max(values));
}

// The one interval that a field can use is that of its cycle.
void readIntervals(const QRVDOMDocument &document, const DOM_Element &element, bool isCyclic,
                   QRVNumericField &field) {
  const DOM_NodeList intervals = element.getElementsByTagName(u"Interval");
  // A cyclic field with two or more intervals gets the warning and no cycle, like intervals on a
  // field that is not cyclic. A cyclic field without any interval stays without a cycle silently.
  if (isCyclic && intervals.size() == 1) {
    double left = 0, right = 0;
    document.getAttributeValue(intervals[0], "leftMargin", left);
    document.getAttributeValue(intervals[0], "rightMargin", right);
    setCycle(field, left, right);
  } else if (!intervals.empty()) {
    qrvWarn(msg::intervalsIgnored, {field.getName()});
  }
}

// A column of discrete numbers that is null throughout has no values, so its entry makes it look continuous.
// Only the statistics of the model behind the dictionary tell: they are discrete, and have no frequency.
std::set<QRVString> discreteFieldsWithoutValues(const QRVDOMDocument &document,
                                                const DOM_Element &dictionary) {
  DOM_Element model;
  document.getNextElementSibling(dictionary, model);
  const DOM_Element all = getFirstElementChildNamed(u"ModelStats", model);
  std::set<QRVString> names;
  for (const DOM_Element &statistics : getElementChildrenNamed(u"UnivariateStats", all))
    if (getElementAtPath(statistics, {u"DiscrStats", u"Array"}).getAttribute(u"n") == u"0")
      names.insert(getAttributeText(statistics, u"field", document));
  return names;
}

// The field that a DataField element describes, with its values and its cycle; null after an error.
std::unique_ptr<QRVField> readDataField(const QRVDOMDocument &document, const DOM_Element &element,
                                        const std::set<QRVString> &withoutValues) {
  // Reports the error and yields the null that readDataField returns, so that each refusal is a
  // single return statement.
  const auto refuse = [](msg::Number message, const QRVInserts &inserts) {
    qrvRefuse(message, inserts);
    return nullptr;
  };
  QRVString name, displayName, optype, taxonomy;
  long isCyclic = 0, isNumeric = 0;
  if (document.getAttributeValue(element, "name", name) < 0) return refuse(msg::fieldNameMissing, {});
  if (document.getAttributeValue(element, "optype", optype) < 0)
    return refuse(msg::dataFieldWithoutOptype, {name});
  // The codes of these optional attributes are not looked at, so trouble with one of them does not
  // refuse the entry.
  document.getAttributeValue(element, "displayName", displayName);
  document.getAttributeValue(element, "isCyclic", isCyclic);
  document.getAttributeValue(element, "x-isNumeric", isNumeric);
  document.getAttributeValue(element, "taxonomy", taxonomy);
  if (!taxonomy.isEmpty()) qrvWarn(msg::taxonomyIgnored, {name, taxonomy});
  if (optype == "ordinal") qrvWarn(msg::ordinalFieldTreatedAsCategorical, {name});
  const bool isCategorical = optype == "categorical" || optype == "ordinal";
  if (!isCategorical && optype != "continuous") return refuse(msg::unknownOptype, {optype});

  const DOM_NodeList values = element.getElementsByTagName(u"Value");
  std::unique_ptr<QRVField> field;
  if (isCategorical && !isNumeric) {
    field = std::make_unique<QRVCategoricalField>(name);
    readDiscrValues(document, values, *field);
  } else if (isCategorical || !values.empty()) {
    // Any Value element leads here, even one marked as missing. Categories flagged by x-isNumeric
    // come here also without Value elements, and their values are then sought in the statistics.
    auto discrete = std::make_unique<QRVNumericField>(name, QRV_DISCRETE_NUMERIC);
    readDiscrValues(document, values, *discrete);
    // The cycle is derived from the values, so this has to follow readDiscrValues.
    if (isCyclic) takeCycleFromValues(*discrete);
    field = std::move(discrete);
  } else if (withoutValues.contains(name)) {
    field = std::make_unique<QRVNumericField>(name, QRV_DISCRETE_NUMERIC);
  } else {
    auto continuous = std::make_unique<QRVNumericField>(name, QRV_CONTINUOUS);
    readIntervals(document, element, isCyclic, *continuous);
    field = std::move(continuous);
  }
  if (!displayName.isEmpty()) field->setAlias(displayName);
  return field;
}

}  // namespace

short readDiscrValues(const QRVDOMDocument &document, const DOM_NodeList &values, QRVField &field) {
  if (field.getFieldType() == QRV_CONTINUOUS) return 1;
  return field.isNumeric() ? readValues<double>(document, values, field)
                           : readValues<QRVString>(document, values, field);
}

short searchDiscrValues(const QRVDOMDocument &document, QRVField &field) {
  if (field.getFieldType() == QRV_CONTINUOUS) return QRV_ERROR;
  return field.isNumeric() ? searchValues<double>(document, {}, field)
                           : searchValues<QRVString>(document, {}, field);
}

short QRVDResult::readDataDictionary(const QRVDOMDocument &document, const DOM_Element &dictionary) {
  if (!document.elementHasTagName(dictionary, "DataDictionary"))
    return XWrongType(QRV_ERROR, dictionary, "DataDictionary");
  // Collected once for the whole dictionary, since each entry only needs to look up its name.
  const std::set<QRVString> withoutValues = discreteFieldsWithoutValues(document, dictionary);
  std::set<QRVString> names;
  for (const DOM_Element &element : dictionary.getElementsByTagName(u"DataField")) {
    std::unique_ptr<QRVField> field = readDataField(document, element, withoutValues);
    if (!field) return QRV_ERROR;
    // The name is checked before the field is handed over, because the pointer is empty after the
    // move. Fields added before an error are not taken back here.
    if (!names.insert(field->getName()).second) return qrvRefuse(msg::fieldGivenTwice, {field->getName()});
    addOwnedField(std::move(field));
  }
  // Derived fields are refused only after all DataField entries were taken over. A
  // TransformationDictionary without any DerivedField is accepted.
  DOM_Element transformations;
  document.getNextElementSiblingWithName(dictionary, "TransformationDictionary", transformations);
  if (transformations.getElementsByTagName(u"DerivedField").empty()) return 0;
  return qrvRefuse(msg::derivedFieldsNotSupported);
}
