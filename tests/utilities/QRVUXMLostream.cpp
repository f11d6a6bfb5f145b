// The XML writer: layout, escapes, numbers.
#include "QRVUXMLostream.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

class Xml : public testing::Test {
protected:
  // The writer keeps a reference to out, so out must be declared first: members are built in the
  // order of their declaration.
  std::ostringstream out;
  QRVUXMLostream xml{out};
};

TEST_F(Xml, laysOutADocument) {
  xml.writeXMLdecl();
  xml.startElem("Doc");
  xml.writeAttr("x", "1");
  xml.startElem("Head");
  xml.endElem("Head");
  xml.startElem("Body");
  xml.writePCDATA("x & y");
  xml.endElem("Body");
  xml.startElem("Part");
  xml.startElem("Data");
  // Closes the pending start tag and opens the section, since the next output goes to the stream
  // past the writer.
  xml.startCDATAsect();
  out << "<raw>";
  xml.endCDATAsect();
  xml.endElem("Data");
  xml.endElem("Part");
  xml.endElem("Doc");
  // The last ">" is held back until more output or flushPendingStuff, so that the layout can still
  // be decided.
  EXPECT_TRUE(out.str().ends_with("</Doc"));
  xml.flushPendingStuff();
  EXPECT_EQ(R"(<?xml version="1.0" encoding="UTF-8" ?>
<Doc x="1">
 <Head/>
 <Body>x &amp; y</Body>
 <Part>
  <Data>
   <![CDATA[<raw>]]></Data>
 </Part>
</Doc>
)",
            out.str());
}

TEST_F(Xml, wrapsElementsInAggregations) {
  xml.writePIqrv("v", 3);
  // An aggregation with empty names writes nothing and adds no indentation.
  xml.beginAggregation("", "");
  xml.beginAggregation("List", "a");
  xml.startElem("b");
  xml.endElem("b");
  xml.endAggregation("List", "a");
  EXPECT_EQ("<?qrv v=\"3\" ?>\n<List.a>\n <b/>\n</List.a>\n", out.str());
}

TEST_F(Xml, escapesWhatWouldBeMarkupOrGetLost) {
  xml.startElem("a");
  // In attributes tab, CR and LF become character references, because a parser would turn the raw
  // characters into blanks.
  xml.writeAttr("v", "\"<&>'\t\r\n\xC3\xBC");
  // In text, quotes and a lone ">" stay; ">" is escaped here just where it would end "]]>".
  xml.writePCDATA("\"<&>\t\n]]>");
  EXPECT_EQ("<a v=\"&quot;&lt;&amp;>'&#9;&#13;&#10;\xC3\xBC\">\"&lt;&amp;>\t\n]]&gt;", out.str());
  EXPECT_TRUE(out.good());
  // XML 1.0 has no way to write this character, so the stream is set to failed.
  xml.writePCDATA("\x01");
  EXPECT_TRUE(out.fail());
}

TEST_F(Xml, writesNumbersWithThePrecisionOfTheStream) {
  xml.startElem("a");
  xml.writeAttr("n", -7L);
  for (const double value : {0.1, 1.5e6, 2.0, 1.0 / 3, -0.00001234567}) {
    xml.writePCDATA(" ");
    xml.writePCDATA(value);
  }
  out.precision(16);
  xml.writePCDATA(" ");
  xml.writePCDATA(1.0 / 3);
  EXPECT_EQ("<a n=\"-7\"> 0.1 1.5e+06 2 0.333333 -1.23457e-05 0.3333333333333333", out.str());
}

TEST_F(Xml, reportsAnEndTagThatIsNotTheInnermost) {
  testing::internal::CaptureStderr();
  xml.startElem("Doc");
  xml.startElem("Body");
  xml.writePCDATA(1);
  // Doc is level 0 and Body level 1. The mismatch is reported, yet the given name is written and
  // the level closed, so that Doc matches again.
  xml.endElem("Head");
  xml.endElem("Doc");
  EXPECT_EQ("NestTable[1]=Body!=Head\n", testing::internal::GetCapturedStderr());
  EXPECT_EQ("<Doc>\n <Body>1</Head>\n</Doc", out.str());
}

TEST_F(Xml, writesRealNumbersInTheFormatOfTheStream) {
  out.precision(2);
  xml.startElemPrettyCompact("A");
  out << std::fixed;
  xml.writeAttr("x", 1234.5);
  // The flags are taken at each call: 1234.5 with two digits is 1234.50 when fixed and 1.23e+03
  // when scientific.
  out << std::scientific;
  xml.writePCDATA(1234.5);
  EXPECT_EQ(out.str(), "<A x=\"1234.50\">1.23e+03");
}

}  // namespace
