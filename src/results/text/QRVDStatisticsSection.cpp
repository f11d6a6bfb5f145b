// The statistics section, with which the text form of every result with partitions begins:
//
//   SEGMENTS           the name of the model
//   2 2                the partitions and one more for all records; the fields
//   0.75               the score of the result
//   1 0                how many continuous fields have a usage, and these
//   1 -1               the same for the discrete ones
//   young              the name of each partition
//   10 8               the records: all, and those of each partition
//   COLOR              each discrete field: name,
//   0                  type,
//   2                  values,
//   red
//   blue
//   0                  descriptions of the values,
//   10 0 6 3           statistics (QRVDStatisticsText.h)
//   8 0 6 1
//   HOUR               each continuous field: name,
//   1                  type,
//   ...                statistics
//   0                  from version 6 on: the outlier treatment
//   -1                 the line ends in the text of the task, which follows; -1 without one
//
// Version 1 ends with the last field.
#include <algorithm>
#include <set>

#include "QRVCategoricalField.h"
#include "QRVDBasicDescrStatsResult.h"
#include "QRVDMessages.h"
#include "QRVDStatisticsText.h"
#include "QRVMessages.h"

using QRVDStatisticsText::Version;

namespace {

// Used for writing and for reading; if the two differed, the outlier treatment would be taken for
// the line count of the task, or the reverse.
constexpr double cvFirstWithOutlierTreatment = 6.0;

}  // namespace

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::saveResultsV6(std::ostream &stream, double score) const {
  QRVDTextWriter out(stream);
  writeStatistics(out, score, getVersionNumber());
  return out.status();
}

void QRVDBasicDescrStatsResult::writeStatistics(QRVDTextWriter &out, double score, double version) const {
  if (out.status() < 0) return;
  // Checked before the first output, so incomplete statistics leave no half section in the stream.
  if (!basicStatsComplete(true)) return out.failAfterMessage();
  out.line(getName());
  // The group of all records is counted but has no name: 1 partition gives 2 here and one name
  // line below.
  out << ivPartitions.size() + 1 << ' ' << ivDiscreteFields.size() + ivContinuousFields.size() << '\n';
  out << score << '\n';
  const auto writeUsages = [&out](const auto &fields) {
    out << fields.size();
    for (const auto &[field, usage] : fields) out << ' ' << usage;
    out << '\n';
  };
  // Usages are written with the continuous fields first, the statistics with the discrete fields
  // first. The reader collects the usages by kind, so the two orders need not agree, but this one
  // must stay.
  writeUsages(ivContinuousFields);
  writeUsages(ivDiscreteFields);

  // The total stands at index 0 and partition i at i + 1, as the reader expects.
  std::vector<long> records = {getTotalFrequency()};
  for (const auto &partition : ivPartitions) {
    out.line(partition->name);
    records.push_back(partition->getFrequency());
  }
  QRVDStatisticsText::saveFrequencies(out.stream(), records);
  out << '\n';
  writeFieldStatistics(out);

  if (version >= cvFirstWithOutlierTreatment) out << ivOutlierTreatment << '\n';
  const QRVString &task = getMiningSettings();
  if (task.isEmpty())
    out << "-1\n";
  else
    out << std::ranges::count(task.view(), '\n') << '\n' << task << '\n';
}

void QRVDBasicDescrStatsResult::writeFieldStatistics(QRVDTextWriter &out) const {
  for (size_t i = 0; i < ivDiscreteFields.size(); ++i) {
    const QRVField &field = *ivDiscreteFields[i].field;
    const std::vector<QRVString> values = field.getAllStringValues();
    out.line(field.getName());
    out << field.getFieldType() << '\n';
    out.countedLines(values);
    out.countedLines(field.getAllDescriptionsOnly());
    // All records come first, then the partitions in the order of their names in the head; the
    // reader assigns the groups by this order alone.
    std::vector statistics = {field.getDiscrStatistics()};
    for (const auto &partition : ivPartitions) statistics.push_back(&partition->discreteStatistics[i]);
    QRVDStatisticsText::saveDiscrField(out.stream(), std::ssize(values), statistics);
  }
  for (size_t i = 0; i < ivContinuousFields.size(); ++i) {
    const QRVNumericField &field = *ivContinuousFields[i].field;
    out.line(field.getName());
    out << field.getFieldType() << '\n';
    // The layout is written once, from the statistics of all records, and holds for the partitions
    // too.
    QRVDStatisticsText::saveLayout(out.stream(), field.getContStatistics()->getLayout());
    std::vector statistics = {field.getContStatistics()};
    for (const auto &partition : ivPartitions) statistics.push_back(&partition->continuousStatistics[i]);
    // The number of buckets is also taken from all records, so each group writes equally many
    // numbers.
    QRVDStatisticsText::saveContField(out.stream(), statistics[0]->getNbBuckets(), statistics);
  }
}

// ---- Reading ----------------------------------------------------------------------------------------------

class QRVDBasicDescrStatsResult::SectionReader {
public:
  // Reads one section: the head gives usages, names and record counts, which the fields then use,
  // and the tail follows. Field definitions and overall statistics go into the result, the
  // statistics of the partitions into the section. The reader keeps references to both and to the
  // text, so it must not outlive the call that creates it.
  SectionReader(QRVDBasicDescrStatsResult &result, QRVDTextReader &in, Version version, TextSection &section)
      : ivResult(result), ivIn(in), ivVersion(version), ivSection(section) {}

  short read(bool withOutlierTreatment) {
    ivResult.resetMembers();
    ivResult.ivInitialized = true;
    const long nbFields = readHead();
    // There are two ways to stop. A negative rc has its message already and is returned at once; a
    // failed reader ends the loop and is reported through status() below.
    for (long i = 0; i < nbFields && !ivIn.hasFailed(); ++i)
      if (const short rc = readField(); rc < 0) return rc;
    if (ivVersion == Version::CURRENT) readTail(withOutlierTreatment);
    // A stream that has reached its end is no longer good. A text that breaks off right after a
    // number is thus refused, although the number itself could be read.
    ivIn.require(ivIn.stream().good());
    return ivIn.status(ivResult.getResultFile());
  }

private:
  // The places at which an unreadable text is reported with a number. The message shows these, so they never
  // change.
  enum Check { CATEGORIES = 480, NUMBERS = 537, THEIR_FREQUENCIES = 580, LAYOUT = 660, TOTALS = 693 };
  // For version 1 an unreadable text gets no number; it is left to the status at the end of read.
  bool failsCheck() const { return ivIn.hasFailed() && ivVersion == Version::CURRENT; }
  short refuse(Check check) const { return exceptionRead(ivResult.getResultFile(), check); }

  // Returns the number of fields.
  long readHead() {
    ivIn.stream().ignore();  // the end of the line before the section
    ivResult.updateName(ivIn.line());
    // The declarators are evaluated from left to right, so the groups are read before the fields.
    const long nbGroups = ivIn.count(), nbFields = ivIn.count();
    // Group 0 holds all records, and ivRecords[0] is used for each field, so there must be at
    // least one group.
    ivIn.require(nbGroups > 0);
    // Replaces the section as a whole, including partitions that it held before.
    ivSection = {.score = ivIn.real()};
    for (std::vector<QRV_FieldUsage> *usages : {&ivContinuousUsages, &ivDiscreteUsages})
      for (long n = ivIn.count(); n > 0 && !ivIn.hasFailed(); --n)
        usages->push_back(ivIn.code<QRV_FieldUsage>());
    ivIn.endLine();
    // Starts at 1 because the first group has no name. With 3 groups two names are read, but three
    // record counts.
    for (long i = 1; i < nbGroups && !ivIn.hasFailed(); ++i) ivSection.partitions.emplace_back(ivIn.line());
    ivRecords = ivIn.integers(nbGroups);
    return nbFields;
  }

  short readField() {
    ivIn.endLine();
    const QRVString name = ivIn.line();
    const auto type = ivIn.code<QRV_FieldType>();
    // Returns 0 although nothing was added: the failure is kept in the reader, and the caller
    // looks there.
    if (ivIn.hasFailed()) return 0;
    // Fields are found by name, for example in the tests, so a second one with the same name would
    // be ambiguous.
    if (!ivNames.insert(name).second) return qrvRefuse(msg::fieldGivenTwice, {name});
    // The continuous type is handled before the general numeric case; what remains there are
    // numeric fields with a list of values, which are read like categories.
    if (type == QRV_CONTINUOUS) return readContinuous(addField<QRVNumericField>(name, type));
    if (qrvIsNumeric(type)) {
      QRVNumericField &field = addField<QRVNumericField>(name, type);
      const std::vector<double> values = ivIn.reals(ivIn.count());
      if (failsCheck()) return refuse(NUMBERS);
      // The values must be known to the field before its statistics, which count by the position
      // of the value.
      field.setValueRange(values);
      return readDiscrete(field, std::ssize(values), THEIR_FREQUENCIES);
    }
    if (type == QRV_CATEGORICAL || type == QRV_BINARY) {
      QRVCategoricalField &field = addField<QRVCategoricalField>(name, type);
      const std::vector<QRVString> values = ivIn.countedLines();
      field.setValueRange(values);
      return readDiscrete(field, std::ssize(values), CATEGORIES);
    }
    return qrvRefuse(msg::unknownFieldType, {static_cast<long>(type)});
  }

  // Creates a field, hands it to the result and gives it the usage from the head. The cast back is
  // valid because the object was created as this very type.
  template <class Field>
  Field &addField(const QRVString &name, QRV_FieldType type) {
    const bool isContinuous = type == QRV_CONTINUOUS;
    const std::vector<QRV_FieldUsage> &usages = isContinuous ? ivContinuousUsages : ivDiscreteUsages;
    // The number of fields of the same kind so far is the index of the new one, so the third
    // discrete field gets the third discrete usage, whatever continuous fields lie between. It has
    // to be taken before the field is added. If the head has too few usages, the field becomes
    // active.
    const size_t place = isContinuous ? ivResult.ivContinuousFields.size() : ivResult.ivDiscreteFields.size();
    const QRV_FieldUsage usage = place < usages.size() ? usages[place] : QRV_ACTIVE;
    return static_cast<Field &>(ivResult.addOwnedField(std::make_unique<Field>(name, type), usage));
  }

  short readDiscrete(QRVField &field, long nbValues, Check check) {
    field.setDescriptions(ivIn.countedLines());
    QRVDStatisticsText::Reader reader(ivIn, ivVersion, field.getName());
    QRVDiscreteStatistics all;
    short rc = reader.readDiscrete(nbValues, ivRecords[0], all);
    if (failsCheck()) return refuse(check);
    // If the field rejects the statistics of all records, those of the partitions are not read any
    // more.
    if (rc >= 0) rc = field.setStatistics(all);
    // Each discrete field appends one entry to each partition, so the index in discreteStatistics
    // equals the index of the field in the result. Skipping an entry would shift all later fields.
    for (size_t i = 0; i < ivSection.partitions.size() && rc >= 0 && !ivIn.hasFailed(); ++i)
      rc = reader.readDiscrete(nbValues, ivRecords[i + 1],
                               ivSection.partitions[i].discreteStatistics.emplace_back());
    return rc;
  }

  short readContinuous(QRVNumericField &field) {
    // One reader serves all groups of the field, because it keeps the layout that the text gives
    // only once.
    QRVDStatisticsText::Reader reader(ivIn, ivVersion, field.getName());
    reader.readLayout();
    if (failsCheck()) return refuse(LAYOUT);
    reader.readTotals(ivRecords[0]);
    if (failsCheck()) return refuse(TOTALS);
    QRVContinuousStatistics all;
    short rc = reader.readBuckets(all);
    field.setStatistics(all);
    for (size_t i = 0; i < ivSection.partitions.size() && rc >= 0 && !ivIn.hasFailed(); ++i) {
      // Totals and buckets have to alternate: readBuckets builds the statistics from the totals
      // read last.
      reader.readTotals(ivRecords[i + 1]);
      rc = reader.readBuckets(ivSection.partitions[i].continuousStatistics.emplace_back());
    }
    return rc;
  }

  void readTail(bool withOutlierTreatment) {
    if (withOutlierTreatment) {
      const auto treatment = ivIn.code<QRV_OutlierTreatment>();
      // The code comes from the text as a number and may lie outside the enumeration, so the range
      // is checked before the result or a field gets it.
      ivIn.require(treatment >= QRV_AS_IS && treatment <= QRV_AS_EXTREME);
      if (ivIn.hasFailed()) return;
      ivResult.ivOutlierTreatment = treatment;
      // Discrete fields have no outlier treatment and are passed over.
      for (const std::unique_ptr<QRVField> &field : ivResult.ivOwnedFields)
        if (field->getFieldType() == QRV_CONTINUOUS)
          static_cast<QRVNumericField &>(*field).setOutlierTreatment(treatment);
    }
    // Without a task the settings become an empty text, for which writeStatistics puts out -1
    // again.
    if (!ivIn.hasFailed()) ivResult.ivMiningSettings.tell(ivIn.words().getText().value_or(""));
  }

  QRVDBasicDescrStatsResult &ivResult;
  QRVDTextReader &ivIn;
  const Version ivVersion;
  TextSection &ivSection;

  std::vector<QRV_FieldUsage> ivContinuousUsages, ivDiscreteUsages;
  std::vector<long> ivRecords;  // all, then by partition
  std::set<QRVString> ivNames;  // of the fields so far
};

short QRVDBasicDescrStatsResult::loadResults(QRVDTextReader &in, double version, TextSection &section) {
  // The version number decides only about the line with the outlier treatment; a text of version 5
  // is otherwise read in the same format.
  return SectionReader(*this, in, Version::CURRENT, section).read(version >= cvFirstWithOutlierTreatment);
}

short QRVDBasicDescrStatsResult::loadResultsV1(QRVDTextReader &in, TextSection &section) {
  // The position in this list is the result of checkTokens, and the return below depends on it: 0
  // stands for 1.0 and 1 for 1.1.
  static constexpr const char *versions[] = {"1.0", "1.1"};
  const std::optional<size_t> version = in.words().checkTokens(versions);
  if (!version) return QRV_ERROR;
  beginText();  // no common header has done it
  return SectionReader(*this, in, *version == 1 ? Version::V1_1 : Version::V1_0, section).read(false);
}

short QRVDBasicDescrStatsResult::exceptionRead(const QRVString &fileName, long check) {
  // The number follows the file name, as in "result.txt  (480)".
  const QRVString place = fileName + "  (" + QRVString::fromInt(check) + ")";
  return qrvRefuse(msg::resultTextNotReadable, {place});
}
