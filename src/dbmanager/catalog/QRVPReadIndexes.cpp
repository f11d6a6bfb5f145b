// What the catalog tells of indexes. It has either a row for each index, with all its columns in one text, or
// a row for each column of each index.
#include "QRVMessages.h"
#include "QRVPCatalogReader.h"
#include "QRVPDbManager.h"
#include "QRVPOperation.h"

namespace {

constexpr QRVPCatalogReader nameReader = {"getNamesUsingQuery for non-ZYV-platform"};
// The null texts keep a failed allocation or execution out of the trace; a failed fetch still gets
// its record. The message to the user is raised in either case.
constexpr QRVPCatalogReader indexReader = {"getIndexesUsingQuery for non-ZYV-platform", nullptr, nullptr};
constexpr QRVPCatalogReader optionReader = {"getIndexesUsingQuery_GEXNR52 for non-ZYV-platform", nullptr,
                                            nullptr};
// All three texts are null, so the label serves only the record that readIndexPartitions writes
// itself.
constexpr QRVPCatalogReader partitionReader = {indexReader.label, nullptr, nullptr, nullptr};

// Every row begins with these, ...
enum { NAME = 1, SCHEMA, COUNT, UNIQUE_RULE };
// ... and goes on as that of an index ...
enum { COLUMN_NAMES = 5, UNIQUE_COUNT, INDEX_TYPE, PERCENT_FREE, MIN_PERCENT_USED, REVERSE_SCANS };
// ... or as that of a column.
enum { COLUMN_NAME = 5, PLACE, ORDERING, BUFFER_POOL, FIRST_PARTITION, CLOSE_RULE };

constexpr std::string_view uniqueRules = "PUNC";  // the letters for unique indexes; 'P' is a primary key

QRVPIndexInfo indexOf(const QRVPCatalogRow &row) {
  QRVPIndexInfo index;
  index.name = row.text(NAME);
  index.schema = row.text(SCHEMA);
  // An empty value gives the letter '\0', which is not in the list, so such an index counts as not
  // unique.
  index.isUnique = uniqueRules.find(row.letter(UNIQUE_RULE)) != uniqueRules.npos;
  index.isPrimaryKey = row.letter(UNIQUE_RULE) == 'P';
  return index;
}

// Takes the rows of the first index from the front. Nothing when a column has no known ordering.
std::optional<QRVPIndexInfo> takeIndex(std::span<const QRVPCatalogRow> &rows) {
  // The reference is to the row itself and not to the span, so it stays good while rows moves on.
  const QRVPCatalogRow &first = rows.front();
  QRVPIndexInfo index = indexOf(first);
  index.bufferPool = first.text(BUFFER_POOL);
  index.isPartitioned = first.number(FIRST_PARTITION) != 0;
  index.closeRule = first.letter(CLOSE_RULE);

  bool isValid = true;
  // The rows of an index must be adjacent, with its columns in their order: they are taken as they
  // come, and a row of another index in between would split it into two.
  while (!rows.empty() && rows.front().text(NAME) == index.name &&
         rows.front().text(SCHEMA) == index.schema) {
    const char ordering = rows.front().letter(ORDERING);
    index.columns.push_back({rows.front().text(COLUMN_NAME), ordering == 'A' ? "ASC" : "DESC"});
    // A wrong ordering doesn't end the loop. All rows of the index must be consumed, or the caller
    // would go on in the middle of it and take the remaining columns for an index of their own.
    isValid = isValid && (ordering == 'A' || ordering == 'D');
    rows = rows.subspan(1);
  }
  if (isValid) return index;
  qrvpError(msg::indexDefinitionNotValid, {index.name});
  return std::nullopt;
}

}  // namespace

short QRVPDbManager::getIndexes(Indexes &indexes, const QRVString &table, QRVString schema, bool commit) {
  const QRVPOperation operation(ClassName, "getIndexes");
  indexes.clear();
  std::optional<QRVString> statement;
  // When no schema can be found or no statement made, rc stays at QRV_ERROR, and the question is
  // still ended below like one that was answered.
  if (useDefaultSchema(schema) >= 0)
    statement = statementFor(ivDialect.queries->sql4Indexes, {schema, table});
  short rc = QRV_ERROR;
  if (statement) {
    rc = ivDialect.supportsClusteredIndex ? getIndexesUsingQuery_GEXNR52(indexes, table, *statement)
                                          : getIndexesUsingQuery(indexes, table, *statement);
  }
  operation.trace("Index count = ", indexes.size());
  return endQuestion(operation, rc, commit);
}

short QRVPDbManager::getIndexesUsingQuery(Indexes &indexes, const QRVString &table,
                                          const QRVString &statement) {
  const auto rows = indexReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  // The width of the first row tells which kind of answer this is: up to five values mean a row
  // for each index, with its columns in the fifth; more mean a row for each column. An empty
  // answer takes this branch too and leaves the list empty.
  if (rows->empty() || rows->front().size() <= COLUMN_NAMES) {
    for (const QRVPCatalogRow &row : *rows) {
      QRVPIndexInfo index = indexOf(row);
      // An index whose columns cannot be told apart is left out, and the others are still
      // returned. The status stays 0, as the message has been raised.
      if (processIndexColNames(row.value(COLUMN_NAMES), row.number(COUNT), table, index) == 0)
        indexes.push_back(std::move(index));
    }
    return 0;
  }
  for (std::span<const QRVPCatalogRow> rest = *rows; !rest.empty();) {
    std::optional<QRVPIndexInfo> index = takeIndex(rest);
    // takeIndex has already moved rest past the rejected index, so the loop comes to its end.
    if (!index) continue;
    indexes.push_back(std::move(*index));
    // The index is already in the list when its partitions are read, so after a failure the list
    // is incomplete and callers must go by the status.
    if (indexes.back().isPartitioned && readIndexPartitions(indexes.back()) < 0) return QRV_ERROR;
  }
  return 0;
}

// From release 5.2 on an index has options.
short QRVPDbManager::getIndexesUsingQuery_GEXNR52(Indexes &indexes, const QRVString &table,
                                                  const QRVString &statement) {
  constexpr int16_t usualMinPercentUsed = 50;
  const auto rows = optionReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  for (const QRVPCatalogRow &row : *rows) {
    QRVPIndexInfo index = indexOf(row);
    index.indexType = row.text(INDEX_TYPE);
    index.pctFree = row.number(PERCENT_FREE);
    // Only a query that asks for this value returns nine columns or more; a row of eight gets 50.
    index.minPctUsed = row.size() >= MIN_PERCENT_USED ? static_cast<int16_t>(row.number(MIN_PERCENT_USED))
                                                      : usualMinPercentUsed;
    index.reverseScans = row.letter(REVERSE_SCANS);
    // UNIQUE_COUNT tells how many of the columns form the key; those after them are only included.
    if (processIndexColNames(row.value(COLUMN_NAMES), row.number(COUNT), table, index,
                             row.number(UNIQUE_COUNT)) == 0)
      indexes.push_back(std::move(index));
  }
  return 0;
}

short QRVPDbManager::readIndexPartitions(QRVPIndexInfo &index) {
  partitionReader.trace("Getting the index partition info.");
  const auto statement = statementFor(ivDialect.queries->sql4IndexPart, {index.schema, index.name});
  const auto rows = statement ? partitionReader.read(ivConnection, *statement) : std::nullopt;
  if (!rows) return QRV_ERROR;
  if (rows->empty()) return qrvpError(msg::managerFoundNoData);
  // A first row with partition 0 means that there are no partitions to list, which is no failure.
  if (qrvpPartitionOf(rows->front()).partition == 0) return 0;
  for (const QRVPCatalogRow &row : *rows) index.partitions.push_back(qrvpPartitionOf(row));
  // The number of the last row is taken as the count, so the query must return the partitions in
  // ascending order.
  index.numberOfPartitions = index.partitions.back().partition;
  return 0;
}

// A '+' or '-' within a name looks like the sign before a name. Only the number of columns shows that there
// is one.
short QRVPDbManager::processIndexColNames(std::string_view text, int32_t count, const QRVString &table,
                                          QRVPIndexInfo &index, int32_t uniqueCount) {
  const QRVPOperation operation(ClassName, "processIndexColNames");
  index.columns.clear();
  // "+A-B" with a count of 2 is column A ascending and B descending. With a count of 1 the '-'
  // belongs to the name, and since the text can't be split reliably, the index is given up with a
  // warning. The status is not 0, so the callers leave it out.
  if (std::ranges::count(text, '+') + std::ranges::count(text, '-') != count) {
    operation.end(QRV_WARNING);
    return qrvpWarning(msg::indexColumnCountWrong, {index.name, table});
  }
  for (int32_t number = 1; number <= count; ++number) {
    // There are as many signs as columns and each pass uses up one, so the text is not empty here.
    // Only the first pass can meet something other than a sign, since later ones start where a
    // sign was found.
    const char sign = text.front();
    if (sign != '+' && sign != '-') return operation.failWith(msg::indexDefinitionNotValid, {index.name});
    // The search starts behind the sign at 0. After the last name it finds npos, which min turns
    // into the length of the text.
    const size_t end = std::min(text.find_first_of("+-", 1), text.size());
    QRVPIndexColumnInfo column = {QRVString(text.substr(1, end - 1)), sign == '+' ? "ASC" : "DESC"};
    column.name.stripLeadingBlanks().stripTrailingBlanks();
    // With "+A-B+C" and a uniqueCount of 2, A is "ASC", B is "DESC" and C becomes "INC", whatever
    // its sign. -1 means that the catalog doesn't tell, and all columns count as key.
    if (uniqueCount != -1 && number > uniqueCount) column.ordering = "INC";
    index.columns.push_back(std::move(column));
    text.remove_prefix(end);
  }
  return operation.end(0);
}

bool QRVPDbManager::queryCandidateKey(short &rc, QRVPIndexInfo &key, const QRVString &table,
                                      const QRVString &schema, bool commit) {
  Indexes indexes;
  // The inner question must not commit: the caller's wish is carried out once, by endQuestion
  // below.
  rc = getIndexes(indexes, table, schema, false);
  auto best = std::ranges::find_if(indexes, &QRVPIndexInfo::isPrimaryKey);
  // Without a primary key the first unique index in the order of the catalog is taken.
  if (best == indexes.end()) best = std::ranges::find_if(indexes, &QRVPIndexInfo::isUnique);
  // After a failure the list may hold some indexes, so rc is tested as well. When nothing is
  // found, key is left as it was, and rc tells a failure from a table without such an index.
  const bool isFound = rc >= 0 && best != indexes.end();
  if (isFound) key = *best;
  rc = endQuestion({ClassName, "queryCandidateKey"}, rc, commit);
  return isFound;
}

// ---- Names ------------------------------------------------------------------------------------------------

short QRVPDbManager::getIndexNames(Names &names, QRVString schema, bool commit) {
  const QRVPOperation operation(ClassName, "getIndexNames");
  names.clear();
  std::optional<QRVString> statement;
  // As in getIndexes, a failure before the query still passes through endQuestion, with QRV_ERROR.
  if (useDefaultSchema(schema) >= 0) statement = statementFor(ivDialect.queries->sql4IndexNames, {schema});
  const short rc = statement ? getNamesUsingQuery(names, *statement) : short{QRV_ERROR};
  operation.trace("Index name count = ", names.size());
  return endQuestion(operation, rc, commit);
}

short QRVPDbManager::getNamesUsingQuery(Names &names, const QRVString &statement) {
  const auto rows = nameReader.read(ivConnection, statement);
  if (!rows) return QRV_ERROR;
  // The names are appended, so the caller has to clear the list first. Only the first column of
  // the answer is used, without the blanks around it.
  for (const QRVPCatalogRow &row : *rows) names.push_back(row.text(1));
  return 0;
}
