// Ranges of partitions as conditions. A partition holds the rows after the limit key of the one before it, up to
// and including its own. Keys are ordered as words in a dictionary are, column after column, and NULL is above
// every value. So with the limit keys "3, 5" and "6, 2" a range is
//
//   ("A">3) OR ("A"=3 AND "B">5)      and      ("A"<6) OR ("A"=6 AND "B"<=2)
//
// and the ranges of all readers together have each row exactly once.
#include "QRVMessages.h"
#include "QRVPDbZYV.h"
#include "QRVPOperation.h"
#include "QRVSqlName.h"

namespace {

constexpr size_t nowhere = std::string_view::npos;

// ---- The values of a limit key ----------------------------------------------------------------------------

constexpr QRVPTypeSet quotedTypes = {QRVP_CHARACTER, QRVP_VARCHAR, QRVP_GRAPHIC,  QRVP_VARGRAPH,
                                     QRVP_DATE,      QRVP_TIME,    QRVP_TIMESTAMP};
constexpr QRVPTypeSet floatingTypes = {QRVP_DOUBLE, QRVP_FLOAT, QRVP_REAL};
constexpr QRVPTypeSet otherNumbers = {QRVP_DECIMAL, QRVP_INTEGER, QRVP_SMALLINT};

// The end of the constant with which the text begins.
size_t closingQuoteIn(std::string_view text) {
  size_t quote = text.find('\'', 1);
  while (quote != nowhere && text.substr(quote + 1).starts_with('\'')) quote = text.find('\'', quote + 2);
  return quote;
}

// The comma that ends the first value. Numbers may have a decimal comma, and constants any.
size_t separatorIn(std::string_view text, QRVP_SQL_DATA_TYPE type) {
  const size_t first = text.find(',');
  if (floatingTypes.contains(type)) return text.find('E') == nowhere ? first : text.find(',', text.find('E'));
  if (type == QRVP_DECIMAL && first < text.find('.')) {
    const size_t second = text.find(',', first + 1);
    return second == nowhere ? first : second;
  }
  if (quotedTypes.contains(type) && text.starts_with('\'')) return text.find(',', closingQuoteIn(text));
  return first;
}

// ---- Conditions -------------------------------------------------------------------------------------------

// The value of a limit key in one of its columns.
struct Limit {
  QRVString column, value;
  bool isAscending, isNullable;
};
using Limits = std::vector<Limit>;

enum Side { AFTER, BEFORE, UP_TO };

bool isUpwards(const Limit &limit, Side side) {
  return (side == AFTER) == limit.isAscending;
}

QRVString comparison(const Limit &limit, Side side) {
  return limit.column + (isUpwards(limit, side) ? ">" : "<") + (side == UP_TO ? "=" : "") + limit.value;
}

QRVString comparisonWithNull(const Limit &limit, Side side) {
  const QRVString plain = comparison(limit, side);
  return limit.isNullable && isUpwards(limit, side) ? plain + " OR " + limit.column + " IS NULL" : plain;
}

// The rows AFTER a limit key, or UP_TO it, whatever they are compared with besides.
QRVString boundOf(const Limits &limits, Side side) {
  if (limits.size() == 1) return comparisonWithNull(limits.front(), side);
  QRVString bound, equalSoFar;
  for (const Limit &limit : limits) {
    // What equals the limit key in one column is decided by the next. Only the last comparison includes it.
    const bool isLast = &limit == &limits.back();
    const Side here = side == UP_TO && !isLast ? BEFORE : side;
    QRVString test = comparisonWithNull(limit, here);
    if (!equalSoFar.isEmpty() && test != comparison(limit, here)) test = "(" + test + ")";
    bound.append((bound.isEmpty() ? "(" : " OR (") + equalSoFar + test + ")");
    equalSoFar.append(limit.column + "=" + limit.value + " AND ");
  }
  return bound;
}

bool differInLastColumnOnly(const Limits &low, const Limits &high) {
  const auto isSame = [](const Limit &one, const Limit &other) { return one.value == other.value; };
  return !low.empty() && low.size() == high.size() &&
         std::equal(low.begin(), low.end() - 1, high.begin(), isSame);
}

// Between two such limit keys there is no NULL, and the other columns have their one value.
QRVString narrowBoundOf(const Limits &limits, Side side) {
  if (limits.size() == 1) return comparison(limits.front(), side);
  QRVString bound;
  for (const Limit &limit : std::span(limits).first(limits.size() - 1))
    bound.append(" (" + limit.column + "=" + limit.value + ") AND ");
  return bound + " (" + comparison(limits.back(), side) + ")";
}

// ---- The share of a reader --------------------------------------------------------------------------------

struct Share {
  int32_t first = 0, last = 0;  // partitions; 0 for a reader who gets none
};

// The first readers get what is left over, one each.
Share shareOf(int32_t partitions, int32_t readers, int32_t reader) {
  const int32_t each = partitions / readers, leftOver = partitions % readers;
  const int32_t before = reader * each + std::min(reader, leftOver);
  const int32_t own = reader < leftOver ? each + 1 : each;
  return own == 0 ? Share() : Share{before + 1, before + own};
}

QRVString limitKeyOf(const QRVPIndexInfo &key, int32_t partition) {
  const auto part = std::ranges::find(key.partitions, partition, &QRVPPartInfo::partition);
  return part == key.partitions.end() ? "" : part->limitKey;
}

}  // namespace

QRVString QRVPDbZYV::getNextLimitKey(const QRVPColumnInfo &column, QRVString &limitKey) const {
  const QRVP_SQL_DATA_TYPE type = column.dataType;
  const std::string_view text = limitKey.stripLeadingBlanks().view();
  const bool hasRule =
      quotedTypes.contains(type) || floatingTypes.contains(type) || otherNumbers.contains(type);
  QRVString value;
  if (!text.empty() && (hasRule || text.find(',') == nowhere)) {
    const size_t separator = separatorIn(text, type);
    value = QRVString(text.substr(0, separator));
    if (quotedTypes.contains(type) && !text.starts_with('\'')) value = asSQLConstant(value);
    limitKey = separator == nowhere ? QRVString() : QRVString(text.substr(separator + 1));
  }
  QRVPOperation(ClassName, "getNextLimitKey").end(0);
  return value;
}

// The definitions of these columns of the table, in their order.
short QRVPDbZYV::readKeyColumns(const QRVPTableInfo &table, std::span<const QRVPIndexColumnInfo> key,
                                Columns &columns) {
  Columns all;
  if (getColumnDefs(all, table.name, table.schema, false) < 0) return QRV_ERROR;
  for (const QRVPIndexColumnInfo &wanted : key) {
    const auto column = std::ranges::find(all, wanted.name, &QRVPColumnInfo::name);
    if (column == all.end())
      return qrvpError(msg::managerFoundNoColumn, {wanted.name, table.schema, table.name});
    columns.push_back(*column);
  }
  return 0;
}

short QRVPDbZYV::prepareWhereClause(const QRVPTableInfo &table, const QRVPIndexInfo &key,
                                    QRVString lowLimitKey, QRVString highLimitKey, QRVString &low,
                                    QRVString &high) {
  const QRVPOperation operation(ClassName, "prepareWhereClause");
  low = high = "";
  Columns columns;
  const short rc = readKeyColumns(table, key.columns, columns);
  // A limit key may have fewer values than the key has columns.
  const auto limitsOf = [&](QRVString &limitKey) {
    Limits limits;
    for (size_t i = 0; i < columns.size(); ++i) {
      const QRVString value = getNextLimitKey(columns[i], limitKey);
      if (value.isEmpty()) break;
      limits.push_back(
          {asSQLIdentifier(columns[i].name), value, key.columns[i].ordering == "ASC", columns[i].isNullable});
    }
    return limits;
  };
  if (rc >= 0) {
    const Limits lowLimits = limitsOf(lowLimitKey), highLimits = limitsOf(highLimitKey);
    const auto conditionOf = differInLastColumnOnly(lowLimits, highLimits) ? narrowBoundOf : boundOf;
    low = conditionOf(lowLimits, AFTER);
    high = conditionOf(highLimits, UP_TO);
  }
  operation.trace(" Low Where Clause: ", low, " High Where Clause: ", high);
  return operation.end(rc);
}

short QRVPDbZYV::getParallelWhereClause(const QRVPTableInfo &table, const QRVString &,
                                        const QRVString &whereClause, int32_t readers, int32_t reader,
                                        QRVString &clause) {
  const QRVPOperation operation(ClassName, "getParallelWhereClause");
  QRVString range;
  short rc = 0;
  if (table.isPartitioned && readers > 0) rc = rangeOfReader(operation, table, readers, reader, range);
  // After a failure there is no range, and the clause is no SQL: nobody reads the whole table by mistake.
  clause = "";
  if (rc < 0 || !range.isEmpty()) clause = (whereClause.isEmpty() ? " WHERE " : " AND ") + range;
  operation.trace(" Parallel where clause: ", clause);
  return operation.end(rc);
}

// The condition in its parentheses; empty when it has no bounds.
short QRVPDbZYV::rangeOfReader(const QRVPOperation &operation, const QRVPTableInfo &table, int32_t readers,
                               int32_t reader, QRVString &range) {
  if (reader < 0 || reader >= readers)
    return qrvpError(msg::managerError, operation.because("There is no such reader."));
  QRVPIndexInfo key;
  if (getPartitioningKey(table, key, false) < 0 || key.numberOfPartitions <= 0)
    return qrvpError(msg::noPartitioningKey, {table.schema, table.name});

  const auto [first, last] = shareOf(key.numberOfPartitions, readers, reader);
  operation.trace(" Low Partition: ", first, " High Partition: ", last, " TableName: ", table.schema, ".",
                  table.name);
  if (first == 0) {
    range = " (0 = 1) ";
    return 0;
  }
  // The last partition takes all that is left, whatever its limit key says.
  const bool isFirst = first == 1, isLast = last == key.numberOfPartitions;
  const QRVString lowLimitKey = isFirst ? "" : limitKeyOf(key, first - 1);
  const QRVString highLimitKey = isLast ? "" : limitKeyOf(key, last);
  QRVString low, high;
  if (prepareWhereClause(table, key, lowLimitKey, highLimitKey, low, high) < 0) return QRV_ERROR;
  // Without its bound the reader would get the rows of the others too.
  if (low.isEmpty() != isFirst || high.isEmpty() != isLast)
    return qrvpError(msg::managerError,
                     operation.because("A limit key is missing or cannot be taken apart."));
  if (!low.isEmpty() && !high.isEmpty()) {
    range = " ((" + low + ") AND (" + high + " )) ";
  } else if (!low.isEmpty() || !high.isEmpty()) {
    range = " (" + low + high + " ) ";
  }
  return 0;
}
