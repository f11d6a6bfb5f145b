/*
 * Runs the segmentation with the limits of the task, which fills the clustering result in the
 * parameters, and then makes the model from that result.
 */
#include "qrvDemogrClusterBuild.h"

#include "QRVSSegmentationModel.h"

short qrvDemogrClusterBuild(QRVDemoClusteringParameters &parameters, std::unique_ptr<QRVHeadedModel> &model) {
  QRVDClusteringResult &result = parameters.ivClusteringResult;
  const short rc = QRVSSegmentationModel(*parameters.ivDataCursor, parameters.ivFields,
                                         {.maxNbOfSegments = parameters.ivMaxNumberOfClusters,
                                          .similarityThreshold = parameters.ivSimilarityThreshold,
                                          .desiredExecTime = parameters.ivDesiredExecutionTime,
                                          .minPercData = parameters.ivMinPercentData},
                                         result)
                       .build();
  // Only a negative status ends here; after any other the caller gets 0 if there is a model.
  if (rc < 0) return rc;
  model = QRVHeadedModel::fromResult(result);
  // A result that yields no model leaves the caller's pointer empty and counts as an error.
  return model ? 0 : QRV_ERROR;
}
