// A clustering in a text result file, behind the common header:
//
//   QRV-CLUSTERING-RESULTS 6.2
//   ...                    the statistics section; its partitions are the clusters
//   weighting-flags        not in version 2.0, nor are the next four lists:
//   1 0 2                  the weights of the continuous fields, of the discrete ones,
//   ...                    the weighting types likewise
//   2 2 1                  the similarities of the clusters: rows, columns, symmetric
//   1 0.125 0.125 1
//   1 0 7.5                the distance units of the continuous fields, of the discrete numbers,
//   ...                    the Condorcet values of the continuous fields, of the discrete ones
//   0                      the accuracy
//   2                      the passes
//    0.75 2                each cluster: its score and, not always in older versions, its use mode,
//   1 0 1                  the Condorcet values of the continuous fields,
//   1 0 0.5                those of the discrete ones
//
// The versions 1.0 and 1.1 have no common header, and behind the statistics only the score of each cluster.
#include "QRVDClusteringResult.h"
#include "QRVDMessages.h"
#include "QRVDTextStream.h"
#include "QRVMatrix.h"
#include "QRVMessages.h"

std::istream &operator>>(std::istream &in, QRV_WeightingType &type) {
  int number = 0;
  if (in >> number) type = static_cast<QRV_WeightingType>(number);
  return in;
}

namespace {

using Fields = std::vector<const QRVField *>;

// The fields that the lists have an element for.
struct FieldLists {
  explicit FieldLists(const QRVDResult &result) {
    for (const auto &[field, usage] : result.getContinuousFields()) {
      continuous.push_back(field);
      if (usage != QRV_SUPPLEMENTARY) minedContinuous.push_back(field);
    }
    for (const auto &[field, usage] : result.getDiscreteFields()) {
      discrete.push_back(field);
      if (usage == QRV_SUPPLEMENTARY) continue;
      minedDiscrete.push_back(field);
      if (field->getFieldType() == QRV_DISCRETE_NUMERIC) minedNumbers.push_back(field);
    }
  }
  Fields continuous, discrete, minedContinuous, minedDiscrete, minedNumbers;
};

// Writes one member of the fields' descriptions; no list when no field has it.
template <class Member, class Number>
void writeList(QRVDTextWriter &out, const QRVDClusteringResult &result, const Fields &fields,
               Member QRVDClusteringField::*member, Number absent) {
  std::vector<Number> numbers;
  bool hasAny = false;
  for (const QRVField *field : fields) {
    const Member &value = result.getClusteringField(*field).*member;
    hasAny |= value != Member();
    numbers.push_back(std::optional<Number>(value).value_or(absent));
  }
  out.list(hasAny ? numbers : std::vector<Number>());
}

template <class Number, class Member>
void readList(QRVDTextReader &in, QRVDClusteringResult &result, const Fields &fields,
              Member QRVDClusteringField::*member) {
  const auto numbers = QRVArrayIO<Number>::loadNumeric(in.stream());
  if (!numbers || numbers->numberOfElements() == 0) return;
  for (long i = 0; i < std::ssize(fields); ++i)
    result.getClusteringField(*fields[i]).*member = numbers->get(i);
}

void writeSimilarities(QRVDTextWriter &out, const QRVDMatrix<double> &similarities) {
  const long order = similarities.getNbRows();
  long rc;
  QRVMatrix0<double> matrix(rc, order, order, 0, order > 0);
  for (long row = 0; row < order; ++row)
    for (long column = 0; column <= row; ++column)
      matrix.setValue(row, column, similarities.getElement(row, column));
  matrix.save(out.stream());
}

QRVDSymmMatrix<double> readSimilarities(QRVDTextReader &in) {
  QRVMatrix0<double> matrix;
  in.require(matrix.load(in.stream()) == 0 && matrix.getNbRows() == matrix.getNbColumns());
  QRVDSymmMatrix<double> similarities(in.hasFailed() ? 0 : matrix.getNbRows());
  for (long row = 0; row < similarities.getNbRows(); ++row)
    for (long column = 0; column <= row; ++column)
      similarities.setElement(row, column, matrix.getValue(row, column));
  return similarities;
}

}  // namespace

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDClusteringResult::saveResultsV6(std::ostream &stream) const {
  QRVDTextWriter out(stream);
  writeCommonHeader(stream);
  out << cvTextKeyword << " 6.2\n";
  writeStatistics(out, getScore(), 6.2);

  const FieldLists fields(*this);
  out << "weighting-flags\n";
  for (const Fields &list : {fields.continuous, fields.discrete})
    writeList(out, *this, list, &QRVDClusteringField::weight, 1.0);
  for (const Fields &list : {fields.continuous, fields.discrete})
    writeList(out, *this, list, &QRVDClusteringField::valueWeighting, QRV_NO_WEIGHTING);
  writeSimilarities(out, ivClusterSimilarities);
  for (const Fields &list : {fields.continuous, fields.minedNumbers})
    writeList(out, *this, list, &QRVDClusteringField::distanceUnit, 0.0);
  for (const Fields &list : {fields.minedContinuous, fields.minedDiscrete})
    writeList(out, *this, list, &QRVDClusteringField::quality, 0.0);
  out << getAccuracy() << '\n' << getNbOfPasses() << '\n';

  for (const QRVDCluster *cluster : getClusters()) {
    out << ' ' << cluster->score << ' ' << cluster->useMode << '\n';
    out.list(cluster->contFieldCondorcetValues);
    out.list(cluster->discrFieldCondorcetValues);
  }
  return out.status();
}

short QRVDClusteringResult::save() const {
  // A document has no place for samples, and the file may hold their only copy.
  if (hasEmbeddedData() || hasUnreadSamples()) return qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
  return replaceResultFile([this](std::ostream &text) {
    QRVUXMLostream out(text);
    return saveResults(out);
  });
}

// ---- Reading ----------------------------------------------------------------------------------------------

QRVDClusteringResult::QRVDClusteringResult(short &rc, const QRVString &resultFile) : QRVDClusteringResult() {
  rc = loadFile(resultFile);
}

QRVDClusteringResult::QRVDClusteringResult(short &rc, const QRVString &resultFile, std::ifstream &in)
    : QRVDClusteringResult() {
  rc = openAndLoad(resultFile, in);
}

QRVDClusteringResult::QRVDClusteringResult(short &rc, std::istream &in, const QRVString &resultFile)
    : QRVDClusteringResult() {
  rc = loadStream(in, resultFile);
}

short QRVDClusteringResult::readText(QRVDTextReader &in) {
  if (in.words().checkOptionalToken(cvTextKeyword)) return readTextV1(in);
  if (const short rc = readCommonHeader(in, {cvTextKeyword}); rc < 0) return rc;
  const QRVString version = in.words().readToken();
  if (version == "2.0")
    ivVersionNumber.tell(2.0);
  else
    ivVersionNumber.tell(version == "6.1" ? 6.1 : 6.2);
  TextSection section;
  if (const short rc = loadResults(in, getVersionNumber(), section); rc < 0) return rc;
  ivScore.tell(section.score);

  const FieldLists fields(*this);
  if (version > QRVString("2.0")) {  // compared as texts
    in.endLine();
    for (const Fields &list : {fields.continuous, fields.discrete})
      readList<double>(in, *this, list, &QRVDClusteringField::weight);
    for (const Fields &list : {fields.continuous, fields.discrete})
      readList<QRV_WeightingType>(in, *this, list, &QRVDClusteringField::valueWeighting);
  }
  const QRVDSymmMatrix<double> similarities = readSimilarities(in);
  for (const Fields &list : {fields.continuous, fields.minedNumbers})
    readList<double>(in, *this, list, &QRVDClusteringField::distanceUnit);
  for (auto &[field, use] : ivClusteringFields)
    if (use.distanceUnit == 0) use.distanceUnit.reset();
  for (const Fields &list : {fields.minedContinuous, fields.minedDiscrete})
    readList<double>(in, *this, list, &QRVDClusteringField::quality);
  ivAccuracy.tell(in.real());
  ivNbOfPasses.tell(in.integer());

  for (QRVDBasicPartition &members : section.partitions) {
    QRVDCluster cluster(std::move(members));
    cluster.score = in.real();
    const auto useMode = in.isAtLineEnd() ? QRV_CLUSTER_FOR_BOTH : in.code<QRV_ClusterUseMode>();
    cluster.contFieldCondorcetValues = in.listOrEmpty();
    cluster.discrFieldCondorcetValues = in.listOrEmpty();
    if (const short rc = addCluster(std::move(cluster), useMode); rc < 0) return rc;
  }
  return similarities.getNbRows() > 0 ? setClusterSimilarities(similarities) : 0;
}

short QRVDClusteringResult::readTextV1(QRVDTextReader &in) {
  TextSection section;
  if (const short rc = loadResultsV1(in, section); rc < 0) return rc;
  ivScore.tell(section.score);
  for (QRVDBasicPartition &members : section.partitions) {
    QRVDCluster cluster(std::move(members));
    cluster.score = in.real();
    if (const short rc = addCluster(std::move(cluster), QRV_CLUSTER_FOR_BOTH); rc < 0) return rc;
  }
  return 0;
}
