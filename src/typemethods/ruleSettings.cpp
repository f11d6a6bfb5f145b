// The methods of DM_RuleSettings.
#include "QRVDMRuleSettings.h"
#include "QRVTypeMethod.h"

using Self = QRVDMRuleSettings;

// No method here sets a rule: none has a trace line of its own, and a text answer has 127 bytes
// and its NUL.
QRV_METHOD(udf_ruleUseDataSpec, useDataSpec);
QRV_METHOD(udf_ruleGetDataSpec, getDataSpec);
QRV_METHOD(udf_setMinSupport, setMinSupport);
QRV_METHOD(udf_getMinSupport, getMinSupport);
QRV_METHOD(udf_setMinConf, setMinConf);
QRV_METHOD(udf_getMinConf, getMinConf);
QRV_METHOD(udf_setMaxRuleLen, setMaxRuleLen);
QRV_METHOD(udf_getMaxRuleLen, getMaxRuleLen);
QRV_METHOD(udf_ruleSetGroup, setGroup);
QRV_METHOD(udf_ruleGetGroup, getGroup);
QRV_METHOD(udf_setItemFld, setItemFld);
QRV_METHOD(udf_getItemFld, getItemFld);

QRV_METHOD(udf_setConstrType, setConstrType);
QRV_METHOD(udf_getConstrType, getConstrType);
// These four act on the items of the constraint; don't confuse getItem with getItemFld above,
// which answers udf_getItemFld.
QRV_METHOD(udf_addConstrItem, addItem);
QRV_METHOD(udf_remConstrItem, remItem);
QRV_METHOD(udf_getNOConstrItem, getNOItem);
QRV_METHOD(udf_getConstrItem, getItem);
