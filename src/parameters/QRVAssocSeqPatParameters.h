// The parameters of a search for association rules. The rows that have the same value in the group field are a
// transaction, and the values of the item field are its items; the cursor delivers them group by group.
#pragma once

#include "QRVDAssociationResult.h"
#include "QRVDItemConstraints.h"
#include "QRVDTaxonomyPath.h"
#include "QRVMiningParameters.h"

class QRV_EXPORT QRVAssocSeqPatParameters final : public QRVMiningParameters {
public:
  // The task is a "DataMining" text in the code page of the call. A negative rc has been raised; the object
  // can only be destroyed then. The database outlives it.
  QRVAssocSeqPatParameters(short &rc, const QRVString &task, QRVHRXDatabaseDescrCS &database);
  short checkParameters() override;

  bool taxonomyPresent() const { return !ivTaxonomyPaths.empty(); }
  bool nameMappingsPresent() const { return !ivItemNameMappings.empty(); }

  const QRVCategoricalField *ivGroupField = nullptr, *ivItemField = nullptr;  // of the training cursor

  // The items are level 0 of the taxonomy; path i leads from level i to level i + 1.
  std::vector<std::unique_ptr<QRVDTaxonomyPath>> ivTaxonomyPaths;
  struct LevelNames {
    const QRVDNameMapping *mapping;
    int32_t level;  // the first that uses it
  };
  std::vector<LevelNames> ivItemNameMappings;

  double ivMinSupport = 0;     // percent of the transactions; 0: the data decides
  double ivMinConfidence = 0;  // percent; 0: the engine's default
  long ivMaxRuleLength = 0;    // items of body and head; 0: the engine's default
  std::optional<QRVDItemConstraints> ivItemConstraints;

  QRVDAssociationResult ivAssociationResult;

private:
  short readParameterXML(Task &task) override;
  short readItemAndGroup(const Task &task);
  short readTaxonomy(const QRVTaskElement &logicalDataSpec);
  short readTaxonomyPaths(const QRVTaskElement &taxonomy, const QRVString &name);
  std::unique_ptr<QRVDTaxonomyPath> newTaxonomyPathXML(const QRVTaskElement &categoryMap, int32_t position);
  short readItemConstraints(const QRVTaskElement &constraints);
};
