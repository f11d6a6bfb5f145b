#include "QRVDMRuleSettings.h"

short QRVDMRuleSettings::setConstrType(std::optional<int32_t> type) {
  const short rc = set(__func__, constrType, type);
  if (!type) removeConstraintsWithoutItem();
  return rc;
}

std::optional<int32_t> QRVDMRuleSettings::getConstrType() const {
  if (!getMiningSettings().ruleSettings.get().itemConstraints.contains()) return std::nullopt;
  return getConstraints().type.get();
}

short QRVDMRuleSettings::addItem(const QRVString &item) {
  auto &items = openConstraints().item;
  if (!items.find(item)) items.add().name.set(item);
  return 0;
}

short QRVDMRuleSettings::remItem(const QRVString &item) {
  const QRVItem *found = getConstraints().item.find(item);
  if (!found) return refuse(1234, {"Item", item, __func__});
  openConstraints().item.erase(found);
  removeConstraintsWithoutItem();
  return 0;
}

QRVDMRuleSettings::Text QRVDMRuleSettings::getItem(int32_t position) const {
  if (position >= 1 && position <= getNOItem()) return getConstraints().item.get(position - 1).name.get();
  refuse(1236, {"position", "1.." + QRVString::fromInt(getNOItem()), __func__});
  return std::nullopt;
}

// No task runs on constraints without an item. They end with the last one, or when their type is taken back.
void QRVDMRuleSettings::removeConstraintsWithoutItem() {
  if (!getConstraints().item.contains()) openMiningSettings().ruleSettings.open().itemConstraints.reset();
}
