#include "QRVXMLReader.h"

#include <exception>
#include <functional>
#include <memory>
#include <new>
#include <utility>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/XMLAttr.hpp>
#include <xercesc/internal/XMLReader.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/PanicHandler.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLException.hpp>
#include <xercesc/util/XMLInitializer.hpp>
#include <xercesc/util/XMLUni.hpp>

using namespace xercesc;

namespace {

// How many entities one document may use, counted each time. The system's own documents use none, and a long
// entity must not be repeated thousands of times.
constexpr XMLSize_t EntityLimit = 100;

// The library does not count the entities in the defaults of attributes. But each takes the memory for a
// reader there, and so does a text that grows: this is what the lists of attributes of one document may take
// in all.
constexpr XMLSize_t AttListMemory = EntityLimit * sizeof(XMLReader);

// How many characters the attributes and the used entities of a document may have in all: TextOfAny, and
// TextPerByte more for each of its bytes. What it writes itself has at most one for each byte; the rest are
// its declarations.
constexpr XMLSize_t TextOfAny = 1 << 20, TextPerByte = 10;

// What a document that is validated may take: MemoryOfAny, and MemoryPerByte more for each of its bytes. Its
// declarations may need a table that doubles with each of their words.
constexpr XMLSize_t MemoryOfAny = 2 * AttListMemory, MemoryPerByte = 100;

// The library's own memory manager would turn every exception of an allocation into one of its own.
//
// A start of the library that fails while it lays its foundations can be neither repeated nor undone. So what it
// asks of this manager comes from a block that is there as soon as this code is loaded.
class Memory : public MemoryManager {
public:
  void *allocate(XMLSize_t size) override {
    void *memory = ivIsStarting ? std::align(alignof(std::max_align_t), size, ivNext, ivLeft) : nullptr;
    if (!memory) return ::operator new(size);
    ivNext = static_cast<char *>(memory) + size;
    ivLeft -= size;
    return memory;
  }
  void deallocate(void *memory) override {
    const bool isOfBlock =
        std::less_equal<void *>()(cvBlock, memory) && std::less<void *>()(memory, std::end(cvBlock));
    if (!isOfBlock) ::operator delete(memory);
  }
  MemoryManager *getExceptionMemoryManager() override { return this; }

  void endStart() { ivIsStarting = false; }

private:
  static inline char cvBlock[8 << 20];  // a start takes 0.75 MiB; what is not used is never touched
  void *ivNext = cvBlock;
  size_t ivLeft = sizeof cvBlock;
  bool ivIsStarting = true;
};

// The library gives up. This keeps only a pointer to the reason, since the usual one is a lack of memory.
struct Panic : std::exception {
  explicit Panic(const char *text) : reason(text) {}
  const char *what() const noexcept override { return reason; }
  const char *reason;
};

// The library's own handler would end the process.
struct ThrowingPanicHandler : PanicHandler {
  void panic(const PanicReasons reason) override {
    // The library has caught an exception that interrupted the making of its tables: that one goes on.
    if (reason == Panic_AllStaticInitErr && std::current_exception()) throw;
    throw Panic(getPanicReasonString(reason));
  }
};

// The last step of the library's start: it makes its tables, a few of them without the memory manager.
struct Tables : XMLInitializer {
  using XMLInitializer::initializeStaticData;
};

// The started XML library. It ignores a second start, even when the first one failed. So when there was no
// memory for its tables, the next reader has just these made again; any other failure is kept and told to
// every reader.
class Library {
public:
  // Never destroyed: other threads may still read while the process ends.
  static Library &started() {
    static Library &library = *new Library;
    static const bool isStarted = library.start();  // tried again after an exception
    if (!isStarted) throw QRVXMLStartError(library.ivFailure);
    return library;
  }

  MemoryManager *memory() { return &ivMemory; }
  SecurityManager *entities() { return &ivEntities; }

private:
  bool start() {
    try {
      if (std::exchange(ivHasBegun, true)) {
        Tables::initializeStaticData();
      } else {
        XMLPlatformUtils::Initialize(XMLUni::fgXercescDefaultLocale, nullptr, &ivPanicHandler, &ivMemory);
      }
      ivEntities.setEntityExpansionLimit(EntityLimit);
      ivIsStarted = true;
    } catch (const XMLException &) {
      ivFailure = "the XML library reports an error of its own";  // its text needs the library
    } catch (const Panic &panic) {
      ivFailure = panic.reason;
    }
    ivMemory.endStart();
    return ivIsStarted;
  }

  Memory ivMemory;
  ThrowingPanicHandler ivPanicHandler;
  SecurityManager ivEntities;
  bool ivHasBegun = false, ivIsStarted = false;
  const char *ivFailure = "";
};

[[noreturn]] void stopReading(const char16_t *reason) {
  throw SAXParseException(reason, nullptr, nullptr, 0, 0, Library::started().memory());
}

}  // namespace

void qrvStartXMLLibrary() {
  Library::started();
}

QRVXMLMemory::~QRVXMLMemory() {
  ivKeepsAll = false;
  while (ivBlocks.next != &ivBlocks) deallocate(ivBlocks.next + 1);
}

void QRVXMLMemory::giveUp() {
  left = SIZE_MAX;
  isInAttList = false;
  ivKeepsAll = true;
}

void *QRVXMLMemory::allocate(XMLSize_t size) {
  const auto refuse = [this](const char16_t *reason) {
    giveUp();
    stopReading(reason);
  };
  if (isInAttList) {
    if (size > leftForAttLists) refuse(u"the lists of attributes take too much memory");
    leftForAttLists -= size;
  }
  if (size > left) refuse(u"the validation takes too much memory");
  left -= size;
  auto *block = static_cast<Block *>(::operator new(sizeof(Block) + size));
  *block = {&ivBlocks, ivBlocks.next};
  block->next->previous = ivBlocks.next = block;
  return block + 1;
}

void QRVXMLMemory::deallocate(void *memory) {
  if (!memory || ivKeepsAll) return;
  Block *block = static_cast<Block *>(memory) - 1;
  block->previous->next = block->next;
  block->next->previous = block->previous;
  ::operator delete(block);
}

MemoryManager *QRVXMLMemory::getExceptionMemoryManager() {
  return Library::started().memory();
}

QRVXMLReader::QRVXMLReader() : SAX2XMLReaderImpl(&ivMemory) {
  static DefaultHandler &ignoring = *new DefaultHandler;
  setDTDHandler(&ignoring);  // else the library does not call entityDecl
  setFeature(XMLUni::fgSAX2CoreNameSpaces, false);
  setFeature(XMLUni::fgXercesSchema, false);
  setFeature(XMLUni::fgXercesLoadExternalDTD, false);
  setFeature(XMLUni::fgXercesDisableDefaultEntityResolution, true);
  setProperty(XMLUni::fgXercesSecurityManager, Library::started().entities());
  setValidation(false);
}

QRVXMLReader::~QRVXMLReader() {
  ivMemory.giveUp();
}

void QRVXMLReader::setValidation(bool on) {
  ivMemory.left = SIZE_MAX;  // no document is read now
  setFeature(XMLUni::fgSAX2CoreValidation, on);
  ivValidates = on;
}

void QRVXMLReader::read(std::string_view bytes, const std::u16string &encoding, const char *name) {
  ivDeclaredEncoding.clear();
  ivText = TextOfAny + TextPerByte * bytes.size();
  ivMemory.isInAttList = false;  // after a document that broke off there
  ivMemory.leftForAttLists = AttListMemory;
  ivMemory.left = ivValidates ? MemoryOfAny + MemoryPerByte * bytes.size() : SIZE_MAX;
  MemBufInputSource source(reinterpret_cast<const XMLByte *>(bytes.data()), bytes.size(), name, false,
                           &ivMemory);
  if (!encoding.empty()) source.setEncoding(encoding.c_str());
  try {
    parse(source);
  } catch (const SAXParseException &error) {  // its texts lie in the memory of this reader
    throw SAXParseException(error.getMessage(), error.getPublicId(), error.getSystemId(),
                            error.getLineNumber(), error.getColumnNumber());
  }
}

void QRVXMLReader::XMLDecl(const XMLCh *version, const XMLCh *encoding, const XMLCh *standalone,
                           const XMLCh *actual) {
  if (encoding) ivDeclaredEncoding = encoding;
  SAX2XMLReaderImpl::XMLDecl(version, encoding, standalone, actual);
}

// The entity limit does not count parameter entities, so that a few nested ones would keep the parser busy
// for ever.
void QRVXMLReader::entityDecl(const DTDEntityDecl &entity, bool isParameter, bool isIgnored) {
  if (isParameter) stopReading(u"parameter entities are not accepted");
  SAX2XMLReaderImpl::entityDecl(entity, isParameter, isIgnored);
}

void QRVXMLReader::startAttList(const DTDElementDecl &element) {
  ivMemory.isInAttList = true;
  SAX2XMLReaderImpl::startAttList(element);
}

void QRVXMLReader::endAttList(const DTDElementDecl &element) {
  ivMemory.isInAttList = false;
  SAX2XMLReaderImpl::endAttList(element);
}

void QRVXMLReader::startElement(const XMLElementDecl &element, const unsigned int uri, const XMLCh *prefix,
                                const RefVectorOf<XMLAttr> &attributes, XMLSize_t count, bool isEmpty,
                                bool isRoot) {
  // An attribute that is only declared takes time all the same.
  XMLSize_t length = element.hasAttDefs() ? element.getAttDefList().getAttDefCount() : 0;
  for (XMLSize_t i = 0; i < count; ++i) {
    const XMLAttr &attribute = *attributes.elementAt(i);
    length += XMLString::stringLen(attribute.getName()) + XMLString::stringLen(attribute.getValue());
  }
  countText(length);
  SAX2XMLReaderImpl::startElement(element, uri, prefix, attributes, count, isEmpty, isRoot);
}

// Outside attributes, where the library reads whatever the entity holds: elements, comments, text.
void QRVXMLReader::startEntityReference(const XMLEntityDecl &entity) {
  countText(entity.getValueLen());
  SAX2XMLReaderImpl::startEntityReference(entity);
}

void QRVXMLReader::countText(XMLSize_t length) {
  if (length > ivText) stopReading(u"the declarations make the document too long");
  ivText -= length;
}

// Every DOCTYPE has its startDTD and its endDTD. By itself the library waits for the end of an external subset,
// which is never read.
void QRVXMLReader::doctypeDecl(const DTDElementDecl &root, const XMLCh *publicId, const XMLCh *systemId,
                               bool hasInternalSubset, bool) {
  SAX2XMLReaderImpl::doctypeDecl(root, publicId, systemId, true, false);
  if (!hasInternalSubset) endIntSubset();
}

void QRVXMLReader::doctypePI(const XMLCh *target, const XMLCh *data) {
  if (getDeclarationHandler() && getContentHandler())
    getContentHandler()->processingInstruction(target, data);
}
