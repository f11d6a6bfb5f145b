// The server calls the methods as routines.txt declares them. A wrong type there has it pass other pointers than a method
// takes, which ends the process or gives 0. So each line is compared with the types of the operation in C++.
#include <gmock/gmock.h>

#include <fstream>

#include "QRVDMClasSettings.h"
#include "QRVDMClasTestTask.h"
#include "QRVDMClusSettings.h"
#include "QRVDMLogicalDataSpec.h"
#include "QRVDMMiningData.h"
#include "QRVDMMiningTask.h"
#include "QRVDMRuleSettings.h"
#include "QRVTypeMethod.h"

namespace {

// Overload resolution picks the SQL name from the type of a null pointer that is never followed.
// For a derived class the overload for its nearest base wins, so a new class without one of its
// own takes the name of its base.
struct SqlType {
  static std::string of(const int32_t *) { return "INTEGER"; }
  static std::string of(const int16_t *) { return "SMALLINT"; }
  static std::string of(const double *) { return "DOUBLE"; }
  static std::string of(const QRVString *) { return "VARCHAR"; }
  template <QRVTextArgument... names>
  static std::string of(const QRVParameterName<names...> *) {
    return "VARCHAR";
  }
  // A document passed as an argument may have any DM_ type, since the results are used as regular
  // expressions.
  static std::string of(const QRVDMXml *) { return "DM_\\w+"; }
  // SELF
  static std::string of(const QRVDMMiningData *) { return "DM_MiningData"; }
  static std::string of(const QRVDMLogicalDataSpec *) { return "DM_LogicalDataSpec"; }
  static std::string of(const QRVDMMiningSettings *) { return "DM_Settings"; }
  static std::string of(const QRVDMClusSettings *) { return "DM_ClusSettings"; }
  static std::string of(const QRVDMRuleSettings *) { return "DM_RuleSettings"; }
  static std::string of(const QRVDMClasSettings *) { return "DM_ClasSettings"; }
  static std::string of(const QRVDMMiningTask *) { return "DM_Task"; }
  static std::string of(const QRVDMClusTask *) { return "DM_ClusTask"; }
  static std::string of(const QRVDMClasTask *) { return "DM_ClasTask"; }
  static std::string of(const QRVDMRuleTask *) { return "DM_RuleTask"; }
  static std::string of(const QRVDMClasTestTask *) { return "DM_ClasTestTask"; }
};
template <class Type>
std::string typeOf() {
  return SqlType::of(static_cast<const typename QRVArgumentOf<std::decay_t<Type>>::Plain *>(nullptr));
}

// Patterns for their lines: an argument may have any name.
std::vector<std::string> methods;

// Builds the pattern for one line of the file from the signature of the operation. One on
// DM_Settings that takes an int32_t and a text and returns an int32_t gives "method name\(self
// DM_Settings, \w+ INTEGER, \w+\) returns INTEGER".
template <class Self, class Result, class Class, class... Inputs>
bool add(const std::string &name, Result (Class::*)(Inputs...) const, const QRVMethodRules &rules) {
  std::string line = "method " + name + "\\(self " + typeOf<Self>();
  // A VARCHAR input stands in the file as a name without a type. The explicit list type also
  // allows an operation without inputs.
  for (const std::string &type : std::initializer_list<std::string>{typeOf<Inputs>()...})
    line += type == "VARCHAR" ? ", \\w+" : ", \\w+ " + type;
  line += "\\) returns " + typeOf<Result>();
  // Only a text result carries a length, which must equal the room given in the rules of the
  // method.
  if (line.ends_with("VARCHAR")) line += "\\(" + std::to_string(rules.room) + "\\)";
  methods.push_back(line);
  return true;
}
// What changes the value returns it.
template <class Self, class Class, class... Inputs>
bool add(const std::string &name, short (Class::*)(Inputs...), const QRVMethodRules &rules) {
  // The null pointer only carries a signature to the overload above and is never called. Its
  // result type Self & decays to Self, so the line must return the type of SELF.
  return add<Self>(name, static_cast<Self &(Class::*)(Inputs...) const>(nullptr), rules);
}

}  // namespace

// Here the sources of the methods only list them.
#undef QRV_METHOD
// Each listed method becomes a constant whose initialization calls add before the tests run. Every
// source refers to a type named Self, so the namespaces below keep those of different sources
// apart.
#define QRV_METHOD(name, operation, ...) \
  const bool name##_isListed = add<Self>(#name, &Self::operation, {__VA_ARGS__})
namespace clasSettings {
#include "clasSettings.cpp"
}
namespace clasTestTask {
#include "clasTestTask.cpp"
}
namespace clusSettings {
#include "clusSettings.cpp"
}
namespace logicalDataSpec {
#include "logicalDataSpec.cpp"
}
namespace miningData {
#include "miningData.cpp"
}
namespace ruleSettings {
#include "ruleSettings.cpp"
}
namespace settings {
#include "settings.cpp"
}
#include "buildTasks.cpp"

TEST(Routines, DeclareEachMethodWithTheTypesOfItsOperation) {
  std::vector<std::string> lines;
  std::ifstream file(ROUTINES);
  for (std::string line; std::getline(file, line);)
    if (line.starts_with("method")) lines.push_back(line);
  // Each pattern must remove exactly one line: 0 means that the declaration is absent or has other
  // types, 2 that it is there twice. If the file cannot be read, every method is reported.
  for (const std::string &method : methods)
    EXPECT_EQ(std::erase_if(lines, testing::Matches(testing::MatchesRegex(method))), 1u) << method;
  // What is left was declared in the file without a method in the sources.
  EXPECT_THAT(lines, testing::IsEmpty());
}
