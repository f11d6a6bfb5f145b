// The entry of the engine for association rules. Apriori.h tells how it searches.
#pragma once

#include "QRVAssocSeqPatParameters.h"
#include "QRVHeadedModel.h"

// Builds the rules for a task whose parameters have been checked. The model is made only on success; a
// negative status has been raised, unless the thread has no messaging, without which no build runs.
QRV_EXPORT short qrvAssocBuild(QRVAssocSeqPatParameters &parameters, std::unique_ptr<QRVHeadedModel> &model);
