/*
 * Keeps a mining value in two forms, the text in ivXml and the elements in ivDocument, and turns
 * one into the other on demand. ivIsParsed tells whether the elements may be used: setXml takes
 * that away, a successful parse gives it back, and beginDefinition grants it without reading the
 * text. A change enters through beginChange and an answer through parsedCheck, and both start from
 * a status of 0. Refusals go through refuse, which sets the status and raises the message.
 */
#include "QRVDMValue.h"

#include <algorithm>

#include "QRVMessages.h"
#include "QRVTrace.h"

QRVDMXml QRVDMXml::of(const QRVXMLElement &element) {
  QRVDMXml xml;
  element.buildXML(xml.text);
  return xml;
}

// An empty text counts as parsed, since the blank ivDocument already stands for it. The default
// ParseRules() is used here because a virtual parseRules() would not reach a derived class from
// this constructor.
QRVDMValue::QRVDMValue(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                       const QRVString &codePage, const QRVString &xml, const QRVCallId &callId)
    : QRVDMBase(rc, callType, callName, locale, codePage, callId),
      ivXml(xml.isEmpty() ? QRVString(ParseRules().emptyValue) : xml),
      ivIsParsed(xml.isEmpty()) {}

QRVDMValue::QRVDMValue(short &rc, const QRVDMBase &call, const QRVString &xml)
    : QRVDMValue(rc, call.getCallType(), call.getCallName(), call.getLocale(), call.getCodePage(), xml,
                 call.getCallId()) {}

// ---- From text to elements, and back ----------------------------------------------------------------------

void QRVDMValue::setXml(const QRVString &xml) {
  ivXml = xml;
  ivDocument.reset();
  ivIsParsed = false;
}

short QRVDMValue::parse() {
  resetErrorState();
  ivStatus = 0;
  ivDocument.reset();
  ivIsParsed = false;
  if (readText() < 0) {
    ivDocument.reset();
    return QRV_ERROR;
  }
  // Set before completeParse, so that what a class does there can pass parsedCheck.
  ivIsParsed = true;
  return completeParse();
}

short QRVDMValue::readText() {
  const ParseRules rules = parseRules();
  if (rules.tracesText) QRVTRACE(QRV_MODELING, QRVTRC_ALL, ivXml);
  if (ivXml.isEmpty()) ivXml = rules.emptyValue;
  // Comes before the parser, which would stop at a bare '<' in an attribute value. ivXml keeps the
  // escaped form.
  if (QRVXMLElement::escapeAttrValues(ivXml) < 0) return refuse(msg::quoteNotClosed);

  QRVString unknown;
  const short result = ivDocument.parseString(ivXml, &unknown);
  if (rules.tracesResult) QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Parse rc=: " << result);
  if (result == 1) {
    refuse(msg::innerElementNotValid);
  } else if (result == QRV_ERROR) {
    refuse(msg::xmlElementNotReady);
  } else if (result != 0) {
    refuse(rules.malformedMessage);
  } else if (!unknown.isEmpty()) {
    // Only a warning: the result stays 0, so the value counts as parsed.
    exception(QRV_WARNING, QRV_MODELING, msg::unknownElementIgnored, {unknown});
  }
  if (rules.tracesResultAgain) QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Parse rc=: " << result);
  return result == 0 ? 0 : QRV_ERROR;
}

std::optional<QRVDMXml> QRVDMValue::buildXml() {
  if (beginChange() < 0) return std::nullopt;
  return writeText();
}

std::optional<QRVDMXml> QRVDMValue::writeText() {
  QRVDMXml xml = QRVDMXml::of(ivDocument);
  // Tabs and line ends are no fault: they stand in the text as entities.
  const auto hasNoPlace = [](char16_t unit) { return unit < ' ' || unit >= 0xFFFE; };
  // Refuses units below a space, such as U+0007, and also U+FFFE and U+FFFF. ivXml is replaced
  // only after this test, so a refusal leaves the former text in place.
  if (std::ranges::any_of(xml.text.asUTF16(), hasNoPlace)) return refuseAnswer(parseRules().malformedMessage);
  ivXml = xml.text;
  return xml;
}

// ---- How operations begin and fail ------------------------------------------------------------------------

short QRVDMValue::beginChange() {
  if (!ivIsParsed) return parse();
  beginDefinition();
  return 0;
}

void QRVDMValue::beginDefinition() {
  resetErrorState();
  ivStatus = 0;
  ivIsParsed = true;
}

short QRVDMValue::parsedCheck() const {
  ivStatus = 0;
  return ivIsParsed ? 0 : refuse(msg::valueNotParsed);
}

const QRVDataMining &QRVDMValue::getDocument() const {
  parsedCheck();
  return ivDocument;
}

short QRVDMValue::refuse(msg::Number number, const QRVInserts &inserts) const {
  ivStatus = QRV_ERROR;
  exception(QRV_ERROR, QRV_MODELING, number, inserts);
  return QRV_ERROR;
}

QRVDMNoAnswer QRVDMValue::refuseAnswer(msg::Number number, const QRVInserts &inserts) const {
  refuse(number, inserts);
  return {};
}
