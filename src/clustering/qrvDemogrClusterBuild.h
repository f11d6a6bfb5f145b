// The entry of the clustering engine.
#pragma once

#include "QRVDemoClusteringParameters.h"
#include "QRVHeadedModel.h"

// Builds a demographic clustering for a task whose parameters have been checked. The model is made only on
// success; a negative status has been raised. The thread must have called QRVMsg::init.
QRV_EXPORT short qrvDemogrClusterBuild(QRVDemoClusteringParameters &parameters,
                                       std::unique_ptr<QRVHeadedModel> &model);
