// Reads the frame of a tree model into a classification result. The tree itself is read by the classifier that
// is to work with it (QRVDTreeReadModel.cpp).
#include "QRVDClassificationResult.h"
#include "QRVDReadXML.h"
#include "QRVDTreeDOM.h"
#include "QRVMsg.h"

short QRVDClassificationResult::loadResults(const QRVDMemData &data, const QRVLangContext *context) {
  QRVDOMDocument document;
  const short rc = QRVDOMDocument::parseDocument(data, context ? *context : QRVLangContext(), document);
  return rc < 0 ? rc : loadResults(document);
}

short QRVDClassificationResult::loadResults(const QRVDOMDocument &document) {
  resetResults();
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
