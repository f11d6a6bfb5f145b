// The diagnostic trace: one object a process decides which lines are written, and where. Its settings come
// from environment variables, which then hold against every later change, or from the caller.
//
// All code traces through the macro:
//
//   QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "table " << name << " has " << rows << " rows");
//
// A statement that is switched off costs one comparison; its text is built only when it is written. The
// component is one of the thirteen. A line for which there is no memory is dropped, so that destructors and
// handlers can trace.
//
// The trace file is UTF-8. A new one begins with a block that shows the settings, then come lines such as
//
//   (DACC    , Dec 24, 2026, 6:00:00 PM) table SALES has 12 rows
#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <mutex>
#include <new>
#include <sstream>

#include "QRVComponent.h"
#include "QRVLocale.h"
#include "QRVString.h"
#include "QRVULogFile.h"
#include "export.h"

enum QRVTRCLVL : int {
  QRVTRC_NONE = 0,
  QRVTRC_MINIMUM = 1,
  QRVTRC_BASIC = 2,
  QRVTRC_MOST = 3,
  QRVTRC_ALL = 4
};

#define QRVTRACE(component, level, text)                       \
  do {                                                         \
    if (QRVTrace::isEnabled(component, level)) {               \
      try {                                                    \
        QRVTraceText qrvTraceText;                             \
        qrvTraceText << text;                                  \
        QRVTrace::write(qrvTraceText.str(), component, level); \
      } catch (const std::bad_alloc &) {                       \
      }                                                        \
    }                                                          \
  } while (false)

// The text of a record. Its numbers look alike in every host, whatever locale that has given to C++.
class QRV_EXPORT QRVTraceText : public std::ostringstream {
public:
  QRVTraceText();
};

class QRV_EXPORT QRVTrace {
public:
  static bool isEnabled(QRV_Component component, QRVTRCLVL level) {
    return level <= cvEnabledLevel[component].load(std::memory_order_relaxed);
  }
  // Writes one line if the statement is enabled. It keeps errno, and drops what the trace itself causes to be
  // traced, such as the report of an allocation that fails in here.
  static void write(const std::string &text, QRV_Component component, QRVTRCLVL level);

  // ---- The object of the process --------------------------------------------------------------------------
  class Locked;
  // The process's trace object, made from the default variables by the first who needs it. Until the caller
  // lets go of it, other threads wait with their lines and this thread's are dropped; it must not ask again.
  static Locked getInstance();
  // Replaces the object. What the three variables don't fix is taken from the defaults; the file's name is
  // one in the temporary directory. Returns 0, or -2 when a default was refused.
  static short init(const char *fileVar, const char *defaultFile, const char *levelVar,
                    QRVTRCLVL defaultLevel, const char *compVar, QRV_Component defaultComp,
                    const UConverter *converter, const QRVLocale *locale);
  // Closes the file. Nothing is traced from here to the next init.
  static void exit();

  // Reads the settings from these environment variables; a null or empty name stands for QRV_TRACEFILE,
  // QRV_TRACELEVEL or QRV_TRACECOMP. Opens no file: that is left to the first line.
  QRVTrace(const char *fileVar, const char *levelVar, const char *compVar);

  // ---- Settings. A change returns 0, or -2 when it is out of range or the environment has fixed it. -------
  short setTraceLevel(QRVTRCLVL level);
  QRVTRCLVL getTraceLevel() const { return ivLevel.value; }
  short enableComponent(QRV_Component component) { return switchComponent(component, true); }
  short disableComponent(QRV_Component component) { return switchComponent(component, false); }
  bool isComponentActive(QRV_Component component);
  // Goes on in another file. Returns 1 when that cannot be opened and the trace stays where it is.
  short setTracefileName(const std::string &path);
  const std::string &getTracefileName() const { return ivPath.value; }

  void setFlush(bool on) { setSwitch(FLUSH, on); }  // only shown among the settings: no line ever waits
  bool getFlush() const { return ivSwitches[FLUSH]; }
  void setAppendMode(bool on) { setSwitch(APPEND, on); }
  bool getAppendMode() const { return ivSwitches[APPEND]; }
  void setPrintTimestamp(bool on) { setSwitch(TIMESTAMP, on); }
  bool getPrintTimestamp() const { return ivSwitches[TIMESTAMP]; }
  void setPrintSourceLine(bool on) { setSwitch(SOURCE_LINE, on); }  // only shown among the settings
  bool getPrintSourceLine() const { return ivSwitches[SOURCE_LINE]; }

  // The code page of the texts that are traced, and the locale of the time stamps; null for ICU's default.
  void setConverter(const UConverter *converter);
  void setLocale(const QRVLocale *locale);

  // Writes one line, whether the component is active or not.
  void trace(std::string_view message, QRV_Component component, QRVTRCLVL level);

private:
  // What the environment gives is fixed for the object's life.
  template <typename T>
  struct Setting {
    T value;
    std::string variable;
    bool fixed = false;
  };
  struct Lock {
    void lock();
    void unlock();  // lets the statements know what is on now
  };
  enum Switch { APPEND, FLUSH, SOURCE_LINE, TIMESTAMP, SWITCH_COUNT };

  void readLevel(std::string_view text);
  void readComponents(std::string_view list);
  short switchComponent(QRV_Component component, bool on);
  void switchAllComponents(bool on);
  void setSwitch(Switch which, bool on);

  bool startTracing();
  bool openFile(const std::string &path, bool append);
  void writeSettings();
  void note(const std::string &text);
  short warn(const std::string &text);  // returns -2

  Setting<std::string> ivPath;
  Setting<QRVTRCLVL> ivLevel;
  Setting<std::bitset<QRV_COMPONENT_COUNT>> ivComponents;
  std::bitset<SWITCH_COUNT> ivSwitches;

  QRVULogFile ivFile;
  bool ivTracingStarted = false;  // the first opening of the file has been tried
  QRVConverter ivConverter;       // null for ICU's default
  icu::Locale ivLocale;

  // For each component the highest level that is written now: the one thing that a statement looks at.
  static std::array<std::atomic<int>, QRV_COMPONENT_COUNT> cvEnabledLevel;
  static Lock cvLock;
};

class QRVTrace::Locked {
public:
  QRVTrace *operator->() const { return ivTrace; }

private:
  friend class QRVTrace;
  Locked(std::unique_lock<Lock> lock, QRVTrace *trace) : ivLock(std::move(lock)), ivTrace(trace) {}

  std::unique_lock<Lock> ivLock;
  QRVTrace *ivTrace;
};
