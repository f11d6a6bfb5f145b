// The methods of DM_ClasSettings. The tree has parameters with names, and SQL gives them all as DOUBLE.
#include "QRVDMClasSettings.h"
#include "QRVTypeMethod.h"

namespace {

class Self : public QRVDMClasSettings {
public:
  using QRVDMClasSettings::QRVDMClasSettings;
  using Parameter = QRVParameterName<"MaxPur", "MaxDth", "MinRec">;
  static_assert(Parameter::count == 3, "A new parameter needs a line in each of the next two operations.");

  short setTreeClasPar(const Parameter &parameter, std::optional<double> value) {
    if (parameter.is<"MaxPur">()) return setMaxPurity(value);
    if (parameter.is<"MaxDth">()) return setMaxTreeDepth(wholeOf(value));
    return setMinRecords(wholeOf(value));
  }
  std::optional<double> getTreeClasPar(const Parameter &parameter) const {
    if (parameter.is<"MaxPur">()) return getMaxPurity();
    if (parameter.is<"MaxDth">()) return getMaxTreeDepth();
    return getMinRecords();
  }

private:
  // A fraction is cut off. What 32 bits cannot hold becomes the lowest number, which no parameter takes.
  static std::optional<int32_t> wholeOf(std::optional<double> value) {
    constexpr double end = 2147483648.0;
    if (!value) return std::nullopt;
    return *value > -end - 1 && *value < end ? int32_t(*value) : std::numeric_limits<int32_t>::min();
  }
};

}  // namespace

QRV_METHOD(udf_clasUseDataSpec, useDataSpec);
QRV_METHOD(udf_clasGetDataSpec, getDataSpec);
QRV_METHOD(udf_clasSetTarget, setTarget);
QRV_METHOD(udf_clasGetTarget, getTarget);
QRV_METHOD(udf_clasSetCostRate, setCostRate);
QRV_METHOD(udf_getClasCostRate, getCostRate);
QRV_METHOD(udf_setTreeClasPar, setTreeClasPar);
QRV_METHOD(udf_getTreeClasPar, getTreeClasPar);

QRV_METHOD(udf_setCostMat, setCostMat);
QRV_METHOD(udf_getCostMatTab, getCostMatTab, .room = 300);
QRV_METHOD(udf_getCostMatAV, getCostMatAV);
QRV_METHOD(udf_getCostMatPV, getCostMatPV);
QRV_METHOD(udf_getCostMatWGT, getCostMatWGT);
