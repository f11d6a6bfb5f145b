// QRVDResult is what a mining engine finds. The parameters of a task create it empty, with type, name and
// task; the engine gives it the fields of the model and what it found in them; then it writes itself as a
// PMML 2.0 document.
//
//   QRVDClusteringResult result;
//   result.updateName("SEGMENTS");
//   if (result.initialize(discreteFields, continuousFields) < 0) ...
//   ...
//   if (result.saveResults(xml) < 0) ...
//
// This class holds what the results of all engines have, and writes the parts that all documents share. The
// fields of an engine belong to the cursor that filled them: it must outlive the result. A result that was
// read from a document or a file owns its fields.
#pragma once

#include <fstream>
#include <memory>
#include <optional>
#include <vector>

#include "QRVDMemData.h"
#include "QRVDToldValue.h"
#include "QRVNumericField.h"
#include "QRVResultType.h"
#include "QRVUXMLostream.h"

class DOM_Node;
class QRVDOMDocument;
class QRVDTaxonomyPath;
class QRVDTextReader;
struct QRVLangContext;

template <class Field>
struct QRVDUsedField {
  const Field *field;
  QRV_FieldUsage usage = QRV_ACTIVE;
};
using QRVDDiscreteFields = std::vector<QRVDUsedField<QRVField>>;  // categories and discrete numbers
using QRVDContinuousFields = std::vector<QRVDUsedField<QRVNumericField>>;

// What a model that is built from a result can tell without reading its own document. Each kind of result
// fills in what it has.
struct QRVDKeyFigures {
  std::optional<QRVString> targetField = {};
  std::optional<double> errorRate = {}, costRate = {};  // in percent
  std::optional<std::vector<QRVString>> clusterNames = {};
  std::optional<int32_t> numberOfRules = {};
};

// The first lines of a text result file.
struct QRVDTextHeader {
  QRV_ResultType type = QRV_NO_RESULT;
  long offsetBase = 0;
  std::vector<long> offsets = {};  // the lines of its data samples, counted from the base
  bool hasOffsetBase = true;       // older files lack its line
};

class QRV_EXPORT QRVDResult {
public:
  // By these two texts of the document a reader knows the system's own models: by the name of the
  // application, or by the copyright up to its full stop. The year behind it may change, the rest never.
  static constexpr std::string_view cvApplication = "VYK HRX Veldrin";
  static constexpr std::string_view cvCopyright = "Copyright Quarrox. 2026";
  static constexpr double cvApplicationVersion = 8.1;

  virtual ~QRVDResult();
  QRVDResult(const QRVDResult &) = delete;
  QRVDResult &operator=(const QRVDResult &) = delete;

  QRV_ResultType getResultType() const { return ivResultType; }
  void setResultType(QRV_ResultType type) { ivResultType = type; }
  const QRVString &getName() const { return ivName; }  // of the model; empty: none
  void updateName(const QRVString &name) { ivName = name; }
  const QRVString &getResultFile() const { return ivResultFile; }
  short updateResultFile(const QRVString &fileName);  // refuses an empty one
  // The document of the task that the model is built by; it becomes a part of the model.
  const QRVString &getMiningSettings() const { return *ivMiningSettings; }
  void setMiningSettings(const QRVString &document) { ivMiningSettings.set(document); }
  // Of the application that made the result.
  double getVersionNumber() const { return *ivVersionNumber; }
  void setVersionNumber(double version) { ivVersionNumber.set(version); }
  // The paths outlive the result. They arrange the values of its active discrete fields.
  void setTaxonomyPaths(std::vector<const QRVDTaxonomyPath *> paths) { ivTaxonomyPaths = std::move(paths); }

  // What the document or file said that the result was read from.
  QRV_OutlierTreatment getOutlierTreatment() const { return ivOutlierTreatment; }
  double getPMMLVersion() const { return ivPMMLVersion; }  // 0: none was read
  bool isOwnModel() const { return ivOwnModel; }           // false: another application wrote it

  virtual QRVDKeyFigures getKeyFigures() const { return {}; }

  // ---- Fields ---------------------------------------------------------------------------------------------
  // Gives the result its fields, once. They must have their statistics by then. Null fields are dropped.
  short initialize(QRVDDiscreteFields discreteFields, QRVDContinuousFields continuousFields);
  bool isInitialized() const { return ivInitialized; }
  const QRVDDiscreteFields &getDiscreteFields() const { return ivDiscreteFields; }
  const QRVDContinuousFields &getContinuousFields() const { return ivContinuousFields; }
  // All of them, the discrete ones first: the order of every list in the document.
  std::vector<QRVDUsedField<QRVField>> getFields() const;
  // Whether the statistics of all fields are complete. The first that are not can be reported as an error.
  bool basicStatsComplete(bool report = false) const;

  // The place of the first field of that name; -1 for none.
  template <class Field>
  static long findIndexOfField(const std::vector<QRVDUsedField<Field>> &fields, const QRVString &name) {
    for (long i = 0; i < std::ssize(fields); ++i)
      if (fields[i].field->getName() == name) return i;
    return -1;
  }
  // Null for none. Of several, by name the discrete one is found, by usage the continuous one.
  const QRVField *findFieldByName(const QRVString &name) const;
  const QRVField *findFieldByIndicator(QRV_FieldUsage usage) const;

  // A name that is no field's is an error; the others of a list are set all the same.
  short setFieldIndicator(const QRVString &name, QRV_FieldUsage usage);
  short setFieldIndicators(const std::vector<QRVString> &names, QRV_FieldUsage usage);
  short setActiveFieldNames(const std::vector<QRVString> &names) {
    return setFieldIndicators(names, QRV_ACTIVE);
  }
  short setSupplementaryFieldNames(const std::vector<QRVString> &names) {
    return setFieldIndicators(names, QRV_SUPPLEMENTARY);
  }

  // ---- PMML -----------------------------------------------------------------------------------------------
  // Writes the whole document; reals have the precision of the stream. After a failure, which is raised when
  // it is not the stream's own, the document is incomplete.
  virtual short saveResults(QRVUXMLostream &out) const { return writeDocument(out, {}); }
  short saveResultsXML(QRVUXMLostream &out) const { return saveResults(out); }
  // Reads a document into the result. The context may be null. A kind of result without a reader refuses.
  virtual short loadResults(const QRVDMemData &data, const QRVLangContext *context);

  // ---- The sections that all documents share, in the order in which to read them --------------------------
  // Each is given its element, and refuses a null or another one. QRVDReadXML.h tells the rules of readers.
  short readPMMLHeader(const QRVDOMDocument &document, const DOM_Node &header);
  // Returns 1 for a null element, and unless the document is an own one of PMML 2.0 that holds its task.
  short readSettings(const QRVDOMDocument &document, const DOM_Node &buildTask);
  short readDataDictionary(const QRVDOMDocument &document, const DOM_Node &dictionary);  // adds its fields
  // Keeps the fields that the schema names, in its order.
  short readMiningSchema(const QRVDOMDocument &document, const DOM_Node &schema);
  short readModelStats(const QRVDOMDocument &document, const DOM_Node &statistics);

  // What the words of a MiningField mean. Null stands for an attribute that is not there.
  static QRV_FieldUsage cvtFieldUsageType(const char *usageType, const char *predictedAs = nullptr);
  static QRV_OutlierTreatment cvtOutlierTreatment(const char *outliers);

  // ---- The frame of a text result file (QRVDResultText.cpp) -----------------------------------------------
  // In the order of the file; the sections of the result stand between header and rest. Streams that are read
  // must be able to go back. A writer that fails leaves that in the state of its stream.
  static QRV_ResultType getResultType(std::istream &in);
  void writeCommonHeader(std::ostream &out) const;  // without samples
  static void writeOffsetBase(std::ostream &out, long base);
  static short readCommonHeader(QRVDTextReader &in, QRVDTextHeader &header, const QRVString &fileName);
  // Takes the type, keeps where the samples lie, and forgets what an earlier text has told. The result stays as it was
  // unless these words follow.
  short readCommonHeader(QRVDTextReader &in, std::initializer_list<const char *> words = {});
  static short checkCommonHeader(std::istream &in);  // only passes over it
  void loadResultRest(std::istream &in);
  void saveResultRest(std::ostream &out) const;
  long getEmbeddedDataFirstLineOffset() const;  // in the text that was read last; -1 without samples
  bool hasEmbeddedData() const { return !getFileEnd().samples.empty(); }
  short loadEmbeddedData(std::istream &in);
  void saveEmbeddedData(std::iostream &file) const;  // and enters it in the header that the file begins with

  static short exceptionMessageNL(const QRVString &text);  // raises that a text cannot be written

protected:
  explicit QRVDResult(QRV_ResultType type = QRV_NO_RESULT) : ivResultType(type) {}

  // ---- Fields of the result's own, for readers ------------------------------------------------------------
  // Appends the field to the continuous fields if that is its type, else to the discrete ones.
  QRVField &addOwnedField(std::unique_ptr<QRVField> field, QRV_FieldUsage usage = QRV_ACTIVE);
  QRVField *findOwnedField(const QRVString &name);  // null for none
  // Initializes the result with the fields of another one, all active. That one loses them.
  short takeFieldsOf(QRVDResult &other);
  void resetFields();  // forgets all fields; its own ones end

  // Before a whole text or document is read: forgets what an earlier reading has told, apart from the fields, so that the
  // values of the caller hold again. The rest and the samples of the result's own file stay: they may have no other copy.
  virtual void forgetTold();
  // The same before a whole text, which has an end of its own: that of the text before is kept for the result's file.
  void beginText(QRVDTextHeader header = {});
  // Whether a save would replace samples that the result does not have: some constructors leave them to their caller, and
  // others may have added one since.
  bool hasUnreadSamples() const;

  // ---- The sections of a document (QRVDResultXML.cpp tells their files) -----------------------------------
  // In what the documents of the kinds of results differ, apart from their model element.
  struct DocumentForm {
    double applicationVersion = cvApplicationVersion;
    bool withSettings = true;
    bool withValues = true;  // of the discrete fields, in the dictionary
  };
  // startDocument, writeModelElement, endDocument. A warning of the model element is returned.
  short writeDocument(QRVUXMLostream &out, const DocumentForm &form) const;
  short startDocument(QRVUXMLostream &out, const DocumentForm &form) const;  // up to the model element
  short endDocument(QRVUXMLostream &out) const;                              // from there on
  // It begins with its attributes; as a rule MiningSchema and ModelStats follow, and then its own content.
  virtual short writeModelElement(QRVUXMLostream &) const { return 0; }
  virtual short writePMMLFooterExtensions(QRVUXMLostream &) const { return 0; }  // behind the model element

  void writePMMLHeader(QRVUXMLostream &out, double applicationVersion) const;
  short writeSettings(QRVUXMLostream &out) const;  // 1: there is no task document
  short writeDataDictionary(QRVUXMLostream &out, bool withValues) const;
  void writeMiningSchema(QRVUXMLostream &out) const;
  short writeModelStats(QRVUXMLostream &out) const;

  QRVDDiscreteFields ivDiscreteFields;
  QRVDContinuousFields ivContinuousFields;
  std::vector<std::unique_ptr<QRVField>> ivOwnedFields;  // in the order in which they were read
  bool ivInitialized = false;                            // the two lists are complete

  QRV_OutlierTreatment ivOutlierTreatment = QRV_AS_IS;
  double ivPMMLVersion = 0;
  bool ivOwnModel = true;
  QRVDToldValue<QRVString> ivMiningSettings;
  QRVDToldValue<double> ivVersionNumber;

private:
  void readMiningField(const QRVDOMDocument &document, const DOM_Node &element,
                       std::unique_ptr<QRVField> field);

  QRV_ResultType ivResultType;
  QRVString ivName, ivResultFile;
  std::vector<const QRVDTaxonomyPath *> ivTaxonomyPaths;

  // What follows the sections of a text.
  struct FileEnd {
    std::string rest = {}, samples = {};
    std::vector<long> offsets = {};  // of the samples, as in their header
    bool isEmpty() const { return rest.empty() && samples.empty(); }
  };
  const FileEnd &getFileEnd() const;  // that a save writes
  std::ifstream openOwnFile() const;  // not open when a save goes elsewhere

  QRVString ivOwnFile;  // the result file when a text was read last
  // Of that text. Its end is empty unless somebody has read that, too. Then a save writes the earlier end again, if the own
  // file still has it.
  QRVDTextHeader ivTextHeader;
  FileEnd ivTextEnd, ivEarlierEnd;
};
