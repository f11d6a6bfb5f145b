// Builds the tree of a document from the events of the reader.
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/XMLException.hpp>

#include "DOM_Store.h"
#include "QRVDOMDocument.h"
#include "QRVMsg.h"
#include "QRVXMLReader.h"

namespace {

std::u16string_view view(const XMLCh *text) {
  return text ? text : u"";
}

// Collects the events of one document.
class Builder : public xercesc::DefaultHandler {
public:
  explicit Builder(UConverter &converter) : ivConverter(converter) {}

  DOM_Document document() const { return DOM_Document(ivStore); }
  bool hadErrors() const { return ivHadErrors; }

  void startElement(const XMLCh *, const XMLCh *, const XMLCh *name,
                    const xercesc::Attributes &attributes) override {
    endText();
    const auto kept = ivStore->makeAttributes(attributes.getLength());
    for (size_t i = 0; i < kept.size(); ++i) {
      kept[i] = {ivStore->keep(attributes.getQName(i)), ivStore->keep(attributes.getValue(i))};
    }
    ivCurrent = add({.type = DOM_ELEMENT, .name = ivStore->keep(name), .attributes = kept});
  }
  void endElement(const XMLCh *, const XMLCh *, const XMLCh *) override {
    endText();
    ivCurrent = ivCurrent->parent;
  }

  void characters(const XMLCh *text, XMLSize_t length) override { ivText.append(text, length); }
  void ignorableWhitespace(const XMLCh *text, XMLSize_t length) override { characters(text, length); }
  void startCDATA() override { endText(); }
  void endCDATA() override {
    add({.type = DOM_CDATA_SECTION, .value = ivStore->keep(ivText)});
    ivText.clear();
  }

  void comment(const XMLCh *text, XMLSize_t length) override {
    endText();
    add({.type = DOM_COMMENT, .value = ivStore->keep({text, length})});
  }
  void processingInstruction(const XMLCh *target, const XMLCh *data) override {
    endText();
    add({.type = DOM_PROCESSING_INSTRUCTION,
         .name = ivStore->keep(target),
         .value = ivStore->keep(view(data))});
  }
  void startDTD(const XMLCh *name, const XMLCh *publicId, const XMLCh *systemId) override {
    const bool isPublic = !view(publicId).empty(), isSystem = !view(systemId).empty();
    const auto ids = ivStore->makeAttributes(isPublic + isSystem);
    if (isPublic) ids.front() = {u"PUBLIC", ivStore->keep(publicId)};
    if (isSystem) ids.back() = {u"SYSTEM", ivStore->keep(systemId)};
    add({.type = DOM_DOCUMENT_TYPE, .name = ivStore->keep(name), .attributes = ids});
  }

  // Fatal errors are thrown by the base.
  void error(const xercesc::SAXParseException &error) override {
    ivHadErrors = true;
    report(QRV_WARNING, error);
  }
  short report(short severity, const xercesc::SAXParseException &error) const {
    const QRVString name = text(error.getSystemId());
    return QRVMsg::exception(severity, QRV_DATA_ACCESS, 2497,
                             {name.isEmpty() ? "0" : name, error.getLineNumber(), error.getColumnNumber(),
                              text(error.getMessage())});
  }
  QRVString text(const XMLCh *text) const { return {QRVUTF16ptr{view(text)}, ivConverter}; }

private:
  DOM_Record *add(const DOM_Record &content) { return ivStore->insert(ivCurrent, content); }
  void endText() {  // it arrives in pieces
    if (ivText.empty()) return;
    add({.type = DOM_TEXT, .value = ivStore->keep(ivText)});
    ivText.clear();
  }

  UConverter &ivConverter;
  std::shared_ptr<DOM_Store> ivStore = std::make_shared<DOM_Store>();
  DOM_Record *ivCurrent = ivStore.get();  // what comes next lies below it
  DOMString ivText;
  bool ivHadErrors = false;
};

}  // namespace

short QRVDOMDocument::parseDocument(const QRVDMemData &data, const QRVLangContext &context,
                                    QRVDOMDocument &document, bool validate) {
  Builder builder(*context.converter);
  try {
    QRVXMLReader reader;
    reader.setContentHandler(&builder);
    reader.setLexicalHandler(&builder);
    reader.setErrorHandler(&builder);
    reader.setValidation(validate);
    const DOMString encoding = context.isUTF16BE ? u"UTF-16BE" : context.encoding.asUTF16();
    reader.read(data.bytes, encoding, data.bufferId);

    document = QRVDOMDocument(builder.document(), context);
    document.setEncodingStr(builder.text(reader.declaredEncoding().c_str()));
    return builder.hadErrors() ? 1 : 0;
  } catch (const QRVXMLStartError &error) {
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2496, {error.what()});
  } catch (const xercesc::SAXParseException &error) {
    return builder.report(QRV_ERROR, error);
  } catch (const xercesc::XMLException &error) {
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2497, {builder.text(error.getMessage())});
  }
}
