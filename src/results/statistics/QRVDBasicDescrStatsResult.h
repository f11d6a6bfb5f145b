// A result that divides the records into partitions, and describes each by the statistics of its records. It
// is the base of clusterings, classifications, predictions and statistics with quantiles.
#pragma once

#include <functional>
#include <span>

#include "QRVDBasicPartition.h"
#include "QRVDNormalizedField.h"
#include "QRVSeverity.h"

class QRVDChiSquareResult;
class QRVDFTestResult;
class QRVDTextWriter;

class QRV_EXPORT QRVDBasicDescrStatsResult : public QRVDResult {
public:
  explicit QRVDBasicDescrStatsResult(QRV_ResultType type = QRV_NO_RESULT) : QRVDResult(type) {}
  // rc is negative without a file name, which has been raised.
  QRVDBasicDescrStatsResult(short &rc, const QRVString &name, const QRVString &resultFile);
  // For a caller that goes on to read the statistics section itself. The second opens the stream on the file.
  QRVDBasicDescrStatsResult(short &rc, const QRVString &resultFile);
  QRVDBasicDescrStatsResult(short &rc, const QRVString &resultFile, std::ifstream &in);
  QRVDBasicDescrStatsResult(short &rc, std::istream &, const QRVString &resultFile)
      : QRVDBasicDescrStatsResult(rc, resultFile) {}

  // Forgets name, fields and partitions, and all that refers to them.
  virtual void resetMembers();

  long getTotalFrequency() const;  // the number of all records
  long getResultSize() const;      // an estimate of the bytes of the text form

  // ---- Partitions -----------------------------------------------------------------------------------------
  // In the order in which they were added; their place is their number.
  using Partitions = std::vector<std::unique_ptr<QRVDBasicPartition>>;
  const Partitions &getBasicPartitions() const { return ivPartitions; }
  // Those among which each record counts once. Some kinds of results describe the same records more than once.
  virtual std::vector<const QRVDBasicPartition *> getDisjointPartitions() const;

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
  static short writeNormalizedField(QRVUXMLostream &out, const QRVDNormalizedField &field);  // 1: no field
  // A line of plain text for each: the total, the invalid values, and nbValues frequencies.
  static void saveDiscrFieldXML(std::ostream &out, long nbValues,
                                std::span<const QRVDiscreteStatistics *const> statistics);

  void resetResults() { resetMembers(); }
  // Starts anew with these three sections of any model's document. Without the last one it warns.
  short readDataDictionaryMiningSchemaModelStats(const QRVDOMDocument &document);
  // Name and statistics of a Partition element, these in the order of the result's fields, which have been
  // read with their own statistics. A field that the element lacks is left out.
  short readPartitionXML(const QRVDOMDocument &document, const DOM_Node &element,
                         QRVDBasicPartition &partition) const;
  short readNormalizedField(const QRVDOMDocument &document, const DOM_Node &derived,
                            QRVDNormalizedField &field) const;

  // ---- The fields of new data (QRVDFieldMatching.cpp) -----------------------------------------------------
  // What a new field takes over from the result's: its values or buckets, and what was counted in them.
  enum Adoption { ADOPT_NOTHING, ADOPT_WITHOUT_COUNTS, ADOPT_ALL };
  struct MatchedFields {  // in the order of the result
    std::vector<QRVField *> discrete;
    std::vector<QRVNumericField *> continuous;
  };
  // Every given field must be one of the result; each that is adopts all.
  short checkFieldsForStatistic(const std::vector<QRVField *> &fields) const;
  // Every active field of the result must be among them; a field too many is a warning.
  short checkFieldsForApplication(const std::vector<QRVField *> &fields, MatchedFields &matched,
                                  Adoption adoption) const;
  short checkPredictedField(QRVField &field, Adoption adoption) const;
  // A field that leaves it to the data whether it is discrete becomes what the result's own is.
  static short checkTypeAndSetDiscrStats(QRVField &field, const QRVField &own, Adoption adoption);
  static short checkTypeAndSetContStats(QRVField &field, const QRVNumericField &own, Adoption adoption);

  // ---- Statistical tests (QRVDStatisticalTests.cpp) -------------------------------------------------------
  short chiSquareTest(const QRVString &fieldName, QRVDChiSquareResult &test) const;
  short fTest(const QRVString &firstName, const QRVString &secondName, QRVDFTestResult &test) const;

  // All tests in turn, continuous fields first: chi-square for each field, given two disjoint partitions, and F for
  // each pair of numeric fields. False: there is no more; else rc is the status of the test. The first use of any
  // of these settles which tests there are, until resetMembers.
  void initFTestChiSquareVars();
  long numberOfChiSquareResults();
  bool getFirstChiSquareResult(short &rc, QRVDChiSquareResult &test);
  bool getNextChiSquareResult(short &rc, QRVDChiSquareResult &test);
  long numberOfFTestResults();
  bool getFirstFTestResult(short &rc, QRVDFTestResult &test);
  bool getNextFTestResult(short &rc, QRVDFTestResult &test);
  bool getNextFTestFields(QRVString &firstName, QRVString &secondName);  // moves on without a test

  // ---- Text result files (QRVDTextFile.cpp) ---------------------------------------------------------------
  // Reads a file into a result of the class for its type; null for a type without one. A result comes back
  // also when it could not be read to the end.
  static short load(const QRVString &resultFile, std::unique_ptr<QRVDBasicDescrStatsResult> &result,
                    QRV_ResultType &type);
  // The common header and all sections. Only the kinds of results have a text form, this class has none.
  using QRVDResult::loadResults;
  short loadResults(std::istream &in);
  virtual short saveResultsV6(std::ostream &) const { return QRV_ERROR; }
  // Into the result file, which stays as it was when the result cannot be written.
  virtual short save() const { return save(true); }
  short save(bool withRest) const;       // which includes the samples; it refuses when only the file has them
  short save(std::fstream &file) const;  // empties the file, and leaves the stream behind the sections

  short saveToBuffer(std::string &buffer) const;  // a line end and the PMML
  short loadFromBuffer(std::string_view buffer);  // a line end and a statistics section

  // ---- The statistics section of such a file (QRVDStatisticsSection.cpp) ----------------------------------
  short saveResultsV6(std::ostream &out, double score) const;  // in the form of the result's version
  short saveResults(std::ostream &out, double score) const { return saveResultsV6(out, score); }
  // Name, fields and task replace those of the result; the rest is for the caller.
  struct TextSection {
    double score = 0;
    std::vector<QRVDBasicPartition> partitions = {};
  };
  short loadResults(QRVDTextReader &in, double version, TextSection &section);  // from behind the version
  short loadResultsV1(QRVDTextReader &in, TextSection &section);                // from the version on
  static short exceptionRead(const QRVString &fileName, long check);

protected:
  // For the constructors that read. The first also reads what follows the sections.
  short loadFile(const QRVString &resultFile);
  short openAndLoad(const QRVString &resultFile, std::ifstream &file);
  short loadStream(std::istream &in, const QRVString &resultFile);
  // The common header and all sections. A failure of the reader is left to the caller to raise.
  virtual short readText(QRVDTextReader &) { return QRV_ERROR; }
  short addPartitions(TextSection &section);
  void writeStatistics(QRVDTextWriter &out, double score, double version) const;
  short replaceResultFile(const std::function<short(std::iostream &)> &write) const;

  // Every partition joins the list through this, as an object of the class that the kind of result uses.
  virtual void adoptPartition(QRVDBasicPartition partition);
  short checkPartition(const QRVDBasicPartition &partition) const;

  Partitions ivPartitions;

private:
  class SectionReader;
  void writeFieldStatistics(QRVDTextWriter &out) const;
  short warnOfUnusedFields(const std::vector<QRVField *> &fields) const;

  struct TestRound {
    std::vector<QRVString> chiSquareFields, fTestFields;
    size_t nextChiSquare = 0;
    std::pair<size_t, size_t> pair;  // of the last F-test; 0 and 0 before the first
  };
  TestRound &testRound();
  std::optional<TestRound> ivTestRound;
};
