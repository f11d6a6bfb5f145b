// The frame that the PMML documents of all results have in common, written and read:
//
//   <PMML version="2.0">
//    <Header copyright="..."><Application name="..." version="8.1"/></Header>      whose document it is
//    <MiningBuildTask><Extension>&lt;DataMining ...</Extension></MiningBuildTask>  the task, as text
//    <DataDictionary/>      the fields and their values (QRVDDictionaryXML.cpp)
//    <ClusteringModel>      or any other
//     <MiningSchema/>       what the model uses the fields for (QRVDSchemaXML.cpp)
//     <ModelStats/>         the statistics of all records by field (QRVDStatisticsXML.cpp)
//     ...
#include <algorithm>

#include "QRVDDictionaryXML.h"
#include "QRVDReadXML.h"
#include "QRVDResult.h"
#include "QRVNumber.h"

short QRVDResult::writeDocument(QRVUXMLostream &out, const DocumentForm &form) const {
  if (const short rc = startDocument(out, form); rc < 0) return rc;
  const short modelRc = writeModelElement(out);
  if (modelRc < 0) return modelRc;
  const short rc = endDocument(out);
  return rc != 0 ? rc : modelRc;
}

short QRVDResult::startDocument(QRVUXMLostream &out, const DocumentForm &form) const {
  if (const short rc = qrvCheckTextXML(ivName, true); rc < 0) return rc;
  out.writeXMLdecl();
  out.startElem("PMML");
  out.writeAttr("version", "2.0");
  writePMMLHeader(out, form.applicationVersion);
  if (form.withSettings) writeSettings(out);
  return writeDataDictionary(out, form.withValues);
}

short QRVDResult::endDocument(QRVUXMLostream &out) const {
  const short rc = writePMMLFooterExtensions(out);
  out.endElem("PMML");
  out.flushPendingStuff();
  return out.hasFailed() ? short{QRV_ERROR} : rc;
}

// ---- Header -----------------------------------------------------------------------------------------------

void QRVDResult::writePMMLHeader(QRVUXMLostream &out, double applicationVersion) const {
  out.startElem("Header");
  out.writeAttr("copyright", cvCopyright);
  out.startElem("Application");
  out.writeAttr("name", cvApplication);
  out.writeAttr("version", qrvRealToStringC(applicationVersion));
  out.endElem("Application");
  out.endElem("Header");
}

short QRVDResult::readPMMLHeader(const QRVDOMDocument &document, const DOM_Element &header) {
  if (!document.elementHasTagName(header, "Header")) return XWrongType(QRV_ERROR, header, "Header");
  DOM_Element pmml;
  document.getParentElement(header, pmml);
  if (!document.elementHasTagName(pmml, "PMML")) return XWrongType(QRV_ERROR, pmml, "PMML");
  document.getAttributeValue(pmml, "version", ivPMMLVersion);

  // This application makes no models. It hands on those of the system, under its own name.
  constexpr std::u16string_view scoringApplication = u"VYK Veldrin Scoring";
  const DOM_Element application = getFirstElementChildNamed(u"Application", header);
  const std::u16string_view name = application.getAttribute(u"name");
  ivOwnModel = std::ranges::equal(name, cvApplication) || name == scoringApplication;
  double version = 0;
  if (ivOwnModel && document.getAttributeValue(application, "version", version) == 0 && version > 0)
    ivVersionNumber.tell(version);
  return 0;
}

// ---- MiningBuildTask --------------------------------------------------------------------------------------

short QRVDResult::writeSettings(QRVUXMLostream &out) const {
  if (!getMiningSettings().startsWith("<")) return 1;
  out.startElem("MiningBuildTask");
  out.startElem("Extension");
  out.writePCDATA(getMiningSettings().view());
  out.endElem("Extension");
  out.endElem("MiningBuildTask");
  return 0;
}

short QRVDResult::readSettings(const QRVDOMDocument &document, const DOM_Element &buildTask) {
  if (!ivOwnModel || !(ivPMMLVersion >= 2) || !buildTask) return QRV_WARNING;
  if (!document.elementHasTagName(buildTask, "MiningBuildTask"))
    return XWrongType(QRV_ERROR, buildTask, "MiningBuildTask");
  DOM_Element extension;
  document.getFirstElementChild(buildTask, extension);
  if (!document.elementHasTagName(extension, "Extension"))
    return XWrongType(QRV_ERROR, extension, "Extension");
  QRVString task;
  document.getContent(extension, task);
  if (!task.startsWith("<")) return QRV_WARNING;
  ivMiningSettings.tell(std::move(task));
  return 0;
}
