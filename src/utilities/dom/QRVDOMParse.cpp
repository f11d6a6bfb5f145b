// Builds the tree of a document from the events of the reader.
#include <utility>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/util/XMLException.hpp>

#include "DOM_Store.h"
#include "DOM_SubsetWriter.h"
#include "QRVDOMDocument.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVXMLReader.h"

namespace {

// The reader may pass null for a text that is absent; a string view must not be built from that,
// so it becomes the empty text.
std::u16string_view view(const XMLCh *text) {
  return text ? text : u"";
}

// Collects the events of one document.
class Builder : public DOM_SubsetWriter {
public:
  explicit Builder(UConverter &converter) : ivConverter(converter) {}

  DOM_Document document() {
    // After a fatal error no closing event comes, so the text collected so far would be lost
    // without this.
    endText();  // of a document that broke off
    // The document shares the store, so the tree outlives the builder.
    return DOM_Document(ivStore);
  }
  bool hadErrors() const { return ivHadErrors; }

  void startElement(const XMLCh *, const XMLCh *, const XMLCh *name,
                    const xercesc::Attributes &attributes) override {
    // The text before the tag has to become a node first; otherwise it would end up inside the new
    // element or behind it.
    endText();
    const auto kept = ivStore->makeAttributes(attributes.getLength());
    for (size_t i = 0; i < kept.size(); ++i) {
      // Names and values are copied into the store because the reader's buffers are good just for
      // the duration of the event.
      kept[i] = {ivStore->keep(attributes.getQName(i)), ivStore->keep(attributes.getValue(i))};
    }
    // The new element becomes the current node, so what follows lies below it until endElement
    // goes back to its parent.
    ivCurrent = add({.type = DOM_ELEMENT, .name = ivStore->keep(name), .attributes = kept});
  }
  void endElement(const XMLCh *, const XMLCh *, const XMLCh *) override { endNode(); }

  // The reader reports the external subset as an entity, too.
  void startEntity(const XMLCh *name) override {
    if (ivDocumentType) return;
    endText();
    ivCurrent = add({.type = DOM_ENTITY_REFERENCE, .name = ivStore->keep(name)});
  }
  void endEntity(const XMLCh *) override {
    // The end of an entity whose start was ignored within the DTD must not move up: the current
    // node is then no entity reference.
    if (ivCurrent->type == DOM_ENTITY_REFERENCE) endNode();
  }

  void characters(const XMLCh *text, XMLSize_t length) override { ivText.append(text, length); }
  // White space between elements stays in the tree as text, also when the DTD declares it
  // meaningless.
  void ignorableWhitespace(const XMLCh *text, XMLSize_t length) override { characters(text, length); }
  // Separates the text before the section from its content, which arrives through characters as
  // well.
  void startCDATA() override { endText(); }
  void endCDATA() override {
    // Added even when it is empty, unlike a text.
    add({.type = DOM_CDATA_SECTION, .value = ivStore->keep(ivText)});
    ivText.clear();
  }

  void comment(const XMLCh *text, XMLSize_t length) override {
    // Between startDTD and endDTD a comment belongs to the text of the subset and makes no node.
    if (ivDocumentType) return addToSubset({u"<!--", {text, length}, u"-->"});
    endText();
    add({.type = DOM_COMMENT, .value = ivStore->keep({text, length})});
  }
  void processingInstruction(const XMLCh *target, const XMLCh *data) override {
    if (ivDocumentType)
      return addToSubset({u"<?", target, view(data).empty() ? u"" : u" ", view(data), u"?>"});
    endText();
    add({.type = DOM_PROCESSING_INSTRUCTION,
         .name = ivStore->keep(target),
         .value = ivStore->keep(view(data))});
  }
  void startDTD(const XMLCh *name, const XMLCh *publicId, const XMLCh *systemId) override {
    const bool isPublic = !view(publicId).empty(), isSystem = !view(systemId).empty();
    // Room for none, one or two identifiers. With both, PUBLIC is first and SYSTEM last; with one,
    // front and back are the same entry. The writer relies on this order, as it takes the keyword
    // from the first.
    const auto ids = ivStore->makeAttributes(isPublic + isSystem);
    if (isPublic) ids.front() = {u"PUBLIC", ivStore->keep(publicId)};
    if (isSystem) ids.back() = {u"SYSTEM", ivStore->keep(systemId)};
    // The document type does not become the current node, so the root element will be its sibling
    // and not its child.
    ivDocumentType = add({.type = DOM_DOCUMENT_TYPE, .name = ivStore->keep(name), .attributes = ids});
  }
  void endDTD() override {
    // Resetting the pointer ends the diversion into the subset: later comments and instructions
    // become nodes again.
    if (ivDocumentType) std::exchange(ivDocumentType, nullptr)->value = ivStore->keep(subset());
  }

  // Fatal errors are thrown by the base.
  void error(const xercesc::SAXParseException &error) override {
    // Reading goes on after such an error; parse turns the flag into its warning status.
    ivHadErrors = true;
    report(QRV_WARNING, error);
  }
  short report(short severity, const xercesc::SAXParseException &error) const {
    const QRVString name = text(error.getSystemId());
    return QRVMsg::exception(severity, QRV_DATA_ACCESS, msg::xmlLibraryReports,
                             {name.isEmpty() ? "0" : name, error.getLineNumber(), error.getColumnNumber(),
                              text(error.getMessage())});
  }
  QRVString text(const XMLCh *text) const { return {QRVUTF16ptr{view(text)}, ivConverter}; }

private:
  // Inserts below the current node without entering the new one; startElement and startEntity do
  // that themselves.
  DOM_Record *add(const DOM_Record &content) { return ivStore->insert(ivCurrent, content); }
  void endNode() {
    // Must come before the step up, or the last text of the node would land in its parent.
    endText();
    ivCurrent = ivCurrent->parent;
  }
  void endText() {  // a text arrives in pieces, which become one node
    if (ivText.empty()) return;
    add({.type = DOM_TEXT, .value = ivStore->keep(ivText)});
    ivText.clear();
  }

  UConverter &ivConverter;
  std::shared_ptr<DOM_Store> ivStore = std::make_shared<DOM_Store>();
  // The store is itself the record of the document, where the tree begins.
  DOM_Record *ivCurrent = ivStore.get();  // what comes next lies below it
  DOM_Record *ivDocumentType = nullptr;   // while its subset is read
  DOMString ivText;
  bool ivHadErrors = false;
};

}  // namespace

short QRVDOMDocument::parse(const QRVDMemData &data, const QRVLangContext &context, DOM_Document &tree,
                            QRVString &encoding, bool validate) {
  // Stands outside the try block because the handlers below still need its converter for their
  // messages.
  Builder builder(*context.converter);
  try {
    QRVXMLReader reader;
    reader.setContentHandler(&builder);
    reader.setLexicalHandler(&builder);
    reader.setDeclarationHandler(&builder);
    reader.setDTDHandler(&builder);
    reader.setErrorHandler(&builder);
    reader.setValidation(validate);
    short rc = 0;
    try {
      // UTF-16BE takes precedence over the encoding of the context; an empty one leaves the choice
      // to the document.
      reader.read(data.bytes, context.isUTF16BE ? u"UTF-16BE" : context.encoding.asUTF16(), data.bufferId);
      if (builder.hadErrors()) rc = QRV_WARNING;
    } catch (const xercesc::SAXParseException &error) {
      // Caught in an inner block so that the tree and the encoding read so far are still handed
      // over below. The outer handlers leave both as they were.
      rc = builder.report(QRV_ERROR, error);
    }
    tree = builder.document();
    encoding = builder.text(reader.declaredEncoding().c_str());
    return rc;
  } catch (const QRVXMLStartError &error) {
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::xmlLibraryNotStarted, {error.what()});
  } catch (const xercesc::XMLException &error) {
    return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::xmlLibraryReports,
                             {builder.text(error.getMessage())});
  }
}

short QRVDOMDocument::parseDocument(const QRVDMemData &data, const QRVLangContext &context,
                                    QRVDOMDocument &document, bool validate) {
  // Parsed into a local tree, since parse hands out a partial one after a fatal error and the
  // caller's document must then stay unchanged.
  DOM_Document tree;
  QRVString encoding;
  const short rc = parse(data, context, tree, encoding, validate);
  if (rc < 0) return rc;
  document = QRVDOMDocument(std::move(tree), context);
  // Has to follow the assignment, which replaces the whole document together with its encoding.
  document.setEncodingStr(encoding);
  return rc;
}
