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
// fields belong to the cursor that filled them: it must outlive the result.
#pragma once

#include <vector>

#include "QRVNumericField.h"
#include "QRVResultType.h"
#include "QRVUXMLostream.h"

template <class Field>
struct QRVDUsedField {
  const Field *field;
  QRV_FieldUsage usage = QRV_ACTIVE;
};
using QRVDDiscreteFields = std::vector<QRVDUsedField<QRVField>>;  // categories and discrete numbers
using QRVDContinuousFields = std::vector<QRVDUsedField<QRVNumericField>>;

class QRV_EXPORT QRVDResult {
public:
  // By these two texts of the document a reader knows the system's own models: by the name of the
  // application, or by the copyright up to its full stop. The year behind it may change, the rest never.
  static constexpr std::string_view cvApplication = "VYK HRX Veldrin";
  static constexpr std::string_view cvCopyright = "Copyright Quarrox. 2026";

  virtual ~QRVDResult() = default;
  QRVDResult(const QRVDResult &) = delete;
  QRVDResult &operator=(const QRVDResult &) = delete;

  QRV_ResultType getResultType() const { return ivResultType; }
  void setResultType(QRV_ResultType type) { ivResultType = type; }
  const QRVString &getName() const { return ivName; }  // of the model
  void updateName(const QRVString &name) { ivName = name; }
  // The document of the task that the model is built by; it becomes a part of the model.
  const QRVString &getMiningSettings() const { return ivMiningSettings; }
  void setMiningSettings(const QRVString &document) { ivMiningSettings = document; }

  // Gives the result its fields, once. They must have their statistics by then.
  short initialize(QRVDDiscreteFields discreteFields, QRVDContinuousFields continuousFields);
  const QRVDDiscreteFields &getDiscreteFields() const { return ivDiscreteFields; }
  const QRVDContinuousFields &getContinuousFields() const { return ivContinuousFields; }

  // Writes the whole PMML document; reals have the precision of the stream. After a failure, which is raised
  // when it is not the stream's own, the document is incomplete.
  short saveResults(QRVUXMLostream &out) const;

protected:
  explicit QRVDResult(QRV_ResultType type) : ivResultType(type) {}

  // All of them, the discrete ones first: the order of every list in the document.
  std::vector<QRVDUsedField<QRVField>> getFields() const;
  const QRVField *findFieldWithoutStatistics() const;  // null when those of all fields are complete

  // The element of the model itself. It begins with its attributes; the next two follow, and then its own
  // content.
  virtual short saveModelXML(QRVUXMLostream &out) const = 0;
  void writeMiningSchema(QRVUXMLostream &out) const;
  short writeModelStats(QRVUXMLostream &out) const;

private:
  void writeHeader(QRVUXMLostream &out) const;
  void writeSettings(QRVUXMLostream &out) const;
  short writeDataDictionary(QRVUXMLostream &out) const;

  QRV_ResultType ivResultType;
  QRVString ivName, ivMiningSettings;
  QRVDDiscreteFields ivDiscreteFields;
  QRVDContinuousFields ivContinuousFields;
};
