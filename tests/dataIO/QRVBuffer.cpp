/*
 * Checks the reader that takes words, numbers and lines in turn from one text stream. Calls share
 * the position in the stream, so each expectation depends on what the calls before it consumed. A
 * word that fails an optional check is held back for a later call, whereas a required check
 * consumes it and reports it. The messages and the trace are compared as well.
 */
#include "QRVBuffer.h"

#include <sstream>

#include "messaging/messaging.h"
#include "records.h"

using testing::EndsWith;

TEST(Buffer, ReadsWordsAndTheLinesBetweenThem) {
  std::istringstream stream("datatype   MY FILE  \n\n   \n\tname \ncount -3 width +2.5e1\n  whole  \n\nend");
  QRVBuffer in(stream);
  EXPECT_TRUE(in.checkToken("datatype"));
  EXPECT_EQ(in.getLine(), "MY FILE");
  // Blank lines are passed over and trailing blanks dropped, but the leading tab stays.
  EXPECT_EQ(in.getLine(), "\tname");
  EXPECT_TRUE(in.checkToken("count"));
  EXPECT_EQ(in.readInteger(), -3);
  EXPECT_TRUE(in.checkToken("width"));
  EXPECT_EQ(in.readReal(), 25);
  EXPECT_EQ(in.getWholeLine(), "");  // the rest of the line with the width
  EXPECT_EQ(in.getWholeLine(), "  whole  ");
  EXPECT_EQ(in.getLine(QRVBuffer::KEEP_EMPTY), "");
  EXPECT_EQ(in.readToken(), "end");
}

TEST(Buffer, ReadsAWordAgainThatIsNoOptionalKeyword) {
  std::istringstream stream("MY  TABLE \n 7 last");
  QRVBuffer in(stream);
  EXPECT_FALSE(in.checkOptionalToken("schema"));
  EXPECT_FALSE(in.checkOptionalToken("table"));
  // Both failed checks looked at the same word, and the line still has its two inner blanks.
  EXPECT_EQ(in.getLine(), "MY  TABLE");
  EXPECT_FALSE(in.checkOptionalToken("table"));
  EXPECT_EQ(in.readInteger(), 7);
  EXPECT_FALSE(in.checkOptionalToken("table"));  // also at the end of the text
  EXPECT_TRUE(in.checkOptionalToken("last"));
}

TEST(Buffer, LeavesAWordGivenBackWhenItReadsWholeLines) {
  const char *const keywords[] = {"PIPE", "MATRIX"};
  std::istringstream stream("MATRIX tok rest \n+ item  \n+\n");
  QRVBuffer in(stream);
  EXPECT_EQ(in.checkOptionalTokens(keywords), 1);
  EXPECT_EQ(in.checkOptionalTokens(keywords), std::nullopt);
  // The word held back is not part of this line: whole lines come straight from the stream. With
  // true the trailing blank is cut off.
  EXPECT_EQ(in.getWholeLine(true), " rest");
  EXPECT_EQ(in.getWholeLineTail(2, false), "item  ");
  // The line is a single character, shorter than the two to leave out, which gives an empty text
  // and no failure.
  EXPECT_EQ(in.getWholeLineTail(2, true), "");
  EXPECT_EQ(in.getPromisedLine(), std::nullopt);
  // The stream is at its end, yet the word held back since the second check is still delivered.
  EXPECT_EQ(in.getLine(), "tok");

  const Messages messages;
  EXPECT_FALSE(in.checkToken("more", QRV_WARNING));
  EXPECT_THAT(messages.text(), testing::StartsWith("W 2001"));
}

TEST(Buffer, TellsWhichWordIsWrong) {
  const Messages messages;
  const char *const keywords[] = {"PIPE", "MATRIX"};
  const std::string longWord(5000, 'x');
  std::istringstream stream("MATRIX FILE " + longWord + " 12x nan");
  QRVBuffer in(stream);
  EXPECT_EQ(in.checkTokens(keywords), 1);
  EXPECT_EQ(in.checkTokens(keywords), std::nullopt);
  EXPECT_THAT(messages.text(), EndsWith("FILE; accepted: PIPE, MATRIX"));
  // The wrong word FILE is gone, so this check meets the long one, which the message must hold
  // uncut.
  EXPECT_FALSE(in.checkToken("datatype"));
  EXPECT_THAT(messages.text(), EndsWith(longWord + "; expected: datatype"));
  EXPECT_EQ(in.readInteger(), std::nullopt);
  EXPECT_THAT(messages.text(), EndsWith("12x; expected: number"));
  // Here nan is refused, although the C library would parse it as a number.
  EXPECT_EQ(in.readReal(), std::nullopt);
}

TEST(Buffer, WarnsWhenALineIsMissing) {
  Messages messages;
  std::istringstream stream("only\n \n");
  QRVBuffer in(stream);
  EXPECT_EQ(in.getLine(), "only");
  EXPECT_EQ(messages.take(), 0);
  EXPECT_EQ(in.getLine(), std::nullopt);
  EXPECT_EQ(messages.take(), 2006);
}

TEST(Buffer, ReadsATextOfSeveralLines) {
  // The number in front counts the line ends inside the text, so 2 means three lines. A negative
  // or far too large number gives no text.
  const struct {
    const char *stored;
    std::optional<QRVString> text;
  } cases[] = {
      {"\n2 \n a\n\nc \nd", "a\n\nc"},
      {"0\na\nb", "a"},
      {"1\na\n", "a\n"},  // the last line is empty and has no line end of its own
      {"-1\na", std::nullopt},
      {"999999999999\na\nb", std::nullopt},
  };
  for (const auto &[stored, text] : cases) {
    std::istringstream stream(stored);
    EXPECT_EQ(QRVBuffer(stream).getText(), text) << stored;
  }
}

TEST(Buffer, TracesALineThatIsLongerThanAllBefore) {
  const Folder folder;
  const TraceFile trace(folder);
  const Messages messages;  // for the texts
  const std::string longLine(2500, 'x');
  std::istringstream stream(longLine);
  EXPECT_EQ(QRVBuffer(stream).getLine(), QRVString(longLine));
  // The buffer doubles until the line fits: 2000 bytes are too few for 2500 characters, 4000 are
  // enough.
  expectInOrder(trace.text(), {"enlarged to 2000 bytes", "enlarged to 4000 bytes"});
  EXPECT_THAT(trace.text(), testing::Not(testing::HasSubstr("8000 bytes")));
}
