#include "QRVDMRuleSettings.h"

#include "QRVMessages.h"

// Without a type and without an item there are no constraints: the element is taken out of the document.
short QRVDMRuleSettings::setConstrType(std::optional<int32_t> type) {
  if (set(__func__, constrType, type) < 0) return QRV_ERROR;
  if (!type && getNOItem() == 0) openMiningSettings().ruleSettings.open().itemConstraints.reset();
  return 0;
}

std::optional<int32_t> QRVDMRuleSettings::getConstrType() const {
  if (!settings().ruleSettings.get().itemConstraints.contains()) return std::nullopt;
  return getConstraints().type.get();
}

short QRVDMRuleSettings::addItem(const QRVString &item) {
  if (beginChange() < 0) return QRV_ERROR;
  auto &items = openConstraints().item;
  if (!items.find(item)) items.add().name.set(item);
  return 0;
}

// The type stays after the last item is gone, and holds for the next one.
short QRVDMRuleSettings::remItem(const QRVString &item) {
  if (beginChange() < 0) return QRV_ERROR;
  const QRVItem *found = getConstraints().item.find(item);
  if (!found) return refuse(msg::noElementWithName, {"Item", item, __func__});
  openConstraints().item.erase(found);
  return 0;
}

QRVDMRuleSettings::Text QRVDMRuleSettings::getItem(int32_t position) const {
  if (parsedCheck() < 0) return std::nullopt;
  if (position < 1 || position > getNOItem())
    return refuseAnswer(msg::valueNotAllowed,
                        {"position", "1.." + QRVString::fromInt(getNOItem()), __func__});
  return getConstraints().item.get(position - 1).name.get();
}
