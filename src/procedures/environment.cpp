// The settings of the system are environment variables of the server process whose names begin with "QRV_". These
// two procedures set and show them; a change lasts as long as the process.
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <forward_list>
#include <mutex>

#include "QRVMessages.h"
#include "QRVProcedure.h"
#include "QRVSharedLog.h"

namespace {

constexpr std::string_view prefix = "QRV_";
constexpr size_t longestList = 32672;  // bytes

QRVProcedure withoutDatabase(const char *entryPoint, const char *callName) {
  return {.entryPoint = entryPoint,
          .callName = callName,
          .connects = QRVStpManager::WITHOUT_DATABASE,
          .failedStartMessage = msg::callNotStarted};
}

using Entries = std::vector<char *>;

Entries currentEntries() {
  Entries entries;
  for (char **entry = std::atomic_ref(environ); entry && *entry; ++entry) entries.push_back(*entry);
  return entries;
}

// The settings among them, a line each.
std::string listOf(const Entries &entries) {
  std::string list;
  for (const std::string_view entry : entries) {
    if (entry.starts_with(prefix)) list.append(entry).append("\n");
  }
  return list;
}

// The two functions below take a change as "NAME=value", or as a name alone, which removes its variable.
// Whoever calls the procedure may also write both into the argument for the name.

// Makes the name of a log or trace file its whole path. False for a file that nobody may choose from SQL.
bool placeLogFile(std::string &change) {
  constexpr std::string_view errorLog = "QRV_JW_ERRORFILE=";
  constexpr std::string_view files[] = {errorLog, "QRV_JW_TRACEFILE=", "QRV_TRACEFILE="};
  const auto file =
      std::ranges::find_if(files, [&](std::string_view start) { return change.starts_with(start); });
  if (file == std::end(files)) return true;
  const std::string value = change.substr(file->size());
  const bool isNoFile = value.empty() || (*file == errorLog && value == "NONE");
  const std::optional<std::string> path = isNoFile ? value : qrvSharedLog(value);
  if (path) change.replace(file->size(), change.npos, *path);
  return path.has_value();
}

// Other calls read the environment meanwhile, and getenv takes no lock. So this is no setenv, which frees the list of
// entries: a changed copy takes the list's place, and every version stays as long as the process. False when the
// settings would become too long to be shown; those that the server has started with may be, but not grow.
bool changeEnvironment(const std::string &change) {
  struct Version {
    std::string change;
    Entries entries;
  };
  static auto &versions = *new std::forward_list<Version>;
  static std::mutex changing;
  const std::lock_guard lock(changing);
  std::forward_list<Version> next;
  auto &[kept, entries] = next.emplace_front(Version{change, currentEntries()});
  const size_t length = listOf(entries).size();

  const std::string start = change.substr(0, change.find('=')) + '=';
  const bool removes = !change.starts_with(start);
  auto place = std::ranges::find_if(entries, [&](std::string_view each) { return each.starts_with(start); });
  const bool isSet = place != entries.end();
  const bool isAsWanted = removes ? !isSet : isSet && *place == change;
  if (isAsWanted) return true;
  if (isSet) place = entries.erase(place);
  if (!removes) entries.insert(place, kept.data());
  if (listOf(entries).size() > std::max(length, longestList)) return false;
  entries.push_back(nullptr);
  std::atomic_ref(environ).store(entries.data());
  versions.splice_after(versions.before_begin(), next);
  return true;
}

}  // namespace

extern "C" QRV_EXPORT int qrv_spSetenv(const char *name, const char *value, const short *nulls,
                                       QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spSetenv", "DM_Setenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !name) return manager.exception(QRV_ERROR, QRV_MODELING, msg::firstParameterMissing);
    if (!std::string_view(name).starts_with(prefix))
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::variableNameWithoutPrefix);
    const bool removes = nulls[1] < 0 || !value;
    std::string change = removes ? name : std::string(name) + "=" + value;
    if (!placeLogFile(change)) return manager.exception(QRV_ERROR, QRV_MODELING, msg::logPathNotAllowed);
    if (!changeEnvironment(change))
      manager.exception(QRV_ERROR, QRV_MODELING, msg::variablesTooLong, {longestList});
  });
}

extern "C" QRV_EXPORT int qrv_spGetenv(char *variables, const short *nulls, QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spGetenv", "DM_Getenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !variables)
      return manager.exception(QRV_ERROR, QRV_MODELING, msg::firstParameterMissing);
    std::string list = listOf(currentEntries());
    list.resize(std::min(list.size(), longestList));
    std::strcpy(variables, list.c_str());
  });
}
