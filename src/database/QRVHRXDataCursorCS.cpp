#include "QRVHRXDataCursorCS.h"

#include "QRVDatabaseTrace.h"
#include "QRVFieldText.h"
#include "QRVHRXFieldDescr.h"
#include "QRVMessages.h"

namespace {

void trace(const char *step) {
  qrvTraceStep("QRVHRXDataCursorCS::", step);
}

}  // namespace

// ---- Table and fields -------------------------------------------------------------------------------------

QRVHRXDataCursorCS::QRVHRXDataCursorCS(short &rc, const QRVString &name, QRVHRXDatabaseDescrCS &database,
                                       const QRVString &schema, const QRVString &table,
                                       const std::optional<std::vector<Column>> &columns, QRV_CursorType type)
    : QRVDataSourceInput(name, type), ivDatabase(&database), ivTable(database) {
  trace("Begin constructor.");
  rc = QRV_ERROR;
  const QRVDatabaseUse connected(database);
  if (!succeeded("DbConnect", static_cast<bool>(connected)) ||
      !succeeded("setSchema", ivTable->setName(schema, table)))
    return;
  if (!succeeded("addColumn", columns ? ivTable->addColumns(*columns) : ivTable->addAllColumns())) return;
  if (!ivTable->checkHasColumns()) return;
  for (const QRVHRXColumnDescr &column : ivTable->columns()) setFieldDescription(column);
  rc = 0;
  trace("End constructor. No error has occurred.");
}

bool QRVHRXDataCursorCS::succeeded(const char *step, bool done) {
  if (!done) qrvTraceStep("QRVHRXDataCursorCS::End constructor after ", step, ".");
  return done;
}

QRVString QRVHRXDataCursorCS::getLocator() const {
  if (!ivTable) return {};
  return getSchema().isEmpty() ? getTable() : getSchema() + "." + getTable();
}

void QRVHRXDataCursorCS::setFieldDescription(const QRVHRXColumnDescr &column) {
  auto descr = std::make_unique<QRVHRXFieldDescr>(column);
  if (qrvIsNumeric(column.fieldType))
    addColumnField(std::make_unique<QRVNumericField>(column.name, column.fieldType, std::move(descr)));
  else
    addColumnField(std::make_unique<QRVCategoricalField>(column.name, column.fieldType, std::move(descr)));
}

// The same, but the text tells the parameters of the field.
bool QRVHRXDataCursorCS::setFieldDescription(QRVBuffer &in, const QRVHRXColumnDescr &column) {
  auto field = qrvReadField(in, column.name, column.fieldType, std::make_unique<QRVHRXFieldDescr>(column));
  if (!field) return false;
  addColumnField(std::move(field));
  if (!qrvIsNumeric(column.fieldType)) ivCategoricalFields.back()->setStringValue("");  // until the first row
  return true;
}

void QRVHRXDataCursorCS::addColumnField(std::unique_ptr<QRVField> field) {
  QRVField &added = addField(std::move(field));
  if (added.isNumeric()) {
    ivNumericFields.push_back(&static_cast<QRVNumericField &>(added));
    return;
  }
  ivCategoricalFields.push_back(&static_cast<QRVCategoricalField &>(added));
  ivDeclaredSizes.push_back(static_cast<SQLINTEGER>(added.getFieldWidth()));
}

// ---- Open and close ---------------------------------------------------------------------------------------

short QRVHRXDataCursorCS::open2() {
  trace("open2() begin.");
  if (ivState == FAILED || !ivTable) {
    trace("open2() end ivState=QRV_FAIL.");
    return QRV_ERROR;
  }
  if (ivState != CLOSED) {
    trace("open2() end already open.");
    return 0;
  }
  if (!ivConnected.emplace(*ivDatabase)) {
    trace("open2() end after DbConnect.");
    return fail();
  }
  ivTable->initPDbManager();
  const bool isOpen = DbOpenCursor();
  trace(isOpen ? "open2() end." : "open2() end after DbOpenCursor.");
  return isOpen ? short{0} : fail();
}

short QRVHRXDataCursorCS::rewind2() {
  trace("rewind2() begin.");
  DbCloseCursor();
  const bool isOpen = DbOpenCursor();
  trace(isOpen ? "rewind2() end." : "rewind2() end after DbOpenCursor.");
  return isOpen ? short{0} : fail();
}

// Begins a pass. The first block is fetched at once: a table without rows cannot be mined.
bool QRVHRXDataCursorCS::DbOpenCursor() {
  trace("DbOpenCursor() begin.");
  ivRowsRead = ivRowsRejected = ivRowsSkipped = 0;
  ivState = OPEN;
  const std::string &select = ivTable->getSelectStmt(ivWhereClause, ivOrderClause);
  if (!ivRows.emplace(*ivDatabase, ivNumericFields.size(), ivDeclaredSizes).open(select)) {
    trace("DbOpenCursor() end after SELECT.");
    return false;
  }
  widenFields();
  const bool hasRows = DbFetchRecords();
  trace(hasRows ? "DbOpenCursor() end." : "DbOpenCursor() end after DbFetchRecords.");
  return hasRows;
}

// Output cursors give each field as much room as it is wide.
void QRVHRXDataCursorCS::widenFields() {
  for (size_t i = 0; i < ivCategoricalFields.size(); ++i) {
    QRVFieldDescr &descr = *ivCategoricalFields[i]->getFieldDescr();
    descr.setWidth(std::max<long>(descr.getWidth(), ivRows->toldSizes()[i] + 1));
  }
}

void QRVHRXDataCursorCS::DbCloseCursor() {
  if (!ivRows) return;
  trace("DbCloseCursor() begin.");
  ivRows.reset();
  trace("DbCloseCursor() end.");
}

void QRVHRXDataCursorCS::close2() {
  trace("close2() begin.");
  DbCloseCursor();
  ivConnected.reset();
  ivState = CLOSED;
  trace("close2() ivState=QRV_CLOSED.");
}

// A cursor that has failed stays so.
short QRVHRXDataCursorCS::fail() {
  DbCloseCursor();
  ivConnected.reset();
  ivState = FAILED;
  return QRV_ERROR;
}

// ---- Records ----------------------------------------------------------------------------------------------

bool QRVHRXDataCursorCS::getNextRecord2() {
  for (;;) {
    if (ivNextRow == ivRows->nbRows() && !DbFetchRecords()) return false;
    const size_t row = ivNextRow++;
    ++ivRowsRead;
    if (!ivRows->isFaulty(row)) return setFields(ivRows->row(row));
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
    if (!DbFetchRecords()) return false;
  }
}

bool QRVHRXDataCursorCS::DbFetchRecords() {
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
        QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, msg::recordsRead, {ivRowsRead, ivRowsRejected});
      else
        QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::tableDeliversNoRecords, {getSchema(), getTable()});
      return false;
  }
  return false;
}

bool QRVHRXDataCursorCS::setFields(const char *row) {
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
  const char *next = ivRows->texts(row);
  const SQLINTEGER *const rooms = ivRows->textRooms().data();
  for (size_t i = 0; i < ivCategoricalFields.size(); ++i) {
    const char *const place = next;
    next += rooms[i];
    if (lengths[i] == SQL_NULL_DATA) {
      ivCategoricalFields[i]->setMissing();
      continue;
    }
    const std::string_view text = place;  // up to its NUL
    // A length beyond the room, or SQL_NO_TOTAL, is that of a text that was cut.
    const bool isWhole = lengths[i] >= 0 && lengths[i] < rooms[i];
    if (isWhole && std::ssize(text) != lengths[i]) return failAtNul(*ivCategoricalFields[i]);
    ivCategoricalFields[i]->setColumnValue(text);
  }
  return true;
}

// What stands behind the NUL would be lost, and the text taken for another category.
bool QRVHRXDataCursorCS::failAtNul(const QRVField &field) {
  QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::textWithNul, {field.getName(), getSchema(), getTable()});
  fail();
  return false;
}

// ---- Size -------------------------------------------------------------------------------------------------

long QRVHRXDataCursorCS::getInputSize() {
  if (ivState != FAILED && ivInputSize < 0 && !setInputSize()) fail();
  return ivInputSize;
}

bool QRVHRXDataCursorCS::setInputSize() {
  trace("setInputSize() begin.");
  if (ivState == END_OF_DATA) {
    ivInputSize = ivRowsRead + ivRowsSkipped;
  } else {
    ivInputSize = countRows();
    if (getMaxNbRecords() >= 0) ivInputSize = std::min(ivInputSize, getMaxNbRecords());
  }
  trace(ivInputSize >= 0 ? "setInputSize() end." : "setInputSize() end after SELECT COUNT(*).");
  return ivInputSize >= 0;
}

long QRVHRXDataCursorCS::countRows() {
  if (!ivTable) return -1;
  const QRVDatabaseUse connected(*ivDatabase);
  if (!connected) return -1;
  int32_t rows = 0;
  QRVStatement count(*ivDatabase, "COUNT");
  const bool done = count.execute(ivTable->getCountStmt(ivWhereClause)) && count.bindColumn(1, rows) &&
                    count.fetch() && count.freeStmt();
  return done ? rows : -1;
}
