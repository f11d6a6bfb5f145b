// New documents, and documents as XML text. The text is made in UTF-16 and converted once.
#include <unicode/ucnv_err.h>

#include "DOM_Store.h"
#include "DOM_SubsetWriter.h"
#include "QRVDOMDocument.h"
#include "QRVSeverity.h"

namespace {

// The parts may be temporaries, as they are copied before the statement of the caller ends. None
// of them may point into the output itself, which can move while it grows.
void append(DOMString &out, std::initializer_list<std::u16string_view> parts) {
  for (const std::u16string_view part : parts) out += part;
}

// Must be called with a character of the table, as the result of the search is used unchecked. A
// character added to a special list of escape needs an entry here too.
std::u16string_view referenceTo(char16_t unit) {
  static constexpr std::pair<char16_t, std::u16string_view> references[] = {
      {u'&', u"&amp;"}, {u'<', u"&lt;"},   {u'>', u"&gt;"},  {u'"', u"&quot;"},
      {u'\t', u"&#9;"}, {u'\n', u"&#10;"}, {u'\r', u"&#13;"}};
  return std::ranges::find(references, unit, &std::pair<char16_t, std::u16string_view>::first)->second;
}

// Puts references in the place of the special characters.
DOMString escape(std::u16string_view text, std::u16string_view special) {
  // With the special characters & and <, the text a<b&c becomes a&lt;b&amp;c.
  DOMString escaped;
  for (const char16_t unit : text) {
    if (special.find(unit) == special.npos) {
      escaped += unit;
    } else {
      escaped += referenceTo(unit);
    }
  }
  return escaped;
}

// All of a node that stands before its children.
void writeStart(DOMString &out, const DOM_Record &node) {
  switch (node.type) {
    case DOM_ELEMENT:
      append(out, {u"<", node.name});
      for (const auto &[name, value] : node.attributes) {
        // A parser turns a bare tab or line break in an attribute value into a blank, so they are
        // written as references to survive the next reading.
        append(out, {u" ", name, u"=\"", escape(value, u"&<\"\t\r\n"), u"\""});
      }
      // An element without children is complete here; saveDOMData writes an end tag just when it
      // climbs back from a child.
      out += node.firstChild ? u">" : u"/>";
      break;
    case DOM_TEXT:
      // A bare carriage return would be read back as a line feed, while tabs and line feeds
      // survive in a text. Escaping > keeps the forbidden ]]> out of it.
      out += escape(node.value, u"&<>\r");
      break;
    case DOM_CDATA_SECTION:
      // Written as it is, since references are not recognized in a CDATA section.
      append(out, {u"<![CDATA[", node.value, u"]]>"});
      break;
    case DOM_ENTITY_REFERENCE:
      append(out, {u"&", node.name, u";"});
      break;
    case DOM_COMMENT:
      append(out, {u"<!--", node.value, u"-->"});
      break;
    case DOM_PROCESSING_INSTRUCTION:
      append(out, {u"<?", node.name, node.value.empty() ? u"" : u" ", node.value, u"?>"});
      break;
    case DOM_DOCUMENT_TYPE:
      append(out, {u"<!DOCTYPE ", node.name});
      if (!node.attributes.empty()) append(out, {u" ", node.attributes.front().name});  // PUBLIC or SYSTEM
      // The keyword stands once, before the first identifier: a public p with a system s gives
      // PUBLIC "p" "s".
      for (const DOM_Attribute &id : node.attributes) append(out, {u" ", DOM_SubsetWriter::quoted(id.value)});
      if (!node.value.empty()) append(out, {u"[", node.value, u"]"});
      out += u">\r";
      break;
    // The document has no text of its own; its children follow in saveDOMData, and the declaration
    // comes from writeXMLDecl.
    case DOM_DOCUMENT:
    case DOM_NO_NODE:
      break;
  }
}

}  // namespace

// Names the encoding without converting anything; the caller has to convert the text to match.
void QRVDOMDocument::writeXMLDecl(std::u16string_view encoding, DOMString &text) {
  append(text, {u"<?xml version=\"1.0\" encoding=\"", encoding, u"\"?>\r\n"});
}

// Without recursion, since a document may be nested as deeply as it is long.
void QRVDOMDocument::saveDOMData(const DOM_Node &start, DOMString &out) {
  const DOM_Record &top = start.record();
  for (const DOM_Record *node = &top; node;) {
    writeStart(out, *node);
    // The reference already stands for the expansion below it, which would otherwise be written
    // twice.
    if (node->firstChild && node->type != DOM_ENTITY_REFERENCE) {
      node = node->firstChild;
      continue;
    }
    // Climbs from a last child until a node has a next sibling or the start is reached, closing
    // the elements it leaves. In <a><b>x</b></a>, the step from x writes </b> and then </a>.
    while (node != &top && !node->nextSibling) {
      node = node->parent;
      if (node->type == DOM_ELEMENT) append(out, {u"</", node->name, u">"});
    }
    // Stops at the start even if that has siblings, which do not belong to the output.
    node = node == &top ? nullptr : node->nextSibling;
  }
}

DOMString QRVDOMDocument::asXML(std::u16string_view encoding) const {
  DOMString text;
  writeXMLDecl(encoding, text);
  saveDOMData(ivDocument, text);
  return text;
}

short QRVDOMDocument::newDocument(const QRVString &rootName, const QRVLangContext *context,
                                  QRVDOMDocument &document) {
  QRVLangContext own;
  // The default converter also supplies the name of the encoding, which the new document then
  // reports as its own.
  if (!context) own.encoding = QRVString::getConverterName(*own.converter);
  document = QRVDOMDocument(DOM_Document::createDocument(), context ? *context : own);
  document.setEncodingStr(document.getLangContext().encoding);
  DOM_Element root;
  return document.appendNewElement(document.getDOMDocument(), rootName, root);
}

short QRVDOMDocument::writeIntoString(QRVString &text, UConverter &converter) const {
  // Emptied first, so a failure leaves no old text behind.
  text = QRVString();
  if (!ivDocument) return QRV_ERROR;
  UErrorCode error = U_ZERO_ERROR;
  // A copy, because the callback set below would otherwise change how the caller's converter
  // behaves.
  const QRVConverter escaping = QRVString::copyConverter(converter);
  // A character that the code page lacks becomes a decimal reference: the euro sign, U+20AC, is
  // written as &#8364;.
  ucnv_setFromUCallBack(escaping.get(), UCNV_FROM_U_CALLBACK_ESCAPE, UCNV_ESCAPE_XML_DEC, nullptr, nullptr,
                        &error);
  if (U_FAILURE(error)) return QRV_ERROR;
  const DOMString encoding = QRVString::getConverterName(converter).asUTF16();
  text = QRVString(QRVUTF16ptr{asXML(encoding)}, *escaping);
  return 0;
}

short QRVDOMDocument::saveAsUTF16BE(const QRVDMemData &data, const QRVLangContext &context,
                                    std::string &bytes, QRVDOMDocument &document, bool validate) {
  const short rc = parseDocument(data, context, document, validate);
  if (rc < 0) return rc;
  // Cleared after the check, so a document that cannot be parsed leaves the bytes alone.
  bytes.clear();
  for (const char16_t unit : document.asXML(u"UTF-16BE")) {
    // The high byte goes first whatever the byte order of the machine: A, U+0041, gives the bytes
    // 00 41.
    bytes += static_cast<char>(unit >> 8);
    bytes += static_cast<char>(unit);
  }
  return 0;
}
