/*
 * Parses small and oversized documents with QRVXMLReader and compares what arrives with one
 * string. Reading joins a reader to a Recorder, which turns the parser's calls into that string,
 * and refusals come out as SAXParseException. Further tests let allocations fail one after the
 * other through allocationsFor, and start and end the XML library at awkward moments. Those about
 * the start and the end depend on a process in which the library has not been started yet.
 */
#include "QRVXMLReader.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/XMLString.hpp>

#include "scarceMemory.h"

namespace {

// Writes down what arrives: <name|attribute=value> and the text.
struct Recorder : xercesc::DefaultHandler {
  // Grows over all calls; Reading clears it before each document, so after a refusal it still
  // shows what had arrived until then.
  std::u16string seen;

  // Attributes added from defaults in the doctype are recorded like written ones. End tags leave
  // no trace, so <a/> and <a></a> look alike.
  void startElement(const XMLCh *, const XMLCh *, const XMLCh *name,
                    const xercesc::Attributes &attributes) override {
    seen.append(u"<").append(name);
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
      seen.append(u"|").append(attributes.getQName(i)).append(u"=").append(attributes.getValue(i));
    }
    seen += u">";
  }
  // A parser may deliver one text in several pieces, so they are appended without a mark between
  // them.
  void characters(const XMLCh *text, XMLSize_t length) override { seen.append(text, length); }
};

// The recorder stands before the reader, so it is destroyed after the reader that was given its
// address.
struct Reading {
  Recorder recorder;
  QRVXMLReader reader;

  std::u16string operator()(std::string_view text, const std::u16string &encoding = {}) {
    recorder.seen.clear();
    reader.setContentHandler(&recorder);
    // The recorder inherits fatalError, which throws the SAXParseException that the tests expect,
    // while plain errors and warnings pass silently.
    reader.setErrorHandler(&recorder);
    reader.read(text, encoding);
    return recorder.seen;
  }
};

TEST(QRVXMLReader, deliversQualifiedNamesAndTheDeclaredEncoding) {
  Reading read;
  EXPECT_EQ(read("<?xml version='1.0' encoding='ISO-8859-1'?><a x:b='&lt;1'><x:c/>t\xE4</a>"),
            u"<a|x:b=<1><x:c>t\u00E4");
  EXPECT_EQ(read.reader.declaredEncoding(), u"ISO-8859-1");
  EXPECT_EQ(read("<a/>"), u"<a>");
  // The encoding belongs to the last document read; one without a declaration must not show that
  // of its predecessor.
  EXPECT_EQ(read.reader.declaredEncoding(), u"");
}

TEST(QRVXMLReader, aGivenEncodingHoldsAgainstTheDeclaredOne) {
  Reading read;
  // A lone \xE4 before '<' is not valid UTF-8, so the document can be read only if the given
  // encoding wins.
  EXPECT_EQ(read("<?xml version='1.0' encoding='UTF-8'?><a>\xE4</a>", u"ISO-8859-1"), u"<a>\u00E4");
}

// The external subset is skipped without an error, but entities declared inside the document are
// still replaced in text, in attributes and in default values.
TEST(QRVXMLReader, acceptsADoctypeWithoutReadingItsFile) {
  Reading read;
  EXPECT_EQ(read("<!DOCTYPE a SYSTEM 'file:///etc/passwd'><a/>"), u"<a>");
  EXPECT_EQ(read("<!DOCTYPE a [<!ENTITY e 'inner'>]><a b='&e;'>&e;</a>"), u"<a|b=inner>inner");
  EXPECT_EQ(read("<!DOCTYPE a [<!ENTITY e 'inner'><!ATTLIST a b CDATA '&e;'>]><a/>"), u"<a|b=inner>");
}

std::string repeated(const std::string &text, int times) {
  std::string result;
  while (times-- > 0) result += text;
  return result;
}

TEST(QRVXMLReader, refusesHostileDocumentsAndShowsNothingOfAFile) {
  // The process number keeps test processes that run side by side from sharing the file.
  const std::string file = testing::TempDir() + "qrvSecret" + std::to_string(getpid());
  std::ofstream(file) << "SECRET";
  const std::string external = " SYSTEM 'file://" + file + "'>";
  std::string bomb = "<!ENTITY e0 'x'>", parameters = "<!ENTITY % p0 ''>";
  // Each entity names the one before it ten times, so e8 stands for 10 to the power of 8
  // characters in a document of about a kilobyte. The parameter entities end in an empty text:
  // there the number of replacements grows, not the length.
  for (int i = 1; i < 9; ++i) {
    const std::string next = std::to_string(i), last = std::to_string(i - 1);
    bomb += "<!ENTITY e" + next + " '";
    parameters += "<!ENTITY % p" + next + " '";
    for (int k = 0; k < 10; ++k) {
      bomb += "&e" + last + ";";
      // The reference is written with &#37; for '%', because the internal subset allows no
      // parameter entity inside a declaration. It becomes a reference when the text is expanded.
      parameters += "&#37;p" + last + ";";
    }
    bomb += "'>";
    parameters += "'>";
  }
  const std::string longText(200000, 'x'), longEntity = "<!ENTITY long '" + longText + "'>";
  // In one case an empty e0 is declared before the bomb and holds, since the first declaration of
  // an entity counts; the length stays 0 and just the work explodes. The long entity, used 10000
  // times, would make a default of 2,000,000,000 characters. The open brackets test how deep a
  // content model may nest.
  const std::string hostile[] = {
      "<!DOCTYPE a [<!ENTITY e" + external + "]><a>&e;</a>",
      "<!DOCTYPE a [<!ENTITY e" + external + "]><a b='&e;'/>",
      "<!DOCTYPE a [<!ENTITY % e" + external + "%e;]><a/>",
      "<!DOCTYPE a [" + bomb + "]><a>&e8;</a>",
      "<!DOCTYPE a [" + bomb + "]><a b='&e8;'/>",
      "<!DOCTYPE a [" + parameters + "%p8;]><a/>",
      "<!DOCTYPE a [" + bomb + "<!ATTLIST a b CDATA '&e8;'>]><a/>",
      "<!DOCTYPE a [<!ENTITY e0 ''>" + bomb + "<!ATTLIST a b CDATA '&e8;'>]><a/>",
      "<!DOCTYPE a [" + longEntity + "<!ATTLIST a b CDATA '" + repeated("&long;", 10000) + "'>]><a/>",
      "<!DOCTYPE a [<!ENTITY e '&e;'>]><a>&e;</a>",
      "<!DOCTYPE a [<!ELEMENT a " + std::string(100000, '(') + "b",
      "<a><b>cut off",
      "",
  };
  Reading read;
  for (const std::string &document : hostile) {
    EXPECT_THROW(read(document), xercesc::SAXParseException) << document.substr(0, 100);
    EXPECT_EQ(read.recorder.seen.find(u"SECRET"), std::u16string::npos);
    // A refusal must come before the expanded text has been delivered, not after.
    EXPECT_LT(read.recorder.seen.size(), 1000u);
  }
  std::remove(file.c_str());
}

// Growth is measured against the document's own length. An entity of 200000 characters used 50
// times would deliver 10 million, well above the limit of 20 times the document, which is about 4
// million.
TEST(QRVXMLReader, declarationsMakeADocumentOnlyAFewTimesAsLong) {
  const auto documentWith = [](const std::string &defaults, int elements) {
    return "<!DOCTYPE a [<!ATTLIST z " + defaults + ">]><a>" + repeated("<z/>", elements) + "</a>";
  };
  // Both lists give z 20000 attributes, so 20000 elements would mean 400 million of them. Those in
  // empty carry no characters and those in without are not even delivered, so a limit on the
  // delivered text alone would miss them.
  std::string empty, without;
  for (int i = 0; i < 20000; ++i) {
    empty += "b" + std::to_string(i) + " CDATA '' ";
    without += "b" + std::to_string(i) + " CDATA #IMPLIED ";
  }
  Reading read;
  const auto documentOf = [](const std::string &entity, const std::string &use) {
    return "<!DOCTYPE a [<!ENTITY e '" + entity + "'>]><a>" + repeated(use, 50) + "</a>";
  };
  const std::string longText(200000, 'x');
  for (const std::string &document : {documentOf(longText, "&e;"), documentOf(longText, "<b c='&e;'/>"),
                                      documentOf(repeated("<b/>", 50000), "&e;")}) {
    EXPECT_THROW(read(document), xercesc::SAXParseException);
    EXPECT_LT(read.recorder.seen.size(), 20 * document.size());
  }
  for (const std::string &defaults : {"b CDATA '" + longText + "'", empty, without}) {
    const std::string document = documentWith(defaults, 20000);
    EXPECT_THROW(read(document), xercesc::SAXParseException);
    EXPECT_LT(read.recorder.seen.size(), 20 * document.size());
  }
  // Ordinary defaults must still pass: each <z/> of 4 characters becomes 12, and the 3 in front
  // are those of <a>.
  EXPECT_EQ(read(documentWith("b CDATA 'active'", 200000)).size(),
            3 + 200000 * std::string("<z|b=active>").size());
}

// To check the children of x takes a state for each way in which the last ones may be a or b.
TEST(QRVXMLReader, aValidationTakesNoMemoryWithoutABound) {
  Reading read;
  read.reader.setValidation(true);
  const auto documentWith = [](int last) {
    // The element at position last + 1 from the end must be an a. With last = 2 the check takes 8
    // states, with 17 it takes 262144.
    return "<!DOCTYPE x [<!ELEMENT a EMPTY><!ELEMENT b EMPTY><!ELEMENT x ((a|b)*,a" +
           repeated(",(a|b)", last) + ")>]><x>" + repeated("<a/>", last + 1) + "</x>";
  };
  EXPECT_EQ(read(documentWith(2)), u"<x><a><a><a>");
  EXPECT_THROW(read(documentWith(17)), xercesc::SAXParseException);
  // The same reader must work again after the refusal.
  EXPECT_EQ(read(documentWith(2)), u"<x><a><a><a>");
}

// The library still deletes what it holds, which takes some memory, too.
TEST(QRVXMLReader, aDocumentMayTakeAllTheMemoryOfItsListsOfAttributes) {
  std::string attributes = repeated(" c CDATA '" + std::string(200, 'd') + "'", 1000);
  for (int i = 0; i < 98; ++i) attributes = " b" + std::to_string(i) + " CDATA '&e;'" + attributes;
  EXPECT_THROW(Reading()("<!DOCTYPE a [<!ENTITY e ''><!ELEMENT a (b,c)><!ATTLIST a" + attributes + ">]><a/>"),
               xercesc::SAXParseException);
}

// Runs when the libraries have ended, and gives the threads time to stumble. What they hold is no leak.
void endAfterTheLibraries() {
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  std::_Exit(0);
}

// It shows something only as the first test of its process, as ctest runs each.
TEST(QRVXMLReader, theProcessMayEndWhileOthersRead) {
  // Timing decides whether a thread is caught inside the library, hence ten tries.
  // endAfterTheLibraries is registered before the library starts, and exit handlers run in reverse
  // order, so it comes after those registered during the start.
  for (int i = 0; i < 10; ++i)
    EXPECT_EXIT(
        {
          std::atexit(endAfterTheLibraries);
          qrvStartXMLLibrary();  // on a busy machine the threads may not come to it in time
          for (int thread = 0; thread < 4; ++thread)
            std::thread([] {
              for (;;) Reading()("<a b='c'>d</a>");
            }).detach();
          usleep(20000);
          std::exit(0);
        },
        testing::ExitedWithCode(0), "");
}

TEST(QRVXMLReader, theLibraryCanThrowOutsideAReader) {
  qrvStartXMLLibrary();
  EXPECT_THROW(xercesc::XMLString::parseInt(u"x"), xercesc::XMLException);
  EXPECT_THAT([] { xercesc::XMLPlatformUtils::panic(xercesc::PanicHandler::Panic_MutexErr); },
              testing::ThrowsMessage<std::exception>(testing::HasSubstr("mutex")));  // and ends no process
}

// Does the work until it has enough memory, with one allocation more each time, and tells how many it needs. What
// the new-handler throws must arrive unchanged.
long allocationsFor(void (*work)()) {
  // A type of its own tells whether the exception came through as thrown: another std::bad_alloc
  // in its place is not caught below and fails the test.
  struct Exhausted : std::bad_alloc {};
  std::set_new_handler([] { throw Exhausted(); });
  for (long allocations = 0;; ++allocations) {
    try {
      // The limit lives inside the try block, so it has ended when the handler is entered and the
      // next round starts afresh.
      const ScarceMemory memory(allocations, ScarceMemory::STAYS_AWAY);
      work();
      std::set_new_handler(nullptr);
      return allocations;
    } catch (const Exhausted &) {
    }
  }
}

// It shows something only as the first test of its process, as ctest runs each.
TEST(QRVXMLReader, aStartThatLacksMemoryIsTriedAgain) {
  allocationsFor(qrvStartXMLLibrary);
  EXPECT_NO_THROW(Reading()("<a/>"));
}

TEST(QRVXMLReader, outOfMemoryPassesThroughAParseAtAnyPoint) {
  Reading()("<a/>");  // starts the library
  // The lower bound shows that the failures really reached into the parse and did not stop at its
  // first steps.
  EXPECT_GT(allocationsFor([] { Reading()("<!DOCTYPE a [<!ENTITY e 'f'>]><a b='c'>d&e;</a>"); }), 100);
}

}  // namespace
