/*
 * Keeps running totals of votes per value and segment, so that scoring a record means adding up
 * rows instead of visiting members. The constructor gives each active field its block of rows in
 * one array; adding a member changes its segment's column in them and the segment's statistics,
 * and the two must stay in step. Scoring first finds one row of votes per field, computing it on
 * the spot for numbers, and then combines these rows column by column. The quality figures reuse
 * the same look-ups, with the members' own values or bucket means in the place of a record.
 * Growing the rows moves them, so no pointer into them may be kept across that.
 */
#include "QRVSSegments.h"

#include <algorithm>
#include <experimental/simd>

#include "QRVSReport.h"

namespace {

// Rows grow by this many columns, and as many are added up at once.
constexpr size_t cvStep = 8;
using Columns = std::experimental::fixed_size_simd<double, cvStep>;

// The rows lie in a vector of doubles, which promises the alignment of one double but not of eight
// columns, so loads and stores must not ask for more.
Columns load(const double *first) {
  return {first, std::experimental::element_aligned};
}
void store(const Columns &columns, double *first) {
  columns.copy_to(first, std::experimental::element_aligned);
}

}  // namespace

// Lays out the rows field by field. If the first field is discrete with 3 values and no points,
// its members are row 0 and its votes rows 1 to 3; a continuous field with 5 buckets and no points
// then has its members in row 4, its votes in rows 5 to 9 and its sum in row 10. Segments can be
// opened only after the number of rows is known.
QRVSSegments::QRVSSegments(const QRVDResult &fields, const std::vector<QRVSActiveField> &activeFields,
                           long count)
    : ivResult(fields), ivFields(activeFields), ivEmptySegment({}, fields) {
  ivBallots.resize(ivFields.size());
  for (const QRVSActiveField &field : ivFields) {
    const size_t nbValues = field.getRows().size();
    const size_t members = ivNbRows, votes = members + 1, points = votes + nbValues;
    const size_t sum = field.getRowsWithPoint().empty() ? points : points + nbValues;
    ivFieldRows.push_back({members, votes, points, sum});
    ivNbRows = field.isContinuous() ? sum + 1 : sum;
    // One buffer serves all fields, so it must have room for the field with the most limits.
    ivPlaces.resize(std::max(ivPlaces.size(), field.getLimits().size()));
  }
  setRowLength(cvStep);
  while (size() < count) open();
}

// ---- Rows -------------------------------------------------------------------------------------------------

void QRVSSegments::setRowLength(size_t length) {
  // The new array starts as zeros, so added columns are ready for segments without members. On the
  // first call there is nothing to copy. The copying needs the old row length, which is why
  // ivRowLength changes only afterwards.
  std::vector<double> rows(ivNbRows * length);
  for (size_t row = 0; row < ivNbRows && !ivRows.empty(); ++row)
    std::copy_n(rowAt(row), ivRowLength, &rows[row * length]);
  ivRows = std::move(rows);
  ivRowLength = length;
  ivScores.resize(length);
}

// Takes the next free column, which must hold zeros in the rows of members and votes. Eight
// segments fit into the first eight columns; the ninth makes the rows grow to sixteen.
void QRVSSegments::open() {
  ivSegments.push_back(ivEmptySegment);
  if (ivSegments.size() > ivRowLength) setRowLength(ivRowLength + cvStep);
}

long QRVSSegments::removeEmpty() {
  std::vector<long> kept;
  for (long segment = 0; segment < size(); ++segment)
    if (ivSegments[segment].getFrequency() > 0) kept.push_back(segment);
  for (size_t row = 0; row < ivNbRows; ++row) {
    double *columns = rowAt(row);
    // Columns move left in place. Since kept ascends, kept[i] is never less than i, and no column
    // is overwritten before it is read. With 5, 0 and 2 members, column 2 moves to column 1.
    for (size_t i = 0; i < kept.size(); ++i) columns[i] = columns[kept[i]];
    // The freed columns must be cleared, because open() hands them out again as they are. size()
    // is still the old count here: the segments themselves are erased last, in the same order as
    // their columns.
    std::fill(columns + kept.size(), columns + size(), 0);
  }
  return std::erase_if(ivSegments,
                       [](const QRVDBasicPartition &segment) { return segment.getFrequency() == 0; });
}

std::vector<long> QRVSSegments::getNbMembers() const {
  std::vector<long> members;
  for (const QRVDBasicPartition &segment : ivSegments) members.push_back(segment.getFrequency());
  return members;
}

// ---- Members ----------------------------------------------------------------------------------------------

inline void QRVSSegments::addMembers(long segment, size_t field, long row, long count) {
  // The row of members grows by the full weight, which is what complete agreement would give; the
  // votes grow by what each value gets from these members. A bucket that counts as one number puts
  // its votes into the separate rows for points, so that they are not spread over the width of the
  // bucket.
  const FieldRows &rows = ivFieldRows[field];
  const QRVSActiveField::Row &value = ivFields[field].getRows()[row];
  const size_t first = value.point ? rows.points : rows.votes;
  rowAt(rows.members)[segment] += count * value.weight;
  ivFields[field].forEachVote(
      row, [&](long other, double votes) { rowAt(first + other)[segment] += count * votes; });
}

// Updates the statistics of all fields but the votes of active ones only. A negative row means
// that the record has no say in that field: it counts neither as a member nor as a vote there.
void QRVSSegments::addMember(long segment, const Record &record) {
  ivSegments[segment].updateStatistics(ivResult);
  for (size_t field = 0; field < record.size(); ++field)
    if (record[field].row >= 0) addMembers(segment, field, record[field].row, 1);
}

short QRVSSegments::addAllRecords() {
  // The statistics are replaced, but the votes are added to what is there, so segment 0 must exist
  // and have no members yet. The copy comes first because the frequencies below are read from it.
  auto &[name, discrete, continuous] = ivSegments[0];
  for (size_t i = 0; i < discrete.size(); ++i)
    discrete[i] = *ivResult.getDiscreteFields()[i].field->getDiscrStatistics();
  for (size_t i = 0; i < continuous.size(); ++i)
    continuous[i] = *ivResult.getContinuousFields()[i].field->getContStatistics();

  QRVSWatch watch;
  for (size_t field = 0; field < ivFields.size(); ++field) {
    const std::span<const long> frequencies = getFrequencies(0, field);
    for (size_t row = 0; row < frequencies.size(); ++row) {
      // All records with the same value enter at once: a frequency of 5 adds five times the votes
      // of one member.
      if (ivFields[field].getRows()[row].takesPart) addMembers(0, field, row, frequencies[row]);
      if (watch.look() < 0) return QRV_ERROR;
    }
  }
  return 0;
}

// The index is the row of the value or bucket, as in getRows(). The result can be empty for a
// discrete field, so loops run to its size and not to the number of rows.
std::span<const long> QRVSSegments::getFrequencies(long segment, size_t field) const {
  if (ivFields[field].isContinuous()) return getHistogram(segment, field).getListedFrequencies();
  return ivSegments[segment].discreteStatistics[ivFields[field].getPlace()].frequencies;
}

inline const QRVContinuousStatistics &QRVSSegments::getHistogram(long segment, size_t field) const {
  return ivSegments[segment].continuousStatistics[ivFields[field].getPlace()];
}

// ---- Votes ------------------------------------------------------------------------------------------------

// The votes of all segments for a value.
inline QRVSSegments::Votes QRVSSegments::votesFor(size_t field, const QRVSActiveField::Value &value) {
  // The root weight is already in the sums for a number, hence the factor 1. For other values the
  // stored row is used as it is and the factor still has to be applied.
  if (ivFields[field].isContinuous()) return {votesForNumber(field, value), 1};
  return {rowAt(ivFieldRows[field].votes + value.row), value.rootWeight};
}

// Each bucket votes with its members that lie near the number. Those far above it are left out, which are most of them
// where a few amounts are many times the usual. Those far below add 0: to skip them, too, would cost more, since the
// processor cannot foresee how many they are.
const double *QRVSSegments::votesForNumber(size_t field, const QRVSActiveField::Value &value) {
  // Bucket i lies between limits i-1 and i; the first and the last bucket are open and are handled
  // apart. This needs at least one limit, and limits in ascending order.
  const QRVSActiveField &active = ivFields[field];
  const QRVSIntegralTable &integrals = active.getIntegrals();
  const std::span<const double> limits = active.getLimits();
  const FieldRows &rows = ivFieldRows[field];
  size_t end = 1;
  for (size_t i = 0; i < limits.size(); ++i) {
    ivPlaces[i] = integrals.placeOf(limits[i] - value.number);
    // Counts one bucket beyond the last limit that is not far above, since that bucket still
    // begins within reach. If limits 0 to 2 are near and limit 3 is far, end becomes 4 and bucket
    // 3, from limit 2 to 3, is included.
    end += !integrals.isFarAbove(ivPlaces[i]);
  }
  end = std::min(end, limits.size());
  const double upToLowest = integrals.at(ivPlaces[0]),
               upToHighest = integrals.at(ivPlaces[limits.size() - 1]);

  double *votes = rowAt(rows.sum);
  // Going through all buckets for eight columns at a time keeps the sum in a variable and writes
  // it once. That also overwrites the previous number's votes, so the row needs no clearing.
  for (size_t first = 0; first < ivRowLength; first += cvStep) {
    Columns sum = 0;
    double below = upToLowest;
    for (size_t bucket = 1; bucket < end; ++bucket) {
      const double upTo = integrals.at(ivPlaces[bucket]);
      sum += value.rootWeight * (upTo - below) * load(rowAt(rows.votes + bucket) + first);
      below = upTo;
    }
    store(sum, votes + first);
  }
  // Open buckets need look-ups for each segment, so they are visited only when one that takes part
  // lies within reach of the number. They and the points must be added before the votes are
  // capped.
  if ((active.getRows().front().takesPart && upToLowest > 0) ||
      (active.getRows().back().takesPart && upToHighest < integrals.whole()))
    addOpenBuckets(field, value, votes);
  if (!active.getRowsWithPoint().empty()) [[unlikely]]
    addPoints(field, value, votes);

  // The look-ups are not exact, but there are never more votes than members.
  const double *members = rowAt(rows.members);
  for (size_t i = 0; i < ivRowLength; ++i) votes[i] = std::min(votes[i], members[i]);
  return votes;
}

// The open buckets of a segment end at the extremes of its members.
void QRVSSegments::addOpenBuckets(size_t field, const QRVSActiveField::Value &value, double *votes) {
  const QRVSIntegralTable &integrals = ivFields[field].getIntegrals();
  const std::vector<double> &limits = ivFields[field].getLimits();
  const double *lowest = rowAt(ivFieldRows[field].votes), *highest = lowest + limits.size() * ivRowLength;
  const double upToLowest = integrals.upTo(limits.front() - value.number);
  const double upToHighest = integrals.upTo(limits.back() - value.number);
  for (long segment = 0; segment < size(); ++segment) {
    if (lowest[segment] == 0 && highest[segment] == 0) continue;
    const QRVContinuousStatistics &members = getHistogram(segment, field);
    // When only one of the open buckets has votes, the width of the other can come out negative,
    // but it is then multiplied by 0.
    const double below = upToLowest - integrals.upTo(members.getMinimum() - value.number);
    const double above = integrals.upTo(members.getMaximum() - value.number) - upToHighest;
    votes[segment] += value.rootWeight * (lowest[segment] * below + highest[segment] * above);
  }
}

// Members of such a bucket all lie at its point, so the similarity itself is used instead of an
// integral: at a distance of one unit, each counts half.
void QRVSSegments::addPoints(size_t field, const QRVSActiveField::Value &value, double *votes) {
  const double unit = *ivFields[field].getDistanceUnit();
  for (const long bucket : ivFields[field].getRowsWithPoint()) {
    const double distance = *ivFields[field].getRows()[bucket].point - value.number;
    const double factor = value.rootWeight * calcSimilarity(distance, unit);
    const double *members = rowAt(ivFieldRows[field].points + bucket);
    for (long segment = 0; segment < size(); ++segment) votes[segment] += factor * members[segment];
  }
}

std::span<const double> QRVSSegments::score(const Record &record, double threshold) {
  size_t nbBallots = 0;
  for (size_t field = 0; field < record.size(); ++field)
    if (record[field].row >= 0)
      ivBallots[nbBallots++] = {votesFor(field, record[field]), rowAt(ivFieldRows[field].members),
                                ivFields[field].getWeight()};
  for (size_t first = 0; first < ivRowLength; first += cvStep) {
    Columns sum = 0;
    for (const auto &[votes, members, weight] : std::span(ivBallots).first(nbBallots))
      sum += weight * (votes.factor * load(votes.row + first) - threshold * load(members + first));
    store(sum, &ivScores[first]);
  }
  // Rows are padded to a multiple of eight columns; the caller sees only those of real segments.
  return {ivScores.data(), ivSegments.size()};
}

// ---- Votes among members ----------------------------------------------------------------------------------

// What the members in a row vote with: their value, or in a bucket its mean.
QRVSActiveField::Value QRVSSegments::getValue(long segment, size_t field, long row) const {
  const QRVSActiveField::Row &value = ivFields[field].getRows()[row];
  if (!ivFields[field].isContinuous()) return {row, 0, value.rootWeight};
  const QRVContinuousStatistics &members = getHistogram(segment, field);
  // The bucket must have members, or this divides by 0; callers skip frequencies of 0 first.
  const double mean = members.getListedValuesSums()[row] / members.getListedFrequencies()[row];
  return {row, value.point.value_or(mean), value.rootWeight};
}

// The members of one segment vote on each segment up to their own.
std::vector<QRVSSegments::Tally> QRVSSegments::votesOfMembers(long segment, size_t field) {
  std::vector<Tally> tallies(segment + 1);
  const std::span<const long> frequencies = getFrequencies(segment, field);
  const double *members = rowAt(ivFieldRows[field].members);
  for (size_t row = 0; row < frequencies.size(); ++row) {
    if (frequencies[row] == 0 || !ivFields[field].getRows()[row].takesPart) continue;
    const auto [votes, factor] = votesFor(field, getValue(segment, field, row));
    // Rows are weighted by their frequency, and members also vote on themselves. With weights of
    // 1, 3 clerks and 1 nurse who are not alike give 3*3 + 1*1 = 10 of 4*4 = 16 votes, a share of
    // 0.625.
    for (size_t i = 0; i < tallies.size(); ++i)
      tallies[i].add({factor * votes[i], members[i]}, frequencies[row]);
  }
  return tallies;
}

QRVSQuality QRVSSegments::calculateCondorcet() {
  QRVSQuality quality = {.similarities = QRVDSymmMatrix<double>(size())};
  Tally all;
  for (long voter = 0; voter < size(); ++voter) {
    std::vector<Tally> tallies(voter + 1);
    std::vector<double> fieldValues;
    for (size_t field = 0; field < ivFields.size(); ++field) {
      const std::vector<Tally> fieldTallies = votesOfMembers(voter, field);
      // Votes and possible votes are added up separately and divided only at the end, so a field
      // counts by its weight and its possible votes, not as one share among equals.
      for (long i = 0; i <= voter; ++i) tallies[i].add(fieldTallies[i], ivFields[field].getWeight());
      Tally own;
      own.add(fieldTallies[voter], ivFields[field].getWeight());
      const bool hasNoValues = !ivFields[field].isContinuous() && getFrequencies(voter, field).empty();
      const double withoutVotes = hasNoValues ? 0 : 1;  // where nobody votes, nobody disagrees
      fieldValues.push_back(own.possible > 0 ? own.share() : withoutVotes);
      quality.isFinite &= own.isFinite();
    }
    for (long i = 0; i <= voter; ++i) quality.similarities.setElement(voter, i, tallies[i].share());
    quality.isFinite &= std::ranges::all_of(tallies, &Tally::isFinite);
    quality.segments.push_back({tallies[voter].share(), std::move(fieldValues)});
    // Only votes within a segment enter the overall value, and large segments count for more: 10
    // of 16 and 4 of 4 make 14 of 20, or 0.7, not the mean of the two shares.
    all.add(tallies[voter], 1);
  }
  quality.condorcetValue = all.share();
  quality.isFinite &= all.isFinite();
  return quality;
}

std::vector<double> QRVSSegments::calculateProbabilities(size_t field) {
  const QRVSActiveField &active = ivFields[field];
  const std::span<const long> frequencies = getFrequencies(0, field);
  // For a continuous field without outliers, buckets that take no part are left out of the total
  // as well. Otherwise they stay in it, although their own probability is 0.
  const bool withoutOutliers = active.isContinuous() && active.isWithoutOutliers();
  double all = 0;
  for (size_t row = 0; row < frequencies.size(); ++row)
    if (!withoutOutliers || active.getRows()[row].takesPart) all += frequencies[row];

  std::vector<double> probabilities(frequencies.size());
  for (size_t row = 0; row < frequencies.size() && all > 0; ++row) {
    if (frequencies[row] == 0 || !active.getRows()[row].takesPart) continue;
    const auto [votes, factor] = votesFor(field, getValue(0, field, row));
    // A category counts just its own records. For other fields similar values count in part, so
    // the probabilities can add up to more than 1: with weights of 1, values with 3 and 4 records
    // that are half alike get 5/7 and 5.5/7.
    probabilities[row] = (active.isCategorical() ? frequencies[row] : factor * votes[0]) / all;
  }
  return probabilities;
}
