#include "QRVHeadedModel.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "QRVDResult.h"
#include "QRVModelPacker.h"
#include "QRVMsg.h"
#include "QRVStoredModel.h"
#include "QRVTrace.h"

namespace {

std::nullptr_t fail(int32_t message, const QRVInserts &inserts = {}) {
  QRVMsg::exception(QRV_ERROR, QRV_MODELING, message, inserts);
  return nullptr;
}

// What a scan of the result's document would find, as far as the result knows it itself.
QRVHMDLTransferStruct describe(const QRVDResult &result) {
  QRVHMDLTransferStruct known;
  known.ivModelType = result.getResultType();
  known.ivModelName = result.getName();
  known.ivPMMLVersion = 2.0;
  for (const auto &[field, usage] : result.getFields())
    known.ivDataFields.push_back({field->getName(), std::nullopt, field->getFieldType(), usage});
  std::ranges::reverse(known.ivDataFields);

  const QRVDKeyFigures figures = result.getKeyFigures();
  known.ivTargetField = figures.targetField;
  known.ivErrorRate = figures.errorRate;
  known.ivCostRate = figures.costRate;
  known.ivNumberOfAssocRules = figures.numberOfRules;
  if (figures.clusterNames) {
    known.ivNumberOfClusters = static_cast<int32_t>(figures.clusterNames->size());
    known.ivClusterNames.assign(figures.clusterNames->begin(), figures.clusterNames->end());
  }
  if (qrvIsClustering(known.ivModelType))
    known.ivClusteringModelType = qrvIsDemographic(known.ivModelType) ? "distributionBased" : "centerBased";
  return known;
}

// Nothing for a locator that lacks one of its parts, which has been raised.
std::optional<QRVLobLocator> rowOf(const QRVModelLocator &locator) {
  const QRVLobLocator row = {locator.tableName.get().value_or(""), locator.modelCol.get().value_or(""),
                             locator.idCol.get().value_or(""), locator.id.get().value_or("")};
  if (locator.compliesToDTD()) return row;
  fail(1804, {row.tableName, row.lobColName, row.lobIdColName, row.lobId});
  return std::nullopt;
}

}  // namespace

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromResult(const QRVDResult &result) {
  QRVModelPacker packer(QRVString::getDefaultConverter());
  std::ostream out(&packer);
  out.exceptions(std::ios::badbit);  // lets memory that runs out through to the caller
  out.precision(16);
  QRVUXMLostream xml(out);
  if (result.saveResults(xml) < 0) return fail(1818);
  std::unique_ptr<QRVHeadedModel> model = fromStored(packer.finish(result.getResultType(), result.getName()));
  if (model) {
    model->ivTransfer = describe(result);
    model->ivPMMLScanned = true;
  }
  return model;
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromDb(QRVHRXDatabaseDescrCS &database,
                                                       const QRVModelLocator &locator) {
  const std::optional<QRVLobLocator> row = rowOf(locator);
  if (!row) return nullptr;
  QRVTRACE(QRV_MODELING, QRVTRC_MOST,
           "Reading from DB, Name=" << row->tableName << " ModelCol=" << row->lobColName
                                    << " IdCol=" << row->lobIdColName << " Id=" << row->lobId);
  auto bytes = QRVDBLobHandler(database).readLOBIntoBuffer(*row);
  return bytes ? fromBuffer(std::move(*bytes)) : nullptr;
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromFile(const QRVString &fileName) {
  std::ifstream file(fileName.c_str(), std::ios::binary);
  std::ostringstream bytes;
  if (!file || !(bytes << file.rdbuf())) return fail(1801, {fileName});
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "reading from file, length =" << bytes.view().size());
  return fromBuffer(std::move(bytes).str());
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromBuffer(std::string bytes) {
  return QRVStoredModel::isIn(bytes) ? fromStored(std::move(bytes)) : fromPMML(std::move(bytes));
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromStored(std::string bytes) {
  const auto stored = bytes.empty() ? std::nullopt : QRVStoredModel::read(bytes);
  if (!stored) return nullptr;
  std::unique_ptr<QRVHeadedModel> model(new QRVHeadedModel);
  model->ivTransfer.ivModelType = stored->kind;
  if (!stored->name.empty()) model->ivTransfer.ivModelName = QRVString(QRVUTF16BEptr{stored->name});
  model->ivHeadedModel = std::move(bytes);
  return model;
}

// A byte order mark decides about the encoding, then the declaration, which the pass over the document finds.
std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromPMML(std::string bytes) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "received plain PMML but encoding is lacking, try to detect");
  const QRVHMDLTransferStruct found = qrvScanPMML(bytes);
  if (found.ivRC < 0) return nullptr;

  UErrorCode error = U_ZERO_ERROR;
  int32_t markLength = 0;
  QRVString encoding = ucnv_detectUnicodeSignature(bytes.data(), bytes.size(), &markLength, &error);
  if (encoding.isEmpty()) encoding = QRVString(QRVUTF16ptr{found.ivEncoding});
  if (encoding.isEmpty()) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "we still could not find out about the encoding, finally try UTF-8");
    encoding = "UTF-8";
  }
  const QRVConverter converter = QRVString::createConverter(encoding);
  if (!converter) return fail(1803, {encoding});

  QRVModelPacker packer(*converter);
  packer.sputn(bytes.data() + markLength, bytes.size() - markLength);
  return fromStored(packer.finish(found.ivModelType, found.ivModelName.value_or("")));
}

short QRVHeadedModel::copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVModelLocator &locator) {
  constexpr short incompleteLocator = -15;
  const std::optional<QRVLobLocator> row = rowOf(locator);
  if (!row) return incompleteLocator;
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           "copy headed model into DB, name=" << row->tableName << ", modelcol=" << row->lobColName
                                              << ", idcol=" << row->lobIdColName << ", id=" << row->lobId);
  const QRV_ResultType kind = getType();
  if (ivTransfer.ivRC < 0) return QRV_ERROR;
  return QRVDBLobHandler(database).writeLOBFromBuffer(*row, ivHeadedModel, kind);
}

short QRVHeadedModel::copyHeadedModelIntoFile(const QRVString &fileName) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "copy headed model into file=" << fileName);
  std::ofstream file(fileName.c_str(), std::ios::binary);
  file << ivHeadedModel;
  file.close();
  return file ? 0 : QRVMsg::exception(QRV_ERROR, QRV_MODELING, 1801, {fileName});
}

std::optional<std::string_view> QRVHeadedModel::getPMMLUTF16BEInBuffer() {
  if (!ivPMML) {
    const auto stored = QRVStoredModel::read(ivHeadedModel);
    if (stored) ivPMML = stored->unpack();
    if (!ivPMML) return std::nullopt;
  }
  return std::string_view(reinterpret_cast<const char *>(ivPMML->data()), 2 * ivPMML->size());
}
