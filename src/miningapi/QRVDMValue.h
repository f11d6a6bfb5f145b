// What stands for one SQL value of a mining type, or for one task: the text of a "DataMining" document, read into
// its elements. A class of values has nothing but its operations:
//
//   QRVDMMiningData data(rc, call, xml);  // call: any object of the same call
//   if (rc < 0 || data.parse() < 0 || data.setWhereClause("AGE > 30") < 0) return ...
//   std::optional<QRVDMXml> xml = data.buildXml();
//
// An operation that changes the value returns a status, negative for a refusal, after which the value is no good. An
// operation that answers returns std::optional, which is empty for what is absent and for a refusal; getStatus tells
// the two apart. The reason of a refusal has been raised in both cases.
#pragma once

#include "QRVDMBase.h"
#include "QRVDataMining.h"

// The text of a mining value on its way into or out of an operation of another one. It may also be a single child
// of the document, such as "<MiningData>...</MiningData>".
struct QRV_EXPORT QRVDMXml {
  QRVString text;

  static QRVDMXml of(const QRVXMLElement &element);
};

class QRV_EXPORT QRVDMValue : public QRVDMBase {
public:
  // An empty text is a value without content.
  QRVDMValue(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
             const QRVString &codePage, const QRVString &xml, const QRVCallId &callId = {});
  // For the same call, with its call id.
  QRVDMValue(short &rc, const QRVDMBase &call, const QRVString &xml);
  virtual ~QRVDMValue() = default;

  // Reads the text; before this the value has no content. People may write '<', '>' and '&' as they are in it.
  short parse();
  // Refuses to write what nobody could read again: XML has no place for control characters.
  std::optional<QRVDMXml> buildXml() const;
  const QRVDataMining &getDocument() const { return ivDocument; }

protected:
  // What a class does with the document that has been read.
  virtual short completeParse() { return 0; }
  // For a text that is no XML.
  virtual int32_t malformedMessage() const { return 1180; }

  // Raises an error of this API and returns its status.
  short refuse(int32_t number, const QRVInserts &inserts = {}) const;
  // The name of an element at a position from 1. The message about a wrong one gets the position and their number.
  template <class Element>
  std::optional<QRVString> nameAt(const QRVXMLList<Element> &elements, int32_t position,
                                  int32_t message) const {
    if (position < 1) return refuse(1104), std::nullopt;
    const std::optional<QRVString> name = elements.get(position - 1).name.get();
    if (!name) refuse(message, {position, elements.get().size()});
    return name;
  }

  QRVString ivXml;  // as it was given, with entities where they are needed
  QRVDataMining ivDocument;
};
