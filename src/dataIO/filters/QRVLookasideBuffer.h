// A filter that spares a slow input all passes but the first. During that one it keeps the values of chosen fields
// in a work file, the input buffer; from the first rewind on the records come from there, and only those fields
// get values.
//
// A second, updatable buffer keeps values that the caller gives each record: it writes them for every record of
// the first pass, gets them back with the record in later ones, and may write them anew.
//
// A buffer begins to fill at the open or rewind after its fields were chosen. The close discards both.
#pragma once

#include "QRVDataInput.h"
#include "QRVMsg.h"
#include "QRVRowLayout.h"
#include "QRVRowStore.h"

class QRV_EXPORT QRVLookasideBuffer : public QRVInputFilter {
public:
  using Numeric = std::vector<QRVNumericField *>;
  using Categorical = std::vector<QRVCategoricalField *>;

  // The work files lie in the directory, or without one in the system's.
  QRVLookasideBuffer(QRVDataInput &input, const char *workDir)
      : QRVInputFilter(input), ivWorkDir(workDir ? workDir : "") {}

  // ---- Buffers --------------------------------------------------------------------------------------------
  // Each is chosen once; the fields outlive it. 1 after a warning, and when the size of the input is not known.
  short setInputBufferFields(const Numeric &numeric, const Categorical &categorical);
  short setInputBufferFields(const Numeric &continuous, const Numeric &discrete,
                             const Categorical &categorical);
  short setUpdatableBufferFields(const Numeric &numeric, const Categorical &categorical);
  short writeRecordToUpdatableBuffer();  // for the current record; -2 also without one, or without the buffer
  void closeUpdatableBuffer() { ivUpdatable.reset(); }
  // False discards both buffers, and the pass goes on with the lower input. True warns of those that exist.
  short useBuffer(bool use);

  // ---- Records --------------------------------------------------------------------------------------------
  static constexpr long EmptyPassEnded = -3;  // the input size from the end of an empty buffer to the rewind

  short open() override;
  bool getNextRecord() override;
  bool skipRecord(long count) override;
  short rewind() override;  // the first one reads the lower input to its end, and rewinds it
  void close() override;
  State getState() const override;
  long getRecordNumber() const override { return ivRecordNumber; }
  long getInputSize() override;

private:
  struct Messages {
    msg::Number chosenTwice, sizeUnknown, inUse, notRead, notWritten, notRewound;
  };
  struct Buffer {
    enum Phase { CHOSEN, FILLING, READING };

    const Messages &messages;
    QRVRowLayout layout;
    QRVRowStore rows;
    Phase phase = CHOSEN;
    long nbRows = 0;
  };
  static const Messages cvInputMessages, cvUpdatableMessages;

  static bool isIn(Buffer::Phase phase, const std::optional<Buffer> &buffer) {
    return buffer && buffer->phase == phase;
  }
  short choose(std::optional<Buffer> &buffer, const Messages &messages, const Numeric &numeric,
               const Categorical &categorical);
  short endFirstPass();
  void startPass();
  bool readInputRecord();
  bool read(Buffer &buffer, long row);
  bool write(Buffer &buffer, long row);
  bool failAt(const Buffer &buffer);
  short fail(msg::Number message);

  std::string ivWorkDir;
  std::optional<Buffer> ivBuffer, ivUpdatable;
  long ivAnnouncedSize = -1;  // by the lower input
  long ivRecordNumber = 0;
  bool ivHasReadPastEnd = false;
  bool ivHasFailed = false;  // until the close
};
