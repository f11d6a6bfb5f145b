// The elements that are read stand in one table, each with what is done at its start and at its end; any
// other element costs one look into the table. What is wrong with an element is raised, and the rest of the
// document is read all the same.
#include "QRVHMDLScan.h"

#include <unicode/ustring.h>

#include <unordered_map>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/XMLException.hpp>

#include "QRVMessages.h"
#include "QRVModelMessages.h"
#include "QRVTrace.h"
#include "QRVWords.h"
#include "QRVXMLReader.h"

using xercesc::Attributes;

namespace {

// False when the attribute is absent. The case of the letters matters here, unlike in isSameWord.
bool hasValue(const Attributes &attributes, const char16_t *name, std::u16string_view expected) {
  const char16_t *value = attributes.getValue(name);
  return value && value == expected;
}

// Neither pointer may be null, as u_strcasecmp reads both texts up to their terminating zero. So
// the callers test first whether the attribute is there.
bool isSameWord(const char16_t *a, const char16_t *b) {  // whatever the case of the letters
  return u_strcasecmp(a, b, U_FOLD_CASE_DEFAULT) == 0;
}

}  // namespace

// Gathers the facts of one PMML document in ivFound while Xerces reports the elements in their
// order. startElement and endElement look up the name in Elements and call the methods of its row.
// What has to outlast a single call, such as the text of an open task or the state of the matrix,
// stands in the members at the end of the class. Nothing sets all of these back, so a handler
// serves one document only.
class QRVHMDLHandler : public xercesc::DefaultHandler {
public:
  explicit QRVHMDLHandler(UConverter &codePage) : ivCodePage(codePage) {}

  QRVHMDLTransferStruct ivFound;

  QRVString native(std::u16string_view text) const { return QRVString(QRVUTF16ptr{text}, ivCodePage); }

  // Does not stop the reading. ivRC holds the code of the last failure, and no later success in
  // this class clears it.
  void fail(msg::Number message, const QRVInserts &inserts = {}) {
    ivFound.ivRC = qrvRefuseModel(message, inserts);
  }

private:
  using Handler = QRVHMDLHandler;

  // A row of the table. A null end means that nothing is left to do at the end tag.
  // countsInExtensions lets an element through inside an Extension, where find hides the others.
  struct Element {
    std::u16string_view name;
    void (Handler::*start)(const Attributes &);
    void (Handler::*end)() = nullptr;
    bool countsInExtensions = false;
  };
  static const Element Elements[];

  // Null when the element tells nothing where it stands.
  const Element *find(std::u16string_view name) const;

  // Tells an absent attribute, which gives nullopt, from one that is there but empty, which gives
  // an empty text.
  std::optional<QRVString> textOf(const Attributes &attributes, const char16_t *name) const {
    const char16_t *value = attributes.getValue(name);
    return value ? std::optional(native(value)) : std::nullopt;
  }

  // Reads a figure of the model; none is negative. Any other text takes the figure away, an absent attribute
  // changes nothing.
  template <class Number>
  void readFigure(const Attributes &attributes, const char16_t *name, std::optional<Number> &figure,
                  const char *meaning) const {
    const std::optional<QRVString> text = textOf(attributes, name);
    if (!text) return;
    Number number;
    int ok;
    if constexpr (std::is_integral_v<Number>)
      number = text->asInteger(ok);
    else
      number = text->asRealC(ok);
    // "12" makes the figure 12. "-1" or "many" makes it empty, even when an earlier element had
    // set it. The number is compared only if ok says that the conversion worked.
    figure = ok && number >= 0 ? std::optional(number) : std::nullopt;
    if (figure) QRVTRACE(QRV_MODELING, QRVTRC_MOST, "found " << meaning << "=" << number);
  }

  // ---- What the reader calls ------------------------------------------------------------------------------
  void startElement(const XMLCh *, const XMLCh *, const XMLCh *name, const Attributes &attributes) override {
    if (const Element *element = find(name)) (this->*element->start)(attributes);
  }

  void endElement(const XMLCh *, const XMLCh *, const XMLCh *name) override {
    const Element *element = find(name);
    if (element && element->end) (this->*element->end)();
  }

  void characters(const XMLCh *piece, XMLSize_t length) override {  // a text comes in pieces
    // Each buffer exists only while its element is open, so text that stands elsewhere is dropped
    // here.
    if (ivTask) ivTask->append(piece, length);
    if (ivRow) ivRow->append(piece, length);
  }

  // Whether a neural network predicts a class or a number is known from its target.
  void endDocument() override {
    // Waits for the end of the document because the MiningFields that set these flags come after
    // the start tag of the network. With targets of both kinds the numeric one decides.
    if (!ivIsNeuralNetwork) return;
    if (ivHasNumericTarget) {
      settle(QRV_NEURAL_PREDICTION, "neural prediction model");
    } else if (ivHasClassTarget) {
      settle(QRV_NEURAL_CLASSIFICATION, "neural classification model");
    } else {
      failIncomplete("neural network");
    }
  }

  // Warnings and plain errors are only traced and leave ivRC as it is.
  void warning(const xercesc::SAXParseException &error) override { trace("warning", error); }
  void error(const xercesc::SAXParseException &error) override { trace("error", error); }
  void fatalError(const xercesc::SAXParseException &error) override {  // the reader stops by itself
    trace("fatal error", error);
    fail(msg::pmmlNotParsed);
  }
  void trace(const char *kind, const xercesc::SAXParseException &error) const {
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC,
             "PMML " << kind << " in line " << error.getLineNumber() << ", column " << error.getColumnNumber()
                     << ": " << native(error.getMessage()));
  }

  // ---- Document and fields --------------------------------------------------------------------------------
  void startExtension(const Attributes &) { ++ivExtensionDepth; }
  // Also runs for nested Extensions, because their row counts in extensions. If an end were
  // missed, the depth would stay above 0 and find would go on hiding elements up to the end of the
  // document.
  void endExtension() { --ivExtensionDepth; }

  void startPMML(const Attributes &attributes) {
    const std::optional<QRVString> version = textOf(attributes, u"version");
    if (!version) {
      fail(msg::pmmlLacksAttribute, {"version"});
      return;
    }
    int ok;
    ivFound.ivPMMLVersion = version->asRealC(ok);
    if (!ok) {
      // Takes away what the failed conversion returned, so that the version is either a real
      // number or absent.
      ivFound.ivPMMLVersion.reset();
      fail(msg::pmmlAttributeNotANumber, {*version});
    }
  }

  void startDataField(const Attributes &attributes) {
    const char16_t *name = attributes.getValue(u"name");
    const char16_t *optype = attributes.getValue(u"optype");
    // Remains for an absent optype and for one that is neither of the two below, such as
    // "ordinal".
    QRV_FieldType type = QRV_FROM_COLUMN;
    ivInContinuousField = false;
    if (optype && isSameWord(optype, u"continuous")) {
      type = QRV_CONTINUOUS;
      // The exact spelling is needed here: a field with "CONTINUOUS" becomes QRV_CONTINUOUS, but
      // its Value elements do not change that. The view makes == compare the letters and not the
      // pointers.
      ivInContinuousField = optype == std::u16string_view(u"continuous");
    } else if (optype && isSameWord(optype, u"categorical")) {
      type = hasValue(attributes, u"x-isNumeric", u"1") ? QRV_DISCRETE_NUMERIC : QRV_CATEGORICAL;
    }
    // Has to come before push_back, while the size is still the index of the new field. A second
    // DataField named "AGE" gets its own entry in ivDataFields, but emplace keeps the first index,
    // so MiningFields go on reaching the first one.
    ivFieldNumbers.emplace(name ? name : u"", ivFound.ivDataFields.size());
    ivFound.ivDataFields.push_back(
        {textOf(attributes, u"name").value_or(""), textOf(attributes, u"displayName"), type, QRV_ACTIVE});
  }
  void startValue(const Attributes &) {  // a number whose values are listed
    // back() is the field whose DataField is open: the flag is true only between its start and end
    // tags, and by then the field has been added.
    if (ivInContinuousField) ivFound.ivDataFields.back().ivType = QRV_DISCRETE_NUMERIC;
  }
  void endDataField() { ivInContinuousField = false; }

  void startMiningField(const Attributes &attributes) {
    const char16_t *name = attributes.getValue(u"name");
    const auto number = ivFieldNumbers.find(name ? name : u"");
    // A MiningField whose name has no DataField before it is passed over without a message.
    if (number == ivFieldNumbers.end()) return;
    QRVDataField &field = ivFound.ivDataFields[number->second];
    // An absent or different usageType leaves the usage as it was, which is QRV_ACTIVE from
    // startDataField on.
    if (hasValue(attributes, u"usageType", u"active")) {
      field.ivUsage = QRV_ACTIVE;
    } else if (hasValue(attributes, u"usageType", u"supplementary")) {
      field.ivUsage = QRV_SUPPLEMENTARY;
    } else if (hasValue(attributes, u"usageType", u"predicted")) {
      field.ivUsage = QRV_PREDICTED;
      // The first predicted field becomes the target. Later ones leave it alone but still raise
      // the flags that endDocument reads.
      if (!ivFound.ivTargetField) ivFound.ivTargetField = field.ivName;
      ivHasClassTarget |= field.ivType == QRV_CATEGORICAL;
      ivHasNumericTarget |= qrvIsNumeric(field.ivType);
    }
  }

  void startTask(const Attributes &) { ivTask.emplace(); }
  void endTask() {
    // The buffer is gone already if one task stood inside another, because the inner end tag has
    // reset it.
    if (ivTask) ivFound.ivTask = native(qrvStrip(std::u16string_view(*ivTask)));
    ivTask.reset();
  }

  // ---- Models ---------------------------------------------------------------------------------------------
  void settle(QRV_ResultType type, const char *name) {
    // The last model to settle decides the type, whereas readName keeps the first name that it
    // finds.
    ivFound.ivModelType = type;
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "found " << name);
  }
  void failIncomplete(const char *model) {
    QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: found incomplete " << model << " model");
    fail(msg::modelKindUnknown);
  }

  void readName(const Attributes &attributes) {  // the first model with a name names the document
    if (ivFound.ivModelName) return;
    ivFound.ivModelName = textOf(attributes, u"modelName");
    if (!ivFound.ivModelName) return;
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Allocated memory for model name");
    QRVTRACE(QRV_MODELING, QRVTRC_MOST, "found model name=" << *ivFound.ivModelName);
  }

  void startAssociationModel(const Attributes &attributes) {
    readName(attributes);
    settle(QRV_ASSOCIATION_RULES, "association model");
    readRules(attributes);
  }
  void readRules(const Attributes &attributes) {
    // Serves both AssociationModel and AssocInputStats. As readFigure passes over an absent
    // attribute, an element without the number does not erase what the other one has given.
    readFigure(attributes, u"numberOfRules", ivFound.ivNumberOfAssocRules, "number of association rules");
  }

  void startClusteringModel(const Attributes &attributes) {
    readName(attributes);
    if (auto modelClass = textOf(attributes, u"modelClass"))
      ivFound.ivClusteringModelType = std::move(modelClass);
    readFigure(attributes, u"numberOfClusters", ivFound.ivNumberOfClusters, "number of clusters");
    if (hasValue(attributes, u"modelClass", u"distributionBased")) {
      settle(QRV_DEMOGRAPHIC_CLUSTERING, "demographic clustering model");
    } else if (hasValue(attributes, u"modelClass", u"centerBased")) {
      settle(QRV_NEURAL_CLUSTERING, "neural clustering model");
    } else if (ivFound.ivModelType == QRV_NO_RESULT) {
      // Raised only when no type is known yet. Otherwise the type of an earlier model stays and
      // nothing is reported.
      failIncomplete("clustering");
    }
  }
  void startCluster(const Attributes &attributes) {
    // A cluster without a name gets an entry too, so that the positions in the list follow the
    // order of the clusters in the document.
    ivFound.ivClusterNames.push_back(textOf(attributes, u"name"));
  }

  // A TreeModel inside an Extension does not get here, since its row does not count there. So a
  // validation tree that is stored in that way leaves the type of the main tree alone.
  void startTreeModel(const Attributes &attributes) {
    readName(attributes);
    if (hasValue(attributes, u"x-type", u"validation")) {
      settle(QRV_TREE_CLASSIFICATION_TEST, "tree classification test model");
    } else {
      settle(QRV_TREE_CLASSIFICATION, "tree classification model");
    }
    readFigure(attributes, u"x-costRate", ivFound.ivCostRate, "cost rate");
  }

  void startNeuralNetwork(const Attributes &attributes) {
    readName(attributes);
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "found neural network");
    ivIsNeuralNetwork = true;
  }

  void startRBFModel(const Attributes &attributes) {
    readName(attributes);
    settle(QRV_RBF_PREDICTION, "RBF model");
  }

  void startRegressionModel(const Attributes &attributes) {
    readName(attributes);
    const char16_t *targetAttribute = u"targetFieldName";
    if (ivFound.ivPMMLVersion == 1.1) {  // where every field is active until the model says more
      targetAttribute = u"targetVariableName";
      // Happens at the start tag, before the MiningFields inside this model are met, so these can
      // still change the usage.
      for (QRVDataField &field : ivFound.ivDataFields) field.ivUsage = QRV_ACTIVE;
    }
    std::optional<QRVString> target = textOf(attributes, targetAttribute);
    // Without a target the method ends before any settle, so ivModelType keeps what it had.
    if (!target) {
      fail(msg::pmmlLacksAttribute, {native(targetAttribute)});
      return;
    }
    // Takes the place of a target that came from a MiningField or from an earlier model.
    ivFound.ivTargetField = std::move(target);
    if (hasValue(attributes, u"modelType", u"linearRegression")) {
      settle(QRV_LINEAR_REGRESSION, "linear regression model");
    } else if (hasValue(attributes, u"modelType", u"stepwisePolynomialRegression")) {
      settle(QRV_POLYNOMIAL_REGRESSION, "polynomial regression model");
    } else if (hasValue(attributes, u"modelType", u"logisticRegression")) {
      settle(QRV_LOGISTIC_REGRESSION, "logistic regression model");
    } else {
      failIncomplete("regression");
    }
  }

  // ---- Confusion matrix -----------------------------------------------------------------------------------
  // Each row is an array. Only the first matrix is the model's own; a second one comes from validation data.
  void startMatrix(const Attributes &) {
    // The state moves from NOT_MET through OPEN to READ and never back, so a later matrix cannot
    // add rows to the first.
    if (ivMatrix != NOT_MET) return;
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "found confusion matrix");
    ivMatrix = OPEN;
  }
  void endMatrix() { ivMatrix = READ; }

  void startRow(const Attributes &attributes) {
    // PMML uses Array for other lists as well. Without this test their numbers would be taken for
    // rows of the matrix.
    if (ivMatrix != OPEN) return;
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "found array in confusion matrix");
    ivRow.emplace();
    const char16_t *type = attributes.getValue(u"type");
    if (type && !isSameWord(type, u"int")) {
      QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: found non-int array where int was expected!");
      ivMatrix = READ;
      return;
    }
    if (const std::optional<QRVString> size = textOf(attributes, u"n")) {
      int ok;
      ivFound.ivConfusionMatrixSize = size->asInteger(ok);
      if (!ok) QRVTRACE(QRV_MODELING, QRVTRC_BASIC, "WARNING: could not convert to integer!");
    }
  }
  void endRow() {
    // There is no buffer when startRow has turned the Array away.
    if (!ivRow) return;
    const std::vector<QRVString> cells = native(*ivRow).words();
    // Without the attribute n, the first row gives the size. Rows "5 1" and "2 7" then lead to
    // size 2 and the matrix 5, 1, 2, 7, one row after the other.
    if (!ivFound.ivConfusionMatrixSize) ivFound.ivConfusionMatrixSize = cells.size();
    for (const QRVString &cell : cells) {
      int ok;
      const int32_t count = cell.asInteger(ok);
      if (ok) ivFound.ivConfusionMatrix.push_back(count);
    }
    ivRow.reset();
  }

  // Not owned: the converter has to live longer than the handler.
  UConverter &ivCodePage;
  int ivExtensionDepth = 0;
  bool ivInContinuousField = false;
  std::unordered_map<std::u16string, size_t> ivFieldNumbers;  // the first of each name
  bool ivHasClassTarget = false, ivHasNumericTarget = false;
  bool ivIsNeuralNetwork = false;
  enum { NOT_MET, OPEN, READ } ivMatrix = NOT_MET;
  std::optional<std::u16string> ivTask, ivRow;  // what has come of the text of the open element
};

// A name should stand here once, as find stops at the first row that matches. Extension has to
// count in extensions for the depth to be right, and X-ConfusionMatrix and Array do so for a
// matrix to be read there.
const QRVHMDLHandler::Element QRVHMDLHandler::Elements[] = {
    {u"Extension", &Handler::startExtension, &Handler::endExtension, true},
    {u"Array", &Handler::startRow, &Handler::endRow, true},
    {u"Value", &Handler::startValue},
    {u"DataField", &Handler::startDataField, &Handler::endDataField},
    {u"MiningField", &Handler::startMiningField},
    {u"Cluster", &Handler::startCluster},
    {u"PMML", &Handler::startPMML},
    {u"MiningBuildTask", &Handler::startTask, &Handler::endTask},
    {u"AssociationModel", &Handler::startAssociationModel},
    {u"AssocInputStats", &Handler::readRules},  // has the number of rules in older documents
    {u"ClusteringModel", &Handler::startClusteringModel},
    {u"TreeModel", &Handler::startTreeModel},
    {u"NeuralNetwork", &Handler::startNeuralNetwork},
    {u"RBFModel", &Handler::startRBFModel},
    {u"RegressionModel", &Handler::startRegressionModel},
    {u"X-ConfusionMatrix", &Handler::startMatrix, &Handler::endMatrix, true},
};

// At depth 0 every row applies, deeper only the marked ones: a DataField inside an Extension gives
// null, an X-ConfusionMatrix there does not. Since Extensions open and close in pairs, the start
// and the end tag of an element get the same answer.
const QRVHMDLHandler::Element *QRVHMDLHandler::find(std::u16string_view name) const {
  for (const Element &element : Elements) {
    if (element.name == name) return ivExtensionDepth == 0 || element.countsInExtensions ? &element : nullptr;
  }
  return nullptr;
}

// Returns what was found up to a failure too, with ivRC set by the last fail. Only std::bad_alloc
// leaves the function as an exception.
QRVHMDLTransferStruct parsePMML(std::string_view pmml, const std::u16string &encoding, UConverter &codePage) {
  QRVHMDLHandler handler(codePage);
  const auto stopped = [&](const XMLCh *reason) {
    // The order matters: the reader's own reason is raised first, and ivRC ends up with the code
    // for pmmlNotParsed from the second call.
    handler.fail(msg::xmlReaderReports, {handler.native(reason)});
    handler.fail(msg::pmmlNotParsed);
  };
  try {
    QRVXMLReader reader;
    reader.setContentHandler(&handler);
    reader.setErrorHandler(&handler);
    reader.read(pmml, encoding);
    // Asked only after read has returned. When read throws, ivEncoding is not assigned.
    handler.ivFound.ivEncoding = reader.declaredEncoding();
  } catch (const QRVXMLStartError &) {
    handler.fail(msg::xmlReaderNotCreated);
  } catch (const xercesc::SAXException &error) {
    stopped(error.getMessage());
  } catch (const xercesc::XMLException &error) {
    stopped(error.getMessage());
  } catch (const std::bad_alloc &) {
    // This handler has to stand before the one for std::exception, the base class, which would
    // otherwise catch it and turn it into a message.
    throw;                            // ends the whole call
  } catch (const std::exception &) {  // a panic of the library, for one
    handler.fail(msg::readingPmmlFailed);
    handler.fail(msg::pmmlNotParsed);
  }
  return std::move(handler.ivFound);
}
