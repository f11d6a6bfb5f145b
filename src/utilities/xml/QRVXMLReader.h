// The one way for XML to come into the system: a SAX2 reader that is safe for text from anywhere.
//
//   QRVXMLReader reader;
//   reader.setContentHandler(&handler);
//   reader.setErrorHandler(&handler);
//   reader.read(bytes, u"UTF-16BE");
//
// It reads no file and no address that a document names, neither a DTD nor an entity, and stops at a document
// that grows by its own entities or by the defaults of its attributes. A DOCTYPE line is accepted. Namespaces
// are off: names arrive whole, as the qualified name.
//
// The first reader of the process starts the XML library, which never ends. When memory runs out,
// std::bad_alloc or what the new-handler throws in its place passes through a parse unchanged.
#pragma once

#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <xercesc/parsers/SAX2XMLReaderImpl.hpp>

#include "export.h"

// Starts the XML library now, unless that has been done. Throws QRVXMLStartError.
QRV_EXPORT void qrvStartXMLLibrary();

// The XML library cannot be started. It stays so until the process ends.
struct QRV_EXPORT QRVXMLStartError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The memory of one reader, with limits for the document that is read. The library loses track of some of it when a
// document is broken or an allocation fails; all that is left goes with the reader.
class QRV_EXPORT QRVXMLMemory : public xercesc::MemoryManager {
public:
  QRVXMLMemory() { qrvStartXMLLibrary(); }
  ~QRVXMLMemory() override;
  void *allocate(XMLSize_t size) override;
  void deallocate(void *memory) override;
  MemoryManager *getExceptionMemoryManager() override;  // exceptions may live longer than the reader

  // What the document may still take in all, and what its lists of attributes may.
  XMLSize_t left = SIZE_MAX, leftForAttLists = 0;
  bool isInAttList = false;

  // Refuses and frees nothing more, until all memory goes with this object. The library allocates while it deletes, where
  // an exception would end the process, and behind one it deletes some texts twice.
  void giveUp();

private:
  struct alignas(std::max_align_t) Block {
    Block *previous, *next;
  };
  Block ivBlocks{&ivBlocks, &ivBlocks};  // a ring
  bool ivKeepsAll = false;
};

// The library's reader allocates from its first step on: the memory must be complete before that begins.
struct QRVXMLReaderMemory {
  QRVXMLMemory ivMemory;
};

class QRV_EXPORT QRVXMLReader : private QRVXMLReaderMemory, private xercesc::SAX2XMLReaderImpl {
public:
  QRVXMLReader();  // throws QRVXMLStartError
  ~QRVXMLReader() override;

  // Handlers stay the caller's.
  using SAX2XMLReaderImpl::setContentHandler;
  using SAX2XMLReaderImpl::setErrorHandler;
  using SAX2XMLReaderImpl::setLexicalHandler;
  // With a handler for declarations, the content handler gets the processing instructions between them.
  using SAX2XMLReaderImpl::setDeclarationHandler;
  using SAX2XMLReaderImpl::setDTDHandler;

  // Off at first. Checks a document against the DTD that stands in it; one that names a DTD file is refused.
  void setValidation(bool on);

  // Reads one document. An encoding holds whatever the document declares; without one its byte order mark and
  // its declaration decide. Error messages call the text by its name, which may be null. Throws
  // xercesc::XMLException and what the handlers throw.
  void read(std::string_view bytes, const std::u16string &encoding = {}, const char *name = nullptr);

  // What the XML declaration of the document named; empty when it named none.
  const std::u16string &declaredEncoding() const { return ivDeclaredEncoding; }

private:
  void XMLDecl(const XMLCh *version, const XMLCh *encoding, const XMLCh *standalone,
               const XMLCh *actual) override;
  void entityDecl(const xercesc::DTDEntityDecl &entity, bool isParameter, bool isIgnored) override;
  void startAttList(const xercesc::DTDElementDecl &element) override;
  void endAttList(const xercesc::DTDElementDecl &element) override;
  void startElement(const xercesc::XMLElementDecl &element, unsigned int uri, const XMLCh *prefix,
                    const xercesc::RefVectorOf<xercesc::XMLAttr> &attributes, XMLSize_t count, bool isEmpty,
                    bool isRoot) override;
  void startEntityReference(const xercesc::XMLEntityDecl &entity) override;
  void doctypeDecl(const xercesc::DTDElementDecl &root, const XMLCh *publicId, const XMLCh *systemId,
                   bool hasInternalSubset, bool hasExternalSubset) override;
  void doctypePI(const XMLCh *target, const XMLCh *data) override;

  void countText(XMLSize_t length);

  std::u16string ivDeclaredEncoding;
  bool ivValidates = false;
  XMLSize_t ivText = 0;  // how many characters the document that is read may still have by its declarations
};
