/*
 * Turns a query of the dialect into the text of a statement and reads its whole answer into rows
 * of text. statementFor checks that the dialect can answer, drops or keeps the optional part of
 * the text and then fills in the values. read runs the statement and copies the rows, so they
 * outlive it and the caller can ask further questions while going through them. Both return
 * nothing on failure, after the message has been raised.
 */
#include "QRVPCatalogReader.h"

#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"
#include "QRVPStatement.h"

// ---- The question -----------------------------------------------------------------------------------------

namespace {

// The text with its %0, %1 ... replaced by the values; nothing when there is no such value.
std::optional<QRVString> filledIn(std::string_view text, const std::vector<QRVString> &values) {
  // "FROM %0.X WHERE A = %1" takes the first value for %0 and the second for %1. A mark has a
  // single digit, so ten values are the most. Filled-in values are not searched again, so a '%'
  // within one stays as it is.
  QRVString statement;
  for (size_t mark = text.find('%'); mark != text.npos; mark = text.find('%')) {
    const auto place = static_cast<size_t>(text[mark + 1] - '0');
    if (place >= values.size()) return std::nullopt;
    statement.append(QRVString(text.substr(0, mark))).append(values[place]);
    text.remove_prefix(mark + 2);
  }
  return statement + QRVString(text);
}

// The text without its brackets, and without what stands between them unless that is wanted.
std::string withOptions(std::string_view text, bool areWanted) {
  // "A[ AND B]" becomes "A AND B" or "A". Brackets do not nest: the first ']' ends the part. This
  // runs before the values are filled in, so brackets within a value are kept.
  std::string kept;
  bool isInside = false;
  for (const char next : text) {
    if (next == '[' || next == ']') {
      isInside = next == '[';
    } else if (areWanted || !isInside) {
      kept += next;
    }
  }
  return kept;
}

}  // namespace

std::optional<QRVString> QRVPDbManager::statementFor(const QRVPCatalogQuery &query,
                                                     std::initializer_list<QRVString> arguments) {
  const QRVPOperation operation(query.className, query.operation);
  if (!query.text) {
    operation.failWith(msg::managerError, operation.because(query.refusal));
    return std::nullopt;
  }
  // A query without forUdts suits either kind of dialect.
  if (query.forUdts && *query.forUdts != ivDialect.supportsUdts) {
    if (query.tracesStatus) operation.end(QRV_ERROR);
    qrvpError(msg::managerError,
              {*query.forUdts ? "UDT support was expected." : "UDT support was not expected."});
    return std::nullopt;
  }

  // %0 is the schema of the catalog, put in as it stands because it is part of a name. The
  // arguments follow from %1 on as SQL constants.
  std::vector<QRVString> values = {ivDialect.sqlSysSchema};
  for (const QRVString &argument : arguments) values.push_back(asSQLConstant(argument));
  // The optional part belongs to the last argument: when that is empty, its condition is left out
  // instead of comparing with an empty text.
  const bool hasLastArgument = !std::empty(arguments) && !std::rbegin(arguments)->isEmpty();
  const std::optional<QRVString> statement = filledIn(withOptions(query.text, hasLastArgument), values);
  if (!statement) {
    operation.failWith(msg::managerError, operation.because("An argument of the query is missing."));
    return std::nullopt;
  }
  if (query.subject) operation.trace("SQL for ", query.subject, ":  ", *statement);
  if (query.tracesStatus) operation.end(0);
  return statement;
}

// ---- The answer -------------------------------------------------------------------------------------------

std::optional<QRVPCatalogRows> QRVPCatalogReader::read(QRVHRXDatabaseDescr &connection,
                                                       const QRVString &statement) const {
  // This only adds a record to the trace; the statement has already raised the message.
  const auto failed = [](const char *operation, const char *text) {
    if (text) QRVPOperation(QRVPDbManager::ClassName, operation).trace(text);
    return std::nullopt;
  };
  QRVPStatement select(connection);
  if (select.hasFailed()) return failed(label, notAllocated);
  if (!select.executeDirect(statement)) return failed(label, notExecuted);

  QRVPCatalogRows rows;
  const SQLUSMALLINT nbColumns = select.nbColumns();
  while (select.fetch()) {
    std::vector<std::string> values;
    for (SQLUSMALLINT column = 1; column <= nbColumns; ++column) {
      const std::string value = select.getData(column, SQL_C_CHAR).value_or("");
      values.push_back(value);  // a copy, since each value comes in a buffer of kilobytes
    }
    rows.emplace_back(std::move(values));
  }
  // fetch ends the loop at the last row as well as on an error. Without this test a broken answer
  // would pass for a short one.
  if (select.hasFailed()) return failed(fetchLabel, notFetched);
  select.freeStmt();
  return rows;
}

void QRVPCatalogReader::trace(const char *text) const {
  QRVPOperation(QRVPDbManager::ClassName, label).trace(text);
}

QRVString QRVPCatalogRow::text(size_t column) const {
  return QRVString(value(column)).stripLeadingBlanks().stripTrailingBlanks();
}

int32_t QRVPCatalogRow::number(size_t column) const {
  int ok = 0;
  return qrvStringToInteger(value(column), ok);
}

QRVPPartInfo qrvpPartitionOf(const QRVPCatalogRow &row) {
  // 25 pages give 100 kilobytes. The product is made in 64 bits and clamped, since 600,000,000
  // pages would give 2,400,000,000, more than an int32_t holds.
  constexpr int32_t kilobytesOfPage = 4;
  const auto kilobytes = [&](size_t column) {
    return static_cast<int32_t>(
        std::clamp<int64_t>(int64_t{row.number(column)} * kilobytesOfPage, INT32_MIN, INT32_MAX));
  };
  return {row.number(1), kilobytes(2), kilobytes(3), row.text(4)};
}
