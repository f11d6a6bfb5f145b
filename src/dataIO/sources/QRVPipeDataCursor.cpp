/*
 * Runs the command in a shell through popen and reads its output as the one input of a pass. The
 * exit status, which is known only after the output has ended, decides whether the pass ends well.
 */
#include "QRVPipeDataCursor.h"

#include "QRVMessages.h"

QRVPipeDataCursor::QRVPipeDataCursor(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type)
    : QRVFilePipeDataCursor(name, type) {
  const std::optional<QRVString> command = in.getLineAfter("command");
  rc = command && readCommonParameters(in) >= 0 ? 0 : QRV_ERROR;
  if (rc >= 0) ivCommand = command->view();  // a description with a fault runs no command
}

short QRVPipeDataCursor::open2() {
  close2();
  if (!ivCommand.empty()) ivOutput.reset(popen(ivCommand.c_str(), "re"));
  if (!ivOutput) return fail(msg::dataFileNotOpened, {ivCommand});
  ivInputs.push_back({ivCommand, QRVRecordReader(fileno(ivOutput.get()))});
  return startPass();
}

short QRVPipeDataCursor::finishPass() {
  ivInputs.clear();
  // The pointer is released so that its deleter does not call pclose a second time.
  return pclose(ivOutput.release()) == 0 ? 0 : fail(msg::dataFileNotOpened, {ivCommand});
}

void QRVPipeDataCursor::close2() {
  ivInputs.clear();
  ivOutput.reset();
}
