// The text tree file, written and read. It holds any number of blocks, each found by its label:
//
//   QRVSLIQLABEL___  pruned.tree                                the label
//   Command Line:
//   Program Version: March 1, 1998
//   Output File Version: 2.0
//
//   mode 0
//   classes 2 features 2
//   age                                                         a feature: its name,
//   0 64 18 37.5                                                its type, and maximum, minimum and mean,
//   risk
//   2 2                                                         or the number of its categories
//   low
//   high
//
//   low                                                         a node: its prediction,
//   points 100 error 30 distribution 70 30  children 2 test     for a numeric class: sum 12 sqSum 80
//   age
//    < 30.5                                                     or " in 2" and a line for each category
//   high                                                        its first subtree, then its second
//   points 40 error 15 distribution 15 25  children 0
//   ...
//
// A section of distributions has a line of counts for each distribution of each node, in the same order.
// Numbers are written with the precision of the stream.
#include "QRVDTextStream.h"
#include "QRVDTreeClassifier.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

// ---- Writing ----------------------------------------------------------------------------------------------

void QRVDTreeClassifier::printHeader(CommandLine arguments, std::ostream &out) {
  constexpr size_t PlaceOfPassword = 5;
  out << "Command Line: ";
  for (size_t i = 0; i < arguments.size(); ++i)
    out << (i == PlaceOfPassword ? "XXXXXXXX" : arguments[i]) << ' ';
  out << "\nProgram Version: March 1, 1998\nOutput File Version: 2.0\n\n";
}

void QRVDTreeClassifier::printClassificationTree(CommandLine arguments, std::string_view title,
                                                 std::ostream &out) const {
  const QRVDClassicNumbers classic(out);
  out << '\n' << title << '\n';
  printHeader(arguments, out);
  out << "mode " << ivGlobal->ivMode << "\nclasses " << ivNumberOfClasses << " features "
      << ivNumberOfFeatures + 1 << '\n';
  for (const auto &feature : ivFeatures) {
    feature->printNameAndType(out);
    if (feature->hasCategories()) {
      out << feature->size() << '\n';
      for (const QRVString &category : feature->ivHashTable.gen_map()) out << category << '\n';
    } else {
      out << feature->mmax() << ' ' << feature->mmin() << ' ' << feature->avg() << '\n';
    }
  }
  out << '\n';
  if (ivRoot) ivRoot->print(ivFeatures, out);
}

void QRVDTreeFeature::printNameAndType(std::ostream &out) const {
  out << ivName << '\n' << ivType << ' ';
}

void QRVDTreeNodeCl::printPrediction(const QRVDTreeFeatures &features, std::ostream &out) const {
  if (_global->ivClassIsCategorical)
    out << features[_features]->ivHashTable.textOf(static_cast<int>(_label)) << '\n';
  else
    out << _label << '\n';
}

void QRVDTreeNodeCl::print(const QRVDTreeFeatures &features) const {
  print(features, *_global->ivOut);
}

void QRVDTreeNodeCl::print(const QRVDTreeFeatures &features, std::ostream &out) const {
  const QRVDClassicNumbers classic(out);
  qrvWalkTree(*this, [&](const QRVDTreeNodeCl &node) {
    if (node._deleted) return false;
    node.printPrediction(features, out);
    out << "points " << node._points << " error " << node.nodeMisses();
    if (_global->ivClassIsContinuous) {
      out << " sum " << node._sum << " sqSum " << node._sqSum;
    } else if (_global->ivMode != QRV_APPLY_MODE) {
      out << " distribution ";
      for (const int32_t count : node._grpCounts) out << count << ' ';
    }
    out << " children " << (node.isLeaf() ? "0 " : "2") << (node._test ? " test \n" : "\n");
    if (node._test) node._test->print(out);
    return true;
  });
}

void QRVDTreeTestCondition::print(std::ostream &out) const {
  out << ivFeature->name() << '\n';
  if (ftrType() == QRV_FTR_CONTINUOUS) out << " < " << ivThreshold << '\n';
  if (ftrType() != QRV_FTR_CATEGORICAL) return;
  out << " in " << ivSet.numberOfElements() << '\n';
  for (const int id : ivSet.ids()) out << ivFeature->ivHashTable.textOf(id) << '\n';
}

// ---- Reading ----------------------------------------------------------------------------------------------

namespace {

// The message tells by these numbers what could not be read.
enum Place { PREDICTION = 1, STATISTICS, TESTED_FEATURE, CONDITION, SET_MEMBER, LABEL, NODES };

short cannotRead(Place place) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeFileNotReadable, {int{place}});
}

void skipLines(std::istream &in, int count) {
  for (std::string line; count > 0; --count) std::getline(in, line);
}

// The next line of a stream, word by word. A word that is no number counts as 0.
class Words {
public:
  explicit Words(std::istream &in) { ivAreComplete = static_cast<bool>(std::getline(in, ivLine)); }
  bool areComplete() const { return ivAreComplete; }  // the line was there, and all words that were asked for

  std::string_view next() {
    constexpr std::string_view separators = " \t[])";
    const size_t begin = std::min(ivLine.find_first_not_of(separators, ivEnd), ivLine.size());
    ivEnd = std::min(ivLine.find_first_of(separators, begin), ivLine.size());
    if (begin == ivEnd) ivAreComplete = false;
    return std::string_view(ivLine).substr(begin, ivEnd - begin);
  }
  Words &skip() {
    next();
    return *this;
  }
  int32_t integer() { return qrvStringToInteger(next(), ivIsNumber); }
  double real() { return qrvStringToRealC(next(), ivIsNumber); }
  float single() { return static_cast<float>(real()); }

private:
  std::string ivLine;
  size_t ivEnd = 0;  // of the last word
  bool ivAreComplete;
  int ivIsNumber = 0;
};

short readTest(std::istream &in, const QRVDTreeFeatures &features, QRVDTreeNodeCl &node) {
  std::string line;
  int position;
  if (!std::getline(in, line)) return cannotRead(TESTED_FEATURE);
  if (findFeature(features, line, position) < 0)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noFieldInTreeModel, {line, "2"});
  QRVDTreeFeature &feature = *features[position];

  Words condition(in);
  const bool isSet = condition.next().starts_with("in");
  if (feature.ivType != (isSet ? QRV_FTR_CATEGORICAL : QRV_FTR_CONTINUOUS)) return cannotRead(CONDITION);
  if (isSet) {
    std::vector<int> ids;
    for (int32_t members = condition.integer(); members > 0; --members) {
      if (!std::getline(in, line)) return cannotRead(SET_MEMBER);
      ids.push_back(feature.ivHashTable.convert(line, false));
    }
    node._test.emplace(feature, QRVDTreeSet(std::move(ids)));
  } else {
    node._test.emplace(feature, condition.single());
  }
  return condition.areComplete() ? 0 : cannotRead(CONDITION);
}

// Gives an inner node its empty children.
short readNode(std::istream &in, const QRVDTreeFeatures &features, QRV_UseMode mode, bool resetCounts,
               QRVDTreeNodeCl &node) {
  std::string prediction;
  int isNumber;
  if (!std::getline(in, prediction) || node._features >= std::ssize(features)) return cannotRead(PREDICTION);
  node._label = node._global->ivClassIsCategorical
                    ? static_cast<float>(features[node._features]->ivHashTable.convert(prediction, false))
                    : static_cast<float>(qrvStringToRealC(prediction, isNumber));

  Words statistics(in);
  node._points = statistics.skip().integer();
  statistics.skip().skip();  // the error
  if (node._global->ivClassIsContinuous) {
    node._sum = statistics.skip().real();
    node._sqSum = statistics.skip().real();
  } else if (mode != QRV_APPLY_MODE) {
    statistics.skip();
    for (int64_t &count : node._modelGrpCounts) count = statistics.integer();
    if (!resetCounts) node._grpCounts.assign(node._modelGrpCounts.begin(), node._modelGrpCounts.end());
  }
  if (resetCounts) node._sum = node._sqSum = node._points = 0;
  const bool isLeaf = statistics.skip().integer() == 0;
  if (!statistics.areComplete()) return cannotRead(STATISTICS);
  if (isLeaf) return 0;
  node.addChildren();
  return readTest(in, features, node);
}

// The feature that a file describes. In a test the model has its features already, except that of the class
// when the data has no class field. Null after an error.
QRVDTreeFeature *featureFor(QRVDTreeClassifier &model, const JString &name, QRVFTRTYPE type) {
  const QRVDTreeGlobal &global = *model.ivGlobal;
  if (!global.ivAddNewClassLabels) return &model.addFeature(name, type);
  if (int position; findFeature(model.ivFeatures, name.view(), position) == 0) {
    QRVDTreeFeature &known = *model.ivFeatures[position];
    if (known.ivType == type) return &known;
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::fieldKindDoesNotMatch,
                      {QRVDTreeFeature::typeString(type), QRVDTreeFeature::typeString(known.ivType)});
    return nullptr;
  }
  const bool isClass = type == QRV_FTR_CLASSIFICATION || type == QRV_FTR_REGRESSION;
  if (isClass && !global.ivHasClassField) return &model.addFeature(name, type);
  QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noFieldInTreeModel, {name, "1"});
  return nullptr;
}

// A file that ends within a feature is no error here: it is found when the first node is read.
short readFeature(std::istream &in, QRVDTreeClassifier &model) {
  std::string line;
  if (!std::getline(in, line)) return 0;
  Words summary(in);
  QRVDTreeFeature *feature = featureFor(model, line, static_cast<QRVFTRTYPE>(summary.integer()));
  if (!feature) return QRV_ERROR;
  if (feature->hasCategories()) {
    for (int32_t count = summary.integer(); count > 0 && std::getline(in, line); --count)
      feature->ivHashTable.convert(qrvRemoveTrailingBlanks(line), false);
  } else {
    feature->setMax(summary.single());
    feature->setMin(summary.single());
    feature->setAvg(summary.single());
  }
  return 0;
}

}  // namespace

bool QRVDTreeClassifier::findFilePosition(std::istream &in, const JString &label) {
  in.clear();
  in.seekg(0);
  for (std::string line; std::getline(in, line);)
    if (line == label.view()) return true;
  return false;
}

short QRVDTreeClassifier::readTree(const JString &label, std::istream &in, bool resetCounts) {
  if (!findFilePosition(in, label)) return cannotRead(LABEL);
  skipLines(in, 2);  // the command line and the program version
  // "Output File Version: 2.0"
  if (Words(in).skip().skip().skip().real() != 2)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::treeFileVersionNotSupported);
  skipLines(in, 1);
  const auto mode = static_cast<QRV_UseMode>(Words(in).skip().integer());
  Words counts(in);
  const int32_t classes = counts.skip().integer(), features = counts.skip().integer();
  if (classes < 0 || classes > cvMaxClasses) return cannotRead(NODES);
  ivNumberOfClasses = ivGlobal->ivNumberOfClasses = classes;

  for (int32_t i = 0; i < features && in; ++i)
    if (const short rc = readFeature(in, *this); rc < 0) return rc;
  skipLines(in, 1);
  if (const short rc = readCostMatrix(); rc < 0) return rc;
  ivRoot = std::make_unique<QRVDTreeNodeCl>(ivNumberOfClasses, ivNumberOfFeatures, ivGlobal.get());
  return ivRoot->readTree(in, ivFeatures, mode, resetCounts) < 0 ? cannotRead(NODES) : 0;
}

short QRVDTreeNodeCl::readTree(std::istream &in, const QRVDTreeFeatures &features, QRV_UseMode mode,
                               bool resetCounts) {
  short rc = 0;
  qrvWalkTree(*this, [&](QRVDTreeNodeCl &node) {
    if (rc == 0) rc = readNode(in, features, mode, resetCounts, node);
    return rc == 0;
  });
  return rc;
}

// ---- Distributions ----------------------------------------------------------------------------------------

void QRVDTreeClassifier::printDistr(std::string_view title, std::ostream &out) const {
  if (!ivGlobal->ivCollectStatistics) return;
  out << "\n\n" << title << '\n';
  if (ivRoot) ivRoot->printDistr(out);
}

void QRVDTreeNodeCl::printDistr(std::ostream &out) const {
  const QRVDClassicNumbers classic(out);
  qrvWalkTree(*this, [&out](const QRVDTreeNodeCl &node) {
    if (node._distr.empty()) return false;
    for (const auto &row : node._distr)
      for (const auto &distribution : row) distribution->print(out);
    out << '\n';
    return true;
  });
}

void QRVDTreeNodeCl::readDistr(std::istream &in) {
  const QRVDClassicNumbers classic(in);
  qrvWalkTree(*this, [&in](QRVDTreeNodeCl &node) {
    for (const auto &row : node._distr)
      for (const auto &distribution : row) distribution->read(in);
    return !node._distr.empty();
  });
}

void QRVDTreeDistribution::print(std::ostream &out) const {
  for (const int32_t count : ivCounts) out << count << ' ';
  out << '\n';
}

void QRVDTreeDistribution::read(std::istream &in) {
  for (int32_t &count : ivCounts) in >> count;
}

void QRVDTreeContDistribution::print(std::ostream &out) const {
  out << ivMax << ' ' << ivMin << ' ' << avg() << ' ';
  QRVDTreeDistribution::print(out);
}

void QRVDTreeContDistribution::read(std::istream &in) {
  in >> ivMax >> ivMin >> ivSum;
  ivCount = 1;  // the sum is the mean
  QRVDTreeDistribution::read(in);
}
