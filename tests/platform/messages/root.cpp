/*
 * Compares the message catalog, which is linked into the program as ICU data, with the names in
 * QRVMessages.h. One test lets ICU parse each text as a format; the other looks for numbers that
 * stand on one side alone. Both read the catalog through catalogTexts, which gives an empty map if
 * it cannot be opened.
 */
#include <gmock/gmock.h>
#include <unicode/msgfmt.h>
#include <unicode/udata.h>
#include <unicode/ures.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <vector>

#include "folder.h"
#include "qrvmsg.h"

using ::testing::IsEmpty;

namespace {

std::map<int, icu::UnicodeString> catalogTexts() {
  std::map<int, icu::UnicodeString> texts;
  UErrorCode status = U_ZERO_ERROR;
  // Must come before ures_open, which otherwise does not know the linked data under this name.
  udata_setAppData("qrvmsg", &qrvmsg_dat, &status);
  UResourceBundle *catalog = ures_open("qrvmsg", "en_US", &status);
  while (U_SUCCESS(status) && ures_hasNext(catalog)) {
    const char *key = nullptr;
    int32_t length = 0;
    const char16_t *text = ures_getNextString(catalog, &length, &key, &status);
    // Copies the text, which belongs to the catalog and ends with ures_close.
    texts[std::stoi(key)] = icu::UnicodeString(text, length);
  }
  ures_close(catalog);
  return texts;
}

// The numbers that QRVMessages.h names. Nothing else can be raised: the compiler takes no bare number.
std::set<int> namedNumbers() {
  std::set<int> numbers;
  std::istringstream header(contentOf(SOURCES "/utilities/QRVMessages.h"));
  for (std::string line; std::getline(header, line);) {
    int number = 0;
    // Takes lines such as "Name = 42," and skips the rest. The name is read but not stored, so a
    // match counts 1.
    if (std::sscanf(line.c_str(), " %*[A-Za-z] = %d,", &number) != 1) continue;
    EXPECT_TRUE(numbers.insert(number).second) << "two names for " << number;
  }
  return numbers;
}

TEST(MessageCatalog, EveryTextIsAValidFormat) {
  const std::map<int, icu::UnicodeString> texts = catalogTexts();
  // Without this, a catalog that fails to open would pass, as the loop would have nothing to
  // check.
  EXPECT_GT(texts.size(), 500u);
  for (const auto &[number, text] : texts) {
    UErrorCode status = U_ZERO_ERROR;
    icu::MessageFormat(text, icu::Locale::getEnglish(), status);
    EXPECT_TRUE(U_SUCCESS(status)) << "message " << number;
  }
}

std::vector<int> numbersOnlyIn(const std::set<int> &numbers, const std::set<int> &others) {
  std::vector<int> rest;
  // Needs both ranges sorted, which std::set provides.
  std::ranges::set_difference(numbers, others, std::back_inserter(rest));
  return rest;
}

TEST(MessageCatalog, HasTheSameNumbersAsTheListOfNames) {
  std::set<int> texts = {0, 2497, 2499, 9999};  // shown with the default text of the program
  for (const auto &[number, text] : catalogTexts()) texts.insert(number);
  const std::set<int> names = namedNumbers();
  EXPECT_THAT(numbersOnlyIn(names, texts), IsEmpty()) << "names without a text";
  EXPECT_THAT(numbersOnlyIn(texts, names), IsEmpty()) << "texts without a name";
}

}  // namespace
