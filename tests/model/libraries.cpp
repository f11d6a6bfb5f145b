// What becomes of a model when a library fails. The functions at the top stand in front of those of the same
// name in zlib and ICU, for all tests of this program, and pass each call on unless a test has planned a fault.
#include <dlfcn.h>
#include <unicode/ucnv.h>
#include <zlib.h>

#include "QRVDResult.h"
#include "QRVHeadedModel.h"
#include "messaging/raised.h"

using testing::ElementsAre;

namespace {

enum class Fault { NONE, NO_MEMORY, OTHER_VERSION, LONG_DOCUMENT, NO_SYSTEM_CONVERTER, EXCEPTION };
Fault fault = Fault::NONE;

#define QUOTED(name) #name
#define ORIGINAL(function) reinterpret_cast<decltype(&function)>(dlsym(RTLD_NEXT, QUOTED(function)))

void applyFault(z_stream &stream, const char *&version) {
  if (fault == Fault::NO_MEMORY) stream.zalloc = [](void *, uInt, uInt) -> void * { return nullptr; };
  if (fault == Fault::OTHER_VERSION) version = "0";
}

}  // namespace

int deflateInit2_(z_stream *stream, int level, int method, int bits, int memory, int strategy,
                  const char *version, int size) {
  applyFault(*stream, version);
  const int code = ORIGINAL(deflateInit2_)(stream, level, method, bits, memory, strategy, version, size);
  if (fault == Fault::LONG_DOCUMENT)
    stream->total_in = QRVStoredModel::cvLongestPMML;  // as if that had passed
  return code;
}

int inflateInit2_(z_stream *stream, int bits, const char *version, int size) {
  applyFault(*stream, version);
  return ORIGINAL(inflateInit2_)(stream, bits, version, size);
}

// The XML reader asks for this one when it meets an encoding that it does not know itself.
UConverter *ucnv_openU(const UChar *name, UErrorCode *error) {
  if (fault == Fault::NO_MEMORY) throw std::bad_alloc();
  if (fault == Fault::EXCEPTION) throw std::logic_error("unforeseen");
  return ORIGINAL(ucnv_openU)(name, error);
}

UConverter *ucnv_open(const char *name, UErrorCode *error) {
  return ORIGINAL(ucnv_open)(!name && fault == Fault::NO_SYSTEM_CONVERTER ? "no such" : name, error);
}

namespace {

const std::string document = "<PMML version='2.0'/>";

class LibraryFaults : public RaisingTest {
protected:
  ~LibraryFaults() override { fault = Fault::NONE; }
};

TEST_F(LibraryFaults, WhatCannotBeCompressedIsNoModel) {
  for (const Fault planned : {Fault::NO_MEMORY, Fault::OTHER_VERSION, Fault::LONG_DOCUMENT}) {
    fault = planned;
    EXPECT_EQ(QRVHeadedModel::fromBuffer(document), nullptr);
  }
  EXPECT_THAT(raised(), ElementsAre(1806, 1807, 1819));
}

TEST_F(LibraryFaults, AResultIsWrittenOnlyAsLongAsItCanBeStored) {
  struct Endless : QRVDResult {
    Endless() : QRVDResult(QRV_TREE_CLASSIFICATION) {}
    short writeModelElement(QRVUXMLostream &out) const override {
      for (;;) out.writePCDATA("text");
    }
  };
  fault = Fault::LONG_DOCUMENT;
  EXPECT_EQ(QRVHeadedModel::fromResult(Endless()), nullptr);
  EXPECT_THAT(raised(), ElementsAre(1819));
}

TEST_F(LibraryFaults, AModelThatCannotBeUnpackedIsNotCalledDamaged) {
  const auto model = QRVHeadedModel::fromBuffer(document);
  for (const Fault planned : {Fault::NO_MEMORY, Fault::OTHER_VERSION}) {
    fault = planned;
    EXPECT_FALSE(model->getPMMLInBuffer());
  }
  EXPECT_THAT(raised(), ElementsAre(1809, 1810));
  fault = Fault::NONE;
  EXPECT_EQ(model->getPMMLInBuffer(), document);
}

TEST_F(LibraryFaults, AnExceptionOfTheXMLReaderIsToldWithItsReason) {
  EXPECT_EQ(QRVHeadedModel::fromBuffer("<!DOCTYPE PMML [<!ENTITY % p 'x'>]>" + document), nullptr);
  EXPECT_THAT(raised(), ElementsAre(1816, 1830));
  EXPECT_THAT(raisedTexts, testing::HasSubstr("parameter entities"));
}

TEST_F(LibraryFaults, AnyOtherExceptionFailsTheScanButLackOfMemoryPasses) {
  const std::string foreign = "<?xml version='1.0' encoding='ISO-8859-2'?>" + document;
  fault = Fault::EXCEPTION;
  EXPECT_EQ(parsePMML(foreign).ivRC, QRV_ERROR);
  EXPECT_THAT(raised(), ElementsAre(1820, 1830));
  fault = Fault::NO_MEMORY;
  EXPECT_THROW(parsePMML(foreign), std::bad_alloc);
}

// In a process of its own: the XML library starts once, and a failure stays.
TEST(LibraryFaultsDeathTest, WithoutTheXMLLibraryNoDocumentIsRead) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto read = [] {
    QRVMsg::init({.errorFile = "NONE"});
    QRVString::setDefaultConverter("UTF-8");
    fault = Fault::NO_SYSTEM_CONVERTER;
    const bool isRead = QRVHeadedModel::fromBuffer(document) != nullptr;
    std::cerr << QRVMsg::getInstance()->currentError().number;
    std::_Exit(isRead);
  };
  EXPECT_EXIT(read(), testing::ExitedWithCode(0), "1814");
}

}  // namespace
