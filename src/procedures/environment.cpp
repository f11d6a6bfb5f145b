// The settings of the system are environment variables of the server process whose names begin with "QRV_". These
// two procedures set and show them; a change lasts as long as the process.
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <forward_list>
#include <mutex>

#include "QRVProcedure.h"

namespace {

constexpr std::string_view prefix = "QRV_";
constexpr size_t longestList = 32672;  // bytes

QRVProcedure withoutDatabase(const char *entryPoint, const char *callName) {
  return {.entryPoint = entryPoint,
          .callName = callName,
          .connects = QRVStpManager::WITHOUT_DATABASE,
          .failedStartMessage = qrvCannotStartMessage};
}

std::vector<char *> currentEntries() {
  std::vector<char *> entries;
  for (char **entry = std::atomic_ref(environ); entry && *entry; ++entry) entries.push_back(*entry);
  return entries;
}

// Takes "NAME=value", or a name alone, which removes its variable. Other calls read the environment meanwhile, and
// getenv takes no lock. So this is no setenv, which frees the list of entries: a changed copy takes the list's place,
// and every version stays as long as the process.
void changeEnvironment(const std::string &entry) {
  struct Version {
    std::string entry;
    std::vector<char *> entries;
  };
  static auto &versions = *new std::forward_list<Version>;
  static std::mutex changing;
  const std::lock_guard lock(changing);
  auto &[kept, entries] = versions.emplace_front(Version{entry, currentEntries()});

  const std::string start = entry.substr(0, entry.find('=')) + '=';
  auto place = std::ranges::find_if(entries, [&](std::string_view each) { return each.starts_with(start); });
  if (place != entries.end()) place = entries.erase(place);
  if (entry.starts_with(start)) entries.insert(place, kept.data());
  entries.push_back(nullptr);
  std::atomic_ref(environ).store(entries.data());
}

}  // namespace

extern "C" QRV_EXPORT int qrv_spSetenv(const char *name, const char *value, const short *nulls,
                                       QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spSetenv", "DM_Setenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !name) return manager.exception(QRV_ERROR, QRV_MODELING, 1074);
    if (!std::string_view(name).starts_with(prefix)) return manager.exception(QRV_ERROR, QRV_MODELING, 1075);
    const bool removes = nulls[1] < 0 || !value;
    changeEnvironment(removes ? name : std::string(name) + "=" + value);
  });
}

extern "C" QRV_EXPORT int qrv_spGetenv(char *variables, const short *nulls, QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spGetenv", "DM_Getenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !variables) return manager.exception(QRV_ERROR, QRV_MODELING, 1074);
    std::string list;
    for (const std::string_view entry : currentEntries()) {
      if (entry.starts_with(prefix)) list.append(entry).append("\n");
    }
    list.resize(std::min(list.size(), longestList));
    std::strcpy(variables, list.c_str());
  });
}
