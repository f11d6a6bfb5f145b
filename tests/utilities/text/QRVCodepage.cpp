// Converters, conversions between code pages, and the defaults that each thread has of its own.
#include <gtest/gtest.h>

#include <thread>

#include "QRVString.h"
#include "QRVULogFile.h"

namespace {

TEST(Codepage, IsChosenByCCSID) {
  // The backslash in the Japanese and Korean rows must stay one, since some tables for these pages
  // turn byte 5C into a yen or won sign.
  const struct {
    int ccsid;
    const char *bytes;
    const char16_t *text;
  } cases[] = {{1208, "\xC3\x9F", u"ß"},      {819, "\xDF", u"ß"},          {1252, "\x80", u"€"},
               {942, "\\\x93\xFA", u"\\日"},  {943, "\\\x93\xFA", u"\\日"}, {949, "\\\xB0\xA1", u"\\가"},
               {1363, "\\\xB0\xA1", u"\\가"}, {954, "\xC6\xFC", u"日"},     {0, "a", u"a"}};
  for (const auto &[ccsid, bytes, text] : cases) {
    const QRVConverter converter = QRVString::createConverter(ccsid);
    ASSERT_TRUE(converter) << ccsid;
    EXPECT_EQ(QRVString(bytes).asUTF16(*converter), text) << ccsid;
  }
  // A number that names no code page gives null, so callers must check before they use the
  // converter.
  for (const int unknown : {999999, -1}) EXPECT_EQ(QRVString::createConverter(unknown), nullptr);

  EXPECT_EQ(QRVString::getConverterName(*QRVString::createConverter(819)), "ISO-8859-1");
  EXPECT_EQ(QRVString::createConverter("no such page"), nullptr);
}

TEST(Codepage, OfAThreadCanBeReplacedForAWhile) {
  const UConverter *usual = &QRVString::getDefaultConverter();
  short rc = 0;
  // A failure returns null with -2 and leaves the default in place; the last check would not find
  // the usual converter otherwise.
  EXPECT_EQ(QRVString::temporarilyReplaceDefaultConverter(rc, 999999), nullptr);
  EXPECT_EQ(rc, -2);
  QRVConverter previous = QRVString::temporarilyReplaceDefaultConverter(rc, 1252);
  EXPECT_EQ(rc, 0);
  // Byte 80 is the euro sign in 1252 but no character of its own in UTF-8, so this shows that the
  // new default is in use.
  EXPECT_EQ(QRVString("\x80").asUTF16LE(), u"€");
  // Hands the first converter back to the thread. The comparison is by address: it is the same
  // object and not an equal one.
  QRVString::setDefaultConverter(std::move(previous));
  EXPECT_EQ(&QRVString::getDefaultConverter(), usual);
}

TEST(Codepage, ConvertsTextsOfEveryLength) {
  const QRVConverter latin = QRVString::createConverter(1252), japanese = QRVString::createConverter(943);
  // Each ß takes two bytes in UTF-8 and one in 1252, so 2048 of them are 4096 bytes on one side
  // and 2048 on the other. The result shrinks in one direction and grows in the other.
  for (int length : {0, 1, 2047, 2048, 5000, 100000}) {
    std::string utf8, bytes;
    for (int i = 0; i < length; ++i) {
      utf8 += "ß";
      bytes += '\xDF';
    }
    int ok = 0;
    EXPECT_EQ(QRVString(utf8).toCodepage(ok, *latin), QRVString(bytes)) << length;
    EXPECT_EQ(ok, 1);
    EXPECT_EQ(QRVString::fromCodepage(bytes, ok, *latin), QRVString(utf8)) << length;
    EXPECT_EQ(ok, 1);
    EXPECT_EQ(QRVString(QRVUTF16ptr{std::u16string(length, u'ß')}, *latin), QRVString(bytes)) << length;
    EXPECT_EQ(QRVString(bytes).asUTF16(*latin), std::u16string(length, u'ß')) << length;
  }
}

TEST(Codepage, IsReadFromEveryFormOfUnicode) {
  UConverter &native = QRVString::getDefaultConverter();
  // The last character lies beyond FFFF: two units in UTF-16, four bytes in UTF-8.
  EXPECT_EQ(QRVString(QRVUTF16ptr{u"aß😀"}, native), "aß😀");
  const std::u16string bigEndian = QRVString("aß").asUTF16BE(native);
  // Compared as bytes, since the units have their bytes swapped on a little-endian machine. The
  // length is given because the first byte is a NUL, which would end the text.
  EXPECT_EQ(std::string(reinterpret_cast<const char *>(bigEndian.data()), 4), std::string("\0a\0\xDF", 4));
  EXPECT_EQ(QRVString(QRVUTF16BEptr{bigEndian}, native), "aß");
  EXPECT_EQ(QRVString(QRVUESCAPE{R"(\u005C\u00DFx\u12\)"}, native), R"(\ßx\u12\)");
  // A NUL ends the text, or a part of it would be there for some readers only.
  EXPECT_EQ(QRVString(QRVUTF16ptr{std::u16string_view(u"a\0b", 3)}, native).length(), 1u);
}

TEST(Codepage, ReportsAConversionThatFails) {
  int ok = 1;
  EXPECT_EQ(QRVString("a").toCodepage(ok, "no such page"), "");
  EXPECT_EQ(ok, 0);

  const QRVConverter strict = QRVString::createConverter(1252);
  UErrorCode error = U_ZERO_ERROR;
  // By default ICU writes a substitute for a character that the page lacks. This makes it stop
  // with an error instead, so the text ends before the Japanese character and ok is 0.
  ucnv_setFromUCallBack(strict.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
  EXPECT_EQ(QRVString("ab日c").toCodepage(ok, *strict), "ab");
  EXPECT_EQ(ok, 0);
  EXPECT_EQ(QRVString("ß").toCodepage(ok, *strict), "\xDF");  // the failure leaves nothing behind
  EXPECT_EQ(ok, 1);
}

TEST(Codepage, OfAThreadIsItsOwn) {
  ASSERT_EQ(QRVString::setDefaultConverter(1208), 0);
  ASSERT_EQ(QRVString::setDefaultLocale("en", "US"), 0);
  std::thread([] {
    ASSERT_EQ(QRVString::setDefaultConverter(1252), 0);
    // The failed call must leave 1252 in place: the next check reads byte DF as ß, which UTF-8
    // would not allow.
    EXPECT_EQ(QRVString::setDefaultConverter(999999), -2);
    ASSERT_EQ(QRVString::setDefaultLocale("de", "DE"), 0);
    EXPECT_EQ(QRVString("\xDF").asUTF16(QRVString::getDefaultConverter()), u"ß");
    EXPECT_EQ(QRVString::getDefaultLocale().decimalSeparator(), ',');
  }).join();
  // The other thread has ended by now, so its changes would show here if the defaults were shared.
  EXPECT_EQ(QRVString::getConverterName(QRVString::getDefaultConverter()), "UTF-8");
  EXPECT_EQ(QRVString::getDefaultLocale().decimalSeparator(), '.');
}

// Run under the thread sanitizer, this guards that threads share no converter.
TEST(Codepage, ConvertsOnManyThreadsAtOnce) {
  const auto convertOften = [] {
    int ok = 1;
    for (int i = 0; i < 1000; ++i) {
      const QRVConverter latin = QRVString::createConverter(1252);
      // Goes from UTF-8 to 1252 and back, then to upper case, where ß becomes SS and the text
      // grows from six letters to seven.
      const QRVString text = QRVString(QRVUTF8ptr{"Straße"}, *latin);
      ASSERT_EQ(QRVString::fromCodepage(text.view(), ok, *latin).toUpper(QRVString::getDefaultLocale()),
                "STRASSE");
    }
  };
  std::thread other(convertOften);
  convertOften();
  other.join();
}

TEST(Locale, IsThatOfNoLanguageWhenICUCannotUseItsName) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // in a process that looks for its locale anew
  // Set before the child starts, because ICU works out its default locale once and then keeps it.
  setenv("LC_ALL", "notalocalename", 1);
  EXPECT_EXIT(
      {
        QRVULogFile::timeStamp(icu::Locale());
        std::_Exit(QRVString::getDefaultLocale().icuLocale() == icu::Locale::getRoot() ? 0 : 1);
      },
      testing::ExitedWithCode(0), "");
  unsetenv("LC_ALL");
}

TEST(Locale, WritesItsDecimalSeparatorWhenThatIsOneByte) {
  // Persian and Egyptian Arabic use U+066B, which takes two bytes in UTF-8 and does not fit into a
  // char, so the point is used for them.
  const std::pair<const char *, char> separators[] = {
      {"en_US", '.'}, {"de_DE", ','}, {"fa_IR", '.'}, {"ar_EG", '.'}};
  for (const auto &[locale, separator] : separators) {
    EXPECT_EQ(QRVLocale(icu::Locale(locale)).decimalSeparator(), separator) << locale;
  }
}

}  // namespace
