#include "QRVHRXDataCursorCS.h"

#include "QRVMsg.h"
#include "QRVNumber.h"

namespace {

void trace(const char *step) {
  QRVMsg::trace(QRV_DATA_ACCESS, 1, 2099, {std::string("QRVHRXDataCursorCS::") + step});
}

}  // namespace

QRVHRXDataCursorCS::QRVHRXDataCursorCS(short &rc, const QRVString &name, QRVHRXDatabaseDescrCS &database,
                                       const QRVString &schema, const QRVString &table,
                                       const std::optional<std::vector<Column>> &columns)
    : QRVDataSourceInput(name), ivDatabase(database), ivTable(database) {
  trace("Begin constructor.");
  const QRVDatabaseUse connected(database);
  const bool done = connected && ivTable.setName(schema, table) &&
                    (columns ? ivTable.addColumns(*columns) : ivTable.addAllColumns());
  rc = done ? 0 : QRV_ERROR;
  if (!done) return;
  for (const QRVHRXColumnDescr &column : ivTable.columns()) {
    if (qrvIsNumeric(column.fieldType)) {
      ivNumericFields.push_back(&addField(std::make_unique<QRVNumericField>(column.name, column.fieldType)));
    } else {
      ivCategoricalFields.push_back(
          &addField(std::make_unique<QRVCategoricalField>(column.name, column.fieldType)));
      ivTextLengths.push_back(column.textLength);
    }
  }
  trace("End constructor. No error has occurred.");
}

// ---- Open and close ---------------------------------------------------------------------------------------

short QRVHRXDataCursorCS::open2() {
  if (ivState == FAILED) return QRV_ERROR;
  if (ivState != CLOSED) return 0;
  trace("open2() begin.");
  if (!ivConnected.emplace(ivDatabase)) return fail();
  ivTable.initPDbManager();
  if (ivSelectStmt.empty()) ivSelectStmt = ivTable.getSelectStmt(ivWhereClause, ivOrderClause);
  return select();
}

short QRVHRXDataCursorCS::rewind2() {
  trace("rewind2() begin.");
  return select();
}

// Begins a pass. The first block is fetched at once: a table without rows cannot be mined.
short QRVHRXDataCursorCS::select() {
  ivRowsRead = ivRowsRejected = ivRowsSkipped = 0;
  ivState = OPEN;
  ivRows.emplace(ivDatabase, ivNumericFields.size(), ivTextLengths);
  return ivRows->open(ivSelectStmt) && fetchBlock() ? 0 : fail();
}

void QRVHRXDataCursorCS::close2() {
  release();
  ivState = CLOSED;
  trace("close2() ivState=QRV_CLOSED.");
}

// A cursor that has failed stays so.
short QRVHRXDataCursorCS::fail() {
  release();
  ivState = FAILED;
  return QRV_ERROR;
}

void QRVHRXDataCursorCS::release() {
  ivRows.reset();
  ivConnected.reset();
}

// ---- Records ----------------------------------------------------------------------------------------------

bool QRVHRXDataCursorCS::getNextRecord2() {
  for (;;) {
    if (ivNextRow == ivRows->nbRows() && !fetchBlock()) return false;
    const size_t row = ivNextRow++;
    ++ivRowsRead;
    if (!ivRows->isFaulty(row)) {
      setFields(ivRows->row(row));
      return true;
    }
    ++ivRowsRejected;
  }
}

bool QRVHRXDataCursorCS::skipRecord2(long count) {
  for (;;) {
    const long skipped = std::min<long>(count, ivRows->nbRows() - ivNextRow);
    ivNextRow += skipped;
    ivRowsSkipped += skipped;
    count -= skipped;
    if (count == 0) return true;
    if (!fetchBlock()) return false;
  }
}

bool QRVHRXDataCursorCS::fetchBlock() {
  ivNextRow = 0;
  switch (ivRows->fetch()) {
    case QRVRowBlocks::ROWS:
      return true;
    case QRVRowBlocks::FAILED:
      fail();
      return false;
    case QRVRowBlocks::NO_MORE_ROWS:
      ivState = END_OF_DATA;
      if (ivRowsRead + ivRowsSkipped > 0)
        QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, 2318, {ivRowsRead, ivRowsRejected});
      else
        QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, 2320, {getSchema(), getTable()});
      return false;
  }
  return false;
}

void QRVHRXDataCursorCS::setFields(const char *row) {
  const double *const numbers = QRVRowBlocks::numbers(row);
  const SQLINTEGER *lengths = ivRows->lengths(row);
  QRVNumericField *const *const fields = ivNumericFields.data();
  const size_t nbNumbers = ivNumericFields.size();
  for (size_t i = 0; i < nbNumbers; ++i) {
    if (lengths[i] == SQL_NULL_DATA)
      fields[i]->setMissing();
    else
      fields[i]->setValue(numbers[i]);
  }
  lengths += nbNumbers;
  const char *place = ivRows->texts(row);
  for (size_t i = 0; i < ivCategoricalFields.size(); place += ivTextLengths[i++]) {
    if (lengths[i] == SQL_NULL_DATA) {
      ivCategoricalFields[i]->setMissing();
      continue;
    }
    const std::string_view text = qrvRemoveTrailingBlanks(place);
    ivCategoricalFields[i]->setStringValue(qrvIsNullOrOnlyBlanks(text) ? std::string_view() : text);
  }
}

// ---- Size -------------------------------------------------------------------------------------------------

long QRVHRXDataCursorCS::getInputSize() {
  if (ivState == FAILED) return -1;
  if (ivInputSize >= 0) return ivInputSize;
  ivInputSize = ivState == END_OF_DATA ? ivRowsRead + ivRowsSkipped : countRows();
  if (ivInputSize < 0) fail();
  return ivInputSize;
}

long QRVHRXDataCursorCS::countRows() {
  const QRVDatabaseUse connected(ivDatabase);
  if (!connected) return -1;
  int32_t rows = 0;
  QRVStatement count(ivDatabase, "COUNT");
  const bool done =
      count.execute(ivTable.getCountStmt(ivWhereClause)) && count.bindColumn(1, rows) && count.fetch();
  return done ? rows : -1;
}
