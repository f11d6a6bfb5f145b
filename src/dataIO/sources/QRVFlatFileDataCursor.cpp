/*
 * Opens a list of files together and gives them to the base class as one sequence of records. The
 * constructor only reads the description; open2 opens each file, skips its offset and, for a
 * counted cursor, measures the records before startPass. rewind2 uses the same open files again.
 * The readers in ivInputs work on the descriptors of the files in ivOpenFiles, so the two are
 * filled and emptied together.
 */
#include "QRVFlatFileDataCursor.h"

#include <sys/stat.h>

#include <algorithm>

#include "QRVDMessages.h"
#include "QRVMessages.h"

QRVFlatFileDataCursor::QRVFlatFileDataCursor(short &rc, QRVBuffer &in, const QRVString &name,
                                             QRV_CursorType type, const char *dataFile, long offsetAdd,
                                             const char *tempDir)
    : QRVFilePipeDataCursor(name, type), ivTempDir(tempDir ? tempDir : "") {
  rc = readParameters(in, dataFile, offsetAdd);
  if (rc < 0) ivFileNames.clear();  // so that it cannot be opened
}

short QRVFlatFileDataCursor::readParameters(QRVBuffer &in, const char *dataFile, long offsetAdd) {
  if (in.checkOptionalToken("file-offset")) {
    const std::optional<long> offset = in.readInteger();
    if (!offset) return QRV_ERROR;
    // With file-offset 1 and an offsetAdd of 20, 21 lines are skipped in each file.
    if (__builtin_add_overflow(*offset, offsetAdd, &ivFileOffset))
      return qrvRefuse(msg::tooFewLinesToSkip, {ivName, *offset});
  }
  if (in.checkOptionalToken("max-nb-records")) {
    const std::optional<long> maximum = in.readInteger();
    if (!maximum) return QRV_ERROR;
    setMaxNbRecords(*maximum);
  }

  const std::optional<long> nbFiles = in.readIntegerAfter("datafiles");
  if (!nbFiles) return QRV_ERROR;
  if (*nbFiles < 1) return qrvRefuse(msg::fileCountNotValid, {*nbFiles});
  for (long i = 0; i < *nbFiles; ++i) {
    const std::optional<QRVString> fileName = in.getLine();
    if (!fileName) return QRV_ERROR;
    // The line is read even when dataFile replaces it, since readCommonParameters has to find the
    // text that follows the names.
    ivFileNames.emplace_back(dataFile ? dataFile : fileName->c_str());
  }
  return readCommonParameters(in);
}

// ---- Passes -----------------------------------------------------------------------------------------------

short QRVFlatFileDataCursor::open2() {
  close2();
  ivState = FAILED;  // until all files are open
  if (ivFileNames.empty()) return QRV_ERROR;
  for (std::string &name : ivFileNames)
    if (openFile(name) < 0) return QRV_ERROR;
  if (getCursorType() == QRV_CURSOR_COUNTED && measure() < 0) return QRV_ERROR;
  return startPass();
}

short QRVFlatFileDataCursor::rewind2() {
  for (Input &input : ivInputs)
    if (restart(input) < 0) return QRV_ERROR;
  return startPass();
}

void QRVFlatFileDataCursor::close2() {
  ivInputs.clear();
  ivOpenFiles.clear();
}

// ---- Files ------------------------------------------------------------------------------------------------

short QRVFlatFileDataCursor::openFile(std::string &name) {
  struct stat status;
  // On Linux, fopen for reading accepts a directory and only the read fails, so a directory is
  // refused here.
  if (stat(name.c_str(), &status) != 0 || S_ISDIR(status.st_mode))
    return fail(msg::dataFileNotOpened, {name});
  if (S_ISFIFO(status.st_mode) && ivHasMultiplePasses && copyPipe(name) < 0) return QRV_ERROR;

  FILE *file = ivOpenFiles.emplace_back(std::fopen(name.c_str(), "rbe")).get();
  if (!file) return fail(msg::dataFileNotOpened, {name});
  // The reader reads from the descriptor itself, so nothing may be read through the FILE, whose
  // buffer would swallow bytes.
  ivInputs.push_back({name, QRVRecordReader(fileno(file))});
  return skipOffset(ivInputs.back());
}

// The name becomes that of the copy.
short QRVFlatFileDataCursor::copyPipe(std::string &name) {
  QRVMsg::trace(QRV_DATA_ACCESS, 1, msg::traceText, {"in open2() multiple passes"});
  if (ivTempDir.empty()) QRVMsg::exception(QRV_INFORMATION, QRV_DATA_ACCESS, msg::noWorkingDirectory);
  QRVUTempFile copy(ivTempDir, "QRV");
  if (!copy) return fail(msg::temporaryFileNotCreated, {});
  const QRVUFilePtr pipe(std::fopen(name.c_str(), "rbe"));
  if (!pipe) return fail(msg::dataFileNotOpened, {name});

  char chunk[4096];
  while (const size_t size = std::fread(chunk, 1, sizeof chunk, pipe.get()))
    if (std::fwrite(chunk, 1, size, copy.stream()) != size)
      return failWithErrno(msg::inputCopyNotWritten, copy.path());
  if (std::ferror(pipe.get())) return failWithErrno(msg::inputFileNotRead, name);
  // Buffered bytes may be written only now, so the close can fail as a write does.
  if (!copy.close()) return failWithErrno(msg::inputCopyNotWritten, copy.path());
  // close2 leaves ivCopies alone: a later open finds a regular file under the new name and copies
  // nothing again.
  name = ivCopies.emplace_back(std::move(copy)).path();
  return 0;
}

short QRVFlatFileDataCursor::skipOffset(Input &input) {
  // The reader has to be at the start of its file. A line counts as skipped only with its line
  // end.
  const QRVRecordReader::Result result = input.reader.skipLines(ivFileOffset);
  if (result == QRVRecordReader::FAILED) return failWithErrno(msg::inputFileNotRead, input.name);
  return result == QRVRecordReader::END ? fail(msg::tooFewLinesToSkip, {input.name, ivFileOffset}) : 0;
}

short QRVFlatFileDataCursor::restart(Input &input) {
  return input.reader.rewind() ? skipOffset(input) : fail(msg::dataFileNotRewound, {input.name});
}

// Counts the records of all files. When one of them is a pipe, the size stays unknown.
short QRVFlatFileDataCursor::measure() {
  ivInputSize = -1;
  long size = 0;
  for (Input &input : ivInputs) {
    if (!input.reader.hasSize()) return 0;
    const std::optional<long> count = countRecords(input.reader);
    // Counting lines uses up the reader, so it goes back to the start and past the offset for the
    // first pass.
    if (!count || !input.reader.rewind()) return fail(msg::fileSizeUnknown, {input.name});
    if (skipOffset(input) < 0) return QRV_ERROR;
    size += *count;
  }
  // A negative maximum sets no limit. Files of 60 and 70 records give 130, or 100 with a maximum
  // of 100.
  ivInputSize = getMaxNbRecords() < 0 ? size : std::min(size, getMaxNbRecords());
  return 0;
}
