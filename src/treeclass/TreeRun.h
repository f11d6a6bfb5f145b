// The steps that a build and a test have in common. Both begin with a classifier for their task, and end with
// a model; in between the one grows its tree and the other reads it. A negative status has been raised.
#pragma once

#include "QRVHeadedModel.h"
#include "QRVTreeClassifParameters.h"
#include "TreeClassifier.h"

void traceStep(const char *step);

// Starts the progress anew, and sets the kernel by the task and the environment.
QRV_EXPORT short modelingInit(QRVTreeClassifParameters &parameters, TreeGlobal &global);
// The beginning of a run: a classifier with such settings, and with the features of the task's data.
short newClassifier(QRVTreeClassifParameters &parameters, bool useValidationData,
                    std::unique_ptr<TreeClassifier> &classifier);
// The end of a run: the classifier, which has its tree, classifies the data and goes over to the task's
// result, of which the model is made.
short classifyIntoModel(std::unique_ptr<TreeClassifier> classifier, bool update,
                        std::unique_ptr<QRVHeadedModel> &model);
