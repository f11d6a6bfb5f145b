/*
 * Turns the text of a mining value into an element tree and back. parse fills ivDocument from
 * ivXml and then hands over to completeParse, where a derived class adds its own checks; buildXml
 * writes the tree out again.
 */
#include "QRVDMValue.h"

#include <algorithm>

#include "QRVTrace.h"

QRVDMXml QRVDMXml::of(const QRVXMLElement &element) {
  QRVDMXml xml;
  element.buildXML(xml.text);
  return xml;
}

QRVDMValue::QRVDMValue(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
                       const QRVString &codePage, const QRVString &xml, const QRVCallId &callId)
    : QRVDMBase(rc, callType, callName, locale, codePage, callId), ivXml(xml) {}

QRVDMValue::QRVDMValue(short &rc, const QRVDMBase &call, const QRVString &xml)
    : QRVDMValue(rc, call.getCallType(), call.getCallName(), call.getLocale(), call.getCodePage(), xml,
                 call.getCallId()) {}

short QRVDMValue::parse() {
  ivDocument.reset();
  // Works on ivXml itself, so the text that is parsed is also the text that the object keeps.
  if (QRVXMLElement::escapeAttrValues(ivXml) < 0) return refuse(1183);
  const short rc = ivDocument.parseString(ivXml);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Parse rc=: " << rc);
  switch (rc) {
    case 0:
      return completeParse();
    case 1:
      return refuse(1182);
    case -2:
      return refuse(1181);
    default:
      return refuse(malformedMessage());
  }
}

std::optional<QRVDMXml> QRVDMValue::buildXml() const {
  QRVDMXml xml = QRVDMXml::of(ivDocument);
  // Tabs and line ends stand there as entities.
  const auto hasNoPlace = [](char16_t unit) { return unit < ' ' || unit >= 0xFFFE; };
  // The comma expression raises the message, drops the status and yields the empty optional.
  // U+001F and U+FFFE are refused; a space and U+FFFD pass.
  if (std::ranges::any_of(xml.text.asUTF16(), hasNoPlace)) return refuse(malformedMessage()), std::nullopt;
  return xml;
}

short QRVDMValue::refuse(int32_t number, const QRVInserts &inserts) const {
  exception(QRV_ERROR, QRV_MODELING, number, inserts);
  return QRV_ERROR;
}
