// A prediction of a field by radial basis functions or a neural net. The records are divided into a tree of
// regions, each with a function around its centre; quantile regions divide them by the predicted value.
//
// No engine of the system builds one: it is read from and written to documents and text result files.
#pragma once

#include "QRVArray.h"
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDUseMode.h"

class QRVDOMDocument;

// The numbers stand in text result files.
enum QRV_RegionType : int32_t {
  QRV_NO_REGION_TYPE = 0,
  QRV_BRANCH_REGION = 1,
  QRV_CONSTANT_REGION = 2,
  QRV_LEAF_REGION = 3,
  QRV_QUANTILE_REGION = 4,
};

// How good the prediction is: for all records, or for those of a region.
class QRVDPredictionQuality {
public:
  struct Errors {
    double rootMeanSquared = 0, average = 0, maximum = 0, normalized = 0;
    bool operator==(const Errors &) const = default;
  };
  const Errors &getErrors() const { return *ivErrors; }
  void setErrors(const Errors &errors) { ivErrors.set(errors); }
  double getRootMeanSquaredError() const { return getErrors().rootMeanSquared; }
  double getAvgError() const { return getErrors().average; }
  double getMaxError() const { return getErrors().maximum; }
  double getNormalizedError() const { return getErrors().normalized; }

  // The accuracy is the score.
  double getAccuracy() const { return *ivAccuracy; }
  void setAccuracy(double accuracy) { ivAccuracy.set(accuracy); }
  double getScore() const { return *ivAccuracy; }
  void setScore(double score) { ivAccuracy.set(score); }

protected:
  QRVDToldValue<Errors> ivErrors;
  QRVDToldValue<double> ivAccuracy;
};

struct QRVDRegion : QRVDBasicPartition, QRVDPredictionQuality {
  explicit QRVDRegion(QRVDBasicPartition members = {}, QRV_RegionType regionType = QRV_NO_REGION_TYPE)
      : QRVDBasicPartition(std::move(members)), type(regionType) {}

  QRV_RegionType type;
  QRVString parentName;  // empty for the root
  double weight = 1;
  std::vector<double> centerCoordinates, variances, coVariances;
};

class QRV_EXPORT QRVDPredictionResult : public QRVDBasicDescrStatsResult, public QRVDPredictionQuality {
public:
  QRVDPredictionResult() : QRVDBasicDescrStatsResult(QRV_RBF_PREDICTION) {}
  QRVDPredictionResult(short &rc, const QRVString &name, const QRVString &resultFile, QRV_UseMode useMode);
  // These read a text result file; only the first also what follows the sections.
  QRVDPredictionResult(short &rc, const QRVString &resultFile);
  QRVDPredictionResult(short &rc, const QRVString &resultFile, std::ifstream &in);  // opens the stream
  QRVDPredictionResult(short &rc, std::istream &in, const QRVString &resultFile);
  void resetMembers() override;

  // ---- Regions: they are the partitions -------------------------------------------------------------------
  using Regions = std::vector<const QRVDRegion *>;
  short addRegion(QRVDRegion region);  // after initialize
  Regions getRegions() const;
  Regions getQuantileRegions() const;
  // The regions that are not divided further; without any region but those of quantiles, these.
  std::vector<const QRVDBasicPartition *> getDisjointPartitions() const override;

  // ---- The predicted field --------------------------------------------------------------------------------
  // The name is kept even when no field has it, which is an error; an empty one only takes the old one away.
  short setPredictedFieldName(const QRVString &name);
  QRVString getPredictedFieldName() const;  // else that of the field with this usage; empty for none
  double getMeanOfPredictedField() const { return *ivMeanOfPredictedField; }
  void setMeanOfPredictedField(double mean) { ivMeanOfPredictedField.set(mean); }
  // Of a categorical predicted field, only the first values are predicted, this many. A document names them.
  long getNbOfPredictedValues() const { return *ivNbOfPredictedValues; }
  void setNbOfPredictedValues(long count) { ivNbOfPredictedValues.set(count); }
  const std::vector<QRVString> &getPredictedValues() const { return ivPredictedValues; }
  void setPredictedValues(std::vector<QRVString> values) { ivPredictedValues = std::move(values); }

  using Numbers = std::optional<std::vector<double>>;
  const Numbers &getQuantileLabels() const { return ivQuantileLabels; }
  void setQuantileLabels(Numbers labels) { ivQuantileLabels = std::move(labels); }
  const Numbers &getQuantiles() const { return ivQuantiles; }
  void setQuantiles(Numbers quantiles) { ivQuantiles = std::move(quantiles); }
  const Numbers &getOriginalQuantiles() const { return ivOriginalQuantiles; }
  void setOriginalQuantiles(Numbers quantiles) { ivOriginalQuantiles = std::move(quantiles); }

  // ---- The run --------------------------------------------------------------------------------------------
  QRV_UseMode getUseMode() const { return *ivUseMode; }
  void setUseMode(QRV_UseMode useMode) { ivUseMode.set(useMode); }
  long getNbOfPasses() const { return *ivNbOfPasses; }
  void setNbOfPasses(long passes) { ivNbOfPasses.set(passes); }

  // ---- PMML (QRVDPredictionResultXML.cpp) -----------------------------------------------------------------
  // QRVDReadXML.h tells the rules of the readers.
  using QRVDBasicDescrStatsResult::loadResults;
  using QRVDBasicDescrStatsResult::saveResults;
  short saveResults(QRVUXMLostream &out) const override;
  short saveResultsXMLFile(const QRVString &fileName) const;
  short loadResults(const QRVDMemData &data, const QRVLangContext *context) override {
    return loadResultXML(data, context);
  }
  short loadResultXML(const QRVDMemData &data, const QRVLangContext *context);

  void saveRegionsXML(QRVUXMLostream &out) const;  // all but the quantile regions
  short readRegionsXML(const QRVDOMDocument &document);
  // The quantiles are no part of the model's document: they stand where the caller puts them.
  void saveQuantilesXML(QRVUXMLostream &out) const;
  short readQuantilesXML(const QRVDOMDocument &document);  // reads nothing from one without labels

  // ---- The text form (QRVDPredictionResultText.cpp) -------------------------------------------------------
  using QRVDBasicDescrStatsResult::saveResultsV6;
  short saveResultsV6(std::ostream &out) const override;

private:
  static constexpr double cvVersion = 6.1;

  void forgetTold() override;
  void adoptPartition(QRVDBasicPartition partition) override;
  short writeModelElement(QRVUXMLostream &out) const override;
  void numberActiveFields();
  short readText(QRVDTextReader &in) override;
  short loadResultsV2up(QRVDTextReader &in, const QRVString &version);
  short readTextV1(QRVDTextReader &in);

  QRVString ivPredictedFieldName;
  QRVDToldValue<double> ivMeanOfPredictedField;
  QRVDToldValue<long> ivNbOfPredictedValues{1};
  std::vector<QRVString> ivPredictedValues;
  Numbers ivQuantileLabels, ivQuantiles, ivOriginalQuantiles;
  QRVDToldValue<QRV_UseMode> ivUseMode{QRV_BUILD_MODE};
  QRVDToldValue<long> ivNbOfPasses;

  // What a text result file holds for its maker; it is only kept.
  struct Auxiliary {
    long count1 = 0, count2 = 0;
    std::unique_ptr<QRVArray<long>> list1, list2;
    std::unique_ptr<QRVArray<double>> values;
  } ivAuxiliary;
};
