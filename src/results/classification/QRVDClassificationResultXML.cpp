// The frame of a classification as PMML, written and read:
//
//   <TreeModel modelName="RISK" functionName="classification" splitCharacteristic="binarySplit" x-costRate="100">
//    <Extension/> <MiningSchema/> <ModelStats/> <Node/>
//
// The tree writes the children. It is read by the classifier that is to work with it (QRVDTreeReadModel.cpp).
// A neural classification has no element of its own: its schema and statistics stand in the root.
#include "QRVDClassificationResult.h"
#include "QRVDReadXML.h"
#include "QRVDTreeClassifier.h"

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDClassificationResult::saveResults(QRVUXMLostream &out) const {
  return writeDocument(out, {.withSettings = false});
}

short QRVDClassificationResult::writeModelElement(QRVUXMLostream &out) const {
  const QRV_ResultType type = getResultType();
  if (type == QRV_TREE_CLASSIFICATION || type == QRV_TREE_CLASSIFICATION_TEST) return writeTreeModel(out);
  if (!qrvIsNeuralClassification(type)) return 0;
  writeMiningSchema(out);
  return writeModelStats(out);
}

short QRVDClassificationResult::writeTreeModel(QRVUXMLostream &out) const {
  if (!ivTreeClassifier || !ivTreeClassifier->ivRoot) return QRV_ERROR;
  const QRVDTreeClassifier &model = *ivTreeClassifier;
  out.startElem("TreeModel");
  out.writeAttr("modelName", getName().view());
  out.writeAttr("functionName", "classification");
  out.writeAttr("splitCharacteristic", "binarySplit");
  if (model.ivGlobal->ivMode == QRV_TEST_MODE || model.ivGlobal->ivUseValidationData)
    out.writeAttr("x-type", "validation");
  out.writeAttr("x-costRate", ivCostRate);
  if (const short rc = model.writeTreeModelExtXML(out); rc < 0) return rc;
  if (out.hasFailed()) return QRV_ERROR;
  model.writeMiningSchemaXML(out);
  model.ivRoot->writeModelStatsXML(out, model);
  if (const short rc = model.ivRoot->saveNodeXML(out, model); rc < 0) return rc;
  out.endElem("TreeModel");
  return 0;
}

// ---- Reading ----------------------------------------------------------------------------------------------

short QRVDClassificationResult::loadResults(const QRVDMemData &data, const QRVLangContext *context) {
  QRVDOMDocument document;
  const short rc = QRVDOMDocument::parseDocument(data, context ? *context : QRVLangContext(), document);
  return rc < 0 ? rc : loadResults(document);
}

short QRVDClassificationResult::loadResults(const QRVDOMDocument &document) {
  resetResults();
  forgetTold();
  const DOM_Element dictionary = qrvFindSection(document, "DataDictionary");
  short rc = readDataDictionary(document, dictionary);
  if (rc < 0) return rc;
  DOM_Element model;
  if (document.getNextElementSibling(dictionary, model) < 0) return XWrongType(QRV_ERROR, model, "TreeModel");
  updateName(getAttributeText(model, u"modelName", document));
  rc = readMiningSchema(document, getFirstElementChildNamed(u"MiningSchema", model));
  if (rc >= 0) rc = readModelStats(document, getFirstElementChildNamed(u"ModelStats", model));
  if (rc >= 0 && !getFirstElementChildNamed(u"Node", model)) rc = XWrongType(QRV_ERROR, {}, "Node");
  return rc;
}
