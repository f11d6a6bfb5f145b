/*
 * Covers the way from the text of the power options to a usable minimum support. The text is cut
 * into words, read_args stores their values in the two parameter structs or stops at the first
 * fault with a message, and find_support later settles count and fraction once the number of
 * transactions is known.
 */
#include <numeric>

#include "assoc/shop.h"

namespace {

struct Options {
  // The two structs have to be declared before rc, because its initializer fills them and members
  // are initialized in the order of their declaration.
  explicit Options(std::string_view text) : rc(read_args(pp, cp, tokenize_string(text))) {}
  PatternPar pp;
  ControlPar cp;
  short rc;
};

TEST(OptionWords, StoreTheirValuesAndTheLastOneCounts) {
  // A later word overrides an earlier one: -sup takes back the count of -supcnt, and the second
  // list of -interests replaces the first. That list starts with its length. Tabs and line ends
  // separate words as blanks do.
  const auto [pp, cp, rc] = Options(
      " -supcnt 50 -sup\t5\r\n-conf 0 -hrx -neg -exact -out a -stdout -buf 1.9999999 -hashfilter 3 "
      "-hashfilter 0 -demo 0 -demo 12.0 -dateFormat yyddd -interests 1 9 -interests 2 1.5 2 -maxseq -tax t "
      "-conf_level 95 -par");
  EXPECT_EQ(rc, 0);
  // The confidence of 0 stands for the default, 0.25.
  EXPECT_EQ(std::tuple(pp.minSupport, pp.minSupportCount, pp.minConfidence), std::tuple(0.05, -2, 0.25));
  EXPECT_FALSE(pp.negativeBorder || pp.exactCount || cp.outFile);
  // The megabytes are cut to whole bytes: 1.9999999 * 1048576 = 2097151.9. A size of 0 still
  // leaves the hash filter switched on.
  EXPECT_EQ(std::tuple(pp.bufferSize, pp.hashFilterSize, pp.useHashFilter), std::tuple(2097151, 0, true));
  EXPECT_EQ(std::tuple(cp.demo, cp.dateFormat, cp.confLevel), std::tuple(12, DateFormat::yyddd, 0.95));
  EXPECT_THAT(*cp.interests, ElementsAre(1.5, 2));
  EXPECT_TRUE(pp.countCustomers && cp.taxonomyPresent && cp.fileInput && cp.taxFile == "t");
  // Too large a buffer is held at the largest int32_t instead of overflowing.
  EXPECT_EQ(Options("-buf 1e300").pp.bufferSize, INT32_MAX);
}

TEST(OptionWords, TheFirstFaultEndsThem) {
  const std::string wrong = "E 8030: Unknown power option or wrong value: ";
  // The message repeats the option with its values up to the wrong one, and ends in a blank where
  // a value is missing. Case matters, and a carriage return without a line feed belongs to the
  // word. A negative support other than -1 has a message of its own.
  const std::pair<const char *, std::string> cases[] = {
      {"-neg -SUP", wrong + "-SUP"},
      {"-neg\r", wrong + "-neg\r"},
      {"-sup 2,5 -foo", wrong + "-sup 2,5"},
      {"-sup", wrong + "-sup "},
      {"-out", wrong + "-out "},
      {"-supcnt 2.5", wrong + "-supcnt 2.5"},
      {"-conf inf", wrong + "-conf inf"},
      {"-buf -1", wrong + "-buf -1"},
      {"-buf nan", wrong + "-buf nan"},
      {"-interests -1", wrong + "-interests -1"},
      {"-interests 2 1.5 x 3", wrong + "-interests 2 1.5 x"},
      {"-interests 2000000000 1.5", wrong + "-interests 2000000000 1.5 "},
      {"-sup -2", "E 8036"},
      {"-supcnt -2", "E 8036"},
      {"-conf -1", "E 8037"},
      {"-pvalue -1", "E 8020"},
      {"-lift -1", "E 8021"},
      {"-lift nan", "E 80"},
      {"-conf_level -1", "E 8022"},
      {"-maxgap 0", "E 8033"},
      {"-mingap 0", "E 8034"},
      {"-slide -1", "E 8035"},
      {"-demo 1 -demo x", "E 8051"},
      {"-dateFormat YYDDD", "E 8094"},
      {"-dateFormat", "E 8094"}};
  for (const auto &[words, message] : cases) {
    // Made anew for each case, so that the message read below is not that of an earlier one.
    const Messages messages;
    EXPECT_EQ(Options(words).rc, -2) << words;
    const std::string raised = QRVMsg::getInstance()->currentError().text.c_str();
    // Unknown words are compared with the whole text, the numbered messages only with their
    // beginning.
    EXPECT_EQ(message.starts_with(wrong) ? raised : raised.substr(0, message.size()), message) << words;
  }
}

TEST(Support, ComesAsCountOrFractionOrFromTheData) {
  std::vector<int32_t> many(2500);
  std::iota(many.begin(), many.end(), 0);
  // Just one of the 2500 items has a support.
  std::vector<int32_t> fewOfMany(2500);
  fewOfMany.back() = 40;
  struct Case {
    const char *options;
    int32_t transactions;
    std::vector<int32_t> supports;
    int32_t count;  // 0: refused
    double fraction;
  };
  // A count is divided by the transactions, as 50 / 2000 = 0.025, and a fraction is multiplied.
  // 1e12 percent of 1000 transactions exceeds an int32_t and is refused. With 0 or -1 the count
  // comes from the supports of the items. The only item with a support of 9 in 1000 transactions
  // leads to 10, a hundredth of them.
  const Case cases[] = {{"-supcnt 50", 2000, {}, 50, 0.025},
                        {"-sup 30", 1000, {}, 300, 0.3},
                        {"-sup 10", 1000, {}, 101, 0.1},
                        {"-sup 1e12", 1000, {}, 0, 1e10},
                        {"-sup 0", 100, {0, 20, 50, 0, 30, 40}, 40, 0.4},
                        {"-sup -1", 4000, many, 1999, 0.49975},
                        {"-supcnt 0", 4000, fewOfMany, 40, 0.01},
                        {"-supcnt -1", 1000, {0, 9}, 10, 0.01},
                        {"", 4, {0, 3}, 4, 1}};
  Messages messages;
  for (const Case &each : cases) {
    PatternPar pp = Options(each.options).pp;
    DbStat stat;
    stat.ntrans = each.transactions;
    stat.item_cnt = each.supports;
    EXPECT_EQ(find_support(pp, stat), each.count ? 0 : -2);
    EXPECT_EQ(std::pair(pp.minSupportCount, pp.minSupport), std::pair(each.count, each.fraction))
        << each.options;
    EXPECT_EQ(messages.take(), each.count ? 0 : 8036);
  }
}

}  // namespace
