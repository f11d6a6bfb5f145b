// Reads a document into its elements.
//
// The open elements stand on a stack. A start tag belongs to the innermost one: it is its own tag, or that of one
// of its children, or it is skipped with everything up to its end tag.
#include <bitset>
#include <fstream>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/XMLException.hpp>

#include "QRVTrace.h"
#include "QRVUFile.h"
#include "QRVXMLElement.h"
#include "QRVXMLReader.h"

namespace {

bool equal(const XMLCh *name, const char *expected) {
  while (*name && *name == XMLCh(*expected)) {
    ++name;
    ++expected;
  }
  return *name == XMLCh(*expected);
}

QRVString native(std::u16string_view text) {
  return QRVString(QRVUTF16ptr{text});
}

}  // namespace

class QRVXMLElementReader : public xercesc::DefaultHandler {
public:
  explicit QRVXMLElementReader(QRVXMLElement &root) : ivOpen{{&root, {}}} {}

  bool isInsideChild() const { return ivOpen.size() > 1 || ivSkipped > 0; }
  const QRVString &getFirstSkipped() const { return ivFirstSkipped; }

  void startElement(const XMLCh *, const XMLCh *, const XMLCh *name,
                    const xercesc::Attributes &attributes) override {
    if (ivSkipped > 0 || !enter(name)) {
      ++ivSkipped;
      if (ivFirstSkipped.isEmpty()) ivFirstSkipped = native(name);
      return;
    }
    QRVXMLElement &element = *ivOpen.back().element;
    element.reset();
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
      QRVXMLAttribute *attribute = findAttribute(element, attributes.getQName(i));
      if (attribute) attribute->read(native(attributes.getValue(i)));
    }
    ivContent = findAttribute(element, u"");
    ivText.reset();
  }

  // A text comes in pieces.
  void characters(const XMLCh *piece, const XMLSize_t length) override {
    if (ivSkipped > 0 || !ivContent) return;
    if (!ivText) ivText.emplace();
    ivText->append(piece, length);
  }

  void endElement(const XMLCh *, const XMLCh *, const XMLCh *) override {
    if (ivSkipped > 0) {
      --ivSkipped;
      return;
    }
    if (ivContent && ivText) ivContent->read(native(*ivText));
    ivContent = nullptr;
    if (ivOpen.size() > 1) ivOpen.pop_back();
  }

private:
  struct Open {
    QRVXMLElement *element;
    // The kinds of single children that have been read: another one of them must not come in this element,
    // nor in those below it.
    std::bitset<QRV_ELEMENT_COUNT> barred;
  };

  // Makes the element of the tag the innermost one. False when there is no place for it.
  bool enter(const XMLCh *name) {
    Open &parent = ivOpen.back();
    QRVXMLElementID kind = parent.element->getElementTypeID();
    bool barred = parent.barred[kind];
    // The element's own tag starts it anew. Any other tag has to be that of a child.
    if (!equal(name, QRVXMLElement::nameOf(kind))) {
      QRVXMLChildren *children = findChildren(*parent.element, name);
      if (!children) return false;
      kind = children->ivKind;
      barred = parent.barred[kind];
      if (children->ivSingle) parent.barred.set(kind);
      ivOpen.push_back({&children->start(), parent.barred});
    }
    if (barred) {
      QRVTRACE(QRV_MODELING, QRVTRC_MOST,
               "parse error: element " << (kind == ID_Matrix ? "CMatrix" : QRVXMLElement::nameOf(kind))
                                       << " appears twice");
      throw xercesc::SAXException();
    }
    return true;
  }

  static QRVXMLAttribute *findAttribute(const QRVXMLElement &element, const XMLCh *name) {
    for (QRVXMLAttribute &attribute : element.ivAttributes) {
      if (equal(name, attribute.ivName)) return &attribute;
    }
    return nullptr;
  }

  static QRVXMLChildren *findChildren(const QRVXMLElement &element, const XMLCh *name) {
    for (QRVXMLChildren &children : element.ivChildren) {
      if (equal(name, QRVXMLElement::nameOf(children.ivKind))) return &children;
    }
    return nullptr;
  }

  std::vector<Open> ivOpen;              // the first is the element that was asked to read; it stays open
  size_t ivSkipped = 0;                  // open tags that belong to no element
  QRVString ivFirstSkipped;              // empty: none
  QRVXMLAttribute *ivContent = nullptr;  // of the innermost element
  std::optional<std::u16string> ivText;  // what has been read of the content
};

short QRVXMLElement::parseString(const QRVString &text, QRVString *firstSkipped) {
  if (text.isEmpty()) return 0;
  const QRVString encoding = QRVString::getConverterName();
  QRVXMLElementReader handler(*this);
  try {
    QRVXMLReader reader;
    reader.setContentHandler(&handler);
    reader.setErrorHandler(&handler);
    reader.read(text.view(), std::u16string(encoding.view().begin(), encoding.view().end()));
    if (firstSkipped) *firstSkipped = handler.getFirstSkipped();
    return 0;
  } catch (const QRVXMLStartError &) {
    return QRV_ERROR;
  } catch (const xercesc::SAXException &) {
  } catch (const xercesc::XMLException &) {
  }
  return handler.isInsideChild() ? 1 : -1;
}

short QRVXMLElement::parseFile(const QRVString &fileName) {
  std::ifstream file(fileName.c_str(), std::ios::binary);
  if (!file) return QRV_ERROR;
  try {
    return parseString(QRVUFile::getnewUntilEOF(file));
  } catch (const std::ios::failure &) {  // a folder opens like a file
    return QRV_ERROR;
  }
}
