/*
 * Checks a document class on top of a DOM tree: parsing, moving between elements, reading
 * attributes and contents, changing and writing. Most calls return a status, 0 for success and -2
 * for failure, and give their result through a reference. Details of a failure go to the messaging
 * object of the thread, which a test reads through Messages. parsed() and written() are the way in
 * and out for most tests, and both check the status themselves.
 */
#include "QRVDOMDocument.h"

#include <gmock/gmock.h>

#include <fstream>

#include "QRVMsg.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

QRVDOMDocument parsed(std::string_view text) {
  QRVDOMDocument document;
  // Shows just the start of the text on failure, as one test passes more than a million
  // characters.
  EXPECT_EQ(QRVDOMDocument::parseDocument({text}, {}, document), 0) << text.substr(0, 200);
  return document;
}

std::string written(const QRVDOMDocument &document) {
  QRVString text;
  EXPECT_EQ(document.writeIntoString(text, QRVString::getDefaultConverter()), 0);
  return std::string(text.view());
}

// Lets the thread have a messaging object, and shows its last message.
class Messages {
public:
  Messages() { QRVMsg::init({.errorFile = "NONE"}); }
  ~Messages() { QRVMsg::exit(); }
  // The last message since the last call.
  QRVMessage last() {
    const QRVMessage message = QRVMsg::getInstance()->currentError();
    // Resets the message, so that a later call shows number 0 if nothing has been reported since.
    QRVMsg::getInstance()->iresetMessage();
    return message;
  }
};

// ---- Parsing ----------------------------------------------------------------------------------------------

TEST(QRVDOMDocument, ReadsTheBytesInTheEncodingOfTheContext) {
  // Declared as ISO-8859-1, but the two bytes of the content are one letter in UTF-8.
  const std::string declared = "<?xml version='1.0' encoding='ISO-8859-1'?><a>\xC3\xA4</a>";
  const auto contentIn = [](std::string_view bytes, const QRVLangContext &context) {
    QRVDOMDocument document;
    QRVString content;
    EXPECT_EQ(QRVDOMDocument::parseDocument({bytes}, context, document), 0);
    EXPECT_EQ(document.getEncodingStr(), "ISO-8859-1");
    document.getContent(document.getDOMDocumentElement(), content);
    return content;
  };
  // By the declaration each byte is a character of its own, which makes four bytes in UTF-8.
  EXPECT_EQ(contentIn(declared, {}), "\xC3\x83\xC2\xA4");
  // The encoding of the context wins over the declared one, although getEncodingStr() still tells
  // the latter.
  EXPECT_EQ(contentIn(declared, {.encoding = "UTF-8"}), "\xC3\xA4");
  std::string bigEndian;
  for (const char16_t unit : QRVString(declared).asUTF16(QRVString::getDefaultConverter())) {
    // High byte first. In the next call the UTF-16BE flag wins over the encoding given beside it.
    bigEndian += {char(unit >> 8), char(unit)};
  }
  EXPECT_EQ(contentIn(bigEndian, {.isUTF16BE = true, .encoding = "UTF-8"}), "\xC3\xA4");
  EXPECT_EQ(parsed("<a/>").getEncodingStr(), "");
}

TEST(QRVDOMDocument, ReportsErrorsAndKeepsTheOldDocumentAfterAFatalOne) {
  Messages messages;
  QRVDOMDocument document = parsed("<old/>");
  EXPECT_EQ(QRVDOMDocument::parseDocument({"<a>\n<b></a>", "settings"}, {}, document), -2);
  const QRVMessage fatal = messages.last();
  EXPECT_EQ(fatal.number, 2497);
  // The message names the source and the line of the error; without a name it shows 0, as below.
  EXPECT_THAT(fatal.text.c_str(), HasSubstr("(settings, 2, "));
  // The failed parse has not touched the old document.
  EXPECT_EQ(document.getDOMDocumentElement().getNodeName(), u"old");
  EXPECT_EQ(QRVDOMDocument::parseDocument({"<a>"}, {}, document), -2);
  EXPECT_THAT(messages.last().text.c_str(), HasSubstr("(0, 1, "));

  // Breaking the DTD is not fatal: the status is 1, the message a warning, and the new document is
  // taken over.
  EXPECT_EQ(QRVDOMDocument::parseDocument({"<!DOCTYPE a [<!ELEMENT a EMPTY>]><a>1</a>"}, {}, document, true),
            1);
  EXPECT_EQ(messages.last().severity, QRV_WARNING);
  EXPECT_EQ(document.getDOMDocumentElement().getNodeName(), u"a");

  EXPECT_EQ(QRVDOMDocument::parseDocument({"<a/>"}, {.encoding = "no such encoding"}, document), -2);
  EXPECT_EQ(messages.last().number, 2497);
}

TEST(QRVDOMDocument, KeepsTheWhiteSpaceBetweenElementsThatItValidates) {
  QRVDOMDocument document;
  // The DTD allows no text in a, so a validating parser could regard these blanks as ignorable;
  // they must stay all the same.
  const std::string valid = "<!DOCTYPE a [<!ELEMENT a (b)><!ELEMENT b EMPTY>]><a> <b/>\n</a>";
  EXPECT_EQ(QRVDOMDocument::parseDocument({valid}, {}, document, true), 0);
  EXPECT_THAT(written(document), testing::EndsWith("<a> <b/>\n</a>"));
}

TEST(QRVDOMDocument, ShowsNothingOfAFileThatADocumentNames) {
  Messages messages;
  // The process number keeps parallel runs from sharing the file.
  const std::string file = testing::TempDir() + "qrvDomSecret" + std::to_string(getpid());
  // The temporary stream is closed at the end of the statement, so the text is in the file before
  // the parse.
  std::ofstream(file) << "SECRET";
  QRVDOMDocument document;
  const std::string hostile = "<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + file + "'>]><a>&e;</a>";
  // The entity refers to that file. The parse fails, its message must not quote the contents, and
  // the document stays empty.
  EXPECT_EQ(QRVDOMDocument::parseDocument({hostile}, {}, document), -2);
  EXPECT_THAT(messages.last().text.c_str(), Not(HasSubstr("SECRET")));
  EXPECT_TRUE(document.getDOMDocument().isNull());
  std::remove(file.c_str());
}

TEST(QRVDOMDocument, TakesADocumentThatIsNestedAsDeeplyAsItIsLong) {
  // One recursive call per level could exhaust the stack at this depth, be it in parsing,
  // searching, writing or freeing.
  constexpr int depth = 200000;
  std::string text;
  for (int i = 0; i < depth; ++i) text += "<a>";
  for (int i = 0; i < depth; ++i) text += "</a>";
  const QRVDOMDocument document = parsed(text);
  DOM_NodeList below;
  EXPECT_EQ(document.getElementsByTagName(document.getDOMDocumentElement(), "a", below), 0);
  // The element where the search starts is not in the list.
  EXPECT_EQ(below.size(), depth - 1);
  // The innermost pair shrinks to one empty tag, but the added XML declaration is longer than
  // that.
  EXPECT_THAT(written(document).size(), testing::Gt(text.size()));
}

// ---- Navigation -------------------------------------------------------------------------------------------

TEST(QRVDOMDocument, WalksElementsAndPassesOverOtherNodes) {
  const QRVDOMDocument document = parsed("<r>t<!--c--><a/><b/> <a i='2'/><x:a/></r>");
  const DOM_Element root = document.getDOMDocumentElement();
  EXPECT_TRUE(document.castElement(root) == root);
  std::u16string names;
  DOM_Node node;
  for (short rc = document.getFirstElementChild(root, node); rc == 0;
       rc = document.getNextElementSibling(node, node)) {
    names.append(node.getNodeName()).append(u" ");
  }
  EXPECT_EQ(names, u"a b a x:a ");
  EXPECT_TRUE(node.isNull());

  EXPECT_EQ(document.getFirstElementChildWithoutName(root, "a", node), 0);
  EXPECT_TRUE(document.elementHasTagName(node, "b"));
  // Names are compared with regard to case.
  EXPECT_FALSE(document.elementHasTagName(node, "B"));
  EXPECT_EQ(document.getNextElementSiblingWithName(node, "a", node), 0);
  EXPECT_EQ(node.getAttribute(u"i"), u"2");
  EXPECT_EQ(document.getNextElementSiblingWithName(node, "a", node), -2);
  EXPECT_EQ(document.getFirstElementChildWithName(root, "c", node), -2);

  document.getFirstElementChild(root, node);
  // The step up to the root element succeeds with 1 instead of 0.
  EXPECT_EQ(document.getParentElement(node, node), 1);
  EXPECT_EQ(node, root);
  EXPECT_EQ(document.getParentElement(root, node), -2);
  EXPECT_EQ(document.getNextElementSibling(root.getFirstChild(), node), -2);  // starts at a text
  EXPECT_TRUE(node.isNull());
}

TEST(QRVDOMDocument, FindsElementsByNameInDocumentOrder) {
  Messages messages;
  const QRVDOMDocument document = parsed("<a i='0'><b><a i='1'><a i='2'/></a></b><a i='3'/><c/></a>");
  DOM_NodeList list;
  EXPECT_EQ(document.getElementsByTagName(document.getDOMDocumentElement(), "a", list), 0);
  std::u16string order;
  for (const DOM_Node &node : list) order += node.getAttribute(u"i");
  // Order of the start tags, with nested elements before later siblings, and without the starting
  // element 0.
  EXPECT_EQ(order, u"123");

  EXPECT_EQ(document.getUniqueElementByTagName("c").getNodeName(), u"c");
  EXPECT_TRUE(document.getUniqueElementByTagName("d").isNull());
  // A missing element gives a null node but no message.
  EXPECT_EQ(messages.last().number, 0);
  // Here the root counts too. With several matches the first is returned and message 2498 is left.
  EXPECT_EQ(document.getUniqueElementByTagName("a"), document.getDOMDocumentElement());
  EXPECT_EQ(messages.last().number, 2498);
}

TEST(QRVDOMDocument, AHandleKeepsItsDocumentAlive) {
  // The document is a temporary that ends with this statement; the node alone has to keep the
  // tree, including its parent.
  DOM_Node node = parsed("<a><b i='1'/></a>").getDOMDocumentElement().getFirstChild();
  EXPECT_EQ(node.getAttribute(u"i"), u"1");
  EXPECT_EQ(node.getParentNode().getNodeName(), u"a");
}

// ---- Attributes and contents ------------------------------------------------------------------------------

TEST(QRVDOMDocument, ReadsAttributesAsTextsAndNumbers) {
  const QRVDOMDocument document = parsed("<a t='x &lt;&#228;' e='' i=' 7 ' r='1e3' bad='12x'/>");
  const DOM_Element element = document.getDOMDocumentElement();
  QRVString text = "old";
  EXPECT_EQ(document.getAttributeValue(element, "none", text), -2);
  // A missing attribute leaves the old text, while an empty one replaces it with "".
  EXPECT_EQ(text, "old");
  EXPECT_EQ(document.getAttributeValue(element, "t", text), 0);
  EXPECT_EQ(text, "x <\xC3\xA4");
  EXPECT_EQ(document.getAttributeValue(element, "e", text), 0);
  EXPECT_EQ(text, "");

  const struct {
    const char *name;
    short integerStatus;
    long integer;
    short realStatus;
    double real;
  } cases[] = {{"i", 0, 7, 0, 7},
               {"r", -2, -1, 0, 1000},
               {"bad", -2, -1, -2, 12},
               {"e", -2, -1, -2, -1},
               {"none", -2, -1, -2, -1}};
  for (const auto &[name, integerStatus, integer, realStatus, real] : cases) {
    long readInteger = -1;
    double readReal = -1;
    EXPECT_EQ(document.getAttributeValue(element, name, readInteger), integerStatus) << name;
    EXPECT_EQ(readInteger, integer) << name;
    EXPECT_EQ(document.getAttributeValue(element, name, readReal), realStatus) << name;
    EXPECT_EQ(readReal, real) << name;
  }

  std::unique_ptr<QRVArray<QRVString>> values;
  EXPECT_EQ(document.getAttributeNames(element, values), 0);
  // The list holds the values of the attributes, in the order of the document.
  EXPECT_THAT(*values, ElementsAre("x <\xC3\xA4", "", " 7 ", "1e3", "12x"));
  EXPECT_EQ(document.getAttributeNames(document.getDOMDocument(), values), -2);
  // A node that is no element also clears the former list.
  EXPECT_EQ(values, nullptr);
}

TEST(QRVDOMDocument, ReadsTheFirstChildAsTheContent) {
  const QRVDOMDocument document = parsed("<r><a> 42 </a><a>4.5</a><a><b/>7</a><a/><a><!--8-->9</a></r>");
  DOM_Node node;
  document.getFirstElementChild(document.getDOMDocumentElement(), node);
  const struct {
    short status;
    long value;
  } cases[] = {{0, 42}, {-2, 4}, {0, 0}, {-2, -1}, {0, 8}};
  for (const auto &[status, expected] : cases) {
    long value = -1;
    EXPECT_EQ(document.getContent(node, value), status);
    EXPECT_EQ(value, expected);
    document.getNextElementSibling(node, node);
  }
}

template <class T>
short readArray(const std::string &element, std::unique_ptr<QRVArray<T>> &array) {
  // The document ends with this function, so the array must own its values.
  const QRVDOMDocument document = parsed(element);
  return document.getContentArray(document.getDOMDocumentElement(), array, T());
}

TEST(QRVDOMDocument, ReadsArraysOfNumbers) {
  std::unique_ptr<QRVArray<long>> integers;
  // Any white space separates the numbers, and 4.0 passes as an integer.
  ASSERT_EQ(readArray("<Array n='3'>\n 1\t2  4.0 </Array>", integers), 0);
  EXPECT_THAT(*integers, ElementsAre(1, 2, 4));
  // With n='0' the content is not looked at.
  ASSERT_EQ(readArray("<Array n='0'>5</Array>", integers), 0);
  EXPECT_THAT(*integers, ElementsAre());
  EXPECT_EQ(readArray("<Array> </Array>", integers), -2);
  // Blanks alone are an error too, but the pointer still holds an array, unlike in the cases
  // below.
  EXPECT_NE(integers, nullptr);
  for (const char *wrong :
       {"<Array n='2'>1 2 3</Array>", "<Array n='2000000000'>1</Array>", "<Array n='-5'>1</Array>",
        "<Array>1 1e3</Array>", "<Array>\"1\"</Array>", "<Array>1&#305;</Array>"}) {
    // Starts with an array each time, so that the null afterwards proves the reset.
    integers = std::make_unique<QRVArray<long>>();
    EXPECT_EQ(readArray(wrong, integers), -2) << wrong;
    EXPECT_EQ(integers, nullptr) << wrong;
  }
  std::unique_ptr<QRVArray<double>> reals;
  // An n that is no number is ignored.
  ASSERT_EQ(readArray("<Array n='x'>1e3 -.5</Array>", reals), 0);
  EXPECT_THAT(*reals, ElementsAre(1000, -0.5));
}

TEST(QRVDOMDocument, ReadsArraysOfTexts) {
  std::unique_ptr<QRVArray<QRVString>> texts;
  // A quote ends a text even without a blank, as in d"" or before e. Backslashes right before a
  // quote, one or two, disappear and make the quote part of the text.
  ASSERT_EQ(readArray(R"(<Array> a "b c" d"" x\"y "\\"z \" "e</Array>)", texts), 0);
  EXPECT_THAT(*texts, ElementsAre("a", "b c", "d", "", "x\"y", "\"z \" ", "e"));

  Messages messages;
  // The last quote is never closed. The texts before c are kept, and the message shows the rest
  // from there on.
  EXPECT_EQ(readArray(R"(<Array>a "b" c "d</Array>)", texts), -2);
  EXPECT_THAT(texts, testing::Pointee(ElementsAre("a", "b")));
  EXPECT_THAT(messages.last().text.c_str(), HasSubstr("(c \"d)"));
  // One quoted text cannot fill the two that n promises.
  EXPECT_EQ(readArray(R"(<Array n="2">"a b"</Array>)", texts), -2);
  EXPECT_EQ(texts, nullptr);
}

// ---- Changes and writing ----------------------------------------------------------------------------------

TEST(QRVDOMDocument, MakesAndChangesDocuments) {
  QRVDOMDocument document;
  EXPECT_EQ(QRVDOMDocument::newDocument("r", nullptr, document), 0);
  // Without a given encoding a new document is in UTF-8.
  EXPECT_EQ(document.getEncodingStr(), "UTF-8");
  DOM_Node root = document.getDOMDocumentElement(), a, b;
  EXPECT_EQ(document.appendNewElement(root, "a", a), 0);
  EXPECT_EQ(document.insertNewElementBefore(a, "b", b), 0);
  EXPECT_EQ(document.setAttribute(a, "t", "1 <\n\"&\""), 0);
  EXPECT_EQ(document.setAttribute(a, "i", -5), 0);
  // Replaces the -5 in the same place, with 15 significant digits.
  EXPECT_EQ(document.setAttribute(a, "i", 1.0 / 3), 0);
  EXPECT_EQ(document.setAttribute(a, "gone", 1), 0);
  EXPECT_EQ(document.removeAttribute(a, "gone"), 0);
  // Removing an attribute that does not exist is a success.
  EXPECT_EQ(document.removeAttribute(a, "never there"), 0);
  EXPECT_EQ(written(document),
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
            "<r><b/><a t=\"1 &lt;&#10;&quot;&amp;&quot;\" i=\"0.333333333333333\"/></r>");
  EXPECT_EQ(document.removeElement(a), 0);
  EXPECT_EQ(document.appendNewElement(root, "c", a), 0);
  EXPECT_THAT(written(document), HasSubstr("<r><b/><c/></r>"));
}

TEST(QRVDOMDocument, RefusesChangesThatGiveNoDocument) {
  Messages messages;
  QRVDOMDocument document = parsed("<r/>"), other = parsed("<s/>");
  DOM_Node root = document.getDOMDocumentElement(), kept = root;
  // The argument is evaluated first, so last() sees its message. The lambda cuts out the end of
  // the text from the last comma, or "" if there is none.
  const auto insertsOf = [&](short rc) {
    EXPECT_EQ(rc, -2);
    const std::string text = messages.last().text.c_str();
    return text.substr(std::min(text.rfind(','), text.size()));
  };
  // The numbers agree with the DOM exception codes: 3 for a node in a wrong place, such as a
  // second root, 4 for a node of another document, 5 for a bad name.
  EXPECT_EQ(insertsOf(document.appendNewElement(document.getDOMDocument(), "t", kept)), ", 3)");
  EXPECT_EQ(insertsOf(document.appendNewElement(other.getDOMDocumentElement(), "t", kept)), ", 4)");
  EXPECT_EQ(insertsOf(document.appendNewElement(root, "no name", kept)), ", 5)");
  EXPECT_EQ(insertsOf(document.setAttribute(root, "", "")), ", 5)");
  // No sibling can stand beside the root, and the root cannot be removed; these messages carry no
  // code.
  EXPECT_EQ(insertsOf(document.insertNewElementBefore(root, "t", kept)), "");
  EXPECT_EQ(insertsOf(document.removeElement(root)), "");
  // None of the failed calls has changed its result argument.
  EXPECT_EQ(kept, root);
}

TEST(QRVDOMDocument, WritesWhatItHasRead) {
  const std::string text =
      "<!DOCTYPE a PUBLIC \"p\" \"s\">\r<!-- <c> --><?p d?><a b=\"&#38;\"> "
      "&#60;\n<![CDATA[<&]]><d></d>\xC3\xA4</a>";
  const QRVDOMDocument document = parsed(text);
  const std::string again = written(document);
  // The declaration is added, references become the named ones and the empty pair becomes one tag,
  // while comment, instruction and CDATA stay.
  EXPECT_THAT(again, HasSubstr("?>\r\n<!DOCTYPE a PUBLIC \"p\" \"s\">\r<!-- <c> --><?p d?><a b=\"&amp;\"> "
                               "&lt;\n<![CDATA[<&]]><d/>\xC3\xA4</a>"));
  // From the second time on the text no longer changes.
  EXPECT_EQ(written(parsed(again)), again);
  EXPECT_THAT(written(parsed("<!DOCTYPE a SYSTEM 's\"t'><a/>")),
              HasSubstr("<!DOCTYPE a SYSTEM 's\"t'>\r<a/>"));
  EXPECT_THAT(written(parsed("<!DOCTYPE a><a/>")), HasSubstr("<!DOCTYPE a>\r<a/>"));

  QRVString latin;
  const QRVConverter converter = QRVString::createConverter("ISO-8859-1");
  EXPECT_EQ(parsed("<a>\xC3\xA4\xE2\x82\xAC</a>").writeIntoString(latin, *converter), 0);
  // ISO-8859-1 has the first letter as one byte, but not the euro sign, which becomes a reference.
  EXPECT_EQ(latin, "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\r\n<a>\xE4&#8364;</a>");
}

TEST(QRVDOMDocument, KeepsTheInternalSubsetAndReferencesToEntities) {
  const std::string text =
      "<!DOCTYPE a SYSTEM \"s\"[<!-- c --><?p d?><!ELEMENT a (#PCDATA|b)*><!ATTLIST b k (x|y) #IMPLIED>"
      "<!ATTLIST b f CDATA #FIXED \"&#60;\"><!NOTATION n PUBLIC \"p\"><!ENTITY u SYSTEM \"f\" NDATA n>"
      "<!ENTITY x PUBLIC \"p\" \"s\"><!ENTITY e \"1 &#38;#60; <b/>\">]>\r<!-- d --><a>0 &e;&amp;</a>";
  const QRVDOMDocument document = parsed(text);
  // Apart from the declaration the text returns unchanged, with the DTD and &e; as written.
  EXPECT_THAT(written(document), testing::EndsWith("?>\r\n" + text));

  const DOM_Node reference = document.getDOMDocumentElement().getFirstChild().getNextSibling();
  EXPECT_EQ(reference.getNodeType(), DOM_ENTITY_REFERENCE);
  // The entity's contents hang below the reference as nodes: &#38;#60; becomes &#60; in the
  // declaration and "<" when used. The b behind it is found by the search below.
  EXPECT_TRUE(reference.getFirstChild().getNodeValue() == u"1 < ");
  EXPECT_EQ(document.getDOMDocument().getElementsByTagName(u"b").size(), 1u);
}

TEST(QRVDOMDocument, GivesTheBareTreeAsFarAsItCouldBeRead) {
  DOM_Document tree;
  QRVString encoding;
  // The end tag of a comes while c is still open. Despite the failure, the tree and the encoding
  // read so far are handed over.
  EXPECT_EQ(QRVDOMDocument::parse({"<?xml version='1.0' encoding='US-ASCII'?><a><b>t</b><c></a>"}, {}, tree,
                                  encoding),
            -2);
  EXPECT_EQ(encoding, "US-ASCII");
  DOMString text;
  QRVDOMDocument::saveDOMData(tree, text);
  // Saving the bare tree writes no declaration.
  EXPECT_TRUE(text == u"<a><b>t</b><c/></a>");
  // A backslash stays unless a quote follows, directly or after a second backslash.
  EXPECT_EQ(parsed("<a/>").handleQuoteInString(R"(a\b \" \\")"), R"(a\b " ")");
}

TEST(QRVDOMDocument, SavesAParsedDocumentInUTF16BE) {
  std::string bytes = "old";
  QRVDOMDocument document;
  EXPECT_EQ(QRVDOMDocument::saveAsUTF16BE({"<a>"}, {}, bytes, document), -2);
  // A failed parse leaves the former bytes alone.
  EXPECT_EQ(bytes, "old");
  EXPECT_EQ(QRVDOMDocument::saveAsUTF16BE({"<a>\xC3\xA4</a>"}, {}, bytes, document), 0);
  QRVDOMDocument again;
  // The new bytes need the flag to be read, and their declaration names the new encoding.
  EXPECT_EQ(QRVDOMDocument::parseDocument({bytes}, {.isUTF16BE = true}, again), 0);
  EXPECT_EQ(again.getEncodingStr(), "UTF-16BE");
  EXPECT_EQ(written(again), written(document));
}

}  // namespace
