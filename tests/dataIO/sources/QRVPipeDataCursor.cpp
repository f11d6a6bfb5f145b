/*
 * Runs a shell command and reads what it prints as records, starting the command anew for another
 * pass.
 */
#include "QRVPipeDataCursor.h"

#include "dataIO/texts.h"

namespace {

QRVPipeDataCursor pipeOf(const std::string &command) {
  short rc = 0;
  Text text("command " + command + ";recllen 4 datafields 1;N;num single 1 1 4");
  return QRVPipeDataCursor(rc, text, "PIPE");
}

TEST(Pipe, RunsItsCommandForEachPass) {
  const Folder folder;
  // The command adds a line to the log before it shows it, so the number of records tells how
  // often it has run.
  QRVPipeDataCursor pipe = pipeOf("echo 7 >>" + folder / "log" + " && cat " + folder / "log");
  EXPECT_EQ(pipe.getBaseTableType(), QRVDataInput::PIPE);
  EXPECT_EQ(pipe.getInputType(), QRVDataInput::FILE_CURSOR);
  EXPECT_EQ(pass(pipe), "7");
  EXPECT_EQ(pipe.rewind(), 0);
  EXPECT_EQ(rest(pipe), "7 7");
  EXPECT_EQ(pipe.getInputSize(), -1);
}

TEST(Pipe, FailsWithItsCommand) {
  Messages messages;
  // A record that came before the failure is still handed out.
  for (const auto &[command, records] :
       {std::pair{"echo 1 && exit 3", "1 !"}, {"/no/such/program 2>&-", "!"}}) {
    QRVPipeDataCursor pipe = pipeOf(command);
    EXPECT_EQ(pass(pipe), records);
    EXPECT_EQ(messages.take(), 2000);
  }
}

TEST(Pipe, CanBeLeftBeforeItsEnd) {
  Messages messages;
  // The command yes does not end by itself; the limit of 2 records ends the pass.
  QRVPipeDataCursor pipe = pipeOf("yes 1 2>&-");
  pipe.setMaxNbRecords(2);
  EXPECT_EQ(pass(pipe), "1 1");
  pipe.close();
  EXPECT_EQ(messages.take(), 0);
}

}  // namespace
