// The parameters of clustering, in three levels: what fields are for, what every clustering engine needs, and
// what demographic clustering needs.
#pragma once

#include "QRVMiningParameters.h"

// Active fields make the clusters; supplementary ones are only described for each cluster.
class QRV_EXPORT QRVClusPredParameters : public QRVMiningParameters {
public:
  short checkParameters() override;

protected:
  using QRVMiningParameters::QRVMiningParameters;
  short readParameterXML(Task &task) override;
};

class QRV_EXPORT QRVClusteringParameters : public QRVClusPredParameters {
public:
  short checkParameters() override;

  long ivMaxNumberOfClusters = 0;  // 0: the engine decides
  QRVDClusteringResult ivClusteringResult;

protected:
  using QRVClusPredParameters::QRVClusPredParameters;
  short readParameterXML(Task &task) override;
};

class QRV_EXPORT QRVDemoClusteringParameters final : public QRVClusteringParameters {
public:
  // The task is a "DataMining" text in the code page of the call. A negative rc has been raised; the object
  // can only be destroyed then. The database outlives it.
  QRVDemoClusteringParameters(short &rc, const QRVString &task, QRVHRXDatabaseDescrCS &database);
  short checkParameters() override;

  double ivSimilarityThreshold = 0.5;  // a record joins a cluster when this much of it is alike

private:
  short readParameterXML(Task &task) override;
};
