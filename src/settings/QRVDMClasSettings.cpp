/*
 * Sets, replaces or removes the cost matrix and reads its parts back. The classification settings
 * hold just a name, under which the category matrices keep table and columns, so both must change
 * together.
 */
#include "QRVDMClasSettings.h"

#include "QRVMessages.h"

namespace {

// Users never see the name under which the settings keep their cost matrix.
constexpr const char *costMatrixName = "costMatrix";

}  // namespace

short QRVDMClasSettings::setCostMat(const Text &table, const Text &actualCol, const Text &predictedCol,
                                    const Text &weightCol) {
  if (beginChange() < 0) return QRV_ERROR;
  const bool isRemoved = !table && !actualCol && !predictedCol && !weightCol;
  // A table without its three columns is refused here, before the former matrix is touched.
  if (!isRemoved && !(table && actualCol && predictedCol && weightCol))
    return refuse(msg::matrixArgumentNull);

  QRVXMLText &costMatrix = openMiningSettings().clasSettings.open().costMatrix;
  auto &matrices = openMiningSettings().categoryMatrix;
  // The name must be read before the reset below; without one, an entry left under the constant is
  // still found and replaced.
  const QRVCategoryMatrix *former = matrices.find(costMatrix.get().value_or(costMatrixName));
  if (former) matrices.erase(former);
  costMatrix.reset();
  if (isRemoved) return 0;
  costMatrix.set(costMatrixName);
  return addCmx(costMatrixName, table, actualCol, predictedCol, weightCol);
}

QRVDMClasSettings::Text QRVDMClasSettings::getOfCostMat(Text (QRVDMMiningSettings::*column)(const QRVString &)
                                                            const) const {
  const Text name = settings().clasSettings.get().costMatrix.get();
  // Without a name there is no matrix to ask, and the result is null.
  return name ? (this->*column)(*name) : std::nullopt;
}
