/*
 * Keeps the trace object of the process and writes its lines to a file. A statement first compares
 * its level with cvEnabledLevel, without a lock; write() then takes the lock, checks again and
 * passes the text to trace(), which opens the file when the first line needs it. Settings come
 * from the environment in the constructor, which fixes them, or from the setters, which refuse to
 * change what is fixed. The lock guards the object and its file, and its release publishes the
 * levels, so a change made through Locked reaches the statements when the holder lets go.
 */
#include "QRVTrace.h"

#include <unicode/unistr.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <mutex>

#include "QRVMutex.h"
#include "QRVNumber.h"
#include "QRVSeverity.h"
#include "QRVUFile.h"
#include "QRVUTF8.h"

namespace {

constexpr std::size_t longestMessage = 1024;  // bytes

// Indexed by component number. The blanks pad each name to 8 characters so that lines align;
// readComponents removes them before it compares.
constexpr std::array<std::string_view, QRV_COMPONENT_COUNT> componentNames = {
    "UTIL    ", "DACC    ", "PPL     ", "KERNEL  ", "STAT    ", "EVL     ", "CSAPI   ",
    "VYKLIB  ", "HRXCLI  ", "RESULT  ", "GUI     ", "SCORING ", "MODELING"};
// Indexed by level: readLevel takes the place of a name in this array as its number.
constexpr std::array<std::string_view, 5> levelNames = {"NONE", "MINIMUM", "BASIC", "MOST", "ALL"};

// In the order of QRVTrace::Switch.
struct SwitchTexts {
  const char *setting;
  const char *note;
};
constexpr SwitchTexts switchTexts[] = {
    {"Append to file if exists:            ", "Append mode was set to "},
    {"Flush after each call to QRVTRACE(): ", "Status of flushing changed to "},
    {"Print sourceline references:         ", "Source line printing mode was "},
    {"Print timestamps:                    ", "Timestamp printing mode was "},
};

std::string enabledOrDisabled(bool on) {
  return on ? "ENABLED" : "DISABLED";
}

bool isComponent(int component) {
  return component >= 0 && component < QRV_COMPONENT_COUNT;
}

// A word as people type it, without the blanks around it and in capitals.
std::string keyword(std::string_view text) {
  std::string word;
  return icu::UnicodeString::fromUTF8(text).trim().toUpper(icu::Locale::getRoot()).toUTF8String(word);
}

std::mutex mutex;
// Atomic because write() reads it without the mutex. A thread can find its own number here only if
// it holds the mutex itself.
std::atomic<uint64_t> mutexHolder = 0;  // a thread; 0 for none
// Never destroyed: calls may still trace while the process ends.
std::unique_ptr<QRVTrace> &instance = *new std::unique_ptr<QRVTrace>;

}  // namespace

// ---- The object of the process ----------------------------------------------------------------------------

// Until there is an object every statement is let through, and so creates it.
std::array<std::atomic<int>, QRV_COMPONENT_COUNT> QRVTrace::cvEnabledLevel = {
    QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL,
    QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL, QRVTRC_ALL};

void QRVTrace::Lock::lock() {
  mutex.lock();
  mutexHolder = QRVMutex::getCurrentThreadID();
}

void QRVTrace::Lock::unlock() {
  for (int component = 0; component < QRV_COMPONENT_COUNT; ++component) {
    // Without an object every component gets QRVTRC_NONE, which is how exit() silences the
    // statements.
    const bool active = instance && instance->ivComponents.value[component];
    const int level = active ? instance->ivLevel.value : QRVTRC_NONE;
    // Storing only what has changed spares the other threads a reload of values that they read at
    // every statement.
    if (cvEnabledLevel[component] != level) cvEnabledLevel[component] = level;
  }
  // Cleared while the mutex is still held; afterwards it could wipe out the number of the next
  // holder.
  mutexHolder = 0;
  mutex.unlock();
}

QRVTraceText::QRVTraceText() {
  imbue(std::locale::classic());
}

QRVTrace::Lock QRVTrace::cvLock;

QRVTrace::Locked QRVTrace::getInstance() {
  std::unique_lock held(cvLock);
  if (!instance) instance = std::make_unique<QRVTrace>(nullptr, nullptr, nullptr);
  // The lock moves into the result, so the object can't be replaced or destroyed while the caller
  // uses the pointer.
  return Locked(std::move(held), instance.get());
}

short QRVTrace::init(const char *fileVar, const char *defaultFile, const char *levelVar,
                     QRVTRCLVL defaultLevel, const char *compVar, QRV_Component defaultComp,
                     const UConverter *converter, const QRVLocale *locale) {
  const std::lock_guard held(cvLock);
  instance = std::make_unique<QRVTrace>(fileVar, levelVar, compVar);
  QRVTrace &trace = *instance;
  short status = 0;
  // The name is set before the level and the components because a refused default is warned about,
  // and a warning opens the file. A null default keeps the name that the constructor chose.
  if (!trace.ivPath.fixed && defaultFile) trace.setTracefileName(QRVUFile::getTempDirectory() + defaultFile);
  if (!trace.ivLevel.fixed) status = std::min(status, trace.setTraceLevel(defaultLevel));
  if (!trace.ivComponents.fixed) {
    // The constructor has switched all components on, so they go off first; otherwise the default
    // would add nothing.
    trace.disableComponent(QRV_ALL_COMPONENTS);
    status = std::min(status, trace.enableComponent(defaultComp));
  }
  trace.setConverter(converter);
  trace.setLocale(locale);
  return status;
}

void QRVTrace::exit() {
  const std::lock_guard held(cvLock);
  instance.reset();
}

void QRVTrace::write(const std::string &text, QRV_Component component, QRVTRCLVL level) {
  // This thread is already inside the trace and would wait for itself at the mutex, so the line is
  // dropped.
  if (mutexHolder == QRVMutex::getCurrentThreadID()) return;
  const int callersErrno = errno;
  {
    const Locked trace = getInstance();  // another one, perhaps, than the caller has seen
    // The statement looked at the levels without the lock; they, or the whole object, may have
    // changed since.
    if (level <= trace->ivLevel.value && trace->isComponentActive(component))
      trace->trace(text, component, level);
  }
  // Set back only after the block has released the lock, so that neither the file nor the mutex
  // can disturb what the caller sees.
  errno = callersErrno;
}

// ---- Settings from the environment ------------------------------------------------------------------------

namespace {

std::string variableName(const char *given, const char *standard) {
  return given && *given ? given : standard;
}

}  // namespace

QRVTrace::QRVTrace(const char *fileVar, const char *levelVar, const char *compVar)
    : ivPath{QRVUFile::getTempDirectory() + "qrvTrace.log", variableName(fileVar, "QRV_TRACEFILE")},
      ivLevel{QRVTRC_MINIMUM, variableName(levelVar, "QRV_TRACELEVEL")},
      ivComponents{{}, variableName(compVar, "QRV_TRACECOMP")} {
  // The starting point is all components at the lowest level; the variables read below may replace
  // both.
  ivComponents.value.set();
  ivSwitches.set(APPEND).set(TIMESTAMP);
  if (const char *level = std::getenv(ivLevel.variable.c_str())) readLevel(level);
  if (const char *components = std::getenv(ivComponents.variable.c_str())) readComponents(components);
  if (const char *path = std::getenv(ivPath.variable.c_str())) {
    // The path is taken as it stands, without the temporary directory in front.
    ivPath.value = path;
    ivPath.fixed = true;
  }
}

// The level's name, or a digit that is one below its number: 0 is MINIMUM. Anything else is ignored.
void QRVTrace::readLevel(std::string_view text) {
  const std::string word = keyword(text);
  // A word that isn't found gives 5, the array's size, which is past QRVTRC_ALL and is ignored
  // below. The setting then stays open to the caller.
  auto level = std::find(levelNames.begin(), levelNames.end(), word) - levelNames.begin();
  // So "2" gives 3, MOST, and "3" to "9" all give 4, ALL. Only the name can ask for NONE.
  if (word.size() == 1 && word[0] >= '0' && word[0] <= '9')
    level = std::min(word[0] - '0' + 1, int{QRVTRC_ALL});
  if (level > QRVTRC_ALL) return;
  ivLevel.value = static_cast<QRVTRCLVL>(level);
  ivLevel.fixed = true;
}

// Names of components between commas. NONE and ALL end the list, other words are ignored.
void QRVTrace::readComponents(std::string_view list) {
  while (true) {
    const std::size_t comma = list.find(',');
    const std::string word = keyword(list.substr(0, comma));
    if (word == "ALL" || word == "NONE") {
      switchAllComponents(word == "ALL");
      ivComponents.fixed = true;
      return;
    }
    for (int component = 0; component < QRV_COMPONENT_COUNT; ++component) {
      if (word != qrvRemoveTrailingBlanks(componentNames[component])) continue;
      // The first known name clears the initial "all on", and later names add to it: "DACC,GUI"
      // leaves just these two on. A list without a known name changes nothing and fixes nothing.
      if (!ivComponents.fixed) ivComponents.value.reset();
      ivComponents.value.set(component);
      ivComponents.fixed = true;
    }
    if (comma == list.npos) return;
    list.remove_prefix(comma + 1);
  }
}

// ---- Settings from the caller -----------------------------------------------------------------------------

short QRVTrace::setTraceLevel(QRVTRCLVL level) {
  if (level < QRVTRC_NONE || level > QRVTRC_ALL)
    return warn("Attempted to set invalid tracelevel " + std::to_string(level) + ", ignored.");
  if (ivLevel.fixed) return warn("Attempted to change tracelevel, environment variable overrides");
  ivLevel.value = level;
  // Noted after the change, so the new level decides: a switch to NONE leaves no note.
  note("Changed tracelevel to " + std::to_string(level));
  return 0;
}

void QRVTrace::switchAllComponents(bool on) {
  if (on) {
    ivComponents.value.set();
  } else {
    ivComponents.value.reset();
  }
}

// To switch QRV_NO_COMPONENT on is to switch all components off, and the other way round.
short QRVTrace::switchComponent(QRV_Component component, bool on) {
  // The two negative values pass here and are handled in the last branch, as they have no bit of
  // their own.
  if (component < QRV_ALL_COMPONENTS || component >= QRV_COMPONENT_COUNT)
    return warn(std::string("Attempted to ") + (on ? "enable" : "disable") + " invalid component " +
                std::to_string(component));
  if (ivComponents.fixed)
    return warn("Attempted to change enabled components, environment variable overrides");
  if (isComponent(component)) {
    ivComponents.value.set(component, on);
    note("Component " + std::string(componentNames[component]) + " is now " + enabledOrDisabled(on));
  } else {
    const bool areOn = component == QRV_ALL_COMPONENTS ? on : !on;
    switchAllComponents(areOn);
    note("All Components are now " + enabledOrDisabled(areOn));
  }
  return 0;
}

bool QRVTrace::isComponentActive(QRV_Component component) {
  // The operator [] of a bitset doesn't check its index, so the range is tested first.
  if (isComponent(component)) return ivComponents.value[component];
  warn("Attempted to get status of invalid component " + std::to_string(component));
  return false;
}

short QRVTrace::setTracefileName(const std::string &path) {
  const std::string previous = ivPath.value;
  if (path == previous) return 0;
  if (ivPath.fixed) {
    // Before the file is open the refusal is silent: a warning would open it.
    if (!ivFile.isOpen()) return QRV_ERROR;
    return warn("Attempted to change name of tracefile to " + path + ", environment variable overrides");
  }
  // This note still goes to the old file; the one about the previous name goes to the new file.
  note("Attempting to change name of tracefile to " + path);
  // If nothing has been opened yet, it is enough to store the name, and the first line opens the
  // file.
  if (ivTracingStarted) {
    if (!openFile(path, ivSwitches[APPEND])) {
      // Appends whatever the switch says, or the lines written so far would be lost. ivPath still
      // holds the old name, which is stored anew only on success.
      openFile(previous, true);
      warn("Failed to open new tracefile, continue trace here");
      return 1;
    }
    note("Previous tracefile was" + previous);
  }
  ivPath.value = path;
  return 0;
}

void QRVTrace::setSwitch(Switch which, bool on) {
  // APPEND matters only when a file is opened, so a change leaves the current file alone;
  // TIMESTAMP takes effect with the next line.
  ivSwitches[which] = on;
  note(switchTexts[which].note + enabledOrDisabled(on));
}

void QRVTrace::setConverter(const UConverter *converter) {
  ivConverter = converter ? QRVString::copyConverter(*converter) : nullptr;
}

void QRVTrace::setLocale(const QRVLocale *locale) {
  ivLocale = locale ? locale->icuLocale() : icu::Locale();
}

// ---- The file ---------------------------------------------------------------------------------------------

void QRVTrace::trace(std::string_view message, QRV_Component component, QRVTRCLVL level) {
  if (level < QRVTRC_MINIMUM || level > ivLevel.value || !isComponent(component)) return;
  if (!startTracing()) return;
  std::string text;
  UErrorCode status = U_ZERO_ERROR;
  // A null converter makes ICU use its default one. If the conversion fails the string is empty,
  // and the bytes are written as they came.
  icu::UnicodeString(message.data(), static_cast<int32_t>(message.size()), ivConverter.get(), status)
      .toUTF8String(text);
  if (text.empty()) text = message;
  std::string line = "(";
  line += componentNames[component];
  if (ivSwitches[TIMESTAMP]) line += ", " + QRVULogFile::timeStamp(ivLocale);
  // The limit applies to the message after its conversion to UTF-8, not to the prefix.
  ivFile.writeLine(line.append(") ").append(qrvCutUTF8(text, longestMessage)));
}

// Opens the file at first need. A file that cannot be opened ends the trace for the object's life.
bool QRVTrace::startTracing() {
  if (ivTracingStarted) return ivFile.isOpen();
  // Set before the attempt, so that a failure isn't tried again for every line.
  ivTracingStarted = true;
  // Must be asked before the opening, which may create the file.
  const bool isNew = !QRVUFile::exists(ivPath.value);
  if (!openFile(ivPath.value, ivSwitches[APPEND])) {
    // With the level at NONE and fixed, no setter can raise it, and the next release of the lock
    // turns the statements off.
    ivLevel.value = QRVTRC_NONE;
    ivLevel.fixed = true;
    return false;
  }
  if (isNew) writeSettings();
  ivFile.writeLine("Tracing component initialized");
  return true;
}

bool QRVTrace::openFile(const std::string &path, bool append) {
  return ivFile.open(path, ivPath.fixed ? QRVULogFile::CONFIGURED : QRVULogFile::WELL_KNOWN, append);
}

void QRVTrace::writeSettings() {
  // Generic, because the settings hold values of different types.
  const auto source = [](const auto &setting) {
    return setting.fixed ? " (from environment variable " + setting.variable + ")" : "";
  };
  std::string block =
      "\n/--------------------------- NEW RUN ---------------------------\\\n"
      "\nTracing started on " +
      QRVULogFile::timeStamp(ivLocale) +
      "\n\nCurrent Settings\n----------------\n"
      "Trace level:                         QRVTRC_" +
      std::string(levelNames[ivLevel.value]) + source(ivLevel) +
      "\nStatus of tracing for components:    " + source(ivComponents) + "\n";
  for (int component = 0; component < QRV_COMPONENT_COUNT; ++component)
    block += std::string(25, ' ').append(componentNames[component]) + " is " +
             enabledOrDisabled(ivComponents.value[component]) + "\n";
  for (int which = 0; which < SWITCH_COUNT; ++which)
    block += switchTexts[which].setting + enabledOrDisabled(ivSwitches[which]) + "\n";
  ivFile.writeLine(block);
}

void QRVTrace::note(const std::string &text) {
  // Never opens the file: changes made before the first line leave no note, but show in the
  // settings block if the file is new.
  if (ivLevel.value > QRVTRC_NONE && ivFile.isOpen()) ivFile.writeLine("NOTE: " + text);
}

short QRVTrace::warn(const std::string &text) {
  // Unlike a note, a warning opens the file if need be. Neither depends on the active components.
  if (ivLevel.value > QRVTRC_NONE && startTracing()) ivFile.writeLine("WARNING: " + text);
  return QRV_ERROR;
}
