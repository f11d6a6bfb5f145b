// A prediction in a text result file, behind the common header:
//
//   QRV-PREDICTION-RESULTS 6.1
//   ...                        the statistics section; its partitions are the regions
//   0 1.5 1 4 0.25 3 1         the use mode, the four errors, the passes, the number of predicted values
//   0 0 HOUR                   two auxiliary counts, the predicted field if it is named
//   12.875                     not in version 2.0: the mean of that field
//   -1                         three auxiliary lists
//   ...
//   quantiles                  not in version 2.0, nor are the next three lists:
//   2 0 25 75                  labels, quantiles, original quantiles
//   ...
//   3 1 0.9 1.5 1 4 0.25 1     each region: type, weight, accuracy, the four errors, its parent,
//   2 0 0.5 0.25               centre, covariances, variances
//   ...
//
// In older files the line of the errors ends before the number of predicted values, or already behind the
// errors; then all is missing up to the quantiles.
//
// Version 1.0 has no common header. Its keyword is followed by a clustering of version 1, whose scores are the
// accuracies of the regions, and then for each region by type, weight, parent and the three lists.
#include "QRVDClusteringResult.h"
#include "QRVDMessages.h"
#include "QRVDPredictionResult.h"
#include "QRVDResultFile.h"
#include "QRVDTextStream.h"

namespace {

constexpr const char *cvKeyword = "QRV-PREDICTION-RESULTS";

void writeErrors(QRVDTextWriter &out, const QRVDPredictionQuality::Errors &errors) {
  out << errors.rootMeanSquared << ' ' << errors.average << ' ' << errors.maximum << ' ' << errors.normalized
      << ' ';
}

QRVDPredictionQuality::Errors readErrors(QRVDTextReader &in) {
  return {in.real(), in.real(), in.real(), in.real()};
}

}  // namespace

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDPredictionResult::saveResultsV6(std::ostream &stream) const {
  QRVDTextWriter out(stream);
  stream.precision(cvQRVFullPrecision);
  writeCommonHeader(stream);
  out << cvKeyword << " 6.1\n";
  writeStatistics(out, getAccuracy(), cvVersion);

  out << getUseMode() << ' ';
  writeErrors(out, getErrors());
  out << getNbOfPasses() << ' ' << getNbOfPredictedValues() << '\n';
  out << ivAuxiliary.count1 << ' ' << ivAuxiliary.count2 << (ivPredictedFieldName.isEmpty() ? "" : " ");
  out.line(ivPredictedFieldName);
  out << getMeanOfPredictedField() << '\n';
  QRVArrayIO<long>::saveNumeric(stream, ivAuxiliary.list1.get());
  QRVArrayIO<long>::saveNumeric(stream, ivAuxiliary.list2.get());
  QRVArrayIO<double>::saveNumeric(stream, ivAuxiliary.values.get());
  out << "quantiles\n";
  out.list(ivQuantileLabels);
  out.list(ivQuantiles);
  out.list(ivOriginalQuantiles);

  for (const QRVDRegion *region : getRegions()) {
    out << region->type << ' ' << region->weight << ' ' << region->getAccuracy() << ' ';
    writeErrors(out, region->getErrors());
    out.line(region->parentName);
    out.list(region->centerCoordinates);
    out.list(region->coVariances);
    out.list(region->variances);
  }
  return out.status(getResultFile());
}

// ---- Reading ----------------------------------------------------------------------------------------------

QRVDPredictionResult::QRVDPredictionResult(short &rc, const QRVString &resultFile) : QRVDPredictionResult() {
  rc = loadFile(resultFile);
}

QRVDPredictionResult::QRVDPredictionResult(short &rc, const QRVString &resultFile, std::ifstream &in)
    : QRVDPredictionResult() {
  rc = openAndLoad(resultFile, in);
}

QRVDPredictionResult::QRVDPredictionResult(short &rc, std::istream &in, const QRVString &resultFile)
    : QRVDPredictionResult() {
  rc = loadStream(in, resultFile);
}

short QRVDPredictionResult::readText(QRVDTextReader &in) {
  if (in.words().checkOptionalToken(cvKeyword)) return readTextV1(in);
  if (const short rc = readCommonHeader(in, {cvKeyword}); rc < 0) return rc;
  const QRVString version = in.words().readToken();
  ivVersionNumber.tell(version == "2.0" ? 2.0 : cvVersion);
  return loadResultsV2up(in, version);
}

short QRVDPredictionResult::loadResultsV2up(QRVDTextReader &in, const QRVString &version) {
  const bool isAfter2 = version > QRVString("2.0");  // compared as texts
  TextSection section;
  if (const short rc = loadResults(in, getVersionNumber(), section); rc < 0) return rc;
  ivAccuracy.tell(section.score);

  ivUseMode.tell(in.code<QRV_UseMode>());
  ivErrors.tell(readErrors(in));
  if (!in.isAtLineEnd()) {
    ivNbOfPasses.tell(in.integer());
    if (!in.isAtLineEnd()) ivNbOfPredictedValues.tell(in.count());
    ivAuxiliary.count1 = in.integer();
    ivAuxiliary.count2 = in.integer();
    ivPredictedFieldName = in.line();
    if (isAfter2) ivMeanOfPredictedField.tell(in.real());
    ivAuxiliary.list1 = QRVArrayIO<long>::loadNumeric(in.stream());
    ivAuxiliary.list2 = QRVArrayIO<long>::loadNumeric(in.stream());
    ivAuxiliary.values = QRVArrayIO<double>::loadNumeric(in.stream());
  }
  if (isAfter2) {
    in.words().readToken();
    for (Numbers *numbers : {&ivQuantileLabels, &ivQuantiles, &ivOriginalQuantiles}) *numbers = in.list();
  }

  for (QRVDBasicPartition &members : section.partitions) {
    QRVDRegion region(std::move(members), in.code<QRV_RegionType>());
    region.weight = in.real();
    region.setAccuracy(in.real());
    region.setErrors(readErrors(in));
    region.parentName = in.line();
    for (auto *list : {&region.centerCoordinates, &region.coVariances, &region.variances})
      *list = in.listOrEmpty();
    if (const short rc = addRegion(std::move(region)); rc < 0) return rc;
  }
  return 0;
}

short QRVDPredictionResult::readTextV1(QRVDTextReader &in) {
  if (!in.words().checkToken("1.0")) return QRV_ERROR;
  if (!in.words().checkToken(QRVDClusteringResult::cvTextKeyword)) return QRV_ERROR;
  TextSection section;
  if (const short rc = loadResultsV1(in, section); rc < 0) return rc;
  ivVersionNumber.tell(1.0);
  ivAccuracy.tell(section.score);

  const std::vector<double> accuracies = in.reals(std::ssize(section.partitions));
  for (size_t i = 0; i < accuracies.size(); ++i) {
    QRVDRegion region(std::move(section.partitions[i]), in.code<QRV_RegionType>());
    region.setAccuracy(accuracies[i]);
    region.weight = in.real();
    region.parentName = in.line();
    for (auto *list : {&region.centerCoordinates, &region.coVariances, &region.variances})
      *list = in.basicList();
    if (const short rc = addRegion(std::move(region)); rc < 0) return rc;
  }
  return 0;
}
