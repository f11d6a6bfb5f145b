// Cuts the bytes of a file or a pipe into records: lines, or pieces of one length. It reads large blocks and hands
// out views into them. Its memory follows the bytes that are really there, not a length that somebody claims.
#pragma once

#include <string_view>
#include <vector>

class QRVRecordReader {
public:
  enum Result {
    RECORD,
    END,
    INCOMPLETE,  // the file ends within a record of fixed length
    BAD_LINE,    // too long; or empty, and not the last
    FAILED,      // errno tells why
  };

  // The descriptor stays its owner's. A file that ends before the size that it has now has failed.
  explicit QRVRecordReader(int descriptor);

  // The record is valid until the next call. It is the line without its end, which the last one may lack.
  Result readLine(size_t maxLength, std::string_view &record);
  Result readBytes(size_t length, std::string_view &record);
  Result skipLines(long count);  // of any length; RECORD when there were this many line ends
  bool rewind();                 // false for a pipe

  bool hasSize() const { return ivFileSize >= 0; }  // a pipe has none
  long getBytesLeft() const;                        // of a file that has one

private:
  std::string_view unread() const { return {ivBlock.data() + ivBegin, ivEnd - ivBegin}; }
  Result readMore();  // RECORD when there was more

  int ivDescriptor;
  long ivFileSize;       // -1: a pipe or a device
  long ivBytesRead = 0;  // from the file into the block
  std::vector<char> ivBlock;
  size_t ivBegin = 0, ivEnd = 0;  // of what is unread in it
};
