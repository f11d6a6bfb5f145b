// What a search for association rules finds: items, the itemsets that are frequent, and rules between these.
// Each list refers to the one before it by positions, which are also the ids in the document.
//
// It is written as an AssociationModel, and never read back.
#pragma once

#include "QRVDAssocItemset.h"
#include "QRVDResult.h"

class QRV_EXPORT QRVDAssociationResult : public QRVDResult {
public:
  QRVDAssociationResult();
  void setFields(const QRVField &itemField, const QRVField &groupField);

  // Each list replaces the earlier one. A caller that needs its list no longer moves it in.
  // An item has a display name when that is not empty, and not its value.
  void importItems(std::vector<QRVString> items, std::vector<QRVString> mappedItems = {});
  void importItemWeights(std::optional<std::vector<double>> weights) { ivItemWeights = std::move(weights); }
  void importItemsets(std::vector<QRVDAssocItemset> itemsets) { ivItemsets = std::move(itemsets); }
  void importRules(std::vector<QRVDAssocRule> rules) { ivRules = std::move(rules); }

  const std::vector<QRVString> &getItems() const { return ivItems; }
  const std::vector<QRVString> &getMappedItems() const { return ivMappedItems; }
  const std::optional<std::vector<double>> &getItemWeights() const { return ivItemWeights; }
  double getItemWeight(size_t item) const;  // 1 without weights, 0 behind their end
  const std::vector<QRVDAssocItemset> &getItemsets() const { return ivItemsets; }
  const std::vector<QRVDAssocRule> &getRules() const { return ivRules; }

  QRVDKeyFigures getKeyFigures() const override;
  short saveResults(QRVUXMLostream &out) const override;
  // Text result files have nothing for rules: these read nothing, and leave the result as it is.
  using QRVDResult::loadResults;
  short loadResults(std::istream &) { return 0; }
  short loadResultsV6(std::istream &) { return 0; }

  // ---- The data and the settings. What is negative is not known, or no limit ------------------------------
  int32_t ivNbOfTransactions = 0;
  int32_t ivNumberOfItemsInDb = 0;  // also those that are in no itemset, but no categories
  int32_t ivMaxItemsPerTrans = -1;
  double ivAvgItemsPerTrans = -1;
  double ivMinSupport = 0, ivMinConfidence = 0;  // fractions
  int32_t ivMaxItemsetLength = -1;

private:
  short writeModelElement(QRVUXMLostream &out) const override;
  short saveItemsXML(QRVUXMLostream &out) const;
  void saveItemsetsXML(QRVUXMLostream &out) const;
  void saveRulesXML(QRVUXMLostream &out) const;
  double supportOf(int32_t count) const;

  std::vector<QRVString> ivItems, ivMappedItems;
  std::optional<std::vector<double>> ivItemWeights;
  std::vector<QRVDAssocItemset> ivItemsets;
  std::vector<QRVDAssocRule> ivRules;
};
