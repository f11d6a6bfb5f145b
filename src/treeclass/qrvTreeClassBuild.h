// The entry of the tree kernel for a build, and the steps that a test has in common with it. A negative status
// has been raised, and leaves no model.
#pragma once

#include "QRVHeadedModel.h"
#include "QRVTreeClassifParameters.h"
#include "TreeClassifier.h"

// Builds a tree for a task whose parameters have been checked, and tests it with its validation data, if any.
QRV_EXPORT short qrvTreeClassBuild(QRVTreeClassifParameters &parameters,
                                   std::unique_ptr<QRVHeadedModel> &model);

void traceStep(const char *step);
// Starts the progress anew, and sets the kernel by the task and the environment.
QRV_EXPORT short modelingInit(QRVTreeClassifParameters &parameters, TreeGlobal &global);
// The end of a run: the classifier, which has its tree, classifies the data and goes over to the task's result,
// of which the model is made.
short classifyIntoModel(std::unique_ptr<TreeClassifier> classifier, bool update,
                        std::unique_ptr<QRVHeadedModel> &model);
