// The stored form of a model: what lies in model columns and model files. Two headers stand in front of the
// PMML document, which is one gzip member that any gzip reader unpacks. Numbers are big-endian.
//
//   header        0  "QRV", 0
//                 4  16 bits each: 1, 1, kind of the model, 1, where the data header begins, 0, 0, 0
//                20  32 bits: seconds since 1970 when it was stored
//                24  0 (64 bits)
//                32  16 bits: length n of the model's name in UTF-16 units
//                34  the name in UTF-16BE; two zero bytes when it is empty
//   data header   0  "qrv", 0
//                 4  32 bits each: 16 (for UTF-16BE), bytes of the document, bytes of the data
//                16  16 bits: 1 = the data is a gzip member; 0 = it is the document itself (read, never written)
//                18  Adler-32 of the document
//                22  the data; what may follow it is kept
//
// A document is UTF-16BE without a byte order mark.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "QRVResultType.h"
#include "export.h"

// What the headers tell, and the data, which lies elsewhere.
struct QRV_EXPORT QRVStoredModel {
  static constexpr size_t cvLongestPMML = 0x7FFFFFFF;  // bytes

  QRV_ResultType kind = QRV_NO_RESULT;
  std::u16string name;    // big-endian units
  size_t pmmlLength = 0;  // in bytes
  bool isCompressed = true;
  uint32_t adler32 = 0;
  std::string_view data;

  std::string write() const;  // with the time of now

  // Whether the bytes begin as a stored model does; all others may be a plain document.
  static bool checkForHeader(std::string_view bytes);
  // Both answer nothing for damaged bytes, which has been raised. The headers come from outside: no length in
  // them is believed before it fits.
  static std::optional<QRVStoredModel> read(std::string_view bytes);
  std::optional<std::u16string> uncompressPMML() const;
  // The document piece by piece, until take returns false: then the status is 1.
  using Take = std::function<bool(std::u16string_view piece)>;
  short uncompressPMML(const Take &take) const;
};
