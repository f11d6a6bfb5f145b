// One mining model: a PMML document in the stored form (QRVStoredModel.h), in which it lies in a model column
// or a file. It is unpacked when somebody wants to read it, and not before.
//
//   std::unique_ptr<QRVHeadedModel> model = QRVHeadedModel::fromResult(result);
//   if (!model || model->copyHeadedModelIntoDb(database, row) < 0) return QRV_ERROR;
//
// The row can also be given as the element of a task, in which the id "a&amp;b" means "a&b".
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
#include "QRVStoredModel.h"

class QRVDResult;

class QRV_EXPORT QRVHeadedModel {
public:
  // The ways in which a model comes to be; null when it fails. What is read may be a stored model or a plain
  // PMML document.
  static std::unique_ptr<QRVHeadedModel> fromResult(const QRVDResult &result);
  static std::unique_ptr<QRVHeadedModel> fromDb(QRVHRXDatabaseDescrCS &database, const QRVLobLocator &row);
  static std::unique_ptr<QRVHeadedModel> fromDb(QRVHRXDatabaseDescrCS &database,
                                                const QRVModelLocator &locator);
  static std::unique_ptr<QRVHeadedModel> fromBuffer(std::string bytes);
  static std::unique_ptr<QRVHeadedModel> fromFile(const QRVString &fileName);
  // The same with the encoding of a plain document, whatever that declares: the name of a converter, a CCSID or
  // "system". An empty one is "system" for a buffer, and none for a file. It stays behind as the default
  // converter of the thread.
  static std::unique_ptr<QRVHeadedModel> fromBuffer(std::string bytes, const QRVString &encoding);
  static std::unique_ptr<QRVHeadedModel> fromFile(const QRVString &fileName, const QRVString &encoding);

  ~QRVHeadedModel();
  QRVHeadedModel(const QRVHeadedModel &) = delete;
  QRVHeadedModel &operator=(const QRVHeadedModel &) = delete;

  // ---- Its three forms ------------------------------------------------------------------------------------
  // Bytes that are handed out stay the model's, and are valid as long as it lives. A copy takes the place of what
  // was there. It returns the number of bytes, as a length does, or a negative code.

  // The stored form: the headers, the data, and whatever followed them where the model was read.
  std::string_view getHeadedModelInBuffer() const { return ivHeadedModel; }
  int32_t getHeadedModelLength() const { return static_cast<int32_t>(ivHeadedModel.size()); }
  int32_t getHeaderLength() const {
    return static_cast<int32_t>(ivStored.data.data() - ivHeadedModel.data());
  }
  int32_t getPMMLCompressedLength() const { return static_cast<int32_t>(ivStored.data.size()); }
  int32_t copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVLobLocator &row);
  int32_t copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVModelLocator &locator);
  int32_t copyHeadedModelIntoFile(const QRVString &fileName);  // counts the headers and the data only

  // The document in UTF-16BE, without a byte order mark.
  std::optional<std::string_view> getPMMLUTF16BEInBuffer();
  // The same for who only classifies with a tree: when the system wrote it, without what no record needs
  // (QRVBareTree.h).
  std::optional<std::string_view> getPMMLOfBareTree();

  // The document in the code page of the call in which the model came to be. Its declaration stays as it is.
  short createPMMLEncoded();  // makes it; the others call this when they need it
  std::optional<std::string_view> getPMMLInBuffer();
  int32_t getPMMLLength();
  // As a plain BLOB.
  int32_t copyPMMLModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVModelLocator &locator);
  int32_t copyPMMLModelIntoFile(const QRVString &fileName);

  // A text in UTF-16BE, up to its first NUL, in any code page. It goes by way of the thread's own. Empty, and
  // not ok, for a name that no converter has.
  static QRVString convertToCodepage(std::string_view utf16be, const QRVString &converterName, int &ok);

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
  static std::unique_ptr<QRVHeadedModel> fromBytes(std::optional<std::string> bytes, UConverter *encoding);
  short readFromQRVResult(const QRVDResult &result);
  short analyzeData(std::string bytes, UConverter *encoding);  // null: none is given
  short readPlainPMML(std::string bytes, UConverter *encoding);
  short keep(std::string stored);  // fails for none
  bool canAnswer(short &rc, bool (*isOfKind)(QRV_ResultType));

  const QRVConverter ivCodePage = QRVString::copyConverter(QRVString::getDefaultConverter());
  std::string ivHeadedModel;
  QRVStoredModel ivStored;               // what its headers tell
  std::optional<std::u16string> ivPMML;  // unpacked; big-endian units
  std::u16string ivPMMLOfBareTree;
  std::optional<QRVString> ivPMMLEncoded;
  QRVHMDLTransferStruct ivTransfer;  // kind and name at first, after the pass all that it has found
  bool ivPMMLScanned = false;
};
