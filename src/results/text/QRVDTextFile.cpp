// Whole text result files and buffers: what all kinds of results with partitions do around their own sections,
// and the choice of the kind for a file.
#include <sstream>

#include "QRVDClassificationResult.h"
#include "QRVDClusteringResult.h"
#include "QRVDDescrStatsQuantResult.h"
#include "QRVDMessages.h"
#include "QRVDPredictionResult.h"
#include "QRVDResultFile.h"
#include "QRVDTextStream.h"
#include "QRVMessages.h"

// ---- Reading ----------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::load(const QRVString &resultFile,
                                      std::unique_ptr<QRVDBasicDescrStatsResult> &result,
                                      QRV_ResultType &type) {
  if (resultFile.isEmpty()) return qrvRefuse(msg::noResultFileName);
  std::ifstream file(resultFile.c_str());
  if (!file) return qrvRefuse(msg::resultTextNotReadable, {resultFile});
  // This stream serves only to find the kind. The constructor below gets the name and not the
  // stream, so no read position has to be restored here.
  type = getResultType(file);

  // The constructors report through rc, so a negative code can come together with an object in
  // result. For a type of none of these kinds result is null and rc stays 0, so a caller has to
  // look at both.
  short rc = 0;
  if (qrvIsClassification(type))
    result = std::make_unique<QRVDClassificationResult>(rc, resultFile);
  else if (qrvIsClustering(type))
    result = std::make_unique<QRVDClusteringResult>(rc, resultFile);
  else if (qrvIsPrediction(type))
    result = std::make_unique<QRVDPredictionResult>(rc, resultFile);
  else if (qrvIsQuantileStatistics(type))
    result = std::make_unique<QRVDDescrStatsQuantResult>(rc, resultFile);
  else
    result.reset();
  return rc;
}

QRVDBasicDescrStatsResult::QRVDBasicDescrStatsResult(short &rc, const QRVString &resultFile) {
  ivInitialized = true;  // its fields will come from the file
  rc = updateResultFile(resultFile);
}

QRVDBasicDescrStatsResult::QRVDBasicDescrStatsResult(short &rc, const QRVString &resultFile,
                                                     std::ifstream &in)
    : QRVDBasicDescrStatsResult(rc, resultFile) {
  if (rc >= 0) in.open(resultFile.c_str());
}

short QRVDBasicDescrStatsResult::loadFile(const QRVString &resultFile) {
  std::ifstream file;
  if (const short rc = openAndLoad(resultFile, file); rc < 0) return rc;
  file.ignore();  // the end of the last line
  loadResultRest(file);
  // Only a failure is passed on: a return of 3 becomes 0, and -2 stays -2.
  return std::min<short>(0, loadEmbeddedData(file));
}

// The open is not asked about here: a failed one sets the failbit, which loadResults finds before
// it reads anything.
short QRVDBasicDescrStatsResult::openAndLoad(const QRVString &resultFile, std::ifstream &file) {
  file.open(resultFile.c_str());
  return loadStream(file, resultFile);
}

short QRVDBasicDescrStatsResult::loadStream(std::istream &in, const QRVString &resultFile) {
  if (const short rc = updateResultFile(resultFile); rc < 0) return rc;
  return loadResults(in);
}

short QRVDBasicDescrStatsResult::loadResults(std::istream &stream) {
  QRVDTextReader in(stream);
  in.require(stream.good());
  short rc = in.status(getResultFile());
  if (rc >= 0) rc = readText(in);
  // A negative code of readText goes out as it is, so that no second message follows. The state is
  // asked again even after a good code, since a reader that failed on the way just gives zeros and
  // empty texts.
  return rc < 0 ? rc : in.status(getResultFile());
}

// Moves the partitions out, so the section is used up afterwards. A refused one ends the loop, and
// those before it stay added.
short QRVDBasicDescrStatsResult::addPartitions(TextSection &section) {
  for (QRVDBasicPartition &partition : section.partitions)
    if (const short rc = addPartition(std::move(partition)); rc < 0) return rc;
  return 0;
}

short QRVDBasicDescrStatsResult::loadFromBuffer(std::string_view buffer) {
  std::istringstream stream{std::string(buffer)};
  QRVDTextReader in(stream);
  TextSection section;
  const short rc = loadResults(in, getVersionNumber(), section);
  return rc < 0 ? rc : addPartitions(section);
}

// ---- Writing ----------------------------------------------------------------------------------------------

short QRVDBasicDescrStatsResult::save(std::fstream &file) const {
  if (getResultFile().isEmpty()) return qrvRefuse(msg::noResultFileName);
  // The whole text is made in memory first, so that a failure of saveResultsV6 returns before the
  // file is opened.
  std::ostringstream text;
  text.precision(cvQRVFullPrecision);
  const short rc = saveResultsV6(text);
  if (rc < 0) return rc;
  // All is written here: when the caller closes the file, a broken pipe would end the process.
  const QRVDBrokenPipe isAFailure;
  qrvOpenResultFile(file, getResultFile());
  // The text is formatted already, so this precision counts only for what the caller goes on to
  // write; the file stays open after a success.
  file.precision(cvQRVFullPrecision);
  if (file << text.view() << std::flush) return rc;
  file.close();
  return qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
}

short QRVDBasicDescrStatsResult::save(bool withRest) const {
  if (withRest && hasUnreadSamples()) return qrvRefuse(msg::resultFileNotWritten, {getResultFile()});
  return replaceResultFile([&](std::iostream &text) {
    const short rc = saveResultsV6(text);
    if (rc >= 0 && withRest) {
      saveResultRest(text);
      saveEmbeddedData(text);
    }
    return rc;
  });
}

short QRVDBasicDescrStatsResult::replaceResultFile(const std::function<short(std::iostream &)> &write) const {
  if (getResultFile().isEmpty()) return qrvRefuse(msg::noResultFileName);
  std::stringstream text;
  text.precision(cvQRVFullPrecision);
  if (const short rc = write(text); rc < 0) return rc;
  // Reached only when write gave no negative code. The state of text is asked too, so that a
  // failure in memory which write did not report counts as an error as well.
  const short rc = qrvReplaceFile(getResultFile(), [&text](std::fstream &file) {
    return text && file << text.view() ? short{0} : short{QRV_ERROR};
  });
  return rc < 0 ? qrvRefuse(msg::resultFileNotWritten, {getResultFile()}) : rc;
}

short QRVDBasicDescrStatsResult::saveToBuffer(std::string &buffer) const {
  std::ostringstream text;
  text << '\n';
  QRVUXMLostream out(text);
  const short rc = saveResults(out);
  out.flushPendingStuff();
  // The buffer is set even when an error is returned, so a caller has to go by the code.
  buffer = text.str();
  return rc < 0 || !text ? short{QRV_ERROR} : 0;
}
