// A result that divides the records into partitions, and describes each by the statistics of its records. It
// is the base of clusterings, classifications, predictions and statistics with quantiles.
#pragma once

#include <span>

#include "QRVDBasicPartition.h"
#include "QRVDNormalizedField.h"

class QRV_EXPORT QRVDBasicDescrStatsResult : public QRVDResult {
public:
  explicit QRVDBasicDescrStatsResult(QRV_ResultType type = QRV_NO_RESULT) : QRVDResult(type) {}
  // rc is negative without a file name, which has been raised.
  QRVDBasicDescrStatsResult(short &rc, const QRVString &name, const QRVString &resultFile);

  // Forgets name, fields and partitions, and all that refers to them.
  virtual void resetMembers();

  long getTotalFrequency() const;  // the number of all records
  long getResultSize() const;      // an estimate of the bytes of the text form

  // ---- Partitions -----------------------------------------------------------------------------------------
  // In the order in which they were added; their place is their number.
  using Partitions = std::vector<std::unique_ptr<QRVDBasicPartition>>;
  const Partitions &getBasicPartitions() const { return ivPartitions; }

  // Refuses statistics that do not fit those of the result's fields, which must be complete.
  short addPartition(QRVDBasicPartition partition);
  short addEmptyPartition(const QRVString &name);  // after initialize
  short updateStatistics(long partition);          // counts the record that the fields hold now
  void completeStatistics();                       // of all partitions, after the last record

  // ---- PMML (QRVDBasicDescrStatsResultXML.cpp) ------------------------------------------------------------
  // The element ModelStats alone. Results with a model write a whole document.
  short saveResults(QRVUXMLostream &out) const override { return writeModelStats(out); }
  // A document of fields and statistics, without partitions or any model, with six digits.
  short saveModelXML(const QRVString &fileName) const;
  void savePartitionXML(QRVUXMLostream &out, const QRVDBasicPartition &partition) const;
  static short writeNormalizedField(QRVUXMLostream &out, const QRVDNormalizedField &field);  // 1: it has none
  // A line of plain text for each: the total, the invalid values, and so many frequencies.
  static void saveDiscrFieldXML(std::ostream &out, long nbValues,
                                std::span<const QRVDiscreteStatistics *const> statistics);

  // ---- Reading PMML (QRVDReadPartition.cpp) ---------------------------------------------------------------
  void resetResults() { resetMembers(); }
  // Starts anew with these three sections of any model's document. Without the last one it warns.
  short readDataDictionaryMiningSchemaModelStats(const QRVDOMDocument &document);
  // Name and statistics of a Partition element, these in the order of the result's fields, which have been
  // read with their own statistics. A field that the element lacks is left out, one that comes again too.
  short readPartitionXML(const QRVDOMDocument &document, const DOM_Node &element,
                         QRVDBasicPartition &partition) const;

protected:
  // Every partition joins the list through this, as an object of the class that the kind of result uses.
  virtual void adoptPartition(QRVDBasicPartition partition);
  short checkPartition(const QRVDBasicPartition &partition) const;

  Partitions ivPartitions;
};
