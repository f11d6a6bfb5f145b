// A clustering as PMML, written and read:
//
//   <ClusteringModel modelName="SEGMENTS" modelClass="distributionBased" numberOfClusters="2" x-quality="0.7">
//    <Extension name="Matrix"/>                      how similar the clusters are
//    <MiningSchema/> <ModelStats/>
//    <ComparisonMeasure/> <ClusteringField/> ...     how records are compared (QRVDComparisonXML.cpp)
//    <CenterFields/> <Cluster/> ...                  what was found (QRVDClusterXML.cpp)
//
// Only the system's own documents are asked for what the extensions hold and for the centres: with these, a
// clustering can be written again as it was.
#include <algorithm>

#include "QRVDClusteringXML.h"
#include "QRVDMatrixXML.h"
#include "QRVDResultFile.h"
#include "QRVMessages.h"

// ---- Writing the model ------------------------------------------------------------------------------------

short QRVDClusteringResult::saveResults(QRVUXMLostream &out) const {
  return writeDocument(out, {.applicationVersion = getVersionNumber()});
}

short QRVDClusteringResult::saveResultsXMLFile(const QRVString &fileName) const {
  return qrvWriteXMLFile(fileName, cvQRVShortPrecision, [this](auto &out) { return saveResults(out); });
}

// The calls run in the order in which the children stand in the document. A negative code from
// writeModelStats ends the method with the ClusteringModel element still open, so the output is a
// whole document only after a code of 0 or more.
short QRVDClusteringResult::writeModelElement(QRVUXMLostream &out) const {
  const QRVDClusteringKind *kind = qrvClusteringKindOf(getResultType());
  out.startElem("ClusteringModel");
  out.writeAttr("modelName", getName().view());
  // For a result of neither kind the next three attributes are left out, and readModelAttributes
  // refuses a model whose modelClass is not one of the two known words.
  if (kind) {
    out.writeAttr("modelClass", kind->modelClass);
    out.writeAttr("functionName", "clustering");
    out.writeAttr("algorithmName", kind->algorithm);
  }
  // Counts the clusters for application alone; those nested for visualization are not part of the
  // number.
  out.writeAttr("numberOfClusters", ivForApplication.size());
  qrvWriteQualityXML(out, getScore());
  saveClusterSimilarities(out);
  writeMiningSchema(out);
  if (const short rc = writeModelStats(out); rc < 0) return rc;
  saveComparisonMeasure(out);
  saveClusteringFields(out);
  saveCenterFields(out);
  saveClustersXML(out);
  out.endElem("ClusteringModel");
  // The element is complete in both cases. The 1 is a warning, as codes below 0 are the errors
  // here: a model without clusters for application was written.
  return ivForApplication.empty() ? 1 : 0;
}

// ---- Reading the model ------------------------------------------------------------------------------------

short QRVDClusteringResult::loadResults(const QRVDMemData &data, const QRVLangContext *context) {
  // A document that cannot be parsed leaves this result untouched, because the reset happens in
  // the overload for parsed documents.
  QRVDOMDocument document;
  const short rc = QRVDOMDocument::parseDocument(data, context ? *context : QRVLangContext(), document);
  return rc < 0 ? rc : loadResults(document);
}

// The present contents are dropped before the first section is read, so after an error the result
// holds only what was read up to there. The order of the sections matters: later steps use the
// result type, the fields and the clusters that earlier ones have set.
short QRVDClusteringResult::loadResults(const QRVDOMDocument &document) {
  short status = 0;  // the error, or else the greatest warning
  // Codes of 1, 0 and 2 leave a status of 2, which is returned at the end. A code of -1 replaces
  // it at once and makes the caller stop.
  const auto fails = [&status](short rc) {
    status = rc < 0 ? rc : std::max(status, rc);
    return rc < 0;
  };
  resetResults();
  forgetTold();
  const DOM_Element header = qrvFindSection(document, "Header");
  if (fails(readPMMLHeader(document, header))) return status;
  constexpr double foreignVersion = 8.0;  // stands for that of any other application
  if (!ivOwnModel) ivVersionNumber.tell(foreignVersion);
  DOM_Element task;
  document.getNextElementSiblingWithName(header, "MiningBuildTask", task);
  if (task && fails(readSettings(document, task))) return status;
  if (fails(readDataDictionary(document, qrvFindSection(document, "DataDictionary")))) return status;

  const DOM_Element model = getFirstElementChildNamed(u"ClusteringModel", document.getDOMDocumentElement());
  // Sets the result type, by which the comparison measure and the clustering fields are checked
  // below.
  if (fails(readModelAttributes(document, model))) return status;
  if (fails(readMiningSchema(document, getFirstElementChildNamed(u"MiningSchema", model)))) return status;
  const DOM_Element statistics = getFirstElementChildNamed(u"ModelStats", model);
  // The code of this warning does not go through fails, so missing statistics are reported but do
  // not change the status.
  if (!statistics) XWrongType(QRV_WARNING, {}, "ModelStats");
  if (statistics && fails(readModelStats(document, statistics))) return status;
  // Has to come before the clustering fields, which fall back on the default compare function that
  // is stored here.
  if (fails(readComparisonMeasure(document, model))) return status;
  if (fails(readClusteringFields(document, model))) return status;
  if (ivOwnModel && fails(readCenterFields(document, model))) return status;
  if (fails(readClustersXML(document, model))) return status;
  // Comes last, since the number of rows that is accepted depends on how many clusters have been
  // read.
  if (ivOwnModel && fails(readClusterSimilarities(document, model))) return status;
  return status;
}

short QRVDClusteringResult::readModelAttributes(const QRVDOMDocument &document, const DOM_Element &model) {
  if (!model) return XWrongType(QRV_ERROR, model, "ClusteringModel");
  const auto refuseAttribute = [](const char *name) {
    return qrvRefuse(msg::attributeMissing, {name, "ClusteringModel"});
  };
  const QRVString modelClass = getAttributeText(model, u"modelClass", document);
  if (modelClass == cvQRVDemographic.modelClass)
    setResultType(QRV_DEMOGRAPHIC_CLUSTERING);
  else if (modelClass == cvQRVNeural.modelClass)
    setResultType(QRV_NEURAL_CLUSTERING);
  else
    return refuseAttribute("modelClass");

  // The attribute must be there as a number, but the number is not compared with the clusters that
  // follow.
  if (long claimed; document.getAttributeValue(model, "numberOfClusters", claimed) < 0)
    return refuseAttribute("numberOfClusters");
  updateName(getAttributeText(model, u"modelName", document));
  // Documents of PMML versions below 2 are not asked for a functionName.
  if (ivPMMLVersion >= 2) {
    QRVString function;
    if (document.getAttributeValue(model, "functionName", function) < 0)
      return refuseAttribute("functionName");
    if (function != "clustering") return qrvRefuse(msg::valueMissing, {function, "functionName"});
  }
  // The writer leaves out x-quality unless it is greater than 0, so its absence is normal; the
  // present score is then the starting value.
  double quality = getScore();
  qrvReadReal(document, model, "x-quality", quality);
  ivScore.tell(quality);
  return 0;
}

// ---- The similarities of the clusters ---------------------------------------------------------------------

void QRVDClusteringResult::saveClusterSimilarities(QRVUXMLostream &out) const {
  // Without similarities no Extension is written, and the reader takes its absence as success.
  if (ivClusterSimilarities.diagonalSize() == 0) return;
  qrvStartExtensionXML(out, "Matrix");
  saveXML(ivClusterSimilarities, out);
  out.endElem("Extension");
}

std::optional<QRVDSymmMatrix<double>> qrvReadSimilaritiesXML(const QRVDOMDocument &document,
                                                             const DOM_Element &element, long order) {
  QRVDSymmMatrix<double> matrix(std::max(order, 0L));
  if (document.getContentMatrix(element, matrix) < 0 || matrix.getNbRows() != matrix.getNbColumns())
    return {};
  // Only a diagonal matrix has to be rebuilt. With three rows, 1 on the diagonal and a default of
  // 0.2 elsewhere, the new matrix has the same three diagonal elements and the same 0.2 for the
  // rest.
  if (matrix.getState() != QRVMAT_DIAG) return matrix;

  // A diagonal does not say that it is symmetric.
  QRVArray<double> diagonal(0.0, matrix.getNbRows());
  for (long i = 0; i < matrix.getNbRows(); ++i) diagonal.addAsLast(matrix.getElement(i, i));
  QRVDSymmMatrix<double> symmetric(matrix.getNbRows());
  symmetric.setOffDiagDefault(matrix.getOffDiagDefault());
  symmetric.setDiagonal(diagonal);
  return symmetric;
}

// The first Extension with a Matrix decides; others are passed over, and a model that has none is
// accepted with 0.
short QRVDClusteringResult::readClusterSimilarities(const QRVDOMDocument &document,
                                                    const DOM_Element &model) {
  // The limit bounds the order that a document may claim. With 3 clusters read, a matrix of 1003
  // rows is accepted and one of 1004 is refused.
  constexpr long mostEmptyClusters = 1000;  // they have a row, but no element
  for (const DOM_Element &extension : getElementChildrenNamed(u"Extension", model)) {
    const DOM_Element cells = getFirstElementChildNamed(u"Matrix", extension);
    if (!cells) continue;
    const auto matrix = qrvReadSimilaritiesXML(document, cells, std::ssize(ivForVisualization));
    if (!matrix || matrix->getNbRows() > std::ssize(ivPartitions) + mostEmptyClusters)
      return qrvRefuse(msg::valueMissing, {nullptr, "Matrix"});
    return setClusterSimilarities(*matrix);
  }
  return 0;
}
