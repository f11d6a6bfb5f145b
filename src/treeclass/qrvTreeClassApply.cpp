/*
 * Serves a table function from a scratchpad that keeps everything reusable between rows. Opening
 * parses the PMML document, reads the tree into a classifier and makes one field for each input
 * feature. A fetch lets the feeder fill these fields from the record's text, then has the
 * classifier predict from them into the result that the scratchpad owns. The C entries run the
 * steps that may throw inside a wrapper that turns exceptions into statuses.
 */
#include "qrvTreeClassApply.h"

#include "QRVDOMDocument.h"
#include "QRVDSingleRecordFeeder.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "SPRINTClassifier.h"

// All that does not depend on the row is made when it is opened.
struct QRVTreeClassApply_ScratchPad {
  short open(const QRVDMemData &pmml, const QRVLangContext &context);
  short fetch(std::string_view record);

  std::unique_ptr<TreeClassifier> classifier;
  std::vector<std::unique_ptr<QRVField>> recordFields;  // one for each input feature
  QRVDSingleRecordFeeder feeder;                        // fills them
  int hasScoreDistributions = 1;                        // each node of the model has one
  QRVModelPredictedClass result;
};

short QRVTreeClassApply_ScratchPad::open(const QRVDMemData &pmml, const QRVLangContext &context) {
  const auto global = std::make_shared<TreeGlobal>();
  global->singleRecordMode = global->recordTextMode = global->confidenceWanted = true;
  short rc = 0;
  classifier = std::make_unique<SPRINTClassifier>(rc, global);
  if (rc < 0) return rc;
  QRVDOMDocument document;
  if (QRVDOMDocument::parseDocument(pmml, context, document) < 0) return QRV_ERROR;
  if (rc = classifier->readTreeXML(document, hasScoreDistributions, true); rc < 0) return rc;
  classifier->prepareTree4Classify();

  recordFields = classifier->genInputFields();
  std::vector<QRVField *> fields;
  // The feeder gets bare pointers, and recordFields keeps the ownership. So recordFields must stay
  // unchanged while the feeder is in use, and it is declared before the feeder in order to outlive
  // it.
  for (const std::unique_ptr<QRVField> &field : recordFields) fields.push_back(field.get());
  feeder.setFields(fields);
  return 0;
}

short QRVTreeClassApply_ScratchPad::fetch(std::string_view record) {
  // Starting from the defaults keeps the class of the previous row out of a failed fetch:
  // predictedClass is null and confidence is -1 until the classifier sets them.
  result = {.distributionFlag = hasScoreDistributions};
  if (feeder.setRecordValues(record) < 0)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::recordNotReadable);
  return classifier->classifyDataXML(feeder.getFields(), result);
}

namespace {

// An exception that reached the server would end it. A lack of memory is raised by the caller's new-handler.
template <class Step>
int withoutExceptions(Step step) noexcept {
  try {
    return step();
  } catch (const std::bad_alloc &) {
    return QRV_SEVERE;
  } catch (...) {
    return QRV_ERROR;
  }
}

}  // namespace

int qrvTreeClassApply_openL(QRVDMemData pmml, const QRVLangContext *context,
                            QRVTreeClassApply_ScratchPad **scratchpad) {
  return withoutExceptions([&] {
    auto opened = std::make_unique<QRVTreeClassApply_ScratchPad>();
    const short rc = opened->open(pmml, context ? *context : QRVLangContext());
    // Ownership passes to the caller only here. After a failure or an exception the unique_ptr
    // deletes the scratchpad, and the caller's pointer stays untouched.
    if (rc == 0) *scratchpad = opened.release();
    return rc;
  });
}

int qrvTreeClassApply_fetch(QRVTreeClassApply_ScratchPad *scratchpad, const char *record,
                            QRVModelPredictedClass **result) {
  *result = &scratchpad->result;
  // A null record is read like an empty text.
  return withoutExceptions([&] { return scratchpad->fetch(record ? record : ""); });
}

int qrvTreeClassApply_reset(QRVTreeClassApply_ScratchPad *scratchpad) {
  return scratchpad->feeder.rewind();
}

int qrvTreeClassApply_close(QRVTreeClassApply_ScratchPad *scratchpad) {
  delete scratchpad;
  return 0;
}
