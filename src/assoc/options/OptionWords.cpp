// The power options of a rule task: "-sup 2.5 -neg -buf 64". A later word overrides an earlier one. A value
// is stored first and checked then.
#include <cmath>

#include "AssocOptions.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

namespace assoc {

// The words are views into text, which must outlive them. Behind the last word end is npos: substr
// then cuts at the end of text, and the next search from npos finds nothing, which ends the loop.
// Text of separators alone gives no words.
std::vector<std::string_view> tokenize_string(std::string_view text) {
  constexpr const char *Separators = " \t\n";
  std::vector<std::string_view> words;
  for (size_t start = text.find_first_not_of(Separators); start != text.npos;) {
    const size_t end = text.find_first_of(Separators, start);
    words.push_back(text.substr(start, end - start));
    start = text.find_first_not_of(Separators, end);
  }
  return words;
}

namespace {

// The words behind one option. The first fault is raised, and ends the reading.
class Values {
public:
  // There must be at least one word, the option itself. It starts the text that an error message
  // shows, and the rest are its possible values.
  explicit Values(std::span<const std::string_view> words)
      : ivRest(words.subspan(1)), ivRead(words.front()) {}

  std::span<const std::string_view> rest() const { return ivRest; }
  bool isRefused() const { return ivIsRefused; }

  // Once a value is refused, later checks do nothing, so one faulty option raises one message even
  // if several checks fail on it.
  void check(bool isAccepted, msg::Number message, const QRVInserts &inserts = {}) {
    if (isAccepted || ivIsRefused) return;
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, inserts);
    ivIsRefused = true;
  }
  // The message shows the option with its values so far.
  void checkForm(bool isAccepted) {
    // The condition is tested first, so that the insert is built only for a fault.
    if (!isAccepted) check(false, msg::rulePowerOptionNotValid, {ivRead});
  }

  // Empty when there is none.
  std::string_view word() {
    const std::string_view next = ivRest.empty() ? "" : ivRest.front();
    if (!ivRest.empty()) ivRest = ivRest.subspan(1);
    ivRead.append(" ").append(next);
    return next;
  }
  // Missing words are not refused here, since word gives an empty one at the end: "-hrx 1" as the
  // last option passes.
  void skip(int count) {
    while (count-- > 0) word();
  }
  std::string text() {
    const std::string_view next = word();
    checkForm(!next.empty());
    return std::string(next);
  }
  int32_t integer() {
    int ok;
    const int32_t value = qrvStringToInteger(text(), ok);
    checkForm(ok);
    return value;
  }
  double real() {
    int ok;
    const double value = qrvStringToRealC(text(), ok);
    // An infinity is refused even when the conversion reports success.
    checkForm(ok && !std::isinf(value));
    return value;
  }
  double percent() { return real() / 100; }  // as a fraction

private:
  std::span<const std::string_view> ivRest;
  std::string ivRead;
  bool ivIsRefused = false;
};

struct Target {
  PatternPar &pp;
  ControlPar &cp;
  Values &in;
};

// ---- Options that do more than one thing ------------------------------------------------------------------

void readSupport(Target to) {
  // Resetting the count makes a later "-sup" win over an earlier "-supcnt", because find_support
  // uses the fraction only when the count is not above 0. "-sup 2.5" stores 0.025.
  to.pp.minSupport = to.in.percent();
  to.pp.minSupportCount = PatternPar::NotGiven;
}

// The reverse of readSupport: find_support derives the fraction from the count, so 50 of 1000
// transactions give 0.05. A count of 0 or -1 passes the check in the table and leaves the choice
// to the data.
void readSupportCount(Target to) {
  to.pp.minSupportCount = to.in.integer();
  to.pp.minSupport = PatternPar::NotGiven;
}

void readBuffer(Target to) {
  const double mebibytes = to.in.real();
  to.in.checkForm(mebibytes >= 0);
  // The limit is applied as a double, before the conversion to an integer, so a huge value cannot
  // overflow: 64 gives 67108864 bytes, 4096 gives INT32_MAX. A refused value leaves the former
  // size.
  if (mebibytes >= 0) to.pp.bufferSize = std::min<double>(mebibytes * 1024 * 1024, INT32_MAX);
}

void readHashFilter(Target to) {
  // The value is in thousands, so 5 gives 5000 buckets. The product is formed in 64 bits, as it
  // can exceed 32.
  to.pp.hashFilterSize = int64_t{1000} * to.in.integer();
  if (to.pp.hashFilterSize > 0) to.pp.useHashFilter = true;
}

void readDemo(Target to) {
  // Unlike other options, this one may not override an earlier value above 0. The refusal comes
  // before the number is read, so the first limit stays.
  to.in.check(to.cp.demo == 0, msg::demoOptionGivenTwice);
  if (!to.in.isRefused()) to.cp.demo = to.in.integer();
}

void readDateFormat(Target to) {
  constexpr std::string_view words[] = {"none", "simpleInteger", "yymmdd", "yyddd"};  // as in DateFormat
  const std::string_view *const found = std::ranges::find(words, to.in.word());
  to.in.check(found != std::end(words), msg::dateFormatNotValid);
  // The index becomes the enumerator, so the order of the words matters: "yymmdd" gives 2. Without
  // the test, an unknown or missing word would give 4, the index behind the end.
  if (!to.in.isRefused()) to.cp.dateFormat = static_cast<DateFormat>(found - words);
}

void readInterests(Target to) {
  to.cp.ruleKind = true;
  int32_t count = to.in.integer();
  to.in.checkForm(count >= 0);
  // A new list replaces that of an earlier "-interests". The first value tells how many follow:
  // "-interests 2 1.5 3" stores 1.5 and 3. The loop stops at the first refused value, so too large
  // a count ends where the words do.
  to.cp.interests.emplace();
  while (!to.in.isRefused() && count-- > 0) to.cp.interests->push_back(to.in.real());
}

void readFile(Target to, ControlPar::Text &file, bool &isPresent) {
  file = to.in.text();
  // "-data" has no flag of its own and passes fileInput itself as isPresent.
  isPresent = to.cp.fileInput = true;
}

// ---- All options ------------------------------------------------------------------------------------------

bool isSupport(double fraction) {
  // The exact comparison works because -1 / 100 rounds to the same double as the constant -0.01.
  // So "-sup -1" passes and "-sup -2" is refused.
  return fraction >= 0 || fraction == PatternPar::Sampled;
}

// The two negative ones let every rule pass.
bool isConfidence(double fraction) {
  // These are fractions, so the words for them are "-conf -100" and "-conf -200", while "-conf -1"
  // gives -0.01 and is refused.
  return fraction >= 0 || fraction == -1 || fraction == -2;
}

// One entry of the table. The read function takes the values and stores them; accepts then looks
// at what was stored, and is null where no further check is needed.
struct Option {
  std::string_view word;
  void (*read)(Target to);
  bool (*accepts)(Target to) = nullptr;
  msg::Number message = msg::none;  // when it does not
};

// clang-format off
#define DOES(statement) [](Target to) { statement; }
// Both macros make lambdas without captures, which convert to the function pointers of Option; all
// state comes in through the parameter. Each macro takes one argument, so a comma must stand
// within parentheses, as in the calls of readFile.
#define NEEDS(condition) [](Target to) { return condition; }
// Words are compared exactly, with upper and lower case distinct, and the first match counts, so a
// new word must not repeat one above it.
constexpr Option cvOptions[] = {
  // What is searched.
  {"-sup",        readSupport,      NEEDS(isSupport(to.pp.minSupport)), msg::minimumSupportNotValid},
  {"-supcnt",     readSupportCount, NEEDS(to.pp.minSupportCount >= -1), msg::minimumSupportNotValid},
  {"-conf",       DOES(to.pp.minConfidence = confidenceOf(to.in.percent())),
                  NEEDS(isConfidence(to.pp.minConfidence)), msg::minimumConfidenceNotValid},
  {"-maxpasses",  DOES(to.pp.maxPasses = to.in.integer())},
  {"-cust",       DOES(to.pp.countCustomers = true)},
  {"-seq",        DOES(to.pp.countCustomers = to.cp.sequences = true)},
  {"-maxseq",     DOES(to.pp.countCustomers = to.cp.sequences = to.pp.maximalSequences = true)},
  {"-exact",      DOES(to.pp.exactCount = true)},
  {"-neg",        DOES(to.pp.negativeBorder = true)},
  {"-noanc",      DOES(to.pp.noCommonAnc = true)},
  // What is thinned out.
  {"-pvalue",     DOES(to.cp.pvalue = to.in.real()),       NEEDS(to.cp.pvalue >= 0), msg::pvalueNegative},
  {"-lift",       DOES(to.cp.minLift = to.in.real()),      NEEDS(to.cp.minLift >= 0), msg::liftNegative},
  {"-conf_level", DOES(to.cp.confLevel = to.in.percent()), NEEDS(to.cp.confLevel >= 0), msg::confidenceLevelNegative},
  {"-interest",   DOES(to.cp.interest = to.in.real())},
  {"-interests",  readInterests},
  // Memory and time.
  {"-buf",        readBuffer},
  {"-merge",      DOES(to.pp.mergeLimit = to.in.integer())},
  {"-filter",     DOES(to.pp.filterRatio = to.in.real())},
  {"-hashfilter", readHashFilter},
  {"-timer",      DOES(to.cp.timeLimit = to.in.integer())},
  // What is read.
  {"-demo",       readDemo},
  {"-dateFormat", readDateFormat},
  {"-itemid",     DOES(to.cp.itemIds = true)},
  {"-names",      DOES(readFile(to, to.cp.namesFile, to.cp.nameMappingPresent))},
  {"-tax",        DOES(readFile(to, to.cp.taxFile, to.cp.taxonomyPresent))},
  {"-space",      DOES(to.cp.spaceDir = to.in.text())},
  // Without effect.
  {"-par",        DOES(to.in.skip(1))},
  {"-hrx",        DOES(to.in.skip(2))},
  {"-data",       DOES(readFile(to, to.cp.dataFile, to.cp.fileInput))},
  {"-items",      DOES(to.cp.itemsFile = to.in.text())},
  {"-convert",    DOES(to.cp.convertDb = to.in.text())},
  {"-out",        DOES(to.cp.outFile = to.in.text())},
  {"-stdout",     DOES(to.cp.outFile.reset())},
  {"-maxgap",     DOES(to.pp.maxGap = to.in.integer()),      NEEDS(to.pp.maxGap > 0), msg::maximumGapNotPositive},
  {"-mingap",     DOES(to.pp.minGap = to.in.integer()),      NEEDS(to.pp.minGap > 0), msg::minimumGapNotPositive},
  {"-slide",      DOES(to.pp.slideWindow = to.in.integer()), NEEDS(to.pp.slideWindow >= 0), msg::slideWindowNegative},
  {"-freq",       DOES(to.pp.sampleFreq = to.in.integer())},
  {"-time",       DOES(to.cp.timing = true)},
  {"-lit",        DOES(to.cp.largeOnly = true)},
  {"-nogrp",      DOES(to.cp.grouping = false)},
  {"-prgrp",      DOES(to.cp.printGroups = true)},
  {"-trace",      DOES(to.cp.trace = true)},
  {"-stat",       DOES(to.cp.printStat = true)},
  {"-rulekind",   DOES(to.cp.ruleKind = true)},
  {"-multi",      DOES(to.cp.multiRules = true)},
  {"-newResultFormat", DOES(to.cp.newResultFormat = true)},
};
#undef DOES
#undef NEEDS
// clang-format on

}  // namespace

short read_args(PatternPar &pp, ControlPar &cp, std::span<const std::string_view> words) {
  while (!words.empty()) {
    Values values(words);
    const Option *const option = std::ranges::find(cvOptions, words.front(), &Option::word);
    // This must come before option is used, which points behind the table for an unknown word. A
    // surplus value ends here too: in "-neg 3" the 3 is looked up as an option.
    values.checkForm(option != std::end(cvOptions));
    if (values.isRefused()) return QRV_ERROR;
    option->read({pp, cp, values});
    // This also runs after a refusal by the reader, but check then raises nothing more.
    if (option->accepts) values.check(option->accepts({pp, cp, values}), option->message);
    if (values.isRefused()) return QRV_ERROR;
    words = values.rest();
  }
  return 0;
}

}  // namespace assoc
