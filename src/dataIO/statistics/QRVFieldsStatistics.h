// The statistics of all fields of an input, as a whole. When several readers have each seen a part of the records,
// this is what they write as text, merge, and copy back into their fields.
//
// The statistics themselves lie in the fields. Those are the caller's, who sees every change, unless they were made
// from a text. An operation that fails has raised a message and returns -2; what it has done up to there stays.
#pragma once

#include "QRVCategoricalField.h"
#include "QRVNumericField.h"
#include "QRVSeverity.h"

class QRV_EXPORT QRVFieldsStatistics {
public:
  // Has not even an empty list of fields: nothing can be merged into it before loadFromBuffer.
  QRVFieldsStatistics() = default;
  // A field without statistics gets empty ones.
  QRVFieldsStatistics(std::vector<QRVNumericField *> continuous, std::vector<QRVField *> discrete);
  // Loads the text, and puts its first-pass flags into the statistics.
  QRVFieldsStatistics(short &rc, std::string_view text);
  QRVFieldsStatistics(QRVFieldsStatistics &&) = default;
  QRVFieldsStatistics &operator=(QRVFieldsStatistics &&) = default;
  void reset_members() { *this = {}; }

  const std::vector<QRVField *> &getDiscreteFields() const { return ivDiscreteFields; }
  const std::vector<QRVNumericField *> &getContinuousFields() const { return ivContinuousFields; }
  long numberOfDiscreteFields() const { return std::ssize(ivDiscreteFields); }
  long numberOfContinuousFields() const { return std::ssize(ivContinuousFields); }

  // ---- Bringing them together -----------------------------------------------------------------------------
  // A field that is continuous in one of the two becomes so in both. After a second pass only the buckets that were
  // counted in it are merged. Null is nothing to merge.
  short mergeWith(QRVFieldsStatistics *other, bool secondPass);
  short merge(std::span<QRVFieldsStatistics *const> others, bool secondPass);
  void moveToContinuous(const QRVFieldsStatistics &other);  // the fields that are continuous there
  // Copies the statistics into the fields with the same names.
  short updateFields(std::vector<QRVField *> fields);
  short updateFields(std::span<QRVNumericField *const> continuous, std::span<QRVField *const> discrete);

  // ---- As text; QRVFieldsStatisticsText.cpp tells the form ------------------------------------------------
  short saveToBuffer(std::string &text) const;  // -2 for a name, value or description with a line end
  short loadFromBuffer(std::string_view text);
  long estimateSize() const;  // of the text; it may turn out longer

  // ---- Between processes ----------------------------------------------------------------------------------
  // There is no way to another process: each of these gives null or -2.
  static std::unique_ptr<QRVFieldsStatistics> gatherMergeOtherStats(int, int, int) { return nullptr; }
  static std::unique_ptr<QRVFieldsStatistics> gatherMergeNewStatsFromSlaves(int, int, int) { return nullptr; }
  static std::unique_ptr<QRVFieldsStatistics> receiveMergedStats(int) { return nullptr; }
  static std::unique_ptr<QRVFieldsStatistics> allgatherMergeStatsNew(QRVFieldsStatistics *, int, int, int) {
    return nullptr;
  }
  short gatherMergeStatsFromSlaves(int, int, int) { return QRV_ERROR; }
  short sendStatsToMaster(int) { return QRV_ERROR; }
  short broadcastMergedStats(int) { return QRV_ERROR; }
  static short exceptionMessageMPI(int first, int second);  // raises the failure with these two numbers

private:
  void makeContinuous(QRVField &field, size_t position);
  short mergeDiscreteFields(const QRVFieldsStatistics &other);

  bool ivHasFields = false;
  std::vector<QRVField *> ivDiscreteFields;
  std::vector<QRVNumericField *> ivContinuousFields;
  std::vector<bool> ivFirstPassFlags;  // for each of these: its buckets were counted in the first pass
  std::vector<std::unique_ptr<QRVField>> ivOwnedFields;
};
