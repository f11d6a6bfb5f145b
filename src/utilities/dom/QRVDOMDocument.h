// QRVDOMDocument reads XML documents for the layers that know what stands in them: mining parameters, results
// and tree models. It finds elements and gives attributes and contents as texts, numbers and lists.
//
//   QRVDOMDocument document;
//   if (QRVDOMDocument::parseDocument({bytes}, context, document) < 0) return QRV_ERROR;  // reported
//   DOM_Node field;
//   for (short rc = document.getFirstElementChild(table, field); rc >= 0;
//        rc = document.getNextElementSibling(field, field)) {
//     double minimum = 0;
//     document.getAttributeValue(field, "minimum", minimum);
//   }
//
// Unless it says otherwise, an operation returns 0 for success and -2 for failure, which includes a node that
// is null or no element, and then leaves its result as it was. What is missing or does not convert is told by
// the status alone: only the caller knows whether it is an error.
//
// Copies share one tree. Texts are converted with the converter of the document's context, names too.
#pragma once

#include <concepts>
#include <type_traits>

#include "DOM_Node.h"
#include "QRVArray.h"
#include "QRVDMemData.h"
#include "QRVString.h"

template <class T>
class QRVDMatrix;

// The code page in which the texts of a document are wanted, and the encoding of its bytes.
struct QRVLangContext {
  UConverter *converter = &QRVString::getDefaultConverter();  // it stays the caller's
  bool isUTF16BE = false;   // the bytes are UTF-16BE, whatever the document declares
  QRVString encoding = {};  // else, when it is not empty, they are in this one
};

class QRV_EXPORT QRVDOMDocument {
public:
  QRVDOMDocument() = default;  // has no tree: every question to it fails

  // ---- Documents: parsing, making and writing -------------------------------------------------------------

  // Returns 1 for a document with recoverable errors, which is there all the same; both kinds of errors have
  // been reported. Validation holds the document against the DTD that stands in it.
  static short parseDocument(const QRVDMemData &data, const QRVLangContext &context, QRVDOMDocument &document,
                             bool validate = false);
  // The same for the bare tree and the encoding that the text declares. After a fatal error the tree holds
  // what stood before it.
  static short parse(const QRVDMemData &data, const QRVLangContext &context, DOM_Document &tree,
                     QRVString &encoding, bool validate = false);
  // A document with an empty root element. Without a context it is one of the calling thread's code page.
  static short newDocument(const QRVString &rootName, const QRVLangContext *context,
                           QRVDOMDocument &document);
  // The document as XML text in the code page of the converter; what that lacks becomes a character
  // reference.
  short writeIntoString(QRVString &text, UConverter &converter) const;
  // Parses a document and gives its text in UTF-16BE.
  static short saveAsUTF16BE(const QRVDMemData &data, const QRVLangContext &context, std::string &bytes,
                             QRVDOMDocument &document, bool validate = false);
  // What those two write with. Both append to the text.
  static void writeXMLDecl(std::u16string_view encoding, DOMString &text);
  static void saveDOMData(const DOM_Node &node, DOMString &text);  // with all below it

  const DOM_Document &getDOMDocument() const { return ivDocument; }
  const QRVLangContext &getLangContext() const { return ivContext; }
  // The encoding that the XML declaration of the parsed text names.
  const QRVString &getEncodingStr() const { return ivEncoding; }
  void setEncodingStr(const QRVString &encoding) { ivEncoding = encoding; }

  QRVString DOMStringToQRVString(std::u16string_view text) const {
    return {QRVUTF16ptr{text}, *ivContext.converter};
  }
  DOMString QRVStringToDOMString(const QRVString &text) const { return text.asUTF16(*ivContext.converter); }

  // ---- Navigation: a failure sets the node to null --------------------------------------------------------
  // The handle that receives the result may be the one that is asked about, as in the loop above.

  DOM_Element getDOMDocumentElement() const { return ivDocument.getDocumentElement(); }
  const DOM_Element &castElement(const DOM_Node &node) const { return node; }
  bool elementHasTagName(const DOM_Element &element, const QRVString &name) const;
  short getFirstElementChild(const DOM_Node &node, DOM_Node &child) const;
  short getFirstElementChildWithName(const DOM_Node &node, const QRVString &name, DOM_Node &child) const;
  short getFirstElementChildWithoutName(const DOM_Node &node, const QRVString &name, DOM_Node &child) const;
  short getNextElementSibling(const DOM_Node &node, DOM_Node &sibling) const;
  short getNextElementSiblingWithName(const DOM_Node &node, const QRVString &name, DOM_Node &sibling) const;
  short getParentElement(const DOM_Node &node, DOM_Node &parent) const;  // 1 for success
  // The first element of that name in the document. That there are more is reported as an error.
  DOM_Element getUniqueElementByTagName(const QRVString &name) const;
  // All elements of that name below the node, in document order.
  short getElementsByTagName(const DOM_Node &node, const QRVString &name, DOM_NodeList &elements) const;

  // ---- Attributes -----------------------------------------------------------------------------------------
  // T is QRVString, a signed integer type of at least 32 bits, or double. An empty value is a text, but no
  // number. A double receives what could be read, also from a text that is no number.

  template <class T>
  short getAttributeValue(const DOM_Node &node, const QRVString &name, T &value) const;
  // The values of all attributes, in spite of the name.
  short getAttributeNames(const DOM_Node &node, std::unique_ptr<QRVArray<QRVString>> &values) const;

  // ---- Contents -------------------------------------------------------------------------------------------
  // The content of an element is its first child: a comment or an element inside a text ends it.

  // As above, but an empty content is the number 0, and a number receives what could be read.
  template <class T>
  short getContent(const DOM_Node &node, T &value) const;

  // The items of a PMML Array element, which white space separates; its attribute "n" may tell their number.
  // A text in double quotes is one item and may be empty; \" stands for a quote in it. When the items do not
  // convert or are not n, the array becomes null. An open quote is reported, and leaves the items up to the last
  // quote that was closed.
  template <class T>
  short getContentArray(const DOM_Node &node, std::unique_ptr<QRVArray<T>> &array,
                        std::type_identity_t<T> initValue) const;
  // Leaves of every quote in the text just the quote, without the backslashes before it.
  QRVString handleQuoteInString(const QRVString &text) const;

  // A PMML Matrix element, into a matrix of doubles or longs: see loadXML in QRVDMatrixXML.h.
  template <class T>
  short getContentMatrix(const DOM_Node &node, QRVDMatrix<T> &matrix) const;

  // ---- Changes: a refusal by the DOM is reported ----------------------------------------------------------

  short setAttribute(const DOM_Node &node, const QRVString &name, const QRVString &value);
  short setAttribute(const DOM_Node &node, const QRVString &name, double value);  // with 15 digits
  short setAttribute(const DOM_Node &node, const QRVString &name, std::integral auto value) {
    return setAttribute(node, name, QRVString::fromInt(value));
  }
  short removeAttribute(const DOM_Node &node, const QRVString &name);
  short appendNewElement(const DOM_Node &parent, const QRVString &name, DOM_Node &element);
  short insertNewElementBefore(const DOM_Node &sibling, const QRVString &name, DOM_Node &element);
  short removeElement(const DOM_Node &node);  // never the root element

private:
  QRVDOMDocument(DOM_Document document, const QRVLangContext &context)
      : ivDocument(std::move(document)), ivContext(context) {}
  DOMString asXML(std::u16string_view encoding) const;

  DOM_Document ivDocument;
  QRVLangContext ivContext;
  QRVString ivEncoding;
};
