// What stands for one SQL value of a mining type, or for one task: the text of a "DataMining" document, and
// the elements that are read from it. A class of values has nothing but its operations:
//
//   QRVDMMiningData data(rc, call, xml);  // call: any object of the same call
//   if (rc < 0 || data.setWhereClause("AGE > 30") < 0) return ...
//   std::optional<QRVDMXml> xml = data.buildXml();
//
// An operation that changes the value begins with beginChange, which parses a value that is still text. It
// returns a status, negative for a refusal, after which the value is no good. It changes the elements; the
// text follows with buildXml.
//
// An operation that answers is const, and begins with parsedCheck, which refuses a value that is still text.
// Its answer is empty for what is absent and for a refusal; getStatus tells the two apart.
#pragma once

#include "QRVDMBase.h"
#include "QRVDataMining.h"
#include "QRVMessages.h"

// The text of a mining value on its way into or out of an operation of another one. It may also be a single
// child of the document, such as "<MiningData>...</MiningData>".
struct QRV_EXPORT QRVDMXml {
  QRVString text;

  static QRVDMXml of(const QRVXMLElement &element);
};

// The answer to a question that is refused: an empty std::optional or a null pointer.
struct QRVDMNoAnswer {
  template <class Answer>
  operator std::optional<Answer>() const {
    return std::nullopt;
  }
  template <class Element>
  requires std::is_class_v<Element>
  operator const Element *() const { return nullptr; }
};

class QRV_EXPORT QRVDMValue : public QRVDMBase {
public:
  // Empty is NULL, absent or not found.
  using Text = std::optional<QRVString>;
  using Xml = std::optional<QRVDMXml>;
  using Position = std::optional<int32_t>;  // from 1

  // An empty text is a value without content, which needs no parse.
  QRVDMValue(short &rc, QRVCallType callType, const QRVString &callName, const QRVLocale &locale,
             const QRVString &codePage, const QRVString &xml, const QRVCallId &callId = {});
  // For the same call, with its call id.
  QRVDMValue(short &rc, const QRVDMBase &call, const QRVString &xml);
  ~QRVDMValue() override = default;

  // Reads the text anew. People may write '<', '>' and '&' as they are in it.
  short parse();
  // Writes the text from the elements. Refuses what nobody could read again: XML has no place for control
  // characters.
  virtual std::optional<QRVDMXml> buildXml();

  short parsedCheck() const;
  const QRVDataMining &getDocument() const;  // after parsedCheck; blank when that refuses
  // Negative when the last operation was refused. An answer leaves the message of an earlier refusal alone.
  short getStatus() const { return ivStatus; }

protected:
  // What a class of values does differently when it parses.
  struct ParseRules {
    const char *emptyValue = "<DataMining></DataMining>";  // is read in place of an empty text
    msg::Number malformedMessage = msg::xmlNotWellFormed;
    bool tracesText = false;
    bool tracesResult = true;        // of the parser
    bool tracesResultAgain = false;  // behind its message
  };
  virtual ParseRules parseRules() const { return {}; }
  // What a class does with the document that has been read.
  virtual short completeParse() { return 0; }

  void setXml(const QRVString &xml);  // the value is text again
  // Clears the last message. Negative when the text does not parse.
  short beginChange();
  // For a change that makes the value anew: it begins without a parse of the text.
  void beginDefinition();
  std::optional<QRVDMXml> writeText();

  // Without a value the attribute is removed.
  static void assign(auto &attribute, const auto &value) {
    if (value) {
      attribute.set(*value);
    } else {
      attribute.reset();
    }
  }

  // Both raise an error of this API.
  short refuse(msg::Number number, const QRVInserts &inserts = {}) const;
  QRVDMNoAnswer refuseAnswer(msg::Number number, const QRVInserts &inserts = {}) const;

  // QRV_ERROR when the element of the value is absent or incomplete, QRV_WARNING when something in the
  // document names what is not there, else 0. Raises no message.
  template <class Element>
  short testOf(const QRVXMLChild<Element> &element) const {
    if (!element.contains() || !element.get().compliesToDTD()) return QRV_ERROR;
    return ivDocument.hasDanglingReferences() ? QRV_WARNING : 0;
  }
  // The name of the element at a position, from 1. The message about a wrong position gets it and the number
  // of elements.
  template <class Element>
  std::optional<QRVString> nameAt(const QRVXMLList<Element> &elements, int32_t position,
                                  msg::Number message) const {
    if (position < 1) return refuseAnswer(msg::positionBelowOne);
    if (parsedCheck() < 0) return std::nullopt;
    const std::optional<QRVString> name = elements.get(position - 1).name.get();
    if (!name) return refuseAnswer(message, {position, elements.get().size()});
    return name;
  }

  QRVString ivXml;           // as it was given or last written, with entities where they are needed
  QRVDataMining ivDocument;  // blank while the value is text

private:
  short readText();

  bool ivIsParsed;
  mutable short ivStatus = 0;
};
