// Makes a stored model of a document while that is being written. The document never lies in memory as a
// whole: it passes through in pieces, which become UTF-16BE, lose their line breaks and are compressed.
//
//   QRVModelPacker packer(QRVString::getDefaultConverter());
//   std::ostream out(&packer);
//   out << ...;
//   std::string stored = packer.finish(kind, name);
//
// The stream goes bad as soon as the document is longer than a stored one can be.
#pragma once

#include <zlib.h>

#include <streambuf>

#include "QRVResultType.h"
#include "QRVString.h"

class QRV_EXPORT QRVModelPacker : public std::streambuf {
public:
  explicit QRVModelPacker(UConverter &encoding);  // of the text that comes
  ~QRVModelPacker() override { deflateEnd(&ivStream); }

  void appendUTF16BE(std::u16string_view units);  // text that needs no conversion

  // The stored model; empty when it cannot be made, which has been raised.
  std::string finish(QRV_ResultType kind, const QRVString &name);

private:
  // Each call brings whole characters.
  std::streamsize xsputn(const char *text, std::streamsize size) override;
  int overflow(int character) override;

  void convert();
  void stripAndCompress(size_t end);
  bool isLineBreak(size_t at) const;
  bool isTooLong() const;
  void compressPMML(std::u16string_view pmml, int flush);

  UConverter &ivEncoding;
  std::string ivText;      // not yet converted
  std::u16string ivUnits;  // not yet compressed; big-endian
  z_stream ivStream{};
  int ivStartCode = Z_OK;  // any other: the stream could not be started, which finish raises
  gz_header ivGzipHeader{};
  uint32_t ivAdler32 = 1;  // of nothing
  std::string ivData;
};
