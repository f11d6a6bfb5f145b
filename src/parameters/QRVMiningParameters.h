// A parameter object is an engine's whole view of one mining task. It reads the "DataMining" text once, when
// it is made, and then holds what the engine needs: the cursor over the training data, what the task says
// about each field, the settings, and the empty result.
//
//   short rc;
//   QRVDemoClusteringParameters parameters(rc, task, database);
//   if (rc >= 0) rc = parameters.checkParameters();
//   if (rc >= 0) rc = qrvDemogrClusterBuild(parameters, ...);
//
// Each class on the way from here to that of an engine adds one level of settings. Reading and checking start
// with the level below and end with the first error. What can be mended is mended by the check, with a
// warning.
#pragma once

#include "QRVDClusteringResult.h"
#include "QRVDNameMapping.h"
#include "QRVDValueMapping.h"
#include "QRVHRXDataCursorCS.h"
#include "QRVResultType.h"
#include "QRVTaskElement.h"
#include "export.h"

// What the task says about a field of the training data. Limits, outlier treatment and name mapping are in
// the field.
struct QRV_EXPORT QRVFieldSettings {
  QRVField *field;  // of the training cursor
  double weight = 1;

  // Only clustering sets and reads these.
  QRV_FieldUsage usage = QRV_ACTIVE;           // or QRV_SUPPLEMENTARY
  bool usageGiven = false;                     // by the task: an active field stays active then
  std::optional<double> similarityScale = {};  // two numbers this far apart are half alike
  const QRVDValueMapping *similarities = {};   // of categories; null: each is like itself only
  QRV_WeightingType valueWeighting = QRV_NO_WEIGHTING;

  bool isSupplementary() const { return usage == QRV_SUPPLEMENTARY; }
  const QRVString &getDisplayName() const { return field->getDisplayName(); }
  bool isNumeric() const { return field->isNumeric(); }
  // Each puts the default in its place, and tells whether the task had given something else.
  bool dropWeight();
  bool dropOutlierTreatment();
};

// The engine that a parameter object is for.
enum QRV_KernelKind : int32_t {
  QRV_NO_KERNEL = 0,
  QRV_ASSOCIATION_KERNEL = 8,
  QRV_TREE_KERNEL = 11,
  QRV_DEMOGRAPHIC_KERNEL = 12,
};

class QRV_EXPORT QRVMiningParameters {
public:
  QRVMiningParameters(const QRVMiningParameters &) = delete;
  QRVMiningParameters &operator=(const QRVMiningParameters &) = delete;
  virtual ~QRVMiningParameters() = default;

  // Returns 0, 1 after a warning other than dataPercentageIgnored, or a negative status.
  virtual short checkParameters();

  QRVDataInput *getDataCursor() const { return ivDataCursor.get(); }
  static void removeDublicateStrings(std::vector<QRVString> &texts);  // the first of each stays

  // ---- The task -------------------------------------------------------------------------------------------
  QRV_KernelKind ivKernelKind = QRV_NO_KERNEL;  // the constructor of an engine's class sets these two;
  QRV_ResultType ivResultType = QRV_NO_RESULT;  // the check refuses an object without a kernel
  QRVString ivVersion;                          // of the document

  // ---- Data; no cursor is open yet ------------------------------------------------------------------------
  std::vector<std::unique_ptr<QRVDNameMapping>> ivNameMappings;
  std::vector<std::unique_ptr<QRVDValueMapping>> ivCategoryMatrices;
  std::unique_ptr<QRVHRXDataCursorCS> ivDataCursor;        // the training data
  std::unique_ptr<QRVHRXDataCursorCS> ivValidationCursor;  // null without validation data
  std::vector<QRVFieldSettings> ivFields;                  // of the training data, in the order of its fields

  // ---- Settings -------------------------------------------------------------------------------------------
  long ivDesiredExecutionTime = 0;  // minutes; 0: no limit
  double ivMinPercentData = 100;    // the least part of the data to read, however short the time
  QRVString ivPowerOptions;         // words for the engines, as they are written
  long ivMaxDiscreteCount = 100;    // the most values of a field that are counted one by one; a power option
  QRVString ivWorkingDirectory;     // another power option; an engine may have its own

protected:
  // The task document while it is read.
  struct Task {
    const QRVString &text;
    QRVDOMDocument document = {};
    std::optional<QRVDOMDocument> inputModel = {};  // nothing: none was given, or it is no XML
    QRVTaskElement element{document, {}};           // MiningTask or ClasTestTask
    QRVTaskElement settings{document, {}};          // its MiningSettings; a test may have none
    struct FieldUsageEntry {
      QRVTaskElement element;
      QRVFieldSettings &settings;  // of the first field that has the name
      QRVString usageType;         // "system" when it gives none
    };
    std::vector<FieldUsageEntry> fieldUsages = {};
  };

  explicit QRVMiningParameters(QRVHRXDatabaseDescrCS &database) : ivDatabase(database) {}

  // What the constructor of an engine's class does: reads the text, which is in the code page of the call
  // whatever it declares, on all levels. A test also has the PMML of its model, and the encoding of that.
  void readTask(short &rc, const char *className, const QRVString &text,
                const QRVDMemData *inputModel = nullptr, const QRVLangContext *inputModelContext = nullptr);
  virtual short readParameterXML(Task &task);
  short readCategoryMatrices(const QRVTaskElement &settings);
  // For an engine that knows no weights or outlier treatments: drops those of all fields, and tells whether
  // any had one.
  bool dropWeights();
  bool dropOutlierTreatments();
  static bool isPercentage(double value) { return value >= 0 && value <= 100; }  // which nan is not
  // Traces the status of an operation of the level below.
  static short returned(const char *operation, short rc);

  QRVHRXDatabaseDescrCS &ivDatabase;

private:
  short readData(const QRVTaskElement &task, bool isTest);
  std::unique_ptr<QRVHRXDataCursorCS> newCursor(const QRVTaskElement &miningData,
                                                const QRVTaskElement &logicalDataSpec) const;
  short readProperties(QRVField &field, const QRVTaskElement &miningField) const;
  short readSettings(const QRVTaskElement &settings);
  short readFieldUsages(Task &task);
};

// Raises a failed assertion as a message of the call. initDacc makes it the handler of the process.
QRV_EXPORT void QRVMsg_AssertHandler(const char *expression, const char *file, int line);
QRV_EXPORT void QRVMiningParameters__initDacc();
QRV_EXPORT int QRVMiningParameters__distributeInput(const char *input);  // one process has it all: returns 0
