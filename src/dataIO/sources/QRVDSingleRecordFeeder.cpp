/*
 * Takes a record as a text of column elements and makes it the current values of the given fields.
 * setRecordValues first makes all fields invalid, then reads a row or bare columns; each column
 * finds its field by name through the cache and sets it at once. The parsers work on a copy of the
 * remaining text and move the caller's view only on success, so that another form can be tried
 * from the same place. setFields has to come before the first record.
 */
#include "QRVDSingleRecordFeeder.h"

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

using enum QRVRecordSymbol;

QRVField *QRVFieldCache::search(std::string_view name) const {
  // All display names are tried before the first plain name, so a display name wins over an equal
  // name of another field.
  for (const auto key : {&QRVField::getDisplayName, &QRVField::getName})
    for (QRVField *field : ivFields)
      if ((field->*key)().view() == name) return field;
  return nullptr;
}

QRVField *QRVFieldCache::findField(std::string_view name, size_t position) {
  // The cache goes by position: if the name found there last time is the same, no search is
  // needed.
  if (position < ivColumns.size() && ivColumns[position].name == name) return ivColumns[position].field;
  QRVField *field = search(name);
  // Grows by one place at a time; a position beyond that is searched for but not kept. An unknown
  // name is kept with null, so it is not searched for again either.
  if (position == ivColumns.size()) ivColumns.emplace_back();
  if (position < ivColumns.size()) ivColumns[position] = {std::string(name), field};
  return field;
}

void QRVDSingleRecordFeeder::setFields(std::span<QRVField *const> fields) {
  ivFields.insert(ivFields.end(), fields.begin(), fields.end());
  // Built anew from all fields, those of earlier calls included, since a name that was unknown may
  // have a field now.
  ivCache = QRVFieldCache(ivFields);
  resetValues();
}

void QRVDSingleRecordFeeder::setFields(std::span<QRVNumericField *const> numeric,
                                       std::span<QRVCategoricalField *const> categorical) {
  std::vector<QRVField *> fields(numeric.begin(), numeric.end());
  fields.insert(fields.end(), categorical.begin(), categorical.end());
  setFields(fields);
}

void QRVDSingleRecordFeeder::resetValues() {
  for (QRVField *field : ivFields) field->setValidity(false);
}

short QRVDSingleRecordFeeder::open() {
  ivState = OPEN;
  return 0;
}

short QRVDSingleRecordFeeder::rewind() {
  ivNbTexts = 0;
  return 0;
}

short QRVDSingleRecordFeeder::setRecordValues(std::string_view text) {
  ivHasRecord = false;
  ++ivNbTexts;
  ivNbNames = ivNbColumns = 0;
  resetValues();
  if (text.empty()) return qrvRefuse(msg::recordLacksFields, {""});

  std::string_view rest = text;
  const bool isEmptyRow = qrvParseNextID(rest) == EMPTY_ROW;
  if (!isEmptyRow) {
    // The test for an empty row has moved the view, so the parsers start again from the whole
    // text.
    rest = text;
    if (!parseRow(rest)) {
      while (parseColumn(rest)) continue;
    }
  }
  // For bare columns this is where the first unreadable one begins. For a broken row it is 0,
  // since parseRow leaves the view where it was.
  const size_t position = text.size() - rest.size();
  if (qrvParseNextID(rest) != END_OF_TEXT)
    return report(QRV_ERROR, msg::recordTextNotValid, {position, text});

  ivHasRecord = !isEmptyRow;
  if (isEmptyRow || ivNbColumns < ivFields.size()) return report(QRV_WARNING, msg::recordLacksFields, {text});
  if (ivNbColumns > ivFields.size()) return report(QRV_INFORMATION, msg::recordGivesFieldTwice, {text});
  return 0;
}

bool QRVDSingleRecordFeeder::parseRow(std::string_view &text) {
  std::string_view rest = text;
  if (qrvParseNextID(rest) != ROW_START) return false;
  while (parseColumn(rest)) continue;
  if (qrvParseNextID(rest) != ROW_END) return false;
  text = rest;
  return true;
}

bool QRVDSingleRecordFeeder::parseColumn(std::string_view &text) {
  std::string_view rest = text;
  if (qrvParseNextID(rest) != COLUMN_START) return false;
  Column column;
  QRVRecordSymbol symbol = qrvParseNextID(rest);
  // The attributes may come in either order; of a repeated one the last counts.
  for (; symbol == NAME || symbol == IS_NULL; symbol = qrvParseNextID(rest)) {
    const auto value = qrvParseNextID(rest) == QUOTE ? qrvParseNextDataUntil(rest, QUOTE) : std::nullopt;
    if (!value) return false;
    setAttribute(column, symbol, *value);
  }

  std::optional<std::string_view> content;
  if (symbol == TAG_END) content = qrvParseNextDataUntil(rest, COLUMN_END);
  // A column ends with its end tag or is an empty element, which leaves the content unset. An
  // opening tag whose end is not found fails here.
  if (!content && symbol != EMPTY_TAG_END) return false;
  if (column.field) {
    // Columns of unknown name are read over but not counted: with 2 fields, both of them given,
    // and one unknown column, the count is 2 and the record is complete.
    ++ivNbColumns;
    setValue(column, content);
  }
  text = rest;
  return true;
}

void QRVDSingleRecordFeeder::setAttribute(Column &column, QRVRecordSymbol attribute, std::string_view value) {
  if (attribute == IS_NULL) {
    column.isNull = value == "true";
    return;
  }
  const std::string_view name = qrvParseEscapedString(value, ivUnescaped);
  // Unknown names take a position too, so that records with the same columns meet the same places
  // in the cache. The name may lie in ivUnescaped, so it has to be used before the next text is
  // unescaped.
  column.field = ivCache.findField(name, ivNbNames++);
  if (!column.field) report(QRV_WARNING, msg::unknownColumnOfRecord, {name});
}

// An element without content holds 0 or the empty text. A content of blanks is 0 too, but no text.
void QRVDSingleRecordFeeder::setValue(const Column &column, std::optional<std::string_view> content) {
  const std::string_view text = qrvParseEscapedString(content.value_or(""), ivUnescaped);
  if (!column.field->isNumeric()) {
    auto &field = static_cast<QRVCategoricalField &>(*column.field);
    if (column.isNull) {
      field.setMissing();
    } else if (content) {
      field.setValueN(text, true);
    } else {
      field.setStringValue("");
    }
    return;
  }

  auto &field = static_cast<QRVNumericField &>(*column.field);
  int isNumber;
  const double number = qrvStringToRealAll(text, isNumber);
  // Checked before isNull: a null column whose content is no number makes the field invalid with a
  // warning, not missing.
  if (!isNumber) {
    field.setValidity(false);
    report(QRV_WARNING, msg::valueNotANumber, {text, field.getName()});
  } else if (column.isNull) {
    field.setMissing();
  } else {
    field.setValue(number);
  }
}

short QRVDSingleRecordFeeder::report(short severity, msg::Number message,
                                     std::initializer_list<QRVInsert> inserts) const {
  // Only the first text after a rewind raises these messages; for later ones the caller gets just
  // the severity, so a long run does not repeat them.
  return ivNbTexts == 1 ? QRVMsg::exception(severity, QRV_DATA_ACCESS, message, inserts) : severity;
}
