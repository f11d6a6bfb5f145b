// The methods of DM_ClusTask, DM_ClasTask and DM_RuleTask: what to mine, and how.
#include "QRVDMMiningTask.h"
#include "QRVTypeMethod.h"

// The tables that a task reports to, whatever it builds.
namespace anyTask {
using Self = QRVDMMiningTask;
QRV_METHOD(udf_setErrorTab, setErrorTable);
QRV_METHOD(udf_getErrorTab, getErrorTable);
QRV_METHOD(udf_setProgTab, setProgressTable);
QRV_METHOD(udf_getProgTab, getProgressTable);
}  // namespace anyTask

namespace clusTask {
using Self = QRVDMClusTask;
QRV_METHOD(udf_defClusTask, defClusTask, .ignoresSelf = true);
QRV_METHOD(udf_clusTrainData, getTrainData);
QRV_METHOD(udf_clusGetSettings, getSettings);
}  // namespace clusTask

namespace clasTask {
using Self = QRVDMClasTask;
QRV_METHOD(udf_defClasTask, defClasTask, .ignoresSelf = true);
QRV_METHOD(udf_clasTrainData, getTrainData);
QRV_METHOD(udf_clasValiData, getValiData);
QRV_METHOD(udf_clasGetSettings, getSettings);
}  // namespace clasTask

namespace ruleTask {
using Self = QRVDMRuleTask;
QRV_METHOD(udf_defRuleTask, defRuleTask, .ignoresSelf = true);
QRV_METHOD(udf_ruleTrainData, getTrainData);
QRV_METHOD(udf_ruleGetSettings, getSettings);
}  // namespace ruleTask
