// A sample of records, such as the best ones of a cluster, that lies at the end of a text result file. It has
// no PMML form.
//
//   QRVDDataSample sample(rc, "best", resultFile);
//   if (rc < 0 || sample.initialize(fields) < 0) ...
//   for each record: give the fields its values, if (!sample.putRecord()) ...
//   if (sample.close() < 0) ...                    only now does the file get the sample
#pragma once

#include "QRVDResult.h"
#include "QRVDataInput.h"
#include "QRVMatrix.h"
#include "QRVUTempFile.h"

class QRVDTextWriter;
class QRVFlatFileOutputCursor;

// How a viewer is to show the sample. The system only keeps the number.
enum QRV_ChartingType : int32_t { QRV_NO_CHARTING = 0 };

class QRV_EXPORT QRVDDataSample : public QRVDResult {
public:
  QRVDDataSample();
  QRVDDataSample(short &rc, const QRVString &name, const QRVString &resultFile);  // one to be written
  // Reads the one in the line base + offset of the stream, which is open on that file.
  QRVDDataSample(short &rc, std::istream &in, long offset, long offsetBase, const QRVString &resultFile);
  ~QRVDDataSample() override;

  short saveResults(QRVUXMLostream &) const override { return QRV_ERROR; }

  // The title is a text of the message catalog.
  void setTitle(int32_t message, std::vector<QRVString> inserts);
  QRVString getTitle() const;
  struct ChartingInfo {
    QRV_ChartingType type = QRV_NO_CHARTING;
    std::vector<QRVString> lines = {};
  };
  void setChartingInfo(ChartingInfo info) { ivChartingInfo = std::move(info); }
  const ChartingInfo &getChartingInfo() const { return ivChartingInfo; }

  // ---- Writing --------------------------------------------------------------------------------------------
  short initialize(const std::vector<QRVField *> &fields);  // which have a width, and live until close
  bool putRecord();  // a record is a line: a value with a line end is refused
  short close();     // appends the sample to the file, which is made when it is not there

  // ---- Reading --------------------------------------------------------------------------------------------
  // After a failure the list holds those before it.
  static short loadDataSamples(const QRVString &resultFile,
                               std::vector<std::unique_ptr<QRVDDataSample>> &samples);
  // The records stay in the file. A sample that was not read has no cursor, and no fields.
  QRVDataSourceInput *getDataSampleCursor() const { return ivDataCursor.get(); }
  QRVDataSourceInput *getDataSourceInput() const { return ivDataCursor.get(); }
  std::vector<QRVCategoricalField *> getCategoricalFields() const;
  std::vector<QRVNumericField *> getNumericFields() const;
  // A row for each record, a column for each of these fields; without any, the matrix is empty. A missing
  // value is the empty text, or 0.
  short getTableAsMatrix(QRVMatrix0<QRVString> &texts, QRVMatrix0<double> &numbers);

private:
  short read(std::istream &stream, long offset, long offsetBase);
  void writeDescription(QRVDTextWriter &out) const;
  short append(std::fstream &file, const std::string &description, long offsetBase);

  int32_t ivTitleMessage = 0;
  std::vector<QRVString> ivTitleInserts;
  ChartingInfo ivChartingInfo;

  // From initialize to close.
  std::vector<QRVField *> ivFields;
  QRVUTempFile ivRecords;
  std::unique_ptr<QRVFlatFileOutputCursor> ivOutputCursor;

  std::unique_ptr<QRVDataSourceInput> ivDataCursor;  // of a sample that was read
};
