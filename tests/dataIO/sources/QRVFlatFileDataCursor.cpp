/*
 * Cuts the bytes of flat files into field values as a text description lays them out, either by
 * lines (recllen) or by blocks of one length (reclen). The description is parsed when the cursor
 * is built; open() finds the files, skips their heads and may count the records, and rewind()
 * starts another pass. A pass is compared as text: commas between values, blanks between records,
 * a dash for a missing value and ! for a failure. A named pipe can be read once, so it is copied
 * if more passes are needed.
 */
#include "QRVFlatFileDataCursor.h"

#include <sys/stat.h>

#include <thread>

#include "dataIO/texts.h"
#include "fullDisk.h"
#include "messaging/messaging.h"
#include "openFiles.h"

namespace {

// The number after "single" counts the byte ranges that follow, which start from 1 and include
// both ends: N has bytes 1 to 4, C bytes 5 and 6.
const std::string twoFields = "datafields 2;N;num single 1 1 4;C;cat single 1 5 6;";

struct FlatFile : testing::Test {
  // The file "data" takes the place of each one in the description.
  QRVFlatFileDataCursor &cursor(const std::string &description, QRV_CursorType type = QRV_CURSOR_COUNTED) {
    Text text(description);
    // Destroys the cursor of an earlier call, so a reference to that one must not be used any
    // more.
    return made.emplace(rc, text, "FILE", type, data.c_str(), 0, folder.path().c_str());
  }

  Messages messages;
  Folder folder;
  const std::string data = folder / "data";
  short rc = 0;
  // Declared last and so destroyed first, while the folder with its files and the messages still
  // exist.
  std::optional<QRVFlatFileDataCursor> made;
};

TEST_F(FlatFile, CutsLinesAndRecordsOfOneLengthIntoValues) {
  // A record cut short at the end of a reclen file is dropped with 2212, and zero bytes after a
  // value go as blanks do. A short line leaves its last fields missing; an empty line is accepted
  // at the end but not between records, and a line that is too long fails. Ranges are joined in
  // the order given, 8-9 before 1-3, and a value ends where the line ends, so "abcdefgh" gives
  // just "h".
  const struct {
    std::string layout, data, records;
    int32_t message = 0;
  } cases[] = {
      {"reclen 6 " + twoFields, " 1.5a 12,5 b      ", "1.5,a -, b -,-"},
      {"reclen 6 " + twoFields, "1   ab2   c", "1,ab", 2212},
      {"reclen 6 " + twoFields, std::string("1\0\0\0a\0", 6), "1,a"},
      {"reclen 6 " + twoFields, "", ""},
      {"recllen 6 " + twoFields, "1   ab;2;3   c", "1,ab 2,- 3,c"},
      {"recllen 6 " + twoFields, "1;;", "1,-"},
      {"recllen 6 " + twoFields, "1;;2;", "1,- !", 2037},
      {"recllen 6 " + twoFields, "1;2   abc;3;", "1,- !", 2037},
      {"recllen 9 datafields 1;C;cat single 2 8 9 1 3", "abcdefghi;abcdefgh;abc", "hiabc h -"},
  };
  for (const auto &[layout, bytes, records, message] : cases) {
    written(data, bytes);
    EXPECT_EQ(pass(cursor("datafiles 1;x;" + layout)), records) << bytes;
    EXPECT_EQ(messages.take(), message) << bytes;
  }
}

TEST_F(FlatFile, ReadsRecordsAcrossItsBlocks) {
  const TraceFile trace(folder);
  // These are 200,001 bytes and a line end, which reclen has to count and recllen does not.
  const std::string longLine = std::string(200'000, ' ') + "7;";
  written(data, longLine + longLine);
  for (const char *length : {"recllen 200001", "reclen 200002"})
    EXPECT_EQ(pass(cursor(std::string("datafiles 1;x;") + length + " datafields 1;N;num single 1 9 200001")),
              "7 7");
  EXPECT_THAT(trace.text(), testing::HasSubstr("enlarged to 200003 bytes"));
}

TEST_F(FlatFile, SkipsTheOffsetInEachFileAndEachPass) {
  // The offset 1 in the text and the line base 1 add up to two lines skipped in each file. With
  // reclen 6 the line end is the sixth byte of a record, and so part of the value of C.
  Text text("file-offset 1 max-nb-records 4 datafiles 2;" +
            written(folder / "a b", "head;more;1   a;2   b;") + ";" +
            written(folder / "c", "a long head;more;3   c;4   d;5   e;") + ";reclen 6 " + twoFields);
  QRVFlatFileDataCursor files(rc, text, "FILES", QRV_CURSOR_COUNTED, nullptr, 1);
  ASSERT_EQ(rc, 0);
  EXPECT_EQ(files.getInputSize(), -1);
  ASSERT_EQ(files.open(), 0);
  // The files hold 5 records, but the description allows 4.
  EXPECT_EQ(files.getInputSize(), 4);
  EXPECT_TRUE(files.skipRecord(3));
  EXPECT_EQ(rest(files), "4,d\n");
  files.setMaxNbRecords(-1);
  ASSERT_EQ(files.open(), 0);
  EXPECT_EQ(files.getInputSize(), 5);
  EXPECT_FALSE(files.skipRecord(6));
  ASSERT_EQ(files.rewind(), 0);
  EXPECT_EQ(rest(files), "1,a\n 2,b\n 3,c\n 4,d\n 5,e\n");
}

TEST_F(FlatFile, NumbersHaveTheDecimalPointOfTheLocale) {
  written(data, "12,5,.;12.5;");
  const QRVLocale callers = QRVString::getDefaultLocale();
  QRVString::setDefaultLocale("de", "DE");
  // In German "12,5" is a number and "12.5" is not; with the C locale it is the other way round.
  // The second cursor is not of the counted type, so its size stays unknown, -1.
  EXPECT_EQ(pass(cursor("datafiles 1;x;recllen 6 " + twoFields)), "12.5,,. -,-");
  EXPECT_EQ(made->getInputSize(), 2);
  EXPECT_EQ(pass(cursor("datafiles 1;x;recllen 6 " + twoFields, QRV_CURSOR_C_LOCALE)), "-,,. 12.5,-");
  EXPECT_EQ(made->getInputSize(), -1);
  QRVString::setDefaultLocale(callers);
}

TEST_F(FlatFile, RefusesAWrongDescription) {
  const std::pair<std::string, int32_t> cases[] = {
      {"files 1", 2001},
      {"datafiles 0", 2004},
      {"datafiles 99999999999;x;", 2006},
      {"datafiles 1;x;reclen 0", 2037},
      {"datafiles 1;x;reclen 99999999999", 2037},
      {"datafiles 1;x;reclen 6 datafields 2;N;num single 1 1 4;", 2006},
      {"datafiles 1;x;reclen 6 datafields 1;N;num single 0", 2037},
      {"datafiles 1;x;reclen 6 datafields 1;N;num single 1 0 4", 2037},
      {"datafiles 1;x;reclen 6 datafields 1;N;num single 1 4 3", 2037},
      {"datafiles 1;x;reclen 6 datafields 1;N;num single 1 4 7", 2037},
      {"datafiles 1;x;reclen 6 datafields 1;N;num single 99999999999 1 4", 2001},
  };
  for (const auto &[description, message] : cases) {
    // The file exists, so that a refusal comes from the description.
    written(data, "1");
    cursor(description);
    EXPECT_EQ(rc, -2) << description;
    EXPECT_EQ(messages.take(), message) << description;
    EXPECT_EQ(made->open(), -2);
  }
}

TEST_F(FlatFile, FailsWhenTheFileIsGoneOrTooShort) {
  QRVDataInput &file = cursor("file-offset 2 datafiles 1;x;recllen 6 " + twoFields);
  EXPECT_EQ(file.open(), -2);
  EXPECT_EQ(messages.take(), 2000);
  // There is one line end here, but two lines are to be skipped.
  written(data, "head;1");
  EXPECT_EQ(file.open(), -2);
  EXPECT_EQ(messages.take(), 2088);

  written(data, "head;head;1;2;");
  EXPECT_EQ(pass(file), "1,- 2,-");
  // The file is now shorter than when it was opened. The pass gives the record that is left and
  // then fails, instead of ending as if nothing were lost.
  written(data, "head;head;1;");
  EXPECT_EQ(file.rewind(), 0);
  EXPECT_EQ(rest(file), "1,- !");
  EXPECT_EQ(messages.take(), 2346);
}

TEST_F(FlatFile, FailsWhenTheFileCannotBeRead) {
  std::filesystem::create_symlink("/proc/self/mem", data);  // whose first byte nobody can read
  // A counted cursor meets the error while it counts, a plain one when it reads.
  for (const auto &[type, message] : {std::pair{QRV_CURSOR_COUNTED, 2036}, {QRV_CURSOR_PLAIN, 2346}}) {
    EXPECT_EQ(pass(cursor("datafiles 1;x;recllen 6 " + twoFields, type)), "!");
    EXPECT_EQ(messages.take(), message);
  }
}

TEST_F(FlatFile, CopiesANamedPipeUnlessOnePassIsEnough) {
  ASSERT_EQ(mkfifo(data.c_str(), 0600), 0);
  // The trace must not stand in the folder whose entries are counted below.
  const Folder elsewhere;
  const TraceFile trace(elsewhere);
  for (const bool multiplePasses : {true, false}) {
    // Opening a pipe for writing waits for a reader, so the writer needs a thread of its own. It
    // is joined at the end of each round.
    const std::jthread writer([&] { written(data, "1;2;"); });
    QRVFlatFileDataCursor &pipe = cursor("datafiles 1;x;recllen 6 " + twoFields);
    pipe.needMultiplePasses(multiplePasses);
    EXPECT_EQ(pass(pipe), "1,- 2,-");
    EXPECT_EQ(pipe.getInputSize(), multiplePasses ? 2 : -1);
    // The entries are the pipe and, for multiple passes, its copy.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), multiplePasses ? 2 : 1);
    pipe.rewind();
    EXPECT_EQ(rest(pipe), multiplePasses ? "1,- 2,-" : "!");
    EXPECT_EQ(messages.take(), multiplePasses ? 0 : 2048);
  }
  EXPECT_THAT(trace.text(), testing::HasSubstr("in open2() multiple passes"));
}

TEST_F(FlatFile, FailsWhenANamedPipeCannotBeCopied) {
  ASSERT_EQ(mkfifo(data.c_str(), 0600), 0);
  const auto openWith = [&](const char *tempDir) {
    Text text("datafiles 1;" + data + ";recllen 6 " + twoFields);
    return QRVFlatFileDataCursor(rc, text, "PIPE", QRV_CURSOR_PLAIN, nullptr, 0, tempDir).open();
  };
  EXPECT_EQ(openWith("/no/such/place"), -2);
  EXPECT_EQ(messages.take(), 2338);

  short opened = 0;
  {
    const std::jthread writer([&] { written(data, "1;2;"); });
    const FullDisk full(2);
    opened = openWith(nullptr);
  }
  EXPECT_EQ(opened, -2);
  EXPECT_EQ(messages.take(), 2348);

  // The writer knows the pipe by another name, and so keeps it when the reader loses it.
  const Folder elsewhere;
  std::filesystem::create_hard_link(data, elsewhere / "pipe");
  const std::jthread writer([&] {
    const std::string lineEnds(2'000'000, '\n');  // more than a pipe holds: after them the copy has begun
    // Opened for reading too, so that neither this open() nor the writes depend on the other
    // reader still having the pipe open.
    const int pipe = open((elsewhere / "pipe").c_str(), O_RDWR);
    EXPECT_EQ(write(pipe, lineEnds.data(), lineEnds.size()), std::ssize(lineEnds));
    replaceOpenFiles(folder, "/proc/self/mem");
    // Once nobody empties the pipe, a write to it when full would block, and the join of this
    // thread with it.
    fcntl(pipe, F_SETFL, O_NONBLOCK);
    std::ignore = write(pipe, "\n", 1);  // wakes a reader that waits
    close(pipe);
  });
  EXPECT_EQ(openWith(nullptr), -2);
  EXPECT_EQ(messages.take(), 2346);
}

}  // namespace
