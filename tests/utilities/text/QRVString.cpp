// Searching, editing and comparing texts, in the code pages where characters take different numbers of bytes.
#include "QRVString.h"

#include <gmock/gmock.h>

#include <sstream>

namespace {

using testing::ElementsAre;

// Runs each test once for every code page; the literals are UTF-8.
class TextTest : public testing::TestWithParam<int> {
protected:
  // A fatal failure here makes the framework skip the test body, so no test runs in a wrong code
  // page. TearDown still runs and sets the converter to 0 again, which keeps the code page from
  // reaching later tests.
  void SetUp() override { ASSERT_EQ(QRVString::setDefaultConverter(GetParam()), 0); }
  void TearDown() override { QRVString::setDefaultConverter(0); }

  // Converts the literal to the code page under test, so that both sides of a comparison are in
  // the same one. Plain literals are compared without it where they are empty.
  static QRVString text(const char *utf8) {
    return QRVString(QRVUTF8ptr{utf8}, QRVString::getDefaultConverter());
  }
};

// Positions count characters: the second "ße" is at 10, although in UTF-8 it begins at byte 11,
// behind the two bytes of the first ß. An empty search text is not found, and matches do not
// overlap, so "aaaa" holds "aa" twice.
TEST_P(TextTest, FindsAtPositionsThatDoNotDependOnTheCodePage) {
  const QRVString street = text("Straße, Gaße");
  EXPECT_EQ(street.find(text("ße")), 4u);
  EXPECT_EQ(street.find(text("ße"), 5), 10u);
  EXPECT_EQ(street.find(text("ße"), 11), QRVString::npos);
  EXPECT_EQ(street.find("", 0), QRVString::npos);
  EXPECT_EQ(street.find("a", 100), QRVString::npos);
  EXPECT_EQ(text("aaaa").occurrencesOf(text("aa")), 2u);
  EXPECT_EQ(street.substr(4, 3), text("ße,"));
  EXPECT_EQ(street.substr(100), "");
}

// Positions and lengths beyond the end are cut to it: inserting at 100 appends. replaceAll must
// not search what it has just put in, or replacing "a" by "aa" would not end.
TEST_P(TextTest, EditsWithinTheLimitsOfTheText) {
  EXPECT_EQ(text("abc").insert(1, text("ß")), text("aßbc"));
  EXPECT_EQ(text("abc").insert(100, text("x")), text("abcx"));
  EXPECT_EQ(text("aßc").replace(1, 100, text("Z")), text("aZ"));
  EXPECT_EQ(text("aba").replaceAll(text("a"), text("aa")), text("aabaa"));
  EXPECT_EQ(text("ß ß").replaceAll(text("ß"), text("ss")), text("ss ss"));
  EXPECT_EQ(text("aß").toUpper(QRVLocale()), text("ASS"));
  // The argument is the very text being changed, so its old content must be read before it is
  // overwritten.
  QRVString itself = text("ab");
  EXPECT_EQ(itself.insert(1, itself), text("aabb"));
}

TEST_P(TextTest, TakesEveryWhiteSpaceButTheNoBreakSpaceForABlank) {
  EXPECT_EQ(text(" \t ß ").stripLeadingBlanks(), text("ß "));
  EXPECT_EQ(text(" ß \n").stripTrailingBlanks(), text(" ß"));
  EXPECT_EQ(text(" \t ").stripLeadingBlanks(), "");
  EXPECT_EQ(text(" \t ").stripTrailingBlanks(), "");
  const QRVString noBreak = text("\u00A0a");
  EXPECT_EQ(QRVString(noBreak).stripLeadingBlanks(), noBreak);

  // Words are numbered from 1; 0 and numbers behind the last word give an empty text.
  const QRVString line = text("  alpha   ß\tgamma ");
  EXPECT_EQ(line.numWords(), 3u);
  EXPECT_EQ(line.word(2), text("ß"));
  EXPECT_EQ(line.word(0), "");
  EXPECT_EQ(line.word(4), "");
  EXPECT_THAT(line.words(), ElementsAre(text("alpha"), text("ß"), text("gamma")));
}

INSTANTIATE_TEST_SUITE_P(CodePages, TextTest, testing::Values(1208, 1252, 37),
                         testing::PrintToStringParamName());

// The index into cut is the number of bytes allowed. The ß takes bytes 2 and 3, so 2 bytes still
// give "a"; the emoji takes 4 more and appears at 7.
TEST(Text, IsCutToBytesAtACharacterBorder) {
  const QRVString text = "aß😀b";
  const char *const cut[] = {"", "a", "a", "aß", "aß", "aß", "aß", "aß😀", "aß😀b", "aß😀b"};
  for (unsigned int bytes = 0; bytes < std::size(cut); ++bytes) EXPECT_EQ(text.upToBytes(bytes), cut[bytes]);

  EXPECT_EQ(QRVString("ab").leftJustify(5, '*'), "ab***");
  EXPECT_EQ(QRVString("abcdef").leftJustify(3, '*'), "abc");
  // The width counts bytes: two ß would take 4, so one stays and a blank fills the third byte.
  EXPECT_EQ(QRVString("ßß").leftJustify(3, ' '), "ß ");
}

// Bytes that are no character in the code page must come through when nothing is edited.
TEST(Text, KeepsBytesThatItDoesNotEdit) {
  // The literal is split because "ab" would otherwise be read as further digits of the hexadecimal
  // escape.
  const QRVString broken =
      "\xFF"
      "ab";
  EXPECT_EQ(QRVString(broken).stripLeadingBlanks().stripTrailingBlanks().replaceAll("x", "y").insert(1, ""),
            broken);
}

TEST(Text, ComparesBytesAsSignedValuesAndThenTheLength) {
  // The entries are in ascending order. As signed bytes, \xE9 and \xEA are negative and come
  // before 'a'; the first difference decides before the length does, so the long text with \xE9
  // precedes the short one with \xEA.
  const std::string start(300, 'a');  // long enough for every step of the comparison
  const std::string ordered[] = {start,
                                 start +
                                     "\xE9"
                                     "aaaaaaaaa",
                                 start + "\xEA",
                                 start + "a",
                                 start + "aaaaaaaab",
                                 start + "b"};
  for (const std::string &a : ordered) {
    for (const std::string &b : ordered) {
      // Cutting the front leaves 300, 299, 256, 5 or 0 equal bytes before the difference.
      for (size_t skip : {0, 1, 44, 295, 300}) {
        const QRVString shortA(a.substr(skip)), shortB(b.substr(skip));
        EXPECT_EQ(shortA.compare(shortB), &a < &b ? -1 : &a > &b) << shortA << ' ' << shortB;
      }
    }
  }
  EXPECT_TRUE(QRVString("\xE9") < QRVString("a"));
}

TEST(Text, IsReadFromStreamsByWordsAndLines) {
  std::istringstream in("  word1 two words\nlast");
  QRVString word, line, last;
  in >> word;
  getline(in, line, '\n');
  getline(in, last, '\n');
  EXPECT_THAT((std::array{word, line, last}), ElementsAre("word1", " two words", "last"));
}

TEST(Text, IsReadUpToAWidthAndIsEmptyAtTheEnd) {
  std::istringstream in("abcde  ");
  QRVString word;
  // The width includes a place for a terminator, so 4 reads three characters, and it holds for one
  // read. The third read meets just blanks and still succeeds with an empty word; the fourth
  // fails.
  in.width(4);
  for (const char *expected : {"abc", "de", ""}) {
    EXPECT_TRUE(in >> word);
    EXPECT_EQ(word, expected);
  }
  EXPECT_FALSE(in >> word);
}

}  // namespace
