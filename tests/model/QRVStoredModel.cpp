/*
 * Checks the binary form of a stored model: the header, the name, the data header and the packed
 * document behind them. store packs a document through a stream. answerTo goes the way of a
 * reader, checkForHeader, then read, then uncompressPMML, and tells in one word or message number
 * how far it came. Most tests overwrite bytes of one stored model at fixed positions, so they
 * depend on the name DEMO1, which puts the data header at 44.
 */
#include "QRVStoredModel.h"

#include <ostream>
#include <random>

#include "QRVModelPacker.h"
#include "messaging/messaging.h"

using namespace std::string_literals;

namespace {

std::string hex(std::string_view bytes) {
  std::string digits;
  // The byte must be unsigned, or one above 127 would give a negative index.
  for (unsigned char byte : bytes)
    digits.append({"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]});
  return digits;
}

const std::string document = "<PMML version=\"2.0\"/>";

class QRVStoredModelTest : public MessagingTest {
protected:
  QRVStoredModelTest() { start(); }

  static std::string store(QRV_ResultType kind, const QRVString &name, const std::string &pmml = document) {
    QRVModelPacker packer(QRVString::getDefaultConverter());
    std::ostream(&packer) << pmml;
    return packer.finish(kind, name);
  }
  // Whether the stored bytes hold the document, or the number of the message.
  static std::string answerTo(std::string_view bytes, const std::string &expected = document) {
    QRVMsg::getInstance()->iresetMessage();
    if (!QRVStoredModel::checkForHeader(bytes)) return "not stored";
    const auto model = QRVStoredModel::read(bytes);
    const auto pmml = model ? model->uncompressPMML() : std::nullopt;
    if (!pmml) return std::to_string(QRVMsg::getInstance()->currentError().number);
    return QRVString(QRVUTF16BEptr{*pmml}, QRVString::getDefaultConverter()) == expected.c_str() ? "read"
                                                                                                 : "changed";
  }

  const std::string stored = store(QRV_DEMOGRAPHIC_CLUSTERING, "DEMO1");
};

TEST_F(QRVStoredModelTest, HasTheBytesThatEveryReaderExpects) {
  // 34 bytes up to the name, 5 characters at 2 bytes and 22 bytes of data header make 66. The
  // member follows.
  const std::string headers = hex(stored.substr(0, 66)), member = stored.substr(66);
  // One byte is enough because the member of this short document stays below 256 bytes.
  const std::string memberLength = hex("\0\0\0"s + static_cast<char>(member.size()));
  EXPECT_EQ(headers.substr(0, 40),
            "515256000001"
            "0001"
            "000a"
            "0001"
            "002c"
            "000000000000");
  EXPECT_NEAR(std::stol(headers.substr(40, 8), nullptr, 16), std::time(nullptr), 5);
  // The document length 2a is 42: 21 characters at 2 bytes each. The numbers in the headers are
  // big-endian.
  EXPECT_EQ(headers.substr(48),
            "0000000000000000"
            "0005"
            "00440045004d004f0031"
            "71727600"
            "00000010"
            "0000002a" +
                memberLength +
                "0001"
                "8ac40617");
  EXPECT_EQ(hex(member.substr(0, 10)), "1f8b080000000000000b");
  // The gzip trailer holds CRC and length with the low byte first, so 42 reads 2a000000 here.
  EXPECT_EQ(hex(member.substr(member.size() - 8)),
            "d0992f4a"
            "2a000000");
}

TEST_F(QRVStoredModelTest, NeedsNoName) {
  const std::string bytes = store(QRV_TREE_CLASSIFICATION, "");
  // Even without a name two zero bytes follow its length, so the data header starts at 36 and not
  // at 34.
  EXPECT_EQ(hex(bytes.substr(32, 6)),
            "0000"
            "0000"
            "7172");
  EXPECT_EQ(answerTo(bytes), "read");
}

// It fills the buffer for the packed bytes several times.
TEST_F(QRVStoredModelTest, HoldsALongDocumentThatHardlyCompresses) {
  std::string digits;
  // The generator has its default seed, so each run packs the same digits.
  for (std::minstd_rand random; digits.size() < 100000;) digits += std::to_string(random());
  EXPECT_EQ(answerTo(store(QRV_TREE_CLASSIFICATION, "", digits), digits), "read");
}

TEST_F(QRVStoredModelTest, BelievesNoLengthThatDoesNotFit) {
  // Positions in the stored model: 12 offset of the data header, 32 length of the name, 48 code
  // page, 52 length of the document, 56 length of the member, 60 method, 62 check value. A
  // document length that is too large is taken as an estimate if the data could hold it; 40
  // instead of 42 fails with 1808. A member needs 18 bytes for gzip header and trailer, so 17 is
  // refused.
  const size_t end = stored.size();
  const struct {
    const char *what;
    size_t position;
    std::string bytes;
    const char *answer;
  } cases[] = {
      {"nothing", 0, "", "read"},
      {"other versions, times and reserved words", 4, "\x7F\x7F\x7F\x7F"s, "read"},
      {"the time stamp, CRC and length of the member", end - 8, "12345678", "read"},
      {"something behind the data", end, "trailer", "read"},
      {"another code page", 48, "\0\0\0\x08"s, "read"},
      {"a document that is longer than the real one", 52, "\0\0\0\xFF"s, "read"},
      {"a document that is shorter", 52, "\0\0\0\x28"s, "1808"},
      {"a document that the data cannot hold", 52, "\x7F\xFF\xFF\xFF"s, "1811"},
      {"data beyond the end", 56, "\x7F\xFF\xFF\xFF"s, "1811"},
      {"data without room for a member", 56, "\0\0\0\x11"s, "1811"},
      {"an unknown method", 60, "\0\x02"s, "1813"},
      {"a document stored as it is, beyond the end", 52, "\0\0\xFF\xFF\0\0\0\0\0\0"s, "1811"},
      {"the check value", 62, "x", "1811"},
      {"the compressed bytes", 80, "xxxxxxxx", "1811"},
      {"a name that reaches into the data header", 32, "\0\x06"s, "1811"},
      {"a negative length of the name", 32, "\xFF\xFF"s, "1811"},
      {"no data header at its place", 12, "\0\x2E"s, "not stored"},
      {"a data header beyond the end", 12, "\xFF\xFE"s, "not stored"},
      {"a data header inside the header", 4, "qrv\0xxxx\0\x04"s, "1811"},
  };
  for (const auto &[what, position, bytes, answer] : cases) {
    std::string changed = stored;
    EXPECT_EQ(answerTo(changed.replace(position, bytes.size(), bytes)), answer) << what;
  }
  // With 48 bytes the mark of the data header, 44 to 47, is complete. From there on the model is
  // recognised but cannot be read.
  for (size_t length = 0; length < end; ++length)
    EXPECT_EQ(answerTo(stored.substr(0, length)), length < 48 ? "not stored" : "1811") << length;
}

TEST_F(QRVStoredModelTest, TracesWhatIsOddInTheHeaders) {
  const TraceFile trace(folder);
  answerTo(std::string(stored).replace(48, 8, "\0\0\0\x08\0\0\0\xFF"s));
  answerTo(std::string(stored).replace(60, 2, "\0\x02"s));
  expectInOrder(trace.text(), {"unknown codepage 8", "uncompress PMML, estimated length=255, actual=42",
                               "WARNING: uncompressed with faulty length", "unknown compression method 2"});
}

TEST_F(QRVStoredModelTest, ReadsADocumentThatIsStoredAsItIs) {
  std::string bytes = stored.substr(0, 66);
  // Method 0 means that the document is not packed. Its length of 42 still fits the bytes appended
  // below, two for each character.
  bytes.replace(60, 2, "\0\0"s);
  for (char unit : document) bytes.append({'\0', unit});
  EXPECT_EQ(answerTo(bytes), "read");
}

TEST_F(QRVStoredModelTest, CutsANameThatItsHeaderCannotHold) {
  const std::string bytes = store(QRV_TREE_CLASSIFICATION, std::string(20000, 'x'));
  EXPECT_EQ(answerTo(bytes), "read");
  // The data header starts at 34 + 2 * 16366 = 32766. One more character would give 32768, which
  // no longer fits a signed number of 16 bits.
  EXPECT_EQ(QRVStoredModel::read(bytes)->name.size(), 16366u);
}

}  // namespace
