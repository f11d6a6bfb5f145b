// Reads the records that a command writes. Each pass has the shell run it anew. Its description:
//
//   command zcat /data/january.gz
//   reclen ...             as QRVFilePipeDataCursor.h tells
//
// The command runs with the rights of the server: no text that comes from SQL may ever reach it.
//
// When the command ends with a failure, the input has failed, whatever was written. That counts only when the
// records are read to their end.
#pragma once

#include <cstdio>

#include "QRVFilePipeDataCursor.h"

class QRV_EXPORT QRVPipeDataCursor : public QRVFilePipeDataCursor {
public:
  // A negative rc has been raised.
  QRVPipeDataCursor(short &rc, QRVBuffer &in, const QRVString &name, QRV_CursorType type = QRV_CURSOR_PLAIN);

  BaseTableType getBaseTableType() const override { return PIPE; }

private:
  struct WaitForCommand {
    void operator()(FILE *output) const { pclose(output); }
  };

  short open2() override;
  short rewind2() override { return open2(); }
  short finishPass() override;
  void close2() override;

  std::string ivCommand;
  std::unique_ptr<FILE, WaitForCommand> ivOutput;  // null: the command does not run
};
