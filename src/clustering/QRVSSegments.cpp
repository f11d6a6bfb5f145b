#include "QRVSSegments.h"

#include <algorithm>

namespace {

constexpr size_t cvStep = 8;  // rows grow by so many columns, and so many are added up at once

// Adds up value(term, column) over all terms, for each column.
template <class Term, class Value>
void sumRows(const std::vector<Term> &terms, std::span<double> sums, Value value) {
  for (size_t first = 0; first < sums.size(); first += cvStep) {
    double sum[cvStep] = {};
    for (const Term &term : terms)
      for (size_t i = 0; i < cvStep; ++i) sum[i] += value(term, first + i);
    std::ranges::copy(sum, &sums[first]);
  }
}

}  // namespace

QRVSSegments::QRVSSegments(const QRVDResult &fields, const std::vector<QRVSActiveField> &activeFields,
                           long count)
    : ivResult(fields), ivFields(activeFields), ivEmptySegment({}, fields) {
  ivNbDiscreteFields =
      std::ranges::count_if(ivFields, [](const auto &field) { return !field.isContinuous(); });
  for (const QRVSActiveField &field : ivFields) {
    const size_t members = ivNbRows, votes = members + 1, sum = votes + field.getRows().size();
    ivFieldRows.push_back({members, votes, sum});
    ivNbRows = sum + field.isContinuous();
  }
  setRowLength(cvStep);
  while (size() < count) open();
}

// ---- Rows -------------------------------------------------------------------------------------------------

void QRVSSegments::setRowLength(size_t length) {
  std::vector<double> rows(ivNbRows * length);
  for (size_t row = 0; row < ivNbRows && !ivRows.empty(); ++row)
    std::copy_n(rowAt(row), ivRowLength, &rows[row * length]);
  ivRows = std::move(rows);
  ivRowLength = length;
  ivScores.resize(length);
}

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
    for (size_t i = 0; i < kept.size(); ++i) columns[i] = columns[kept[i]];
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

void QRVSSegments::addMembers(long segment, size_t field, long row, long count) {
  const FieldRows &rows = ivFieldRows[field];
  rowAt(rows.members)[segment] += count * ivFields[field].getRows()[row].weight;
  ivFields[field].forEachVote(
      row, [&](long other, double votes) { rowAt(rows.votes + other)[segment] += count * votes; });
}

void QRVSSegments::addMember(long segment, const Record &record) {
  ivSegments[segment].updateStatistics(ivResult);
  for (size_t field = 0; field < record.size(); ++field)
    if (record[field].row >= 0) addMembers(segment, field, record[field].row, 1);
}

void QRVSSegments::addAllRecords() {
  auto &[name, discrete, continuous] = ivSegments[0];
  for (size_t i = 0; i < discrete.size(); ++i)
    discrete[i] = *ivResult.getDiscreteFields()[i].field->getDiscrStatistics();
  for (size_t i = 0; i < continuous.size(); ++i)
    continuous[i] = *ivResult.getContinuousFields()[i].field->getContStatistics();

  for (size_t field = 0; field < ivFields.size(); ++field) {
    const std::span<const long> frequencies = getFrequencies(0, field);
    for (size_t row = 0; row < frequencies.size(); ++row)
      if (ivFields[field].getRows()[row].takesPart) addMembers(0, field, row, frequencies[row]);
  }
}

std::span<const long> QRVSSegments::getFrequencies(long segment, size_t field) const {
  if (field < ivNbDiscreteFields) return ivSegments[segment].discreteStatistics[field].frequencies;
  return getHistogram(segment, field).getFrequencies();
}

const QRVContinuousStatistics &QRVSSegments::getHistogram(long segment, size_t field) const {
  return ivSegments[segment].continuousStatistics[field - ivNbDiscreteFields];
}

// ---- Votes ------------------------------------------------------------------------------------------------

// The row with the votes for a value.
QRVSSegments::Votes QRVSSegments::votesFor(size_t field, const QRVSActiveField::Value &value) {
  const QRVSActiveField &active = ivFields[field];
  const FieldRows &rows = ivFieldRows[field];
  if (!active.isContinuous()) return {rowAt(rows.votes + value.row), value.rootWeight};

  // Each bucket votes with its members that lie near the number.
  ivBuckets.clear();
  const std::vector<double> &limits = active.getLimits();
  double below = active.similarityUpTo(limits[0] - value.number);
  for (size_t bucket = 1; bucket < limits.size(); ++bucket) {
    const double upTo = active.similarityUpTo(limits[bucket] - value.number);
    if (upTo > below) ivBuckets.push_back({rowAt(rows.votes + bucket), value.rootWeight * (upTo - below)});
    below = upTo;
  }
  double *votes = rowAt(rows.sum);
  sumRows(ivBuckets, {votes, ivRowLength},
          [](const Votes &bucket, size_t column) { return bucket.factor * bucket.row[column]; });
  if (active.getRows().front().takesPart || active.getRows().back().takesPart)
    addOpenBuckets(field, value, votes);

  // The look-ups are not exact, but there are never more votes than members.
  const double *members = rowAt(rows.members);
  for (size_t i = 0; i < ivRowLength; ++i) votes[i] = std::min(votes[i], members[i]);
  return {votes, 1};
}

// The open buckets of a segment end at the extremes of its members.
void QRVSSegments::addOpenBuckets(size_t field, const QRVSActiveField::Value &value, double *votes) {
  const QRVSActiveField &active = ivFields[field];
  const std::vector<double> &limits = active.getLimits();
  const double *lowest = rowAt(ivFieldRows[field].votes), *highest = lowest + limits.size() * ivRowLength;
  const double upToLowest = active.similarityUpTo(limits.front() - value.number);
  const double upToHighest = active.similarityUpTo(limits.back() - value.number);
  for (long segment = 0; segment < size(); ++segment) {
    if (lowest[segment] == 0 && highest[segment] == 0) continue;
    const QRVContinuousStatistics &members = getHistogram(segment, field);
    const double below = upToLowest - active.similarityUpTo(members.getMinimum() - value.number);
    const double above = active.similarityUpTo(members.getMaximum() - value.number) - upToHighest;
    votes[segment] += value.rootWeight * (lowest[segment] * below + highest[segment] * above);
  }
}

std::span<const double> QRVSSegments::score(const Record &record, double threshold) {
  ivBallots.clear();
  for (size_t field = 0; field < record.size(); ++field)
    if (record[field].row >= 0)
      ivBallots.push_back(
          {votesFor(field, record[field]), rowAt(ivFieldRows[field].members), ivFields[field].getWeight()});
  sumRows(ivBallots, ivScores, [threshold](const Ballot &field, size_t column) {
    return field.weight * (field.votes.factor * field.votes.row[column] - threshold * field.members[column]);
  });
  return {ivScores.data(), ivSegments.size()};
}

// ---- Votes among members ----------------------------------------------------------------------------------

// What the members in a row vote with: their value, or in a bucket its mean.
QRVSActiveField::Value QRVSSegments::getValue(long segment, size_t field, long row) const {
  const QRVSActiveField &active = ivFields[field];
  if (!active.isContinuous()) return {row, 0, active.getRows()[row].rootWeight};
  const QRVContinuousStatistics &members = getHistogram(segment, field);
  return active.getValueOfNumber(members.getValuesSums()[row] / members.getFrequencies()[row]);
}

// The members of one segment vote on each segment up to their own.
std::vector<QRVSSegments::Tally> QRVSSegments::votesOfMembers(long segment, size_t field) {
  std::vector<Tally> tallies(segment + 1);
  const std::span<const long> frequencies = getFrequencies(segment, field);
  const double *members = rowAt(ivFieldRows[field].members);
  for (size_t row = 0; row < frequencies.size(); ++row) {
    if (frequencies[row] == 0 || !ivFields[field].getRows()[row].takesPart) continue;
    const auto [votes, factor] = votesFor(field, getValue(segment, field, row));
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
      for (long i = 0; i <= voter; ++i) tallies[i].add(fieldTallies[i], ivFields[field].getWeight());
      const bool hasNoValues = field < ivNbDiscreteFields && getFrequencies(voter, field).empty();
      fieldValues.push_back(fieldTallies[voter].share(hasNoValues ? 0 : 1));
    }
    for (long i = 0; i <= voter; ++i) quality.similarities.setElement(voter, i, tallies[i].share(0));
    quality.segments.push_back({tallies[voter].share(0), std::move(fieldValues)});
    all.add(tallies[voter], 1);
  }
  quality.condorcetValue = all.share(0);
  return quality;
}

std::vector<double> QRVSSegments::calculateProbabilities(size_t field) {
  const QRVSActiveField &active = ivFields[field];
  const std::span<const long> frequencies = getFrequencies(0, field);
  const bool withoutOutliers = active.isContinuous() && active.isWithoutOutliers();
  double all = 0;
  for (size_t row = 0; row < frequencies.size(); ++row)
    if (!withoutOutliers || active.getRows()[row].takesPart) all += frequencies[row];

  std::vector<double> probabilities(frequencies.size());
  for (size_t row = 0; row < frequencies.size() && all > 0; ++row) {
    if (frequencies[row] == 0 || !active.getRows()[row].takesPart) continue;
    const auto [votes, factor] = votesFor(field, getValue(0, field, row));
    probabilities[row] = (active.isCategorical() ? frequencies[row] : factor * votes[0]) / all;
  }
  return probabilities;
}
