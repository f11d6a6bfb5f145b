// From an entry of the DataDictionary to a field:
//
//   <DataField name="JOB" displayName="Job" optype="categorical">      categories
//    <Value value="c" displayValue="clerk"/>
//    <Value value="?" property="missing"/>
//   </DataField>
//   <DataField name="ROOMS" optype="continuous"><Value value="1"/></DataField>     with values: discrete numbers
//   <DataField name="HOUR" optype="continuous" isCyclic="1">                       without: continuous
//    <Interval closure="closedOpen" leftMargin="0" rightMargin="24"/>
//   </DataField>
#include <algorithm>
#include <set>

#include "QRVCategoricalField.h"
#include "QRVDReadXML.h"
#include "QRVMsg.h"

namespace {

// Returns the code of the exception call, which searchValues passes on as its own result. The
// other callers drop it and carry on.
short warn(int32_t message, const QRVInserts &inserts) {
  return QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, message, inserts);
}
constexpr int32_t messageNoValues = 2532, messageIntervalsIgnored = 2533, messageValueWithoutText = 2537,
                  messageTaxonomyIgnored = 2549, messageOrdinal = 2701;

// ---- Values: the same for numbers and for texts -----------------------------------------------------------

void setValueRange(QRVField &field, const std::vector<double> &values) {
  // The cast needs a QRVNumericField. Only the double versions of the templates below call this
  // overload, and they are chosen by isNumeric().
  static_cast<QRVNumericField &>(field).setValueRange(values);
}
void setValueRange(QRVField &field, const std::vector<QRVString> &values) {
  static_cast<QRVCategoricalField &>(field).setValueRange(values);
}

bool readValue(const QRVDOMDocument &document, const DOM_Element &element, double &value) {
  // The attribute has to be converted before canHold() can look at the number, hence the order. A
  // false result makes readValues skip the element.
  return document.getAttributeValue(element, "value", value) == 0 && QRVNumericField::canHold(value);
}
bool readValue(const QRVDOMDocument &document, const DOM_Element &element, QRVString &value) {
  return document.getAttributeValue(element, "value", value) == 0;
}

// What the first of two arrays in the field's statistics lists.
template <class Value>
std::vector<Value> valuesOfStatistics(const QRVDOMDocument &document, const QRVField &field) {
  // The field's entry is found by comparing its name with the field attribute, and the first match
  // counts. Having no entry at all is no reason for a warning, unlike an entry without a usable
  // list.
  const DOM_NodeList all = qrvFindSection(document, "ModelStats").getElementsByTagName(u"UnivariateStats");
  const DOMString name = document.QRVStringToDOMString(field.getName());
  const auto own =
      std::ranges::find(all, name, [](const DOM_Element &e) { return e.getAttribute(u"field"); });
  if (own == all.end()) return {};

  DOM_Element statistics;
  document.getFirstElementChildWithName(*own, "DiscrStats", statistics);
  const DOM_NodeList arrays = statistics.getElementsByTagName(u"Array");
  // The pointer stays null unless there are exactly two arrays, which is why it is tested before
  // its elements are counted.
  std::unique_ptr<QRVArray<Value>> values;
  if (arrays.size() == 2) document.getContentArray(arrays[0], values, Value());
  // The values are copied out, since the array belongs to the local pointer and ends with this
  // function.
  if (values && values->numberOfElements() > 0) return {values->begin(), values->end()};
  warn(messageNoValues, {field.getName()});
  return {};
}

template <class Value>
short searchValues(const QRVDOMDocument &document, const DOM_NodeList &excluded, QRVField &field) {
  std::vector<Value> values = valuesOfStatistics<Value>(document, field);
  if (values.empty()) return 1;
  // The full list is kept beside the reduced one as a fallback. With 1 and 2 in the statistics and
  // both excluded, the range becomes 1 and 2 again, with a warning.
  std::vector<Value> others = values;
  for (const DOM_Element &element : excluded) {
    Value value;
    // An excluded element that cannot be read as this type removes nothing.
    if (readValue(document, element, value)) std::erase(others, value);
  }
  setValueRange(field, others.empty() ? values : others);
  return others.empty() ? warn(messageNoValues, {field.getName()}) : 0;
}

template <class Value>
short readValues(const QRVDOMDocument &document, const DOM_NodeList &elements, QRVField &field) {
  std::vector<Value> values;
  std::vector<std::pair<size_t, QRVString>> displayValues;  // with the index of their value
  std::set<Value> known;
  bool listsAny = false;
  for (const DOM_Element &element : elements) {
    // Such an element does not count as listing a value, so an entry made up of these alone still
    // turns to the statistics.
    if (!element.getAttributeNode(u"value")) {
      warn(messageValueWithoutText, {nullptr, field.getName()});
      continue;
    }
    const std::u16string_view property = element.getAttribute(u"property");
    // These are passed over here but not forgotten: if no valid value follows, searchValues
    // receives the same elements and strikes their values from the statistics.
    if (property == u"invalid" || property == u"missing") continue;
    listsAny = true;

    // What gets no index of its own takes no place among the descriptions, or all later ones would slip.
    Value value;
    // A repeated value keeps its first position and its first displayValue, as the later element
    // is left before its text is read.
    if (!readValue(document, element, value) || !known.insert(value).second) continue;
    if (QRVString text; document.getAttributeValue(element, "displayValue", text) == 0)
      displayValues.emplace_back(values.size(), text);
    values.push_back(value);
  }
  // This has to return before setValueRange below, which would otherwise replace the range found
  // in the statistics with an empty one.
  if (!listsAny) return searchValues<Value>(document, elements, field);
  setValueRange(field, values);
  if (displayValues.empty()) return 0;

  // Starting from the values' own texts gives every value a description. With values 1, 2 and 3
  // and only the pair 1 with "two", the descriptions become 1, "two" and 3.
  std::vector<QRVString> descriptions = field.getAllStringValues();
  for (const auto &[index, text] : displayValues) descriptions[index] = text;
  field.setDescriptions(std::move(descriptions));
  return 0;
}

// ---- Cycles -----------------------------------------------------------------------------------------------

void setCycle(QRVNumericField &field, double begin, double end) {
  // The field wants begin and length, so margins 6 and 30 give begin 6 and length 24. Equal or
  // reversed margins leave the field without a cycle.
  if (end > begin) field.setCycle(begin, end - begin);
}

void takeCycleFromValues(QRVNumericField &field) {
  const std::vector<double> values = field.getAllRealValues();
  // A single value is both minimum and maximum, so setCycle sets nothing for it.
  if (!values.empty()) setCycle(field, std::ranges::min(values), std::ranges::max(values));
}

// The one interval that a field can use is that of its cycle.
void readIntervals(const QRVDOMDocument &document, const DOM_Element &element, bool isCyclic,
                   QRVNumericField &field) {
  const DOM_NodeList intervals = element.getElementsByTagName(u"Interval");
  // Only one interval can be turned into begin and length, so several on a cyclic field are
  // ignored with the warning below.
  if (isCyclic && intervals.size() == 1) {
    double left = 0, right = 0;
    document.getAttributeValue(intervals[0], "leftMargin", left);
    document.getAttributeValue(intervals[0], "rightMargin", right);
    setCycle(field, left, right);
  } else if (!intervals.empty()) {
    warn(messageIntervalsIgnored, {field.getName()});
  }
}

}  // namespace

short readDiscrValues(const QRVDOMDocument &document, const DOM_NodeList &values, QRVField &field) {
  // A continuous field has no list of values to close, so it is left as it is. The result 1 is the
  // same as when no values were found.
  if (field.getFieldType() == QRV_CONTINUOUS) return 1;
  return field.isNumeric() ? readValues<double>(document, values, field)
                           : readValues<QRVString>(document, values, field);
}

short searchDiscrValues(const QRVDOMDocument &document, QRVField &field) {
  if (field.getFieldType() == QRV_CONTINUOUS) return -2;
  // With an empty exclusion list, all values of the statistics are taken over.
  return field.isNumeric() ? searchValues<double>(document, {}, field)
                           : searchValues<QRVString>(document, {}, field);
}

// Gives the caller a field of its own, or null once an error was reported. Name and optype are
// required. Whatever goes wrong with values, cycle or taxonomy at most gives a warning, and the
// field is still returned.
std::unique_ptr<QRVField> readDataField(const QRVDOMDocument &document, const DOM_Element &element) {
  const auto refuse = [](int32_t message, const QRVInserts &inserts) {
    QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
    return nullptr;
  };
  constexpr int32_t messageNoName = 2170, messageNoType = 2310, messageUnknownType = 2508;
  QRVString name, displayName, optype, taxonomy;
  long isCyclic = 0, isNumeric = 0;
  if (document.getAttributeValue(element, "name", name) < 0) return refuse(messageNoName, {});
  if (document.getAttributeValue(element, "optype", optype) < 0) return refuse(messageNoType, {name});
  document.getAttributeValue(element, "displayName", displayName);
  document.getAttributeValue(element, "isCyclic", isCyclic);
  document.getAttributeValue(element, "x-isNumeric", isNumeric);
  document.getAttributeValue(element, "taxonomy", taxonomy);
  if (!taxonomy.isEmpty()) warn(messageTaxonomyIgnored, {name, taxonomy});
  if (optype == "ordinal") warn(messageOrdinal, {name});
  const bool isCategorical = optype == "categorical" || optype == "ordinal";
  // Ordinal was already accepted as categorical above, so only an optype other than the three
  // known ones is refused here.
  if (!isCategorical && optype != "continuous") return refuse(messageUnknownType, {optype});

  const DOM_NodeList values = element.getElementsByTagName(u"Value");
  std::unique_ptr<QRVField> field;
  // The type of field is settled before any value is read, because readDiscrValues asks the field
  // whether to read numbers or texts.
  if (isCategorical && !isNumeric) {
    field = std::make_unique<QRVCategoricalField>(name);
    readDiscrValues(document, values, *field);
  } else if (isCategorical || !values.empty()) {
    // Held as QRVNumericField until the cycle is set, since takeCycleFromValues needs that type,
    // and only then moved into the general pointer.
    auto discrete = std::make_unique<QRVNumericField>(name, QRV_DISCRETE_NUMERIC);
    readDiscrValues(document, values, *discrete);
    if (isCyclic) takeCycleFromValues(*discrete);
    field = std::move(discrete);
  } else {
    auto continuous = std::make_unique<QRVNumericField>(name, QRV_CONTINUOUS);
    readIntervals(document, element, isCyclic, *continuous);
    field = std::move(continuous);
  }
  // An empty displayName sets no alias.
  if (!displayName.isEmpty()) field->setAlias(displayName);
  return field;
}
