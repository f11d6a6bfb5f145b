// The kinds of mining results and of the models made from them, and what a model uses a field for.
// The numbers stand in stored models and in text result files and never change.
#pragma once

#include <cstdint>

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
  QRV_LINEAR_REGRESSION = 24,
  QRV_DATA_SAMPLE = 27,
  QRV_POLYNOMIAL_REGRESSION = 30,
  QRV_LOGISTIC_REGRESSION = 31,
};

enum QRV_FieldUsage : int32_t {
  QRV_ACTIVE = 0,
  QRV_SUPPLEMENTARY = -1,    // only described, not mined
  QRV_PREDICTED = -2,        // the target of a prediction
  QRV_GROUP = -3,            // holds the records of a group together
  QRV_PREDICTED_CLASS = -4,  // the target of a classification
};
