// The segments, which become the clusters, and their votes.
//
// Every member of a segment votes on a record, field by field: its vote is how alike the two values are, from
// 0 to 1. The votes of all members together say how well the record fits into the segment. Asking each member
// would take too long, so the votes for each value of a field are kept, and grow with each member.
//
// They lie in rows with one column for each segment:
//
//                       segment  0    1    2
//   field JOB   members          5    3    2
//               votes for clerk  0    3    0
//               votes for nurse  5    0    0
//               votes for smith  0    0    2
//
// So the scores of a record for all segments are sums of a few whole rows, and the length of a row is all
// that the inner loop depends on. Of a continuous field, a row holds the members in one bucket of the
// histogram, and the votes for a number are sums over the buckets near it.
#pragma once

#include <span>

#include "QRVDBasicPartition.h"
#include "QRVDMatrix.h"
#include "QRVSActiveField.h"

// How good segments are. The Condorcet value is the part of all possible votes that the members of a segment
// give each other: 1 when they are all the same.
struct QRVSQuality {
  struct Segment {
    double condorcetValue = 0;
    std::vector<double> fieldCondorcetValues = {};  // of the active fields
  };
  double condorcetValue = 0;
  std::vector<Segment> segments = {};
  QRVDSymmMatrix<double> similarities{0};  // the same for two segments: the members of the later one vote
  // Not when weights or scales have led beyond all numbers; nothing can be trusted then.
  bool isFinite = true;
};

class QRVSSegments {
public:
  // Empty segments for the fields of a result, some of which are active. Both outlive the segments.
  QRVSSegments(const QRVDResult &fields, const std::vector<QRVSActiveField> &activeFields, long count = 0);

  long size() const { return std::ssize(ivSegments); }
  std::vector<long> getNbMembers() const;  // by segment
  // Members are described by the statistics of all fields, in the order of the result.
  const QRVDBasicPartition &operator[](long segment) const { return ivSegments[segment]; }

  void open();         // one more segment, without members
  long removeEmpty();  // returns how many there were; later segments move up

  // ---- The current record ---------------------------------------------------------------------------------
  using Record = std::vector<QRVSActiveField::Value>;  // by active field
  void addMember(long segment, const Record &record);
  // A score for each segment. It is positive when more than the threshold's part of the members' votes are
  // for the record. Valid until the next call.
  std::span<const double> score(const Record &record, double threshold);

  // ---- Votes among members --------------------------------------------------------------------------------
  QRVSQuality calculateCondorcet();

  // Makes the whole data members of segment 0, as the statistics of the fields describe it. Negative when the build is
  // to stop.
  short addAllRecords();
  // After that: the part of all records that are like each value of a field, 0 for a value that nobody has.
  std::vector<double> calculateProbabilities(size_t field);

private:
  // The votes for a value: a row, times a factor.
  struct Votes {
    const double *row;
    double factor;
  };
  // What one field says about a record.
  struct Ballot {
    Votes votes;
    const double *members;
    double weight;
  };
  // Votes out of all that could have been given.
  struct Tally {
    double votes = 0, possible = 0;
    void add(const Tally &other, double weight) {
      votes += weight * other.votes;
      possible += weight * other.possible;
    }
    double share() const { return possible != 0 ? votes / possible : 0; }
    bool isFinite() const {
      return std::isfinite(votes) && std::isfinite(possible) && std::isfinite(share());
    }
  };
  struct FieldRows {
    size_t members, votes;  // the first of each
    size_t points;          // of continuous fields: the votes of those buckets that count as one number
    size_t sum;             // of continuous fields: the votes for the number that was asked for last
  };

  double *rowAt(size_t row) { return &ivRows[row * ivRowLength]; }
  void setRowLength(size_t length);

  void addMembers(long segment, size_t field, long row, long count);
  std::span<const long> getFrequencies(long segment, size_t field) const;
  const QRVContinuousStatistics &getHistogram(long segment, size_t field) const;  // of a continuous field
  QRVSActiveField::Value getValue(long segment, size_t field, long row) const;

  Votes votesFor(size_t field, const QRVSActiveField::Value &value);
  const double *votesForNumber(size_t field, const QRVSActiveField::Value &value);
  void addOpenBuckets(size_t field, const QRVSActiveField::Value &value, double *votes);
  void addPoints(size_t field, const QRVSActiveField::Value &value, double *votes);
  std::vector<Tally> votesOfMembers(long segment, size_t field);

  const QRVDResult &ivResult;
  const std::vector<QRVSActiveField> &ivFields;

  QRVDBasicPartition ivEmptySegment;
  std::vector<QRVDBasicPartition> ivSegments;

  std::vector<FieldRows> ivFieldRows;
  size_t ivNbRows = 0, ivRowLength = 0;
  std::vector<double> ivRows;     // one after the other
  std::vector<double> ivScores;   // of the current record
  std::vector<Ballot> ivBallots;  // room for each field
  std::vector<int> ivPlaces;      // room for the limits of one field, as places in its table of integrals
};
