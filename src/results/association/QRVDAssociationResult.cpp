#include "QRVDAssociationResult.h"

#include "QRVDDictionaryXML.h"

QRVDAssociationResult::QRVDAssociationResult() : QRVDResult(QRV_ASSOCIATION_RULES) {
  setVersionNumber(cvApplicationVersion);
}

void QRVDAssociationResult::setFields(const QRVField &itemField, const QRVField &groupField) {
  ivDiscreteFields = {{&itemField, QRV_ACTIVE}, {&groupField, QRV_TRANSACTION}};
}

void QRVDAssociationResult::importItems(std::vector<QRVString> items, std::vector<QRVString> mappedItems) {
  ivItems = std::move(items);
  ivMappedItems = std::move(mappedItems);
}

double QRVDAssociationResult::getItemWeight(size_t item) const {
  if (!ivItemWeights) return 1;
  return item < ivItemWeights->size() ? (*ivItemWeights)[item] : 0;
}

QRVDKeyFigures QRVDAssociationResult::getKeyFigures() const {
  return {.numberOfRules = static_cast<int32_t>(ivRules.size())};
}

// ---- The document -----------------------------------------------------------------------------------------
//
//   <AssociationModel numberOfTransactions="10" ...>
//    <MiningSchema/>
//    <Item id="0" value="beer"/> ...
//    <Itemset id="0" support="0.3" numberOfItems="1"><ItemRef itemRef="0"/></Itemset> ...
//    <AssociationRule antecedent="0" consequent="4" support="0.3" confidence="1"/> ...

short QRVDAssociationResult::saveResults(QRVUXMLostream &out) const {
  return writeDocument(out, {.applicationVersion = getVersionNumber(), .withValues = false});
}

short QRVDAssociationResult::writeModelElement(QRVUXMLostream &out) const {
  out.startElem("AssociationModel");
  if (!getName().isEmpty()) out.writeAttr("modelName", getName().view());
  out.writeAttr("functionName", "associationRules");
  out.writeAttr("algorithmName", "apriori");
  out.writeAttr("numberOfTransactions", ivNbOfTransactions);
  if (ivMaxItemsPerTrans >= 0) out.writeAttr("maxNumberOfItemsPerTA", ivMaxItemsPerTrans);
  if (ivAvgItemsPerTrans >= 0) out.writeAttr("avgNumberOfItemsPerTA", ivAvgItemsPerTrans);
  out.writeAttr("minimumSupport", ivMinSupport);
  out.writeAttr("minimumConfidence", ivMinConfidence);
  if (ivMaxItemsetLength >= 0) out.writeAttr("lengthLimit", ivMaxItemsetLength);
  out.writeAttr("numberOfItems", ivNumberOfItemsInDb);
  out.writeAttr("numberOfItemsets", ivItemsets.size());
  out.writeAttr("numberOfRules", ivRules.size());
  writeMiningSchema(out);
  if (const short rc = saveItemsXML(out); rc < 0) return rc;
  saveItemsetsXML(out);
  saveRulesXML(out);
  out.endElem("AssociationModel");
  return 0;
}

double QRVDAssociationResult::supportOf(int32_t count) const {
  return ivNbOfTransactions > 0 ? static_cast<double>(count) / ivNbOfTransactions : 0;
}

short QRVDAssociationResult::saveItemsXML(QRVUXMLostream &out) const {
  for (size_t id = 0; id < ivItems.size(); ++id) {
    if (ivItems[id].isEmpty()) continue;
    short rc = qrvCheckTextXML(ivItems[id], true);
    if (rc >= 0 && id < ivMappedItems.size()) rc = qrvCheckTextXML(ivMappedItems[id], true);
    if (rc < 0) return rc;
    out.startElem("Item");
    out.writeAttr("id", id);
    out.writeAttr("value", ivItems[id].view());
    if (id < ivMappedItems.size() && !ivMappedItems[id].isEmpty() && ivMappedItems[id] != ivItems[id])
      out.writeAttr("mappedValue", ivMappedItems[id].view());
    if (ivItemWeights) out.writeAttr("weight", getItemWeight(id));
    out.endElem("Item");
  }
  return 0;
}

// These two lists may have millions of elements: nothing more goes into a stream that has failed.
void QRVDAssociationResult::saveItemsetsXML(QRVUXMLostream &out) const {
  for (size_t id = 0; id < ivItemsets.size() && !out.hasFailed(); ++id) {
    const QRVDAssocItemset &itemset = ivItemsets[id];
    out.startElem("Itemset");
    out.writeAttr("id", id);
    out.writeAttr("support", supportOf(itemset.ivSupport));
    out.writeAttr("numberOfItems", itemset.ivItems.size());
    for (const int32_t item : itemset.ivItems) {
      out.startElem("ItemRef");
      out.writeAttr("itemRef", item);
      out.endElem("ItemRef");
    }
    out.endElem("Itemset");
  }
}

void QRVDAssociationResult::saveRulesXML(QRVUXMLostream &out) const {
  for (const QRVDAssocRule &rule : ivRules) {
    if (out.hasFailed()) return;
    out.startElem("AssociationRule");
    out.writeAttr("antecedent", rule.ivAntecedent);
    out.writeAttr("consequent", rule.ivConsequent);
    out.writeAttr("support", supportOf(rule.ivSupportCount));
    out.writeAttr("confidence", rule.ivConfidence);
    out.endElem("AssociationRule");
  }
}
