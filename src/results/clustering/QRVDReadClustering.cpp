// Reads a clustering from PMML; QRVDClusteringResultXML.cpp shows the document, QRVDReadXML.h tells the rules
// of readers.
//
// Only the system's own documents are asked for what the extensions hold and for the centres: with these, a
// clustering can be written again as it was.
#include <algorithm>
#include <cmath>
#include <set>

#include "QRVDClusteringResult.h"
#include "QRVDClusteringWords.h"
#include "QRVDReadXML.h"
#include "QRVDTreeDOM.h"
#include "QRVMsg.h"

namespace {

constexpr int32_t messageWrongKind = 2505, messageWrongMeasure = 2506, messageWrongFunction = 2507,
                  messageBadAttribute = 2531, messageUnknownField = 2534, messageBadValue = 2537,
                  messageBadMatrix = 2543;
constexpr double cvForeignVersion = 8.0;  // stands for that of any other application

// Callers mostly return this code as their own, which ends the reading. readClusteringFields drops
// it once, for a field that the model does not have, and goes on.
short refuse(int32_t message, const QRVInserts &inserts) {
  return QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, message, inserts);
}

// Reading goes on after a warning. Only readComparisonMeasure passes the code up, where
// loadResults keeps the greatest one as its status.
short warn(int32_t message, const QRVInserts &inserts) {
  return QRVMsg::exception(QRV_WARNING, QRV_DATA_ACCESS, message, inserts);
}

// Stays as it is unless the whole attribute is a finite number.
void readReal(const QRVDOMDocument &document, const DOM_Element &element, const char *name, double &value) {
  // The number goes into a variable of its own first, so that a partly converted text does not
  // reach the caller's value. The test is stricter than the one in readSetting, which takes what
  // such a text begins with.
  double read = 0;
  if (document.getAttributeValue(element, name, read) == 0 && std::isfinite(read)) value = read;
}

// Empty for an Array that is not there or cannot be read.
std::vector<double> readReals(const QRVDOMDocument &document, const DOM_Element &array) {
  // The numbers are copied out, since the array is freed at the end of the method.
  std::unique_ptr<QRVArray<double>> reals;
  if (document.getContentArray(array, reals, 0.0) < 0) return {};
  return {reals->begin(), reals->end()};
}

// Nothing for a Matrix that cannot be read or is not square. The order is for one that tells none.
std::optional<QRVDSymmMatrix<double>> readSimilarities(const QRVDOMDocument &document,
                                                       const DOM_Element &element, long order) {
  // The caller's order is a starting size only; the test for a square matrix uses the size after
  // reading. A negative order counts as 0.
  QRVDSymmMatrix<double> matrix(std::max(order, 0L));
  if (document.getContentMatrix(element, matrix) < 0 || matrix.getNbRows() != matrix.getNbColumns())
    return {};
  // Matrices stored in another way are returned as they were read. A diagonal of 1, 1 with a
  // default of 0.5 becomes a symmetric matrix of two rows with 0.5 beside the diagonal.
  if (matrix.getState() != QRVMAT_DIAG) return matrix;

  // A diagonal does not say that it is symmetric.
  QRVArray<double> diagonal(0.0, matrix.getNbRows());
  for (long i = 0; i < matrix.getNbRows(); ++i) diagonal.addAsLast(matrix.getElement(i, i));
  QRVDSymmMatrix<double> symmetric(matrix.getNbRows());
  symmetric.setOffDiagDefault(matrix.getOffDiagDefault());
  symmetric.setDiagonal(diagonal);
  return symmetric;
}

}  // namespace

// ---- The document -----------------------------------------------------------------------------------------

short QRVDClusteringResult::loadResults(const QRVDMemData &data, const QRVLangContext *context) {
  // The result is still unchanged when parsing fails; it is reset only by the overload that takes
  // the document. Without a context a default one is used.
  QRVDOMDocument document;
  const short rc = QRVDOMDocument::parseDocument(data, context ? *context : QRVLangContext(), document);
  return rc < 0 ? rc : loadResults(document);
}

// Each step builds on those before it: the dictionary makes the fields, the attributes of the
// model set the result type, and clusters need fields and centre fields. An error leaves the
// result partly filled, as the reset comes first and nothing is restored.
short QRVDClusteringResult::loadResults(const QRVDOMDocument &document) {
  short status = 0;  // the error, or else the greatest warning
  // True only for an error, which then replaces the status. Warnings of 2 and then 1 leave 2, so a
  // later, smaller warning does not hide a greater one.
  const auto fails = [&status](short rc) {
    status = rc < 0 ? rc : std::max(status, rc);
    return rc < 0;
  };
  resetResults();
  const DOM_Element header = qrvFindSection(document, "Header");
  if (fails(readPMMLHeader(document, header))) return status;
  if (!ivOwnModel) setVersionNumber(cvForeignVersion);
  DOM_Element task;
  document.getNextElementSiblingWithName(header, "MiningBuildTask", task);
  // The task is optional; without it the reading goes on with the settings as the reset left them.
  if (task && fails(readSettings(document, task))) return status;
  if (fails(readDataDictionary(document, qrvFindSection(document, "DataDictionary")))) return status;

  const DOM_Element model = getFirstElementChildNamed(u"ClusteringModel", document.getDOMDocumentElement());
  if (fails(readModelAttributes(document, model))) return status;
  const DOM_Element statistics = getFirstElementChildNamed(u"ModelStats", model);
  // Replaces field objects, so it must run after the dictionary has made them and before a later
  // step keeps a pointer to one, as readCenterFields does.
  if (ivOwnModel) findDiscreteNumbers(document, statistics);
  if (fails(readMiningSchema(document, getFirstElementChildNamed(u"MiningSchema", model)))) return status;
  // Missing statistics are reported, but the code is not kept in the status.
  if (!statistics) XWrongType(QRV_WARNING, {}, "ModelStats");
  if (statistics && fails(readModelStats(document, statistics))) return status;
  // Stores the default compare function, so it must run before readClusteringFields, which uses
  // it.
  if (fails(readComparisonMeasure(document, model))) return status;
  if (fails(readClusteringFields(document, model))) return status;
  // Must precede the clusters: the centre of a cluster is accepted only if its length equals the
  // number of centre fields.
  if (ivOwnModel && fails(readCenterFields(document, model))) return status;
  if (fails(readClustersXML(document, model))) return status;
  // Must follow the clusters, whose number limits the size of the matrix.
  if (ivOwnModel && fails(readClusterSimilarities(document, model))) return status;
  return status;
}

// Sets the result type from modelClass, on which the later checks of measures, compare functions
// and fields depend. A class other than the two known ones ends the reading.
short QRVDClusteringResult::readModelAttributes(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!model) return XWrongType(QRV_ERROR, model, "ClusteringModel");
  const auto refuseAttribute = [](const char *name) {
    return refuse(messageBadAttribute, {name, "ClusteringModel"});
  };
  const QRVString modelClass = getAttributeText(model, u"modelClass", document);
  if (modelClass == cvQRVDemographic.modelClass)
    setResultType(QRV_DEMOGRAPHIC_CLUSTERING);
  else if (modelClass == cvQRVNeural.modelClass)
    setResultType(QRV_NEURAL_CLUSTERING);
  else
    return refuseAttribute("modelClass");

  // Only an attribute that cannot be read is refused. The number itself is not used:
  // readClustersXML goes by the elements that it finds.
  if (long claimed; document.getAttributeValue(model, "numberOfClusters", claimed) < 0)
    return refuseAttribute("numberOfClusters");
  updateName(getAttributeText(model, u"modelName", document));
  // The function is asked for from PMML version 2 on, and then it must be "clustering".
  if (ivPMMLVersion >= 2) {
    QRVString function;
    if (document.getAttributeValue(model, "functionName", function) < 0)
      return refuseAttribute("functionName");
    if (function != "clustering") return refuse(messageBadValue, {function, "functionName"});
  }
  // An absent or unreadable quality leaves the score as it is and is no error.
  readReal(document, model, "x-quality", ivScore);
  return 0;
}

// A column of numbers that is null throughout has no values, so the dictionary makes it look continuous. Only
// its statistics tell that it is discrete.
void QRVDClusteringResult::findDiscreteNumbers(const QRVDOMDocument &document,
                                               const DOM_Element &statistics) {
  // The names of the fields whose statistics have a DiscrStats element. They are collected first,
  // since the fields are exchanged in one pass below.
  std::set<QRVString> discrete;
  for (const DOM_Element &element : getElementChildrenNamed(u"UnivariateStats", statistics))
    if (getFirstElementChildNamed(u"DiscrStats", element))
      discrete.insert(getAttributeText(element, u"field", document));

  // The fields are moved out before resetFields, so that they outlive it. Adding them again one by
  // one keeps their order.
  std::vector<std::unique_ptr<QRVField>> fields = std::move(ivOwnedFields);
  resetFields();
  for (std::unique_ptr<QRVField> &field : fields) {
    // Both signs are needed: the dictionary made the field continuous, and its statistics are
    // discrete. A continuous field without DiscrStats is added again as it was.
    if (field->getFieldType() == QRV_CONTINUOUS && discrete.contains(field->getName())) {
      auto numbers = std::make_unique<QRVNumericField>(field->getName(), QRV_DISCRETE_NUMERIC);
      // The alias has to be copied before the next line, which destroys the old field. Name and
      // alias are all that the new field takes over.
      numbers->setAlias(field->getDisplayName());
      field = std::move(numbers);
    }
    addOwnedField(std::move(field));
  }
}

// ---- How records are compared -----------------------------------------------------------------------------

short QRVDClusteringResult::readComparisonMeasure(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!document.elementHasTagName(model, "ClusteringModel")) return QRV_ERROR;
  const DOM_Element element = getFirstElementChildNamed(u"ComparisonMeasure", model);
  if (!element) return XWrongType(QRV_ERROR, element, "ComparisonMeasure");
  QRVString comparison;
  if (document.getAttributeValue(element, "kind", comparison) < 0)
    return refuse(messageBadAttribute, {"kind", "ComparisonMeasure"});
  // Optional, so the return code is ignored. readClusteringField starts from this value when it
  // looks for the function of a field.
  document.getAttributeValue(element, "compareFunction", ivDefaultCompareFunction);
  DOM_Element child;
  // Extensions may come first; the measure is the name of the first child that is none.
  if (document.getFirstElementChildWithoutName(element, "Extension", child) < 0)
    return XWrongType(QRV_ERROR, child, cvQRVDemographic.measure);

  const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType());
  const QRVString measure = document.DOMStringToQRVString(child.getNodeName());
  short rc = 0;
  // A kind or measure that does not suit the model class is only a warning. If both are wrong,
  // both are reported and the second code is returned.
  if (kind && comparison != kind->comparison)
    rc = warn(messageWrongKind, {comparison, kind->modelClass, kind->comparison});
  if (kind && measure != kind->measure) rc = warn(messageWrongMeasure, {measure, kind->measure});
  return rc;
}

namespace {

// Nothing when the attribute is absent or -1. Of a text that is no number, what it begins with counts.
std::optional<double> readSetting(const QRVDOMDocument &document, const DOM_Element &element,
                                  const char *name) {
  double value = -1;
  document.getAttributeValue(element, name, value);
  return value != -1 && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// Only warns, and changes nothing in the field. It compares the address of the kind, so callers
// must hand over the constant itself, as qrvClusteringKindOf does.
void checkCompareFunction(const QRVString &function, const QRVField &field, const QRVDClusteringKind &kind) {
  const char *expected = field.isNumeric() ? kind.forNumbers : kind.forTexts;
  const bool isAsWritten = &kind == &cvQRVNeural && function == kind.forNumbers;  // for texts, too
  if (function != expected && !isAsWritten) warn(messageWrongFunction, {function, field.getName(), expected});
}

// Nothing after a warning.
std::optional<QRVDSymmMatrix<double>> readValueSimilarities(const QRVDOMDocument &document,
                                                            const DOM_Element &element,
                                                            const QRVField &field) {
  const DOM_Element comparisons = getFirstElementChildNamed(u"Comparisons", element);
  const DOM_Element cells = getFirstElementChildNamed(u"Matrix", comparisons);
  if (!cells) {
    XWrongType(QRV_WARNING, {}, comparisons ? "Matrix" : "Comparisons");
    return {};
  }
  // A matrix is used only if it has one row for each value of the field. With 5 values, a matrix
  // of 4 rows gives a warning and no similarities, and the rest of the model is still read.
  auto matrix = readSimilarities(document, cells, field.getNbValues());
  if (matrix && matrix->getNbRows() == field.getNbValues()) return matrix;
  warn(messageBadMatrix, {field.getName()});
  return {};
}

}  // namespace

// Stops at an element without a field name, but passes over one whose field is unknown after
// reporting it. Whether enough fields are left is decided at the end.
short QRVDClusteringResult::readClusteringFields(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!document.elementHasTagName(model, "ClusteringModel")) return QRV_ERROR;
  // Finds the elements at any depth below the model, as getElementsByTagName does in the DOM.
  const DOM_NodeList elements = model.getElementsByTagName(u"ClusteringField");
  long described = 0;
  for (size_t i = 0; i < elements.size(); ++i) {
    QRVString name;
    if (document.getAttributeValue(elements[i], "field", name) < 0)
      return refuse(messageBadAttribute, {"field", "ClusteringField", i});
    if (const QRVField *field = findFieldByName(name)) {
      readClusteringField(document, elements[i], *field);
      ++described;
    } else {
      refuse(messageUnknownField, {name});  // whether the model can do without shows below
    }
  }
  // A demographic clustering with 4 active fields but only 3 matched elements fails. A neural one
  // is not held to this.
  const long active = std::ranges::count_if(getFields(), qrvIsActive, &QRVDUsedField<QRVField>::usage);
  return qrvIsDemographic(getResultType()) && described < active ? QRV_ERROR : 0;
}

// Overwrites only what the element tells; other settings of the field stay. The result type and
// the default compare function must be known by now.
void QRVDClusteringResult::readClusteringField(const QRVDOMDocument &document, const DOM_Element &element,
                                               const QRVField &field) {
  QRVDClusteringField &use = getClusteringField(field);
  if (const auto weight = readSetting(document, element, "fieldWeight")) use.weight = weight;
  // A scale given for a text field is ignored, since distanceUnit applies to numbers.
  if (const auto scale = readSetting(document, element, "similarityScale"); scale && field.isNumeric())
    use.distanceUnit = scale;
  use.quality = readSetting(document, element, "x-quality").value_or(use.quality);
  const QRVString weighting = getAttributeText(element, u"x-weightingType", document);
  // A word that is not in the table, or no attribute at all, leaves the weighting unchanged.
  for (const auto &[type, word] : cvQRVWeightings)
    if (weighting == word) use.valueWeighting = type;

  // Starts with the default from the ComparisonMeasure, which the attribute of the field may
  // replace. If the attribute is absent and the default is empty, there is nothing to check.
  QRVString function = ivDefaultCompareFunction;
  if (document.getAttributeValue(element, "compareFunction", function) < 0 && function.isEmpty()) return;
  // A table needs discrete values. On a continuous field the word goes to the check below instead,
  // which warns because it expects another function.
  if (function == cvQRVCompareByTable && field.getFieldType() != QRV_CONTINUOUS) {
    if (auto matrix = readValueSimilarities(document, element, field)) use.similarities = std::move(matrix);
  } else if (const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType())) {
    checkCompareFunction(function, field, *kind);
  }
}

// Each DerivedField becomes one coordinate of the centres, in document order. The entries keep a
// pointer to their field, so the fields must not be replaced after this.
short QRVDClusteringResult::readCenterFields(const QRVDOMDocument &document, const DOM_Element &model) {
  const DOM_Element all = getFirstElementChildNamed(u"CenterFields", model);
  for (const DOM_Element &derived : getElementChildrenNamed(u"DerivedField", all)) {
    DOM_Element norm;
    document.getFirstElementChildWithoutName(derived, "Extension", norm);
    const QRVString name = getAttributeText(norm, u"field", document);
    QRVDNormalizedField center = {findFieldByName(name)};
    if (!center.field) return refuse(messageUnknownField, {name});
    // A NormDiscrete stands for a single category of its field, so a field with three categories
    // takes three coordinates.
    if (norm.getNodeName() == u"NormDiscrete") center.category = getAttributeText(norm, u"value", document);
    // Each LinearNorm is a point of the mapping from the values of the field to the coordinate.
    // With the points 20 to 0 and 60 to 1, PMML maps a value of 40 to 0.5. An attribute that
    // cannot be read counts as 0.
    for (const DOM_Element &element : getElementChildrenNamed(u"LinearNorm", norm)) {
      double orig = 0, mapval = 0;
      readReal(document, element, "orig", orig);
      readReal(document, element, "norm", mapval);
      center.setNumMap(orig, mapval);
    }
    ivCenterFields.push_back(std::move(center));
  }
  return 0;
}

// ---- Clusters ---------------------------------------------------------------------------------------------

short QRVDClusteringResult::readClustersXML(const QRVDOMDocument &document, const DOM_Element &model) {
  // A model without a Cluster element is an error. The clusters found directly below the model are
  // for application; those nested deeper get their use mode in readClusterXML.
  if (!model) return QRV_ERROR;
  const DOM_NodeList clusters = getElementChildrenNamed(u"Cluster", model);
  if (clusters.empty()) return XWrongType(QRV_ERROR, {}, "Cluster");
  for (long i = 0; i < std::ssize(clusters); ++i) {
    // The default name is the position counted from 0, so a third cluster without a name is called
    // "2".
    const short rc =
        readClusterXML(document, clusters[i], QRV_CLUSTER_FOR_APPLICATION, QRVString::fromInt(i));
    if (rc < 0) return rc;
  }
  return 0;
}

// Reads the cluster and, in the system's own documents, those nested in its extensions. A parent
// is read before its children, which need its name.
short QRVDClusteringResult::readClusterXML(const QRVDOMDocument &document, const DOM_Element &element,
                                           QRV_ClusterUseMode useMode, const QRVString &defaultName) {
  if (!document.elementHasTagName(element, "Cluster")) return QRV_ERROR;
  struct Pending {
    DOM_Element element;
    QRV_ClusterUseMode useMode;
    QRVString defaultName;
  };
  // No recursion: a document may nest clusters to any depth. The next in document order is the last.
  std::vector<Pending> pending = {{element, useMode, defaultName}};
  // If A holds B and C, and B holds D, then C is pushed before B. B is taken next and pushes D on
  // top of C, so the order of reading is A, B, D, C.
  while (!pending.empty()) {
    // Moved out before pop_back destroys the entry; the pushes below may also move the vector's
    // storage.
    const Pending next = std::move(pending.back());
    pending.pop_back();
    if (const short rc = readOneCluster(document, next.element, next.useMode, next.defaultName); rc < 0)
      return rc;
    // In a document of another application the extensions are not searched for clusters, so the
    // one given is the only one read.
    if (!ivOwnModel) break;
    const DOM_NodeList extensions = getElementChildrenNamed(u"Extension", next.element);
    // Pushed backwards, so that the first extension is taken first. Each gives at most one
    // cluster, whose default name is that of its parent; this relies on the cluster just read
    // being the last in ivPartitions.
    for (auto extension = extensions.rbegin(); extension != extensions.rend(); ++extension)
      if (const DOM_Element nested = getFirstElementChildNamed(u"Cluster", *extension))
        pending.push_back({nested, QRV_CLUSTER_FOR_VISUALIZATION, ivPartitions.back()->name});
  }
  return 0;
}

namespace {

template <class Fields>
size_t countMined(const Fields &fields) {
  return std::ranges::count_if(fields, [](const auto &used) { return used.usage != QRV_SUPPLEMENTARY; });
}

// The discrete fields come first. A list that neither has nor lacks all supplementary fields says nothing.
void setFieldQualities(QRVDCluster &cluster, const std::vector<double> &qualities, const QRVDResult &result) {
  // With 3 discrete fields, one of them supplementary, and 2 continuous ones, a list of 5 is split
  // after the third number and a list of 4 after the second. A list of 3 fits neither count and
  // leaves the cluster as it is.
  const QRVDDiscreteFields &discrete = result.getDiscreteFields();
  const QRVDContinuousFields &continuous = result.getContinuousFields();
  const bool hasAll = qualities.size() == discrete.size() + continuous.size();
  if (!hasAll && qualities.size() != countMined(discrete) + countMined(continuous)) return;
  const auto border = qualities.begin() + (hasAll ? discrete.size() : countMined(discrete));
  cluster.discrFieldCondorcetValues.assign(qualities.begin(), border);
  cluster.contFieldCondorcetValues.assign(border, qualities.end());
}

}  // namespace

// Builds the whole cluster locally and adopts it at the end, so a cluster that fails its checks is
// not added to the result.
short QRVDClusteringResult::readOneCluster(const QRVDOMDocument &document, const DOM_Element &element,
                                           QRV_ClusterUseMode useMode, const QRVString &defaultName) {
  QRVString name = defaultName;
  const DOM_Element partition = getFirstElementChildNamed(u"Partition", element);
  // The name of the Cluster goes first, then that of its Partition, and last the default handed in
  // by readClusterXML.
  if (document.getAttributeValue(element, "name", name) < 0)
    document.getAttributeValue(partition, "name", name);

  QRVDCluster cluster;
  if (partition) {
    if (const short rc = readPartitionXML(document, partition, cluster); rc < 0) return rc;
    // Set after the partition has been read, so that the name chosen above is the one that counts,
    // and before checkPartition sees the cluster.
    cluster.name = name;
    if (const short rc = checkPartition(cluster); rc < 0) return rc;
  } else {
    // A cluster may lack its Partition. It is then made from its name and this result alone, which
    // is possible only once the result is initialized.
    XWrongType(QRV_WARNING, partition, "Partition");
    if (!ivInitialized) return refuse(2116, {getName(), name});
    cluster = QRVDCluster({name, *this});
  }

  // Must follow both branches, because the one without a partition replaces the cluster as a
  // whole.
  cluster.useMode = useMode;
  readReal(document, element, "x-quality", cluster.score);
  if (ivOwnModel) {
    for (const DOM_Element &extension : getElementChildrenNamed(u"Extension", element)) {
      const DOM_Element qualities = getElementAtPath(extension, {u"X-FieldQuality", u"Array"});
      // An Extension without such an Array gives an empty list, which normally fits no count of
      // fields. If several lists fit, the last one stays.
      setFieldQualities(cluster, readReals(document, qualities), *this);
    }
    std::vector<double> center = readReals(document, getFirstElementChildNamed(u"Array", element));
    // With 4 centre fields, an array of 3 numbers is ignored without a message, so a centre that
    // was read has one number for each entry of ivCenterFields.
    if (center.size() == ivCenterFields.size()) cluster.center = std::move(center);
  }
  // The cluster is moved away here, so nothing may use it afterwards.
  adoptCluster(std::move(cluster));
  return 0;
}

// Takes the first Matrix found in an Extension and ends there. A model without one is accepted,
// and the similarities then stay unset.
short QRVDClusteringResult::readClusterSimilarities(const QRVDOMDocument &document,
                                                    const DOM_Element &model) {
  constexpr long mostEmptyClusters = 1000;  // they have a row, but no element
  for (const DOM_Element &extension : getElementChildrenNamed(u"Extension", model)) {
    const DOM_Element cells = getFirstElementChildNamed(u"Matrix", extension);
    if (!cells) continue;
    const auto matrix = readSimilarities(document, cells, std::ssize(ivForVisualization));
    // An unreadable matrix is refused, and so is one with far more rows than there are clusters:
    // with 10 partitions the greatest order is 1010.
    if (!matrix || matrix->getNbRows() > std::ssize(ivPartitions) + mostEmptyClusters)
      return refuse(messageBadValue, {nullptr, "Matrix"});
    return setClusterSimilarities(*matrix);
  }
  return 0;
}
