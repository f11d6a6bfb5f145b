// The kinds of mining results and of the models made from them, and what a model uses a field for.
// The numbers stand in stored models and in text result files and never change.
#pragma once

#include <cstdint>

// Most kinds have variants, under the numbers that follow theirs: ask with the functions below.
enum QRV_ResultType : int32_t {
  QRV_NO_RESULT = 0,
  QRV_ASSOCIATION_RULES = 1,
  QRV_TREE_CLASSIFICATION = 4,
  QRV_TREE_CLASSIFICATION_TEST = 5,
  QRV_NEURAL_CLASSIFICATION = 7,
  QRV_DEMOGRAPHIC_CLUSTERING = 10,
  QRV_NEURAL_CLUSTERING = 13,
  QRV_RBF_PREDICTION = 16,
  QRV_NEURAL_PREDICTION = 18,
  QRV_QUANTILE_STATISTICS = 20,
  QRV_LINEAR_REGRESSION = 24,
  QRV_DATA_SAMPLE = 27,
  QRV_QUANTILE_STATISTICS_VARIANT = 29,
  QRV_POLYNOMIAL_REGRESSION = 30,
  QRV_LOGISTIC_REGRESSION = 31,
};

constexpr bool qrvIsAssociation(QRV_ResultType type) {
  return type == QRV_ASSOCIATION_RULES;
}
constexpr bool qrvIsTree(QRV_ResultType type) {
  return type >= QRV_TREE_CLASSIFICATION && type < QRV_NEURAL_CLASSIFICATION;
}
constexpr bool qrvIsNeuralClassification(QRV_ResultType type) {
  return type >= QRV_NEURAL_CLASSIFICATION && type < QRV_DEMOGRAPHIC_CLUSTERING;
}
constexpr bool qrvIsClassification(QRV_ResultType type) {
  return qrvIsTree(type) || qrvIsNeuralClassification(type);
}
constexpr bool qrvIsDemographic(QRV_ResultType type) {
  return type >= QRV_DEMOGRAPHIC_CLUSTERING && type < QRV_NEURAL_CLUSTERING;
}
constexpr bool qrvIsNeuralClustering(QRV_ResultType type) {
  return type >= QRV_NEURAL_CLUSTERING && type < QRV_RBF_PREDICTION;
}
constexpr bool qrvIsClustering(QRV_ResultType type) {
  return qrvIsDemographic(type) || qrvIsNeuralClustering(type);
}
constexpr bool qrvIsNeuralPrediction(QRV_ResultType type) {
  return type >= QRV_NEURAL_PREDICTION && type < QRV_QUANTILE_STATISTICS;
}
constexpr bool qrvIsPrediction(QRV_ResultType type) {
  return type >= QRV_RBF_PREDICTION && type < QRV_QUANTILE_STATISTICS;
}
constexpr bool qrvIsQuantileStatistics(QRV_ResultType type) {
  return type == QRV_QUANTILE_STATISTICS || type == QRV_QUANTILE_STATISTICS_VARIANT;
}

// Also called the field's indicator. Numbers above 0 are active too: a prediction numbers its inputs so.
enum QRV_FieldUsage : int32_t {
  QRV_ACTIVE = 0,
  QRV_SUPPLEMENTARY = -1,    // only described, not mined
  QRV_PREDICTED = -2,        // the target of a prediction
  QRV_GROUP = -3,            // holds the records of a group together
  QRV_PREDICTED_CLASS = -4,  // the target of a classification
  QRV_TRANSACTION = -5,      // the group field of association rules, for which PMML has no word
};

constexpr bool qrvIsActive(QRV_FieldUsage usage) {
  return usage >= QRV_ACTIVE;
}
constexpr bool qrvIsPredicted(QRV_FieldUsage usage) {
  return usage == QRV_PREDICTED || usage == QRV_PREDICTED_CLASS;
}
