/*
 * Turns the parameters of a task and the text of its power options into settings. The text is cut
 * into tokens, which two tables match: one names switches, the other options that take the next
 * token as their value. Later settings overwrite earlier ones, so ordinary options must be set
 * before power options that are to prevail. Methods are first kept as letters, and SetFlags must
 * run after the options to decode them.
 */
#include "TreeOptions.h"

#include <algorithm>
#include <cstdlib>

#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVTreeClassifParameters.h"

namespace {

// ---- Tokens and values ------------------------------------------------------------------------------------

std::vector<JString> tokensOf(JString text) {
  std::vector<JString> tokens;
  // Each quote ends a piece, and pieces outside and inside quotes take turns. The text -gains
  // "high risk" -S gives the tokens -gains, high risk and -S. A quote that is never closed reaches
  // to the end of the text.
  for (bool isQuoted = false; !text.isEmpty(); isQuoted = !isQuoted) {
    const unsigned quote = text.find("\"");
    const JString piece = text.substr(0, quote);
    // A quoted piece stays one token with all its blanks, and also when it is empty; other pieces
    // fall into words.
    if (isQuoted)
      tokens.push_back(piece);
    else
      std::ranges::move(piece.words(), std::back_inserter(tokens));
    text = quote == JString::npos ? JString() : text.substr(quote + 1);
  }
  return tokens;
}

// The token behind an option. A number is what can be read from its beginning.
struct Value {
  JString text;

  char letter() const { return *text.c_str(); }
  int integer() const {
    // Text that does not begin with a number gives 0, and 5000000000 becomes INT_MAX instead of
    // wrapping around.
    return static_cast<int>(std::clamp<long>(std::strtol(text.c_str(), nullptr, 10), INT_MIN, INT_MAX));
  }
  double real() const {
    const std::string_view all = text.view();
    int ok;
    // The text is cut at the first character that no number can have, so 95% is passed on as 95. A
    // decimal comma cuts it too: only the point counts here, whatever the locale. Of the options
    // only -pruneFactor is read by localReal instead.
    return qrvStringToRealC(all.substr(0, all.find_first_not_of(" \t\n\r+-.0123456789eE")), ok);
  }
  double localReal() const {  // with the decimal mark of the locale
    int ok;
    return text.asDoubleNLS(ok, JString::getDefaultLocale());
  }
};

// Makes 0.95 of 95. It divides in single precision, while -acc divides in double and narrows
// afterwards; the results may differ in the last bit.
float shareOf(double percent) {
  return static_cast<float>(percent) / 100;
}

// ---- Options ----------------------------------------------------------------------------------------------

void setBudget(TreeGlobal &global, const Value &mebibytes) {
  // The product is made in long, as 2048 MiB are one byte more than an int can hold; they are cut
  // to INT_MAX. A negative number gives a budget of 0.
  global.memoryBudget = std::clamp<long>(mebibytes.integer() * (1L << 20), 0, INT_MAX);
}

void setGainsClass(TreeGlobal &global, const Value &label) {
  // Blanks at the end of a quoted label survive the cutting into tokens, and are taken off here.
  global.gainsClass = JString(label.text).stripTrailingBlanks();
  global.confidenceForClassOnly = true;
}

void ignore(TreeGlobal &, const Value &) {}

// A switch can only be turned on: no option turns it off again.
constexpr std::pair<std::string_view, bool TreeGlobal::*> cvSwitches[] = {
    {"-S", &TreeGlobal::sampling},
    {"-onDisk", &TreeGlobal::onDisk},
    {"-multiple", &TreeGlobal::multiple},
    {"-unified", &TreeGlobal::unified},
    {"-depthFirst", &TreeGlobal::depthFirst},
};

// Names must match as a whole and in case. The setters check no ranges, apart from the limits that
// -buf and the reading of integers apply; an unknown letter is noticed only in SetFlags.
constexpr std::pair<std::string_view, void (*)(TreeGlobal &, const Value &)> cvOptionsWithValue[] = {
    {"-space", [](TreeGlobal &g, const Value &v) { g.ivWorkingDirectory = v.text; }},
    {"-buf", setBudget},
    {"-memChkRelax", [](TreeGlobal &g, const Value &v) { g.memChkRelax = static_cast<float>(v.real()); }},
    {"-sampleFraction",
     [](TreeGlobal &g, const Value &v) { g.sampleFraction = static_cast<float>(v.real()); }},
    {"-growthSize", [](TreeGlobal &g, const Value &v) { g.growthSize = v.integer(); }},
    {"-growthDepth", [](TreeGlobal &g, const Value &v) { g.growthDepth = v.integer(); }},
    {"-growthPurity", [](TreeGlobal &g, const Value &v) { g.growthPurity = shareOf(v.real()); }},
    {"-i", [](TreeGlobal &g, const Value &v) { g.impurityCode = v.letter(); }},
    {"-sub", [](TreeGlobal &g, const Value &v) { g.subsetCode = v.letter(); }},
    {"-pruning", [](TreeGlobal &g, const Value &v) { g.pruningCode = v.letter(); }},
    {"-pruneFactor", [](TreeGlobal &g, const Value &v) { g.pruneFactor = v.localReal(); }},
    {"-pruneSize", [](TreeGlobal &g, const Value &v) { g.pruneSize = v.integer(); }},
    {"-pruneDepth", [](TreeGlobal &g, const Value &v) { g.pruneDepth = v.integer(); }},
    {"-acc", [](TreeGlobal &g, const Value &v) { g.accuracy = static_cast<float>(v.real() / 100); }},
    {"-gains", setGainsClass},
    {"-confidenceOnlyforClass", setGainsClass},
    {"-distrSizeThreshold", [](TreeGlobal &g, const Value &v) { g.distrSizeThreshold = v.integer(); }},
    // These are known only so that their values are never taken for options.
    {"-list", ignore},
    {"-numGainCharts", ignore},
    {"-pruningWeighting", ignore},
    {"-par", ignore},
};

// The letters stand in the order of the methods.
template <class Method>
short decode(char letter, std::string_view letters, Method &method, msg::Number message) {
  // An option without a value leaves the null character as its letter. It is not among the
  // letters, so it is refused, and the message gets an empty text.
  const size_t position = letters.find(letter);
  if (position == letters.npos)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, {letter ? JString(letter) : JString()});
  // The position becomes the enumerator: B is at 2 in mMB and gives FULL_THEN_PARTIAL_MDL, r is at
  // 4 in gtmnr and gives GAIN_RATIO. Whoever reorders an enumeration must reorder its letters as
  // well.
  method = static_cast<Method>(position);
  return 0;
}

}  // namespace

JString getToken(const JString &text, int number, bool &more) {
  const std::vector<JString> tokens = tokensOf(text);
  // Tokens are numbered from 1. The flag tells whether the token asked for exists, so it is still
  // true for the last one.
  more = number >= 1 && number <= std::ssize(tokens);
  return more ? tokens[number - 1] : JString();
}

void setOrdinaryOptions(const QRVTreeClassifParameters &parameters, TreeGlobal &global) {
  global.ivWorkingDirectory = parameters.ivWorkingDirectory;
  global.memoryBudget = TreeGlobal::DefaultMemoryBudget;
  // A parameter of 0 means that none was given, and leaves what the settings hold. The budget
  // above is reset in any case, so a -buf that was read earlier would be lost.
  if (parameters.ivMaxTreeDepth != 0) global.growthDepth = static_cast<int>(parameters.ivMaxTreeDepth);
  if (parameters.ivMaxPurity != 0) global.growthPurity = shareOf(parameters.ivMaxPurity);
  if (parameters.ivMinRecords != 0) global.growthSize = static_cast<int>(parameters.ivMinRecords);
}

void setPowerAndCmdLineOptions(const JString &options, TreeGlobal &global) {
  const std::vector<JString> tokens = tokensOf(options);
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string_view token = tokens[i].view();
    for (const auto &[name, flag] : cvSwitches)
      if (token == name) global.*flag = true;
    // An option at the very end gets an empty value, which reads as 0 where an integer is
    // expected. A token that is in neither table is passed over without a message.
    for (const auto &[name, set] : cvOptionsWithValue) {
      if (token != name) continue;
      ++i;  // the value is no option, whatever it looks like
      set(global, {i < tokens.size() ? tokens[i] : JString()});
      break;
    }
  }
}

short SetFlags(TreeGlobal &global) {
  // The first unknown letter ends the decoding, so at most one message is raised, and the methods
  // behind it keep their former values.
  short rc = decode(global.pruningCode, "mMB", global.pruningMethod, msg::unknownPruningMethod);
  if (rc >= 0) rc = decode(global.impurityCode, "gtmnr", global.impurityMeasure, msg::unknownSplitMeasure);
  if (rc >= 0) rc = decode(global.subsetCode, "eg", global.subsetMethod, msg::unknownSubsetMethod);
  return rc;
}
