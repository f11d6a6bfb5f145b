/*
 * Classifies records with a stored tree to make a test result, and joins such a result to the
 * training model. For a test the tree is read from its PMML document instead of being grown, and
 * the classifier that holds it then goes into the making of the result. Combining does not parse:
 * it cuts the TreeModel out of one text, inserts it into the other and packs the whole as a new
 * model.
 */
#include "qrvTreeClassTest.h"

#include <utility>

#include "QRVDOMDocument.h"
#include "QRVMessages.h"
#include "QRVModelPacker.h"
#include "TreeRun.h"

namespace {

// The document may be as large as the model, and ends before the records come. That of a test task has been
// parsed already, for the fields that the test needs; but a caller may go on with other models.
short readTree(QRVTreeClassifParameters &parameters, QRVHeadedModel &stored, TreeClassifier &classifier) {
  traceStep("getPMMLUTF16BEInBuffer called");
  const std::optional<std::string_view> pmml = stored.getPMMLOfBareTree();
  if (!pmml) return QRV_ERROR;
  traceStep("parseDocument called");
  QRVDOMDocument document;
  // The hash tells whether the document parsed earlier belongs to this model. The exchange takes
  // it out of the parameters, so its memory is freed when this function ends; a second test with
  // the same parameters finds an empty document there.
  if (std::hash<std::string_view>()(*pmml) == parameters.ivInputModelHash)
    document = std::exchange(parameters.ivInputModel, {});
  // There is no root element if the hash differed or the document had been taken before. Then the
  // text is parsed here.
  if (!document.getDOMDocumentElement()) {
    const short rc = QRVDOMDocument::parseDocument({*pmml}, {.isUTF16BE = true}, document);
    if (rc < 0) return rc;
  }
  traceStep("readTreeXML called");
  int hasScoreDistributions = 1;
  return classifier.readTreeXML(document, hasScoreDistributions, false);
}

short testModel(QRVTreeClassifParameters &parameters, std::unique_ptr<QRVHeadedModel> &model,
                QRVHeadedModel &stored) {
  std::unique_ptr<TreeClassifier> classifier;
  traceStep("modelingInit(pTreeSettings, GlobalObj) called");
  // The flag is true for the validation step of a build, which runs only with such a cursor; the
  // build itself passes false.
  short rc = newClassifier(parameters, parameters.ivValidationCursor != nullptr, classifier);
  if (rc < 0) return rc;
  traceStep("classifier->initialize() called");
  if (rc = classifier->initialize(); rc < 0) return rc;
  if (rc = readTree(parameters, stored, *classifier); rc < 0) return rc;
  traceStep("prepareTree4Classify called");
  classifier->prepareTree4Classify();
  return classifyIntoModel(std::move(classifier), true, model);
}

// ---- Combining: texts are in the big-endian units in which models hold them -------------------------------

std::u16string bigEndian(const char *text) {
  return QRVString(text).asUTF16BE();
}

// Counts in units of two bytes, so 10 bytes give 5 units. Nothing is swapped: what is searched for
// in such a view must come from bigEndian, or it would not match on every host.
std::u16string_view unitsOf(std::string_view bytes) {
  return {reinterpret_cast<const char16_t *>(bytes.data()), bytes.size() / sizeof(char16_t)};
}

// No value of a document can look like one of the tags: it would have "&lt;".
short combine(std::u16string_view test, std::u16string_view trained,
              std::unique_ptr<QRVHeadedModel> &training) {
  const std::u16string endTag = bigEndian("</TreeModel>");
  // The start tag is sought without its closing bracket, since attributes may follow the name. If
  // it is missing, begin is npos, the search from there finds nothing either, and the check of end
  // covers both cases.
  const size_t begin = test.find(bigEndian("<TreeModel")), end = test.find(endTag, begin);
  const size_t place = trained.find(endTag);
  if (end == test.npos || place == trained.npos)
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::modelAndTestNotCombined);

  QRVModelPacker packer(QRVString::getDefaultConverter());
  // The new text is the trained one up to its end tag, the Extension with the tested TreeModel,
  // and the trained one from its end tag on. With begin at 100, end at 500 and an end tag of 12
  // units, the tested part has 412 units.
  packer.appendUTF16BE(trained.substr(0, place));
  packer.appendUTF16BE(bigEndian("<Extension>"));
  packer.appendUTF16BE(test.substr(begin, end + endTag.size() - begin));
  packer.appendUTF16BE(bigEndian("</Extension>"));
  packer.appendUTF16BE(trained.substr(place));
  std::string stored = packer.finish(training->getType(), training->getName().value_or(""));
  std::unique_ptr<QRVHeadedModel> combined =
      stored.empty() ? nullptr : QRVHeadedModel::fromBuffer(std::move(stored));
  if (!combined) return QRV_ERROR;
  // The old model is given up only after the new one has been made, so each earlier return leaves
  // it as it was. The view of its text must not be read after this.
  training = std::move(combined);
  return 0;
}

}  // namespace

short qrvTreeClassTest(QRVTreeClassifParameters &parameters, std::unique_ptr<QRVHeadedModel> &model,
                       QRVHeadedModel &stored) {
  traceStep("qrvTreeClassTest begin");
  model.reset();
  const short rc = testModel(parameters, model, stored);
  traceStep("qrvTreeClassTest end");
  return rc;
}

short qrvTreeClassCombineTrainingAndTest(QRVHeadedModel &test, std::unique_ptr<QRVHeadedModel> &training) {
  traceStep("qrvTreeClassCombineTrainingAndTest begin");
  const std::optional<std::string_view> tested = test.getPMMLUTF16BEInBuffer();
  if (!tested) return QRV_ERROR;
  const std::optional<std::string_view> trained = training->getPMMLUTF16BEInBuffer();
  const short rc = trained ? combine(unitsOf(*tested), unitsOf(*trained), training) : short{QRV_ERROR};
  traceStep(trained ? "qrvTreeClassCombineTrainingAndTest end"
                    : "qrvTreeClassCombineTrainingAndTest end (1)");
  return rc;
}
