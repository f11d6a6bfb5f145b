// The elements that say how to mine: what each field is for, and the parameters of the three mining functions.
// The engines check the ranges of numbers; the document takes any.
#pragma once

#include "QRVMiningData.h"

// ---- Matrices of categories ----------------------------------------------------------------------------------

// The names of the categories, with white space between them.
struct QRV_EXPORT QRVMiningCategories : QRVXMLElementOf<ID_MiningCategories> {
  Text catNames{this, CONTENT, REQUIRED};
};

// The weight of a pair of categories, which are known by their places among the names, from 0.
struct QRV_EXPORT QRVMatCell : QRVXMLElementOf<ID_MatCell> {
  Whole col{this, "col", REQUIRED};
  Whole row{this, "row", REQUIRED};
  Real weight{this, CONTENT, REQUIRED};
};

// The defaults are for the pairs that have no cell.
struct QRV_EXPORT QRVCMatrix : QRVXMLElementOf<ID_Matrix> {
  enum Kind { SYMMETRIC, DIAGONAL, ANY };
  Real diagDefault{this, "diagDefault"};
  Word kind{this, "kind", "symmetric diagonal any", otherwise(ANY)};
  Real offDiagDefault{this, "offDiagDefault"};
  List<QRVMatCell> matCell{this};
};

// A table with a pair of categories and its weight in each row.
struct QRV_EXPORT QRVCategoryTable : QRVXMLElementOf<ID_CategoryTable> {
  Text actualValueCol{this, "actualValueCol", REQUIRED};
  Text predictedValueCol{this, "predictedValueCol", REQUIRED};
  Text tableName{this, "tableName", REQUIRED};
  Text weightCol{this, "weightCol", REQUIRED};
};

// What it costs to take one category for another, or how similar two are: as a matrix or in a table.
struct QRV_EXPORT QRVCategoryMatrix : QRVXMLElementOf<ID_CategoryMatrix> {
  Text name{this, "name", REQUIRED | REFERABLE};
  Child<QRVMiningCategories> miningCategories{this};
  Child<QRVCMatrix> matrix{this};
  Child<QRVCategoryTable> categoryTable{this};

  bool hasValidChoice() const override {
    return (miningCategories.contains() && matrix.contains()) != categoryTable.contains();
  }
};

// ---- Association rules ---------------------------------------------------------------------------------------

struct QRV_EXPORT QRVItem : QRVXMLElementOf<ID_Item> {
  Text name{this, "name", REQUIRED};
};

struct QRV_EXPORT QRVItemConstraints : QRVXMLElementOf<ID_ItemConstraints> {
  enum Type { INCLUDING, EXCLUDING };
  Word type{this, "type", "including excluding", otherwise(INCLUDING)};
  List<QRVItem> item{this, REQUIRED};
};

struct QRV_EXPORT QRVRuleSettings : QRVXMLElementOf<ID_RuleSettings> {
  Whole maxRuleLength{this, "maxRuleLength"};
  Real minConfidence{this, "minConfidence"};  // percent
  Real minSupport{this, "minSupport"};        // percent
  Child<QRVItemConstraints> itemConstraints{this};
};

// ---- Classification ------------------------------------------------------------------------------------------

struct QRV_EXPORT QRVTreeClasSettings : QRVXMLElementOf<ID_TreeClasSettings> {
  Real maxPurity{this, "maxPurity"};  // percent
  Whole maxTreeDepth{this, "maxTreeDepth"};
  Whole minRecords{this, "minRecords"};
};

struct QRV_EXPORT QRVClasSettings : QRVXMLElementOf<ID_ClasSettings> {
  Text costMatrix{this, "costMatrix", refersTo(ID_CategoryMatrix)};
  Real costRate{this, "costRate"};  // percent
  Child<QRVTreeClasSettings> treeClasSettings{this};
};

// ---- Clustering ----------------------------------------------------------------------------------------------

struct QRV_EXPORT QRVDemClusSettings : QRVXMLElementOf<ID_DemClusSettings> {
  Real similarityThreshold{this, "similarityThreshold"};
};

struct QRV_EXPORT QRVClusSettings : QRVXMLElementOf<ID_ClusSettings> {
  Whole maxNumberOfClusters{this, "maxNumberOfClusters"};
  Child<QRVDemClusSettings> demClusSettings{this};
};

// ---- Fields --------------------------------------------------------------------------------------------------

struct QRV_EXPORT QRVFieldUsageDemClus : QRVXMLElementOf<ID_FieldUsageDemClus> {
  enum ValueWeighting { LOG, PROB, COMP_LOG, COMP_PROB };
  Word valueWeighting{this, "valueWeighting", "log prob compLog compProb"};
};

// The matrix is for a categorical field, the scale for a numerical one.
struct QRV_EXPORT QRVFieldUsageClus : QRVXMLElementOf<ID_FieldUsageClus> {
  Text similarityMatrix{this, "similarityMatrix", refersTo(ID_CategoryMatrix)};
  Real similarityScale{this, "similarityScale"};
  Child<QRVFieldUsageDemClus> fieldUsageDemClus{this};

  bool saysNothing() const {
    return !similarityMatrix.contains() && !similarityScale.contains() &&
           !fieldUsageDemClus.get().valueWeighting.contains();
  }
};

struct QRV_EXPORT QRVFieldUsageEntry : QRVXMLElementOf<ID_FieldUsageEntry> {
  enum OutlierTreatment { AS_IS, AS_MISSING, AS_EXTREME };
  enum UsageType { ACTIVE, SUPPLEMENTARY, ITEM, TARGET, GROUP };
  Text field{this, "field", REQUIRED | refersTo(ID_MiningField)};
  Word outlierTreatment{this, "outlierTreatment", "asIs asMissing asExtreme"};
  Word usageType{this, "usageType", "active supplementary item target group"};
  Real weight{this, "weight"};
  Child<QRVFieldUsageClus> fieldUsageClus{this};

  bool saysNothing() const {  // but the name of its field
    return !outlierTreatment.contains() && !usageType.contains() && !weight.contains() &&
           fieldUsageClus.get().saysNothing();
  }
};

// ---- All of them ---------------------------------------------------------------------------------------------

struct QRV_EXPORT QRVMiningSettings : QRVXMLElementOf<ID_MiningSettings> {
  Text name{this, "name"};
  Whole desiredExecutionTime{this, "desiredExecutionTime"};  // minutes
  Real minPercentData{this, "minPercentData"};
  Text powerOptions{this, "powerOptions"};
  Child<QRVLogicalDataSpec> logicalDataSpec{this, REQUIRED};
  List<QRVCategoryMatrix> categoryMatrix{this};
  Child<QRVRuleSettings> ruleSettings{this};
  Child<QRVClasSettings> clasSettings{this};
  Child<QRVClusSettings> clusSettings{this};
  List<QRVFieldUsageEntry> fieldUsageEntry{this};

  // The settings are those of one mining function; all three together are accepted too.
  bool hasValidChoice() const override {
    const int nbFunctions = ruleSettings.contains() + clasSettings.contains() + clusSettings.contains();
    return nbFunctions == 1 || nbFunctions == 3;
  }
};
