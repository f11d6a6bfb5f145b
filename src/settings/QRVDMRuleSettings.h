// The settings of a run for association rules: which items often stand together in the records of one group.
#pragma once

#include "QRVDMMiningSettings.h"

class QRV_EXPORT QRVDMRuleSettings : public QRVDMMiningSettings {
  using All = QRVMiningSettings;
  using Rule = QRVRuleSettings;
  static constexpr QRVDMRange oneOfTwo{"0, 1", 0, 1};
  static constexpr QRVDMSetting minSupport{"minSupport", QRV_PERCENT, &All::ruleSettings, &Rule::minSupport};
  static constexpr QRVDMSetting minConf{"minConfidence", QRV_PERCENT, &All::ruleSettings,
                                        &Rule::minConfidence};
  static constexpr QRVDMSetting maxRuleLen{"maxRuleLength", QRV_NOT_NEGATIVE, &All::ruleSettings,
                                           &Rule::maxRuleLength};
  static constexpr QRVDMSetting constrType{"type", oneOfTwo, &All::ruleSettings, &Rule::itemConstraints,
                                           &QRVItemConstraints::type};

public:
  using QRVDMMiningSettings::QRVDMMiningSettings;

  short setMinSupport(std::optional<double> percent) { return set(__func__, minSupport, percent); }
  std::optional<double> getMinSupport() const { return minSupport.in(settings()).get(); }
  short setMinConf(std::optional<double> percent) { return set(__func__, minConf, percent); }
  std::optional<double> getMinConf() const { return minConf.in(settings()).get(); }
  short setMaxRuleLen(std::optional<int32_t> items) { return set(__func__, maxRuleLen, items); }
  std::optional<int32_t> getMaxRuleLen() const { return maxRuleLen.in(settings()).get(); }

  // The field that tells which records belong together, and the one that has the items.
  short setGroup(const Text &field) { return setUsageType(__func__, field, QRVFieldUsageEntry::GROUP); }
  Text getGroup() const { return getUsageType(QRVFieldUsageEntry::GROUP); }
  short setItemFld(const Text &field) { return setUsageType(__func__, field, QRVFieldUsageEntry::ITEM); }
  Text getItemFld() const { return getUsageType(QRVFieldUsageEntry::ITEM); }

  // Rules have to have one of these items (type 0), or none of them (1).
  short setConstrType(std::optional<int32_t> type);
  std::optional<int32_t> getConstrType() const;  // nothing without constraints
  short addItem(const QRVString &item);
  short remItem(const QRVString &item);
  int32_t getNOItem() const { return int32_t(getConstraints().item.get().size()); }
  Text getItem(int32_t position) const;  // the first is 1

private:
  const QRVItemConstraints &getConstraints() const {
    return settings().ruleSettings.get().itemConstraints.get();
  }
  QRVItemConstraints &openConstraints() {
    return openMiningSettings().ruleSettings.open().itemConstraints.open();
  }
};
