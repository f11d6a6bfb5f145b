// In a text result file, behind the common header:
//
//   QRV-DESCR-STATS-QUANT-RESULTS 2.0
//   ...                    the statistics section
//   1 COLOR                the field of the bivariate statistics, or 0
//   1                      the fields with quantiles; for each:
//   HOUR                   its name,
//   3 0 0 50 100           the levels,
//   3 0 5 12 23            the values,
//   -1                     and the two lists of further values
//   -1
#include "QRVDDescrStatsQuantResult.h"

#include <cmath>

#include "QRVDMessages.h"
#include "QRVDTextStream.h"
#include "QRVMessages.h"
#include "QRVNumber.h"

namespace {

// Keeps quantiles for single fields beside the partition statistics of the base class, and writes
// and reads both as text. Quantiles enter the list through addQuantileResult, which has
// checkParameters compare them with the statistics of the result. Reading a file takes the same
// way, so the statistics must be in place before the first quantiles are added. Negative return
// codes are errors and end the work at once.
constexpr const char *cvKeyword = "QRV-DESCR-STATS-QUANT-RESULTS";

// Numbers as messages show them.
std::string shown(double value) {
  return qrvRealToStringC(value, 6);
}
// Cuts a level to its whole part: 12.5 is shown as 12, -3.7 as -3. Levels between -1 and 0 are
// replaced by a plain 0, because trunc would give a negative zero there.
std::string shownLevel(double level) {
  return qrvRealToStringC(level > -1 && level < 0 ? 0 : std::trunc(level));
}

}  // namespace

// Stops at the first broken rule. The owner is tested for null before anything is asked of it, and
// the field name before it is used to look up a field.
short QRVDQuantileResult::checkParameters(const QRVDDescrStatsQuantResult *owner) const {
  if (!owner) return qrvRefuse(msg::quantilesWithoutResult, {fieldName});
  if (!owner->basicStatsComplete()) return qrvRefuse(msg::statisticsIncomplete, {owner->getName()});
  if (fieldName.isEmpty()) return qrvRefuse(msg::quantilesWithoutFieldName);

  for (size_t i = 0; i < levels.size(); ++i) {
    if (levels[i] < 0) return qrvRefuse(msg::quantileLevelNegative, {fieldName, shownLevel(levels[i])});
    // Equal neighbours are refused too: 0 50 100 passes, 0 50 50 does not.
    if (i > 0 && levels[i] <= levels[i - 1])
      return qrvRefuse(msg::quantileLevelsNotIncreasing,
                       {fieldName, shownLevel(levels[i - 1]), shownLevel(levels[i])});
  }

  // Only a continuous field with statistics has extremes to compare with. For any other name the
  // pointer stays null, and checkRange lets every value pass.
  const long place = QRVDResult::findIndexOfField(owner->getContinuousFields(), fieldName);
  const QRVContinuousStatistics *all =
      place < 0 ? nullptr : owner->getContinuousFields()[place].field->getContStatistics();
  const auto checkRange = [&](double value, msg::Number messageBelow, msg::Number messageAbove) -> short {
    if (all && value < all->getMinimum())
      return qrvRefuse(messageBelow, {fieldName, shown(value), shown(all->getMinimum())});
    if (all && value > all->getMaximum())
      return qrvRefuse(messageAbove, {fieldName, shown(value), shown(all->getMaximum())});
    return 0;
  };

  // Levels may stand without values, but once there are values their number must fit: three levels
  // go with three values or none.
  if (!values.empty() && values.size() != levels.size())
    return qrvRefuse(msg::quantileCountsDiffer, {fieldName, levels.size(), values.size()});
  for (size_t i = 0; i < values.size(); ++i) {
    // Unlike levels, neighbouring values may be equal, since several quantiles can fall on the
    // same value: 5 5 12 passes, 5 4 12 does not.
    if (i > 0 && values[i] < values[i - 1])
      return qrvRefuse(msg::quantileValuesDecrease, {fieldName, shown(values[i - 1]), shown(values[i])});
    if (const short rc = checkRange(values[i], msg::quantileBelowMinimum, msg::quantileAboveMaximum); rc < 0)
      return rc;
  }
  // The further values are bound neither to an order nor to the number of levels, only to the
  // range of the field.
  for (const std::vector<double> *further : {&furtherValues1, &furtherValues2})
    for (const double value : *further)
      if (const short rc = checkRange(value, msg::valueBelowMinimum, msg::valueAboveMaximum); rc < 0)
        return rc;
  return 0;
}

QRVDDescrStatsQuantResult::QRVDDescrStatsQuantResult(short &rc, const QRVString &name,
                                                     const QRVString &resultFile)
    : QRVDBasicDescrStatsResult(rc, name, resultFile) {
  setResultType(QRV_QUANTILE_STATISTICS);
}

// The object exists even when reading fails, so the caller has to look at rc before using it.
QRVDDescrStatsQuantResult::QRVDDescrStatsQuantResult(short &rc, const QRVString &resultFile) {
  rc = loadFile(resultFile);
}

void QRVDDescrStatsQuantResult::resetMembers() {
  ivQuantileResults.clear();
  ivBivarStatsField = {};
  QRVDBasicDescrStatsResult::resetMembers();
}

// Partitions are numbered from 0 without gaps. With three of them, 0 to 2 count into an existing
// one, 3 first appends a new one, and 4 is refused. The name matters only for a new partition and
// for the message. If appending fails, the record is not counted.
short QRVDDescrStatsQuantResult::updateStatsWithCreate(const QRVString &partitionName, long partition) {
  const long nbPartitions = std::ssize(ivPartitions);
  if (partition > nbPartitions)
    return qrvRefuse(msg::partitionNumberLeavesGap, {getName(), partitionName, nbPartitions, partition});
  if (partition == nbPartitions) {
    if (const short rc = addEmptyPartition(partitionName); rc < 0) return rc;
  }
  return updateStatistics(partition);
}

// Takes its own copy and moves it into the list only after both checks, so a refused set leaves
// the list as it was.
short QRVDDescrStatsQuantResult::addQuantileResult(QRVDQuantileResult quantiles) {
  if (const short rc = quantiles.checkParameters(this); rc < 0) return rc;
  if (getQuantileResult(quantiles.fieldName))
    return qrvRefuse(msg::quantilesExist, {getName(), quantiles.fieldName});
  ivQuantileResults.push_back(std::move(quantiles));
  return 0;
}

// An unknown name changes nothing. Erasing one entry is enough, because addQuantileResult admits
// one for each field.
void QRVDDescrStatsQuantResult::removeQuantileResult(const QRVString &fieldName) {
  const auto found = std::ranges::find(ivQuantileResults, fieldName, &QRVDQuantileResult::fieldName);
  if (found != ivQuantileResults.end()) ivQuantileResults.erase(found);
}

// The pointer leads into the vector, so adding or removing quantiles can make it invalid.
const QRVDQuantileResult *QRVDDescrStatsQuantResult::getQuantileResult(const QRVString &fieldName) const {
  const auto found = std::ranges::find(ivQuantileResults, fieldName, &QRVDQuantileResult::fieldName);
  return found == ivQuantileResults.end() ? nullptr : &*found;
}

// A name that the result does not know leaves the former field in place.
short QRVDDescrStatsQuantResult::setBivarStatsField(const QRVString &fieldName) {
  if (!findFieldByName(fieldName)) return qrvRefuse(msg::noFieldInResult, {fieldName, getName()});
  ivBivarStatsField = fieldName;
  return 0;
}

// ---- The text form ----------------------------------------------------------------------------------------

short QRVDQuantileResult::save(std::ostream &stream) const {
  QRVDTextWriter out(stream);
  out.line(fieldName);
  // QRVDQuantileResult has to get its lists back in this same order, as they carry no labels in
  // the text.
  for (const std::vector<double> *list : {&levels, &values, &furtherValues1, &furtherValues2})
    out.list(*list);
  return out.status();
}

QRVDQuantileResult QRVDQuantileResult::read(QRVDTextReader &in) {
  in.endLine();
  // Braces guarantee evaluation from left to right, so the name and the four lists are taken from
  // the text in the order of the members. Arguments of an ordinary call would not have that
  // guarantee.
  return {in.line(), in.listOrEmpty(), in.listOrEmpty(), in.listOrEmpty(), in.listOrEmpty()};
}

short QRVDDescrStatsQuantResult::saveResultsV6(std::ostream &stream) const {
  QRVDTextWriter out(stream);
  writeCommonHeader(stream);
  out << cvKeyword << " 2.0\n";
  writeStatistics(out, 0, 2.0);
  // The number tells the reader whether a name follows on the line: "1 COLOR" for a field, a lone
  // "0" for none.
  out.line(ivBivarStatsField.isEmpty() ? "0" : "1 " + ivBivarStatsField);
  out << ivQuantileResults.size() << '\n';
  for (const QRVDQuantileResult &quantiles : ivQuantileResults) quantiles.save(stream);
  return out.status();
}

short QRVDDescrStatsQuantResult::readText(QRVDTextReader &in) {
  if (const short rc = readCommonHeader(in, {cvKeyword, "2.0"}); rc < 0) return rc;
  TextSection section;
  // Fields and partitions come before everything else, because both setBivarStatsField and
  // addQuantileResult check against them.
  short rc = loadResults(in, 2.0, section);
  if (rc >= 0) rc = addPartitions(section);
  // The number is taken from the text even when it is 0; only a larger one is followed by a name.
  if (rc >= 0 && in.integer() > 0) rc = setBivarStatsField(in.line());
  for (long count = in.count(); count > 0 && rc >= 0; --count) {
    QRVDQuantileResult quantiles = QRVDQuantileResult::read(in);
    // The state of the reader is asked first, so that damaged text is reported as such and not as
    // a broken rule for quantiles.
    rc = in.status(getResultFile());
    if (rc >= 0) rc = addQuantileResult(std::move(quantiles));
  }
  return rc;
}
