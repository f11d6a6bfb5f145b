// The entries that test a stored tree against records whose classes are known.
#pragma once

#include "QRVHeadedModel.h"

class QRVTreeClassifParameters;

// Classifies the data of a test task, or the validation data of a build, with a tree that the system wrote
// itself. The test result is the same tree with the counts of these records, their confusion matrix and their
// error rate. It is made only on success; a negative status has been raised.
QRV_EXPORT short qrvTreeClassTest(QRVTreeClassifParameters &parameters,
                                  std::unique_ptr<QRVHeadedModel> &model, QRVHeadedModel &stored);

// Replaces the training model by one whose TreeModel ends with an Extension that holds the TreeModel of the
// test result. After a failure it is as it was.
QRV_EXPORT short qrvTreeClassCombineTrainingAndTest(QRVHeadedModel &test,
                                                    std::unique_ptr<QRVHeadedModel> &training);
