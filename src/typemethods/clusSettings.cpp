// The methods of DM_ClusSettings. Demographic clustering has parameters with names.
#include "QRVDMClusSettings.h"
#include "QRVTypeMethod.h"

namespace {

// QRVTypeMethod refuses an unknown parameter name through accepts() before it calls an operation.
// Since each list holds a single name, the operations below don't look at the parameter. A second
// name in a list would pass the check and reach the same setting, so it needs a branch with is<>()
// in both the set and the get operation.
class Self : public QRVDMClusSettings {
public:
  using QRVDMClusSettings::QRVDMClusSettings;
  using Parameter = QRVParameterName<"SimThr">;
  using FieldParameter = QRVParameterName<"ValueWeighting">;

  // A NULL value arrives here as an empty std::optional and goes on to setSimThresh, whereas a
  // NULL parameter name ends the method before this call.
  short setDClusPar(const Parameter &, std::optional<double> value) { return setSimThresh(value); }
  std::optional<double> getDClusPar(const Parameter &) const { return getSimThresh(); }
  short setDClusFldPar(const QRVString &field, const FieldParameter &, const Text &value) {
    return setFldValWeight(field, value);
  }
  Text getDClusFldPar(const QRVString &field, const FieldParameter &) const { return getFldValWeight(field); }
};

}  // namespace

QRV_METHOD(udf_clusUseDataSpec, useDataSpec);
QRV_METHOD(udf_clusGetDataSpec, getDataSpec);
QRV_METHOD(udf_setExecTime, setExecTime);
QRV_METHOD(udf_getExecTime, getExecTime);
QRV_METHOD(udf_setMinData, setMinData);
QRV_METHOD(udf_getMinData, getMinData);
QRV_METHOD(udf_setMaxNOClus, setMaxNOClus);
QRV_METHOD(udf_getMaxNOClus, getMaxNOClus);
QRV_METHOD(udf_setDClusPar, setDClusPar);
QRV_METHOD(udf_getDClusPar, getDClusPar);

QRV_METHOD(udf_setFldOutlTreat, setFldOutlTreat);
QRV_METHOD(udf_getFldOutlTreat, getFldOutlTreat);
QRV_METHOD(udf_setFldUsageType, setFldUsageType);
QRV_METHOD(udf_getFldUsageType, getFldUsageType);
QRV_METHOD(udf_setFldWeight, setFldWeight);
QRV_METHOD(udf_getFldWeight, getFldWeight);
QRV_METHOD(udf_setFldSimScale, setFldSimScale);
QRV_METHOD(udf_getFldSimScale, getFldSimScale);
QRV_METHOD(udf_setFldSimMat, setFldSimMat);
QRV_METHOD(udf_getFldSimMat, getFldSimMat);
QRV_METHOD(udf_setDClusFldPar, setDClusFldPar);
QRV_METHOD(udf_getDClusFldPar, getDClusFldPar);

QRV_METHOD(udf_addSimMat, addCmx);
QRV_METHOD(udf_remSimMat, remCmx);
QRV_METHOD(udf_getNOSimMat, getNOCmx);
QRV_METHOD(udf_getSimMatName, getCmxName);
// A table name may take 299 bytes and the NUL here, as in udf_getCostMatTab; the other text
// answers have the usual 128.
QRV_METHOD(udf_getSimMatTab, getCmxTable, .room = 300);
// Val1 belongs to the ActCol and Val2 to the PredCol, so the two lines must not change places.
QRV_METHOD(udf_getSimMatVal1, getCmxActCol);
QRV_METHOD(udf_getSimMatVal2, getCmxPredCol);
QRV_METHOD(udf_getSimMatSim, getCmxWeightCol);
