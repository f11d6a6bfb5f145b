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
#include "QRVTaskElement.h"

// What the task says about a field of the training data. Limits, outlier treatment and name mapping are in
// the field.
struct QRVFieldSettings {
  QRVField *field;  // of the training cursor
  double weight = 1;

  // ---- Clustering -----------------------------------------------------------------------------------------
  QRV_FieldUsage usage = QRV_ACTIVE;           // or QRV_SUPPLEMENTARY
  bool usageGiven = false;                     // by the task: an active field stays active then
  std::optional<double> similarityScale = {};  // numbers so far apart are half alike
  const QRVDValueMapping *similarities = {};   // of categories; null: each is like itself only
  QRV_WeightingType valueWeighting = QRV_NO_WEIGHTING;

  const QRVString &getDisplayName() const { return field->getDisplayName(); }
  bool isNumeric() const { return field->isNumeric(); }
  bool isSupplementary() const { return usage == QRV_SUPPLEMENTARY; }
};

class QRV_EXPORT QRVMiningParameters {
public:
  QRVMiningParameters(const QRVMiningParameters &) = delete;
  QRVMiningParameters &operator=(const QRVMiningParameters &) = delete;
  virtual ~QRVMiningParameters() = default;

  // Returns 0, 1 after a warning, or a negative status.
  virtual short checkParameters();

  // ---- Data; no cursor is open yet ------------------------------------------------------------------------
  std::vector<std::unique_ptr<QRVDNameMapping>> ivNameMappings;
  std::vector<std::unique_ptr<QRVDValueMapping>> ivCategoryMatrices;
  std::unique_ptr<QRVHRXDataCursorCS> ivDataCursor;        // the training data
  std::unique_ptr<QRVHRXDataCursorCS> ivValidationCursor;  // null without validation data
  std::vector<QRVFieldSettings> ivFields;                  // of the training data, in the order of its fields

  // ---- Settings -------------------------------------------------------------------------------------------
  long ivDesiredExecutionTime = 0;  // minutes; 0: no limit
  double ivMinPercentData = 100;    // so much of the data counts, however short the time
  QRVString ivPowerOptions;         // words for the engines, as they are written
  QRVString ivWorkingDirectory;     // the one that is for all engines

protected:
  // The task document while it is read.
  struct Task {
    const QRVString &text;
    QRVDOMDocument document = {};
    QRVTaskElement element{document, {}};   // MiningTask or ClasTestTask
    QRVTaskElement settings{document, {}};  // its MiningSettings; a test may have none
    struct FieldUsageEntry {
      QRVTaskElement element;
      QRVFieldSettings &settings;
    };
    std::vector<FieldUsageEntry> fieldUsages = {};
  };

  explicit QRVMiningParameters(QRVHRXDatabaseDescrCS &database) : ivDatabase(database) {}

  // What the constructor of an engine's class does: reads the text, which is in the code page of the call
  // whatever it declares, on all levels.
  short readTask(const char *className, const QRVString &text);
  virtual short readParameterXML(Task &task);
  short readCategoryMatrices(const QRVTaskElement &settings);
  // Traces the status of an operation of the level below.
  static short returned(const char *operation, short rc);

private:
  short readData(const QRVTaskElement &task, bool isTest);
  std::unique_ptr<QRVHRXDataCursorCS> newCursor(const QRVTaskElement &miningData,
                                                const QRVTaskElement &logicalDataSpec) const;
  short readProperties(QRVField &field, const QRVTaskElement &miningField) const;
  short readSettings(const QRVTaskElement &settings);
  short readFieldUsages(Task &task);

  QRVHRXDatabaseDescrCS &ivDatabase;
};
