#include <gmock/gmock.h>
#include <unicode/msgfmt.h>
#include <unicode/regex.h>
#include <unicode/udata.h>
#include <unicode/ures.h>

#include <filesystem>
#include <map>
#include <set>

#include "folder.h"
#include "qrvmsg.h"

using testing::IsEmpty;

namespace {

std::map<int, icu::UnicodeString> catalogTexts() {
  std::map<int, icu::UnicodeString> texts;
  UErrorCode status = U_ZERO_ERROR;
  udata_setAppData("qrvmsg", &qrvmsg_dat, &status);
  UResourceBundle *catalog = ures_open("qrvmsg", "en_US", &status);
  while (U_SUCCESS(status) && ures_hasNext(catalog)) {
    const char *key = nullptr;
    int32_t length = 0;
    const char16_t *text = ures_getNextString(catalog, &length, &key, &status);
    texts[std::stoi(key)] = icu::UnicodeString(text, length);
  }
  ures_close(catalog);
  return texts;
}

// How the sources raise messages. Each pattern captures the text in which the number stands.
constexpr const char16_t *placesOfNumbers[] = {
    uR"((?:[eE]xception|trace)\([^,;]*,[^,;]*,([^,;]*))",              // messaging
    uR"(\berror\([^,;]*,([^,;]*))",                                    // the file layer
    uR"(\btaskFailure<\w+>\(([^,;)]*))",                               // the parameter objects
    uR"(\b(?:refuse\(|nameAt\([^,;]*,[^,;]*,)([^,;)]*))",              // the mining values
    uR"(\b(?:qrvp(?:Error|Warning)|failWith|rejectWith)\(([^,;)]*))",  // the database manager
    uR"(\bqrv(?:Refuse\w*|Warn)\(([^,;)]*))",                          // data, parameters, results
    uR"(\b(?:fail|failWithErrno)\(([^,;)]*))",                         // the file cursors
    // constants and tables
    uR"((?:int32_t \w*[mM]essage\w*|\.messages?|\w*[mM]essages?\[\]|::cv\w*Messages) =([^;]*);)",
};

// The numbers in the part of a source text that each match of the pattern captures.
std::set<int> numbersIn(const icu::UnicodeString &source, const char16_t *pattern) {
  std::set<int> numbers;
  UErrorCode status = U_ZERO_ERROR;
  icu::RegexMatcher statement(pattern, source, 0, status);
  while (statement.find(status)) {
    const icu::UnicodeString part = statement.group(1, status);
    icu::RegexMatcher number(uR"(\b\d{3,5}\b)", part, 0, status);
    while (number.find(status)) {
      std::string digits;
      numbers.insert(std::stoi(number.group(status).toUTF8String(digits)));
    }
  }
  EXPECT_TRUE(U_SUCCESS(status));
  return numbers;
}

TEST(MessageCatalog, EveryTextIsAValidFormat) {
  const std::map<int, icu::UnicodeString> texts = catalogTexts();
  EXPECT_GT(texts.size(), 500u);
  for (const auto &[number, text] : texts) {
    UErrorCode status = U_ZERO_ERROR;
    icu::MessageFormat(text, icu::Locale::getEnglish(), status);
    EXPECT_TRUE(U_SUCCESS(status)) << "message " << number;
  }
}

TEST(MessageCatalog, HasATextForEveryNumberThatTheSourcesRaise) {
  const std::map<int, icu::UnicodeString> texts = catalogTexts();
  const std::set<int> shownByDefaultText = {2497, 2499, 9999};
  std::set<std::string> withoutText;
  int raised = 0;
  for (const auto &file : std::filesystem::recursive_directory_iterator(SOURCES)) {
    if (!file.is_regular_file()) continue;
    const std::string source = contentOf(file.path());
    for (const char16_t *pattern : placesOfNumbers) {
      for (int number : numbersIn(source.c_str(), pattern)) {
        ++raised;
        if (!texts.contains(number) && !shownByDefaultText.contains(number))
          withoutText.insert(file.path().filename().string() + ": " + std::to_string(number));
      }
    }
  }
  EXPECT_GT(raised, 0);
  EXPECT_THAT(withoutText, IsEmpty());
}

}  // namespace
