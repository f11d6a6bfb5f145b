// Files, as every layer uses them. Paths are std::string, in the bytes that the system knows them by.
#pragma once

#include <cstdint>
#include <cstdio>
#include <iosfwd>
#include <memory>
#include <string>

#include "export.h"

struct QRVUFileClose {
  void operator()(FILE *file) const { std::fclose(file); }
};
using QRVUFilePtr = std::unique_ptr<FILE, QRVUFileClose>;

class QRV_EXPORT QRVUFile {
public:
  // ---- Temporary files (QRVUTempFile.cpp). QRVUTempFile owns one; these are for files without an owner. ---
  // TMPDIR when that is a directory, else the system's; ends with "/".
  static std::string getTempDirectory();
  // Makes an empty file that only the server's account can read, and returns its path: the directory, the
  // prefix, six characters of chance, "." and the host id. An empty directory stands for the temporary one.
  // Empty, with errno set, when the file cannot be made.
  static std::string newTempDirFileName(const std::string &directory, const std::string &prefix);
  static std::string newTempFileName(const std::string &prefix) { return newTempDirFileName("", prefix); }
  // Has the file removed when the process ends normally and, with the trigger, when a signal ends it. With
  // the environment variable QRV_DEBUG set no file is removed.
  static void onTriggerRemove(const std::string &path, bool trigger);
  static void atexitRemove(const std::string &path) { onTriggerRemove(path, false); }
  // What those ends do: removes the files, newest first. Safe in a signal handler.
  static void removeRegisteredFiles(bool onlyTriggered);

  // ---- Files of fixed-size records. A failure is kept in QRVUError, for the caller to raise. --------------
  static QRVUFilePtr fopenFixRec(const std::string &path, const char *mode);  // null after a failure
  static short fcloseFixRec(QRVUFilePtr file);                                // 0 or -2, as the next two
  static short fflushFixRec(FILE *file);
  static short rewindFixRec(FILE *file);
  // Return the number of records moved; fewer than asked for are a failure, also at the end of the file.
  static std::size_t fwriteFixRecN(const void *source, std::size_t recordSize, std::size_t count, FILE *file);
  static std::size_t freadFixRecN(void *target, std::size_t recordSize, std::size_t count, FILE *file);
  // Return fseek's result.
  static int fseekFixRec(FILE *file, std::size_t recordSize, long record, int whence);
  static int tfseekfixrec(FILE *file, long offset, int whence) { return std::fseek(file, offset, whence); }
  // The whole records in the file, which is rewound; -1 when it has no size.
  static long countRecordsFixRec(FILE *file, std::size_t recordSize);

  // ---- Lines, counted from 0 ------------------------------------------------------------------------------
  // Reads a line without its end and returns its length; -1 when the line goes on after max characters. The
  // buffer takes max characters and a NUL.
  static long fscanLine(FILE *file, char *buffer, long max);
  // Go to the start of a line: 0, 1 for a negative line (the start of the file), -2 when the file ends first.
  static short fseekLine(FILE *file, long line);
  static short seekgLine(std::istream &in, long line);
  static short seekpLine(std::iostream &file, long line);  // files have one position for reading and writing
  // The line of the position, which stays as it is.
  static long ftellLine(FILE *file);
  static long tellgLine(std::istream &in);
  static long tellpLine(std::iostream &file);
  // The next lines with their ends, fewer when the stream ends; and all that is left.
  static std::string getnewLines(std::istream &in, long count);
  static std::string getnewUntilEOF(std::istream &in);

  // ---- Paths ----------------------------------------------------------------------------------------------
  static std::string concatPathFileName(const std::string &directory, const std::string &name);
  static std::size_t basenameIndex(const std::string &path);  // a "/" at the end belongs to the name
  static std::string dirname(const std::string &path);        // "." when there is none
  // Adds .I and the number, inside the quotes of a quoted data set: //'A.B' and 3 give //'A.B.I3'
  static std::string makeTaskFileName(const std::string &name, int taskNumber);

  static bool exists(const std::string &path);
  static bool isDirectory(const std::string &path);
  static bool isWritableFile(const std::string &path);             // makes a missing file
  static bool isWritableDir(const std::string &) { return true; }  // not tested: the first write tells
  static int64_t getFileSize(const std::string &path);             // bytes; -1 when there is no such file

  // One line with mode and owners, for this path or also for every directory above it.
  static void showPermissions(const std::string &path, std::ostream &out);
  static void showAllPermissions(const std::string &path, std::ostream &out);
};
