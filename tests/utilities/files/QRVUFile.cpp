// Fixed-record files with the failures they keep, lines, and paths.
#include "QRVUFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "QRVUError.h"
#include "QRVUTempFile.h"

using testing::ElementsAre;
using testing::IsEmpty;

// The linker leads this program's calls of fopen here: one path fails without a reason, as the C library never would.
extern "C" decltype(fopen) __real_fopen, __wrap_fopen;
// Linking needs the option --wrap=fopen, which sends calls of fopen here and binds __real_fopen to
// the C library. The false failure returns null and leaves errno as it is.
FILE *__wrap_fopen(const char *path, const char *mode) {
  return std::string_view(path) == "/no reason" ? nullptr : __real_fopen(path, mode);
}

namespace {

// Positions are counted in records by fseekFixRec and in bytes by tfseekfixrec, so most numbers
// here follow from three ints of 4 bytes, 12 bytes in all.
TEST(File, movesRecordsAndKeepsWhatFailed) {
  QRVUTempFile file("", "LB");
  const int records[] = {1, 2, 3};
  ASSERT_EQ(3u, QRVUFile::fwriteFixRecN(records, sizeof(int), 3, file.stream()));
  EXPECT_EQ(3, QRVUFile::countRecordsFixRec(file.stream(), sizeof(int)));
  int second = 0;
  // Records count from 0, so index 1 is byte 4, where the 2 begins. A stream open for update also
  // needs a seek or a flush between writing and reading.
  EXPECT_EQ(0, QRVUFile::fseekFixRec(file.stream(), sizeof(int), 1, SEEK_SET));
  EXPECT_EQ(1u, QRVUFile::freadFixRecN(&second, sizeof(int), 1, file.stream()));
  EXPECT_EQ(2, second);
  // One byte before the end of 12 is 11; one record before it would be 8.
  EXPECT_EQ(0, QRVUFile::tfseekfixrec(file.stream(), -1, SEEK_END));  // in bytes
  EXPECT_EQ(11, std::ftell(file.stream()));
  EXPECT_EQ(0, QRVUFile::rewindFixRec(file.stream()));
  EXPECT_EQ(0, std::ftell(file.stream()));

  char buffer[10 * 512];
  // Starting at the end, the read gets nothing and meets the end of the file, which is told as
  // 2200. The second insert is the amount asked for in units of 1024 bytes, 10 * 512 / 1024 = 5,
  // padded to eight characters.
  std::fseek(file.stream(), 0, SEEK_END);
  EXPECT_EQ(0u, QRVUFile::freadFixRecN(buffer, 512, 10, file.stream()));
  EXPECT_EQ(2200, QRVUError::number());
  EXPECT_THAT(QRVUError::inserts(), ElementsAre("       0", "       5"));

  // Mode "wb" creates a file but no directory, so the open fails with ENOENT, which is 2.
  EXPECT_EQ(nullptr, QRVUFile::fopenFixRec("/missing/file", "wb"));
  EXPECT_EQ(2191, QRVUError::number());
  EXPECT_THAT(QRVUError::inserts(), ElementsAre("/missing/file", "2", "No such file or directory"));

  // This device opens normally and refuses the bytes only when they leave the buffer of the
  // stream. The 12 bytes fit into that buffer, so the write still counts 3 records and the flush
  // is the first to fail.
  QRVUFilePtr full = QRVUFile::fopenFixRec("/dev/full", "wb");
  EXPECT_EQ(3u, QRVUFile::fwriteFixRecN(records, sizeof(int), 3, full.get()));  // in the buffer
  EXPECT_EQ(-2, QRVUFile::fflushFixRec(full.get()));
  // Puts bytes into the buffer again, so that closing has something to write and meets the full
  // device itself.
  EXPECT_EQ(3u, QRVUFile::fwriteFixRecN(records, sizeof(int), 3, full.get()));
  // fclose ends a stream even when it fails, so the owner gives it up here; a second fclose on it
  // would be undefined.
  EXPECT_EQ(-2, QRVUFile::fcloseFixRec(std::move(full)));
  EXPECT_EQ(2193, QRVUError::number());
  EXPECT_THAT(QRVUError::inserts(), ElementsAre("28", "No space left on device"));
}

// The numbers come in pairs: 2197, 2191 and 2193 go with a reason in errno, 2198, 2192 and 2194
// with none.
TEST(File, tellsAFailureWithTheReasonOfTheSystemIfThereIsOne) {
  char record[64 * 1024] = {};  // more than a stream buffers
  // Each stream is open in one direction only, so using it in the other fails with EBADF whatever
  // the device does.
  const QRVUFilePtr input = QRVUFile::fopenFixRec("/dev/null", "rb"),
                    output = QRVUFile::fopenFixRec("/dev/null", "wb");
  EXPECT_EQ(0u, QRVUFile::fwriteFixRecN(record, sizeof record, 1, input.get()));
  EXPECT_EQ(2197, QRVUError::number());
  EXPECT_THAT(QRVUError::inserts(), ElementsAre("       0", "      64", "Bad file descriptor"));
  // A read that fails is 2199, unlike the read at the end of a file, which is 2200.
  EXPECT_EQ(0u, QRVUFile::freadFixRecN(record, sizeof record, 1, output.get()));
  EXPECT_EQ(2199, QRVUError::number());

  EXPECT_EQ(nullptr, QRVUFile::fopenFixRec("/no reason", "rb"));
  EXPECT_EQ(2192, QRVUError::number());

  cookie_io_functions_t failing = {};
  // Returning 0 tells the C library that the write failed, and errno stays unset, so the message
  // has no reason to give.
  failing.write = [](void *, const char *, std::size_t) -> ssize_t { return 0; };
  // Unlike the write, this one sets errno, so rewinding fails with a reason.
  failing.seek = [](void *, off64_t *, int) {
    errno = ESPIPE;
    return -1;
  };
  failing.close = [](void *) { return EOF; };
  QRVUFilePtr file(fopencookie(nullptr, "w", failing));
  EXPECT_EQ(0u, QRVUFile::fwriteFixRecN(record, sizeof record, 1, file.get()));
  EXPECT_EQ(2198, QRVUError::number());
  EXPECT_EQ(-2, QRVUFile::rewindFixRec(file.get()));
  EXPECT_EQ(2195, QRVUError::number());
  EXPECT_EQ(-2, QRVUFile::fcloseFixRec(std::move(file)));
  EXPECT_EQ(2194, QRVUError::number());
  EXPECT_THAT(QRVUError::inserts(), IsEmpty());
}

TEST(File, findsLines) {
  QRVUTempFile file("", "QRV");
  std::fputs("ab\ncdefgh\n", file.stream());
  const struct {
    long line;
    short status;
    int next;
  } cases[] = {{0, 0, 'a'}, {1, 0, 'c'}, {2, 0, EOF}, {3, -2, EOF}, {-1, 1, 'a'}};
  // The fstream opens the file by its path and sees only what has left the buffer of the other
  // stream.
  std::fflush(file.stream());
  std::fstream stream(file.path());
  for (const auto &[line, status, next] : cases) {
    EXPECT_EQ(status, QRVUFile::fseekLine(file.stream(), line)) << line;
    EXPECT_EQ(next, std::fgetc(file.stream())) << line;
    EXPECT_EQ(status, QRVUFile::seekgLine(stream, line)) << line;
    // Reading at the end sets failbit, which makes a plain seekg fail. The case of line -1 comes
    // after such reads and passes only because the state is cleared on the way.
    EXPECT_EQ(next, stream.get()) << line;
    // A file stream has one position for reading and writing, so get() shows where seekpLine went.
    EXPECT_EQ(status, QRVUFile::seekpLine(stream, line)) << line;
    EXPECT_EQ(next, stream.get()) << line;
  }

  // Room for four characters and the NUL; the limit passed to fscanLine leaves out the NUL.
  char buffer[5];
  std::rewind(file.stream());
  EXPECT_EQ(2, QRVUFile::fscanLine(file.stream(), buffer, 4));
  EXPECT_STREQ("ab", buffer);
  EXPECT_EQ(1, QRVUFile::ftellLine(file.stream()));
  // Six characters do not fit into four: the result is -1, and the buffer keeps the first four
  // with a NUL.
  EXPECT_EQ(-1, QRVUFile::fscanLine(file.stream(), buffer, 4));
  EXPECT_STREQ("cdef", buffer);
}

TEST(File, readsLinesFromTheMiddleOfAStream) {
  std::stringstream stream("ab\ncd\nef\ngh");
  stream.seekg(2);
  EXPECT_EQ(0, QRVUFile::tellgLine(stream));
  stream.seekg(3);
  stream.seekp(7);
  EXPECT_EQ(1, QRVUFile::tellgLine(stream));
  EXPECT_EQ(2, QRVUFile::tellpLine(stream));
  // Counting the lines has to put the position back. The next check needs the same for reading,
  // which must go on at offset 3.
  EXPECT_EQ(7, stream.tellp());
  EXPECT_EQ("cd\n", QRVUFile::getnewLines(stream, 1));
  std::stringstream rest(stream.str());
  QRVUFile::seekgLine(rest, 2);
  EXPECT_EQ("ef\ngh", QRVUFile::getnewUntilEOF(rest));
  // The stream was read to its end, so it is moved back first. Asking for 9 lines when two are
  // left gives those two, with no newline added to the last.
  EXPECT_EQ("ef\ngh", (QRVUFile::seekgLine(rest, 2), QRVUFile::getnewLines(rest, 9)));
}

TEST(File, takesPathsApart) {
  // The index is where the last name begins, and one slash after the name is passed over: "a/b/"
  // gives 2, as "a/b" does. A path without a directory part gives ".", and so does "/" alone, for
  // which POSIX dirname gives "/".
  const struct {
    const char *path;
    std::size_t index;
    const char *directory;
  } cases[] = {{"a/b", 2, "a"}, {"a/b/", 2, "a"}, {"a/", 0, "."}, {"/a", 1, "/"},
               {"/", 0, "."},   {"abc", 0, "."},  {"", 0, "."}};
  for (const auto &[path, index, directory] : cases) {
    EXPECT_EQ(index, QRVUFile::basenameIndex(path)) << path;
    EXPECT_EQ(directory, QRVUFile::dirname(path)) << path;
  }
  EXPECT_EQ("a/b", QRVUFile::concatPathFileName("a", "b"));
  EXPECT_EQ("/b", QRVUFile::concatPathFileName("/", "b"));
  EXPECT_EQ("b", QRVUFile::concatPathFileName("", "b"));
  // In a quoted data set name the suffix goes before the closing quote; elsewhere it goes to the
  // end.
  EXPECT_EQ("//'HLQ.DATA.I3'", QRVUFile::makeTaskFileName("//'HLQ.DATA'", 3));
  EXPECT_EQ("model.I3", QRVUFile::makeTaskFileName("model", 3));
}

TEST(File, isTriedForWritingWithoutLosingItsBytes) {
  QRVUTempFile file("", "QRV");
  std::fputs("abc", file.stream());
  // The three bytes must reach the file, because its size is asked for by path.
  EXPECT_EQ(0, QRVUFile::fflushFixRec(file.stream()));
  EXPECT_TRUE(QRVUFile::isWritableDir(QRVUFile::dirname(file.path())));
  EXPECT_TRUE(QRVUFile::isWritableFile(file.path()));
  // Asked after the trial on purpose: opening the file with mode "w" would have cut it to 0 bytes.
  EXPECT_EQ(3, QRVUFile::getFileSize(file.path()));
  EXPECT_FALSE(QRVUFile::isWritableFile("/missing/file"));
  // -1 tells a missing file from an empty one, whose size is 0.
  EXPECT_EQ(-1, QRVUFile::getFileSize("/missing/file"));
}

}  // namespace
