// The factory makes a data source of its description in a keyword text. It stands above all kinds of sources.
//
//   CUSTOMERS                        its name
//   datatype UQXFILE                 or PIPE, MATRIX, HRX; the rest of the section is read by that cursor
//   ...
//   computed-fields 1
//   TOTAL                            name, declaration, term (QRVTerm.h) and par form (QRVFieldText.h)
//   num single function sum 2
//   FNET
//   FTAX
//   record-filter-disjunctions 0     this many conjunctions (QRVRecordFilter.h)
//
// In the place of the "datatype" section may stand "output-parameter-file" and the name of a file that
// QRVFlatFileOutputCursor has written.
//
// A description opens files and runs commands with the rights of the server: it must never come from SQL. No
// entry point uses this layer.
#pragma once

#include "QRVBuffer.h"
#include "QRVDataInput.h"

class QRV_EXPORT QRVDataCursorAux {
public:
  using Source = std::unique_ptr<QRVDataSourceInput>;

  // dataFile, when given, takes the place of the flat files that the text names. After a negative status, which
  // has been raised, the source is null or as far as it was read.
  static short createDataSourceInput(QRVBuffer &in, Source &source, QRV_CursorType type = QRV_CURSOR_PLAIN,
                                     const char *dataFile = nullptr);
  // Reads only the "datatype" section.
  static short createDataSourceInput2(QRVBuffer &in, const QRVString &name, Source &source,
                                      QRV_CursorType type = QRV_CURSOR_PLAIN, const char *dataFile = nullptr);
};
