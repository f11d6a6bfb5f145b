/*
 * Writes records to flat files of fixed-width columns, with a description from which an input
 * cursor can read them again. A cursor gets its fields with initRecord(), then come open(), a put
 * for each record and close(); some tests break this order or let a step fail. What was written is
 * compared as bytes and also read back through a second cursor, so that the values count too. A
 * failure to write is still reported by close(), with -2.
 */
#include "QRVFlatFileOutputCursor.h"

#include "QRVFlatFileDataCursor.h"
#include "dataIO/texts.h"

namespace {

struct FlatFileOutput : testing::Test {
  void write(QRVFlatFileOutputCursor &output) {
    ASSERT_EQ(output.initRecord(records.getFields()), 0);
    ASSERT_EQ(output.open(3), 0);
    records.forEachRecord([&] { EXPECT_EQ(output.putRecordRC(), 0); });
    EXPECT_EQ(output.getNbOfRecordsWritten(), 3);
    ASSERT_EQ(output.close(), 0);
  }
  // The records that the description at this place stands for.
  static std::string readBack(std::istream &file, const char *dataFile = nullptr, long lineBase = 0) {
    // Takes the type line off first, as the cursor is given the description from the line after it
    // on.
    QRVBuffer in(file);
    EXPECT_EQ(in.getLineAfter("datatype"), "UQXFILE");
    short rc = 0;
    QRVFlatFileDataCursor input(rc, in, "BACK", QRV_CURSOR_C_LOCALE, dataFile, lineBase);
    return rc < 0 ? "refused" : pass(input);
  }

  Messages messages;
  Folder folder;
  const std::string data = folder / "data", parameters = folder / "par";
  // N has bytes 1 to 4 and C bytes 5 to 12; "-300" and "pale red" fill their columns exactly.
  Records records{{{"1.5", "red"}, {{}, "pale red"}, {"-300", {}}}};
  QRVNumericField &number = records.addField(std::make_unique<QRVNumericField>("N", 4, QRV_NUMERIC));
  QRVCategoricalField &color =
      records.addField(std::make_unique<QRVCategoricalField>("C", 8, QRV_CATEGORICAL));
};

TEST_F(FlatFileOutput, WritesFilesThatAreReadBackEqual) {
  short rc = -1;
  Text text(data);
  QRVFlatFileOutputCursor output(rc, parameters.c_str(), text, "OUT", nullptr);
  ASSERT_EQ(rc, 0);
  output.setSingleTaskOnly();
  EXPECT_EQ(output.getName(), "OUT");
  EXPECT_EQ(output.getOutParFileName(), parameters);
  // A record is 12 bytes and a line end. Two make 26 bytes and a third would make 39, more than
  // 30, so it goes to a second file with the suffix .1.
  output.setMaxFileSize(30);
  write(output);
  EXPECT_EQ(contentOf(data), "1.5 red     \n    pale red\n");
  EXPECT_EQ(contentOf(data + ".1"), "-300        \n");

  const std::string files = "2;" + data + ";" + data + ".1;";
  const std::string listing = lines(";OUT;0;" + files + "13;2;N;4 0 0 0 0 0 4 0 0 0;0;0;0;2 1 4;" +
                                    "C;0 0 0 0 0 0 0 0 0 0;0;0;0;2 5 12;");
  const std::string description =
      lines("datatype UQXFILE;datafiles " + files +
            "reclen 13;datafields 2;N;num single 1 1 4 precision 4;C;cat single 1 5 12;");
  // The first line holds the offset of the description: three digits and 36 blanks make 39 bytes,
  // then comes the listing. This holds while the offset has three digits, so the path of the
  // folder must not be very long.
  const size_t offset = 39 + listing.size();
  EXPECT_EQ(contentOf(parameters), std::to_string(offset) + std::string(36, ' ') + listing + description);
  std::ifstream file(parameters);
  EXPECT_EQ(readBack(file.seekg(offset)), pass(records));
}

TEST_F(FlatFileOutput, EmbedsTheDescriptionBeforeTheRecords) {
  QRVFlatFileOutputCursor output("OUT", data);
  color.setValueRange({"red", "pale red"});
  write(output);
  std::fstream file(parameters, std::ios::in | std::ios::out | std::ios::trunc);
  // Four bytes in two lines stand before the description, hence the 4 to seek to and the line base
  // 2 when it is read back.
  file << "a\nb\n";
  ASSERT_EQ(output.writeOutParFile2(file, true, 3, 2, true), 0);
  // The records follow in the same file. The line after them must not be read as a fourth one.
  file << contentOf(data) << "something else\n" << std::flush;
  EXPECT_THAT(contentOf(parameters), testing::HasSubstr("file-offset 14 "));
  EXPECT_EQ(readBack(file.seekg(4), parameters.c_str(), 2), pass(records));
}

TEST_F(FlatFileOutput, NumbersHaveTheDecimalPointOfTheLocaleUnlessAsked) {
  // The default locale is shared by the whole process, so it is put back at the end.
  const QRVLocale callers = QRVString::getDefaultLocale();
  QRVString::setDefaultLocale("de", "DE");
  QRVFlatFileOutputCursor output("OUT", data);
  write(output);
  EXPECT_THAT(contentOf(data), testing::StartsWith("1,5 red"));
  output.setNUMERIC_C();
  // Opening again starts the file anew; with the old records in front it would still begin with
  // "1,5".
  write(output);
  EXPECT_THAT(contentOf(data), testing::StartsWith("1.5 red"));
  QRVString::setDefaultLocale(callers);
}

TEST_F(FlatFileOutput, WarnsOnceOfNumbersThatDoNotFit) {
  QRVFlatFileOutputCursor output("OUT", data);
  output.initRecord({&number});
  output.open(2);
  // This number does not fit into 4 bytes. Its record is still written, with blanks, and the
  // second one raises no message.
  number.setValue(-1.5e100);
  EXPECT_EQ(output.putRecordRC(), 1);
  EXPECT_EQ(messages.take(), 2223);
  EXPECT_TRUE(output.putRecord());
  EXPECT_EQ(messages.take(), 0);
  output.close();
  EXPECT_EQ(contentOf(data), "    \n    \n");
}

TEST_F(FlatFileOutput, GuardsTheOrderOfOpenAndClose) {
  QRVFlatFileOutputCursor output("OUT", data);
  // Closing what is not open is a warning, 1, while opening without fields, or with a field that
  // has no width, is an error, -2.
  EXPECT_EQ(output.close(), 1);
  EXPECT_EQ(messages.take(), 2106);
  EXPECT_FALSE(output.putRecord());
  EXPECT_EQ(output.initRecord({}), -2);
  EXPECT_EQ(output.open(1), -2);
  QRVNumericField withoutWidth("W");
  output.initRecord({&withoutWidth});
  EXPECT_EQ(output.open(1), -2);
  EXPECT_EQ(messages.take(), 2037);

  output.initRecord({&number});
  EXPECT_EQ(output.open(1), 0);
  EXPECT_EQ(output.open(1), 1);
  EXPECT_EQ(messages.take(), 2105);
  EXPECT_EQ(output.getState(), QRVDataInput::OPEN);
}

TEST_F(FlatFileOutput, TellsOfFilesThatCannotBeWritten) {
  const struct {
    std::string dataFile, outParFile;
    int32_t message;
  } cases[] = {{folder / "no/data", "", 2000}, {"/dev/full", "", 1004}, {data, folder / "no/par", 2005}};
  // The folder "no" does not exist, and /dev/full can be opened but refuses what is written. The
  // results of open() and putRecord() are not looked at, since the step that fails differs;
  // close() has to tell in each case.
  for (const auto &[dataFile, outParFile, message] : cases) {
    QRVFlatFileOutputCursor output("OUT", dataFile, outParFile);
    output.initRecord({&number});
    output.open(1);
    output.putRecord();
    EXPECT_EQ(output.close(), -2);
    EXPECT_EQ(messages.take(), message);
  }
}

TEST_F(FlatFileOutput, ALineEndInANameOrCategoryFailsTheClose) {
  QRVCategoricalField name("two\nlines", 8, QRV_CATEGORICAL);
  color.setValueRange({"red", "pale\nred"});
  // A name has a line of its own in the description, so a line end in it would shift what follows.
  for (QRVField *field : std::initializer_list<QRVField *>{&name, &color}) {
    QRVFlatFileOutputCursor output("OUT", data, parameters);
    output.initRecord({field});
    output.open(1);
    EXPECT_EQ(output.close(), -2);
    EXPECT_EQ(messages.take(), 2213);
  }
}

TEST_F(FlatFileOutput, ARecordThatWasLostFailsTheClose) {
  QRVCategoricalField wide("W", 100'000, QRV_CATEGORICAL);  // beyond any buffer
  QRVFlatFileOutputCursor output("OUT", "/dev/full");
  output.initRecord({&wide});
  output.open(1);
  // The record is too long to wait in a buffer, so the write fails here and not first at close(),
  // which still returns -2 although the message has been taken.
  EXPECT_FALSE(output.putRecord());
  EXPECT_EQ(messages.take(), 1004);
  EXPECT_EQ(output.getNbOfRecordsWritten(), 0);
  EXPECT_EQ(output.close(), -2);
}

}  // namespace
