// The settings of the system are environment variables of the server process whose names begin with "QRV_". These
// two procedures set and show them; a change lasts as long as the process.
#include <unistd.h>

#include <cstdlib>
#include <cstring>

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

// Takes "NAME=value", or a name alone, which removes its variable.
bool changeEnvironment(std::string entry) {
  const size_t sign = entry.find('=');
  if (sign == std::string::npos) return unsetenv(entry.c_str()) == 0;
  entry[sign] = '\0';
  return setenv(entry.c_str(), entry.c_str() + sign + 1, true) == 0;
}

}  // namespace

extern "C" QRV_EXPORT int qrv_spSetenv(const char *name, const char *value, const short *nulls,
                                       QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spSetenv", "DM_Setenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !name) return manager.exception(QRV_ERROR, QRV_MODELING, 1074);
    if (!std::string_view(name).starts_with(prefix)) return manager.exception(QRV_ERROR, QRV_MODELING, 1075);
    const bool removes = nulls[1] < 0 || !value;
    if (!changeEnvironment(removes ? name : std::string(name) + "=" + value))
      manager.exception(QRV_SEVERE, QRV_DATA_ACCESS, 1003);
  });
}

extern "C" QRV_EXPORT int qrv_spGetenv(char *variables, const short *nulls, QRV_SERVER_BLOCK) {
  const QRVProcedure procedure = withoutDatabase("qrv_spGetenv", "DM_Getenv");
  return qrvRunProcedure(procedure, QRV_SERVER_ANSWER, [&](QRVStpManager &manager) {
    if (nulls[0] < 0 || !variables) return manager.exception(QRV_ERROR, QRV_MODELING, 1074);
    std::string list;
    for (char **entry = environ; entry && *entry; ++entry) {
      if (std::string_view(*entry).starts_with(prefix)) list.append(*entry).append("\n");
    }
    list.resize(std::min(list.size(), longestList));
    std::strcpy(variables, list.c_str());
  });
}
