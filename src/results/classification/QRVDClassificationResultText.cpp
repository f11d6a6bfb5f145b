// A classification in a text result file, behind the common header. The file holds neither tree nor rates.
//
//   QRV-CLASSIFICATION-RESULTS 2.0
//   ...                    the statistics section
//   1 COLOR                the class field, or 0
//   2                      the labels
//   red
//   blue
//   0                      for each, its row of the confusion counts behind their number; 0 for none
//   2 0 7
//   1                      the fields with a sensitivity
//   HOUR
//   1                      the sensitivities
//   0.75
//
// Version 1.0 has no common header, and its keyword lacks a letter:
//
//   QRV-CLASSIFCATION-TEST-RESULTS 1.0
//   COLORS                 the name
//   -1 COLOR               the class field, if there is one
//   ...                    labels to sensitivities as above
//   1                      a clustering follows, whose fields are the result's; or 0
#include "QRVDClassificationResult.h"
#include "QRVDClusteringResult.h"
#include "QRVDMessages.h"
#include "QRVDResultFile.h"
#include "QRVDTextStream.h"
#include "QRVDTreeClassifier.h"

namespace {

constexpr const char *cvKeyword = "QRV-CLASSIFICATION-RESULTS";
constexpr const char *cvKeywordV1 = "QRV-CLASSIFCATION-TEST-RESULTS";

}  // namespace

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDClassificationResult::saveResultsV6(std::ostream &stream) const {
  QRVDTextWriter out(stream);
  stream.precision(cvQRVFullPrecision);
  writeCommonHeader(stream);
  out << cvKeyword << " 2.0\n";
  writeStatistics(out, 0, 2.0);

  out.line(ivClassFieldName ? "1 " + *ivClassFieldName : "0");
  out.countedLines(ivLabels);
  for (const std::optional<QRVArray<long>> &row : ivPredictions) {
    out << (row ? row->numberOfElements() : 0);
    if (row) {
      out << ' ';
      for (const long count : *row) out << count << ' ';
    }
    out << '\n';
  }
  out.countedLines(ivFieldNames);
  out << ivSensitivity.size() << '\n';
  for (const double value : ivSensitivity) out << value << '\n';
  return out.status(getResultFile());
}

// ---- Reading ----------------------------------------------------------------------------------------------

QRVDClassificationResult::QRVDClassificationResult(short &rc, const QRVString &resultFile)
    : QRVDClassificationResult() {
  rc = loadFile(resultFile);
}

QRVDClassificationResult::QRVDClassificationResult(short &rc, const QRVString &resultFile, std::ifstream &in)
    : QRVDClassificationResult() {
  rc = openAndLoad(resultFile, in);
}

QRVDClassificationResult::QRVDClassificationResult(short &rc, std::istream &in, const QRVString &resultFile)
    : QRVDClassificationResult() {
  rc = loadStream(in, resultFile);
}

short QRVDClassificationResult::readText(QRVDTextReader &in) {
  if (in.words().checkOptionalToken(cvKeywordV1)) return readTextV1(in);
  if (const short rc = readCommonHeader(in, {cvKeyword, "2.0"}); rc < 0) return rc;
  resetClasses();
  TextSection dropped;
  if (const short rc = loadResults(in, 2.0, dropped); rc < 0) return rc;
  if (in.integer() > 0) ivClassFieldName = in.line();
  readClasses(in, in.count());
  return 0;
}

short QRVDClassificationResult::readTextV1(QRVDTextReader &in) {
  if (!in.words().checkToken("1.0")) return QRV_ERROR;
  beginText();
  resetResults();
  resetClasses();
  in.endLine();
  updateName(in.line());
  long nbLabels = in.integer();
  if (nbLabels < 0) {
    in.stream().ignore();
    ivClassFieldName = in.wholeLine();
    nbLabels = in.count();
  }
  readClasses(in, nbLabels);
  if (in.integer() != 1) return 0;

  short rc;
  QRVDClusteringResult clustering(rc, in.stream(), getResultFile());
  return rc < 0 ? rc : takeFieldsOf(clustering);
}

void QRVDClassificationResult::resetClasses() {
  ivClassFieldName.reset();
  ivLabelTable.reset();
  ivLabels.clear();
  ivPredictions.clear();
  ivFieldNames.clear();
  ivSensitivity.clear();
}

// From the labels to the sensitivities.
void QRVDClassificationResult::readClasses(QRVDTextReader &in, long nbLabels) {
  in.endLine();
  // A label that is left out would give its column of the counts to the next one.
  while (std::ssize(ivLabels) < nbLabels && !in.hasFailed()) in.require(enterLabel(in.wholeLine()));
  for (std::optional<QRVArray<long>> &row : ivPredictions) {
    for (long left = in.count(); left > 0 && !in.hasFailed(); --left) {
      if (!row) row.emplace();
      row->addAsLast(in.count());
    }
  }

  for (const long nbNames = in.count(); std::ssize(ivFieldNames) < nbNames && !in.hasFailed();)
    if (const QRVString name = in.line(); !name.isEmpty()) ivFieldNames.push_back(name);
  ivSensitivity = in.reals(in.count());
}
