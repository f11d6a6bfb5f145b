// One mining model: a PMML document in the stored form (QRVStoredModel.h), in which it lies in a model column
// or a file. It is unpacked when somebody wants to read it, and not before.
//
//   std::unique_ptr<QRVHeadedModel> model = QRVHeadedModel::fromResult(result);
//   if (!model || model->copyHeadedModelIntoDb(database, {table, column, idColumn, id}) < 0) return -2;
//
// Whatever fails has been raised as a message.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "QRVDBLobHandler.h"
#include "QRVDataMining.h"
#include "QRVHMDLScan.h"

class QRVDResult;

class QRV_EXPORT QRVHeadedModel {
public:
  // The ways in which a model comes to be; null when it fails. What is read may be a stored model or a plain
  // PMML document.
  static std::unique_ptr<QRVHeadedModel> fromResult(const QRVDResult &result);
  static std::unique_ptr<QRVHeadedModel> fromDb(QRVHRXDatabaseDescrCS &database,
                                                const QRVModelLocator &locator);
  static std::unique_ptr<QRVHeadedModel> fromBuffer(std::string bytes);
  static std::unique_ptr<QRVHeadedModel> fromFile(const QRVString &fileName);

  // Each puts the model in the place of what was there, and returns 0 or a negative status.
  short copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVModelLocator &locator);
  short copyHeadedModelIntoFile(const QRVString &fileName);

  // The stored form, and the document in UTF-16BE without a byte order mark. The bytes stay the model's and
  // are valid as long as it lives.
  std::string_view getHeadedModelInBuffer() const { return ivHeadedModel; }
  std::optional<std::string_view> getPMMLUTF16BEInBuffer();

  // ---- Questions ----------------------------------------------------------------------------------------
  // All that one pass over the PMML finds, with its status. The first question that needs it has it done.
  // A model that is built from a result knows from the start what the result knew, and is never scanned.
  const QRVHMDLTransferStruct &assertBasicInformation();

  // Known without that pass when the model was built or stored.
  QRV_ResultType getType();
  std::optional<QRVString> getName();

  // The others answer nothing when the question does not concern this kind of model, or nothing is known. rc
  // becomes negative when the scan has failed, or the model lacks what every model of its kind has.
  std::optional<double> getPMMLVersion(short &rc);
  std::optional<QRVString> getTask(short &rc);  // the text of the task that built the model
  const std::vector<QRVDataField> &getFields(short &rc);
  std::optional<QRVString> getLogicalDataSpec(short &rc);  // a DM_LogicalDataSpec with the active fields
  std::optional<QRVString> getTargetField(short &rc);
  std::optional<double> getErrorRate(short &rc);  // of a tree, in percent
  std::optional<double> getCostRate(short &rc);
  std::optional<int32_t> getNumberOfClusters(short &rc);
  std::optional<QRVString> getClusterName(short &rc, int32_t number);  // the first is 1
  std::optional<QRVString> getClusteringModelType(short &rc);
  std::optional<int32_t> getNumberOfAssocRules(short &rc);

private:
  QRVHeadedModel() = default;
  static std::unique_ptr<QRVHeadedModel> fromStored(std::string bytes);  // null for none
  static std::unique_ptr<QRVHeadedModel> fromPMML(std::string bytes);
  bool canAnswer(short &rc, bool (*isOfKind)(QRV_ResultType));

  std::string ivHeadedModel;
  std::optional<std::u16string> ivPMML;  // unpacked; big-endian units
  QRVHMDLTransferStruct ivTransfer;      // kind and name at first, after the pass all that it has found
  bool ivPMMLScanned = false;
};
