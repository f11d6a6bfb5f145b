// Demographic clustering: finds groups of records that are alike, and how many there are.
//
// Records vote. Two records that share a value agree about that field; values that are close agree in part. A
// record joins the segment whose members agree with it most. When in every segment more of the votes are
// against it than for it, it opens one of its own. So one pass over the data makes the segments. When the task
// has a time limit, more passes follow while they fit in and enough records still move: each puts every record
// where it fits best by then. The final pass changes nothing more: it collects the records that each finished
// segment attracts.
//
// This class is one build, from the first look at the data to the complete result. It stands on
//
//   QRVSUsualNumbers  which numbers of a field are not wrong, and how far they spread
//   QRVSActiveField   how alike the values of a field are, and what they weigh
//   QRVSSegments      the members of all segments and their votes
//   QRVSTimeBudget    whether the build will be in time
#pragma once

#include <map>

#include "QRVDClusteringResult.h"
#include "QRVSReport.h"
#include "QRVSSegments.h"
#include "QRVSTimeBudget.h"
#include "QRVSampleFilter.h"
#include "QRVStatisticsFilter.h"

struct QRVSSettings {
  long maxNbOfSegments = 0;          // 0: ten
  double similarityThreshold = 0.5;  // the part of a segment's votes that a record needs to join it
  long desiredExecTime = 0;          // minutes; 0: no limit
  double minPercData = 100;          // the least part of the data to read, however short the time
};

class QRV_EXPORT QRVSSegmentationModel {
public:
  // The fields are those of the data that the task uses; the data is not open yet. The result is empty.
  QRVSSegmentationModel(QRVDataInput &data, std::vector<QRVFieldSettings> fields,
                        const QRVSSettings &settings, QRVDClusteringResult &result);

  // Does everything, once. A negative status tells of the first failure, which has been raised.
  short build();

private:
  // ---- The steps of a build, in this order ----------------------------------------------------------------
  short start();
  short gatherStatistics();
  short findUsualNumbers();
  short convertAct2SupplFields();
  short prepareFields();
  short doSegmentation();
  short copyRestInResult();

  // ---- Preparation (QRVSSegmentationModel.cpp) ------------------------------------------------------------
  void eliminateDuplicateFields();
  short openData();
  template <class Look>
  short doPrePass(Look lookAtRecord);
  short calculateValueWeights();

  // ---- Passes (QRVSPasses.cpp) ----------------------------------------------------------------------------
  short doTrainingPasses();
  short buildOnlySegment();
  short doFinalPass();
  short doPass();
  void readRecord();
  void processOneRecord(QRVSSegments *renewed);
  void calcMinPercOfMovedRecords(std::vector<long> before, const std::vector<long> &now);
  QRVSTimeBudget::Answer calcExecTimeIsEnough(QRVSPhase phase);
  short calculateQuality();
  short reportSegments();
  void traceQuality() const;
  void writeFieldCondorcetValues() const;

  // ---- The result (QRVSResult.cpp) ------------------------------------------------------------------------
  short initResult();
  void describeActiveFields(const QRVSQuality &ofAllRecords);
  std::vector<QRVDNormalizedField> calculateCenterFields() const;
  std::vector<double> calculateCenterVector(const QRVDBasicPartition &segment) const;
  short copySegmentsInResult(QRV_ClusterUseMode useMode);

  // ---- For all of them ------------------------------------------------------------------------------------
  short reportPhase(msg::Number phase, long iteration);
  // Raises why no record came, and closes the data.
  short inputFailure();
  static short checkIsFinite(const QRVSQuality &quality);

  QRVDClusteringResult &ivResult;
  QRVSTimeBudget ivTimeBudget;
  QRVSWork ivWork;

  // Every record comes through the statistics filter, which may lie on a sample of the data.
  QRVDataInput *ivDataInput;
  std::optional<QRVInSampleFilter> ivSampleFilter;
  std::optional<QRVInStatisticsFilter> ivStatisticsFilter;

  std::map<const QRVField *, QRVSUsualNumbers::Summary> ivUsualNumbers;  // of continuous fields with others
  std::vector<QRVFieldSettings> ivFields;       // from prepareFields on in the order of the result
  std::vector<QRVSActiveField> ivActiveFields;  // likewise
  long ivMaxNbOfSegments;
  double ivSimilarityThreshold;

  std::optional<QRVSSegments> ivSegments;
  QRVSQuality ivQuality;  // of the segments after the last pass

  long ivPassNumber = 0;
  bool ivFinalPass = false;
  double ivProgress = 0;    // as it was last reported
  double ivMovedShare = 1;  // of the records, in the last pass
  long ivUnscorableRecords = 0;
  QRVSSegments::Record ivRecord;  // the current one
};
