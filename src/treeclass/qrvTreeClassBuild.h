// The entry of the tree kernel for a build.
#pragma once

#include "QRVHeadedModel.h"
#include "QRVTreeClassifParameters.h"

// Builds a tree for a task whose parameters have been checked, and tests it with its validation data, if any.
// The model is made only on success; a negative status has been raised. The thread must have called QRVMsg::init.
QRV_EXPORT short qrvTreeClassBuild(QRVTreeClassifParameters &parameters,
                                   std::unique_ptr<QRVHeadedModel> &model);
