/*
 * Checks how an array becomes an Array element with its count, its type and a blank before each
 * value. Texts are put in quotes, so that blanks inside them and empty texts stay recognizable.
 */
#include "QRVArrayXML.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

template <class T>
std::string written(const QRVArray<T> &array, long n = -1) {
  std::ostringstream out;
  QRVUXMLostream xml(out);
  EXPECT_EQ(qrvWriteArrayXML(xml, &array, n), 0);
  xml.flushPendingStuff();
  return out.str();
}

TEST(QRVArrayXML, WritesEveryValueAfterABlank) {
  QRVArray<long> numbers(7);
  EXPECT_EQ(written(numbers), "<Array n=\"0\" type=\"int\"/>\n");
  numbers.addAsLast(3);
  numbers.addAsLast(1);
  // A smaller n does not shorten the list: both elements are written.
  EXPECT_EQ(written(numbers, 1), "<Array n=\"2\" type=\"int\"> 3 1</Array>\n");
  // A larger n is filled up with the init value 7.
  EXPECT_EQ(written(numbers, 3), "<Array n=\"3\" type=\"int\"> 3 1 7</Array>\n");
  EXPECT_EQ(written(QRVArray<double>(0.5), 1), "<Array n=\"1\" type=\"real\"> 0.5</Array>\n");

  QRVArray<QRVString> texts;
  texts.addAsLast("a \"b\" & c");
  texts.addAsLast("");
  // Quotes inside a text get a backslash first; the XML escapes are applied on top of that.
  EXPECT_EQ(written(texts), "<Array n=\"2\" type=\"string\"> \"a \\\"b\\\" &amp; c\" \"\"</Array>\n");
}

TEST(QRVArrayXML, WritesNothingForNoList) {
  std::ostringstream out;
  QRVUXMLostream xml(out);
  // Without an array not even a start tag is written.
  EXPECT_EQ(qrvWriteArrayXML<long>(xml, nullptr), -2);
  EXPECT_EQ(out.str(), "");
}

}  // namespace
