// The settings of a mining run as a value of SQL: what every mining function has in common. The parameters of
// each function are in a class of its own, which the settings library has (src/settings).
//
// A setter without a value removes the setting. A getter gives nothing for an absent one, or the default that
// its comment names.
#pragma once

#include "QRVDMSetting.h"
#include "QRVDMValue.h"
#include "QRVMessages.h"

class QRV_EXPORT QRVDMMiningSettings : public QRVDMValue {
public:
  using QRVDMValue::QRVDMValue;

  Xml buildXml() override;                // refuses settings that are still text
  short test() const;                     // see testOf
  short parsedAndContainerCheck() const;  // refuses a document without settings too

  // Blank when parsedAndContainerCheck refuses.
  const QRVMiningSettings &getMiningSettings() const;
  const QRVLogicalDataSpec &getLogicalDataSpec() const { return getMiningSettings().logicalDataSpec.get(); }
  QRVMiningSettings &openMiningSettings() { return ivDocument.miningSettings.open(); }
  // The data specification that stands beside the settings in the document, not in them.
  QRVLogicalDataSpec &openLogicalDataSpec() { return ivDocument.logicalDataSpec.open(); }

  // ---- The run as a whole ---------------------------------------------------------------------------------
  short setExecTime(std::optional<int32_t> minutes) { return set(__func__, execTime, minutes); }
  std::optional<int32_t> getExecTime() const { return execTime.in(settings()).get(); }
  short setMinData(std::optional<double> percent) { return set(__func__, minData, percent); }
  std::optional<double> getMinData() const { return minData.in(settings()).get(); }
  short setPowerOpt(const Text &options);
  Text getPowerOpt() const { return settings().powerOptions.get(); }
  // The fields that there are to mine. Settings whose fields have been removed answer nothing.
  short useDataSpec(const Xml &dataSpec);
  Xml getDataSpec() const;

  // ---- Category matrices (QRVDMMiningSettingsMatrices.cpp) ------------------------------------------------
  // Tables that give each pair of categories a weight: how similar they are, or what it costs to mistake the
  // actual one for the other.
  short addCmx(const Text &name, const Text &table, const Text &actualCol, const Text &predictedCol,
               const Text &weightCol);
  short remCmx(const QRVString &name);
  int32_t getNOCmx() const { return int32_t(settings().categoryMatrix.get().size()); }
  Text getCmxName(int32_t position) const;
  Position getCmxPosition(const QRVString &name) const;  // refuses a name that none has
  Position findCmx(const QRVString &name) const { return settings().categoryMatrix.positionOf(name); }
  Text getCmxTable(const QRVString &name) const;
  Text getCmxActCol(const QRVString &name) const;
  Text getCmxPredCol(const QRVString &name) const;
  Text getCmxWeightCol(const QRVString &name) const;

  // ---- What each field is for (QRVDMMiningSettingsFields.cpp) ---------------------------------------------
  int32_t getNOFldUsageEntries() const { return int32_t(settings().fieldUsageEntry.get().size()); }
  Position findMiningField(const QRVString &field) const;
  Position findFldUsageEntry(const QRVString &field) const;
  bool isValidUsageType(int32_t code) const { return convertUsageTypeToDTD(code).has_value(); }

  // All of these refuse the name of a field that is not there. A getter refuses a missing name in the same way.
  short setFldOutlTreat(const QRVString &field, std::optional<int32_t> treatment);
  std::optional<int32_t> getFldOutlTreat(const Text &field) const;  // 0 (as it is) without one
  short setFldUsageType(const QRVString &field, std::optional<int32_t> code);
  std::optional<int32_t> getFldUsageType(const Text &field) const;
  short setFldWeight(const QRVString &field, std::optional<double> weight);
  std::optional<double> getFldWeight(const Text &field) const;  // 1 without one
  short setFldSimScale(const QRVString &field, std::optional<double> scale);
  std::optional<double> getFldSimScale(const Text &field) const;
  short setFldSimMat(const QRVString &field, const Text &matrix);
  Text getFldSimMat(const Text &field) const;
  short setFldValWeight(const QRVString &field, const Text &weighting);
  Text getFldValWeight(const QRVString &field) const;

protected:
  // After parsedCheck; blank in a document without settings.
  const QRVMiningSettings &settings() const { return getDocument().miningSettings.get(); }

  // The numbers by which SQL knows the usage types, for the mining functions that let a user choose.
  virtual std::optional<int32_t> convertUsageTypeToDTD(int32_t) const { return std::nullopt; }  // not allowed
  virtual int32_t convertUsageTypeFromDTD(int32_t) const { return -1; }

  // For usage types that only one field can have, a categorical one: setting it takes it from the field that
  // had it.
  short setUsageType(const char *operation, const Text &field, QRVFieldUsageEntry::UsageType type);
  Text getUsageType(QRVFieldUsageEntry::UsageType type) const;

  // Sets a number, or removes it, by the rules of its QRVDMSetting. The message about a wrong one names the
  // operation.
  template <class Number>
  short set(const char *operation, const auto &setting, std::optional<Number> number) {
    if (beginChange() < 0 || !allows(operation, setting, number)) return QRV_ERROR;
    assign(setting.in(openMiningSettings()), number);
    return 0;
  }
  bool allows(const char *operation, const auto &setting, std::optional<double> number) const {
    if (!number || setting.range.contains(*number)) return true;
    refuse(msg::valueNotAllowed, {setting.name, setting.range.text, operation});
    return false;
  }

  short completeParse() override;

private:
  static constexpr QRVDMSetting execTime{"duration", QRV_POSITIVE, &QRVMiningSettings::desiredExecutionTime};
  static constexpr QRVDMSetting minData{
      "percentage", {"0..100", QRV_POSITIVE.from, 100}, &QRVMiningSettings::minPercentData};

  Text getCmxColumn(const QRVString &name, QRVXMLText QRVCategoryTable::*column, const char *words) const;

  using FieldType = std::optional<QRVMiningField::Type>;
  bool checkFldExistence(const char *operation, const QRVString &name, FieldType wanted = {}) const;
  const QRVFieldUsageEntry &getFieldUsage(const char *operation, const Text &field,
                                          FieldType wanted = {}) const;
  QRVFieldUsageEntry &createOrFindFldUsageEntry(const QRVString &field);
  void removeFldUsageEntryIfEmpty(QRVFieldUsageEntry &entry);
  short setFieldUsage(const QRVString &field, const auto &path, const auto &value);
};
