/*
 * Calls type methods as the database server does, with plain pointers only, and checks what comes
 * back in the result, the null indicators, the SQL state and the message. Self supplies small
 * operations, QRV_METHOD turns them into entry points, and Server holds the surroundings of a call
 * and fills in the pointers that a test does not name. The last test calls delivered methods in
 * the same way and reads the trace they write.
 */
#include "QRVTypeMethod.h"

#include <gmock/gmock.h>

#include <cstring>

#include "messaging/messaging.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// A value with the operations that the tests need.
struct Self : QRVDMValue {
  using QRVDMValue::QRVDMValue;
  // A short from an operation that changes the value is a status, here 0, and the caller gets the
  // changed value as the result.
  short setName(const QRVString &name) { return ivDocument.version.set(name), 0; }
  std::optional<QRVString> getName() const { return ivDocument.version.get(); }
  std::optional<QRVString> getText(int32_t length) const { return QRVString(std::string(length, 'x')); }
  // A const operation returns its answer itself, so this negative number is a result and no
  // failure.
  int16_t getSmall() const { return -7; }
  // Three ways to fail: an exception for lack of memory, another exception with a text, and a bare
  // status that leaves no message behind.
  short fail(int32_t kind) {
    if (kind == 0) throw QRVMemoryException();
    if (kind == 1) throw std::runtime_error("out of luck");
    return QRV_ERROR;
  }
};
QRV_METHOD(test_setName, setName);
QRV_METHOD(test_getName, getName);
QRV_METHOD(test_getText, getText);
QRV_METHOD(test_getSmall, getSmall);
QRV_METHOD(test_fail, fail);

// A length followed by the text. In a result, the length tells the method beforehand how much room
// there is, and afterwards how much was written. The text given to the constructor may have at
// most 999 characters, as strcpy adds a zero.
struct Clob {
  uint32_t length = 0;
  char text[1000] = "";

  Clob() = default;
  Clob(const std::string &value) : length(value.size()) { std::strcpy(text, value.c_str()); }
};

// What the server has around a call.
struct Server {
  char sqlState[6] = "00000";
  char message[70] = "";
  uint32_t information[77] = {};   // the code pages lie at byte 260
  std::array<int16_t, 5> nulls{};  // SELF, the input, the result

  explicit Server(uint32_t singleByte = 819, uint32_t mixed = 1208) {
    // Index 65 is byte 65 * 4 = 260, and index 67 is byte 268.
    information[65] = singleByte;
    information[67] = mixed;
  }
  // Completes the arguments from the number of pointers that the method takes. The last five are
  // the same for each method; what is missing before them are null indicators. For test_setName
  // three arguments are followed by five indicators, two for SELF, one for the name and two for
  // the result. For test_getName two are followed by three, so its result has index 2.
  template <class... Pointer>
  void call(void (*method)(Pointer...), std::vector<void *> arguments) {
    for (size_t i = 0; arguments.size() < sizeof...(Pointer) - 5; ++i) arguments.push_back(&nulls.at(i));
    for (void *last : std::initializer_list<void *>{sqlState, nullptr, nullptr, message, information})
      arguments.push_back(last);
    std::array<void *, sizeof...(Pointer)> pointers;
    std::ranges::copy(arguments, pointers.begin());
    std::apply(method, pointers);
  }
};

const std::string document = "<DataMining version=\"ABC\"></DataMining>";

TEST(TypeMethod, ReturnsAChangedValueThatFillsItsRoom) {
  Clob self("<DataMining/>"), result;
  char name[] = "ABC";
  Server server;
  // The document has 39 characters, which is exactly the room. With 38 the call must fail, mark
  // both indicators of the result and name both numbers.
  result.length = document.size();
  server.call(test_setName, {&self, name, &result});
  EXPECT_EQ(std::string(result.text, result.length), document);
  EXPECT_THAT(server.nulls, testing::ElementsAre(0, 0, 0, 0, 0));
  EXPECT_STREQ(server.sqlState, "00000");

  result.length = document.size() - 1;
  server.call(test_setName, {&self, name, &result});
  EXPECT_EQ(server.nulls[3], -1);
  EXPECT_EQ(server.nulls[4], -1);
  EXPECT_STREQ(server.sqlState, "38M01");
  EXPECT_THAT(server.message, AllOf(StartsWith("E 5000: "), HasSubstr("39"), HasSubstr("38")));
}

TEST(TypeMethod, ReturnsATextThatFillsItsRoom) {
  Clob self;
  char result[128];
  Server server;
  // 127 characters and the closing zero fill the 128 bytes; one more character must be refused,
  // not cut off.
  int32_t length = 127;
  server.call(test_getText, {&self, &length, result});
  EXPECT_EQ(result, std::string(127, 'x'));
  EXPECT_EQ(server.nulls[3], 0);

  length = 128;
  server.call(test_getText, {&self, &length, result});
  EXPECT_EQ(server.nulls[3], -1);
  EXPECT_THAT(server.message, StartsWith("E 5003: "));
}

TEST(TypeMethod, DoesNotTakeASmallAnswerForAStatus) {
  Clob self;
  int16_t result = 0;
  Server server;
  server.call(test_getSmall, {&self, &result});
  EXPECT_EQ(result, -7);
  EXPECT_STREQ(server.sqlState, "00000");
}

// The text of a null value is whatever the server left there.
TEST(TypeMethod, TakesAValueForNullWhenEitherOfItsIndicatorsSaysSo) {
  for (int indicator : {0, 1}) {
    Clob self(document);
    // With such a length, any attempt to read the text would run far beyond it, so the method has
    // to look at the indicators first. A null result is no error, and the state stays 00000.
    self.length = 0xFFFFFFFF;
    char result[128];
    Server server;
    server.nulls[indicator] = -1;
    server.call(test_getName, {&self, result});
    EXPECT_EQ(server.nulls[2], -1);
    EXPECT_STREQ(server.sqlState, "00000");
  }
}

// Whatever way the operation fails, the caller must get an error state, a message that is not
// empty and a null result.
TEST(TypeMethod, NeverPassesAFailureForASuccess) {
  const char *expected[][2] = {{"38000", "The system has an memory allocation error"},
                               {"38M01", "out of luck"},
                               {"38M01", "The call failed without a message."}};
  for (int32_t kind : {0, 1, 2}) {
    Clob self, result;
    Server server;
    server.call(test_fail, {&self, &kind, &result});
    EXPECT_STREQ(server.sqlState, expected[kind][0]);
    EXPECT_STREQ(server.message, expected[kind][1]);
    EXPECT_EQ(server.nulls[3], -1);
  }
}

TEST(TypeMethod, WorksInTheCodePageOfTheDatabase) {
  Clob self("<DataMining version=\"M\xFCller\"/>");
  char result[128];
  // Without a mixed code page the single-byte one counts. The name must come back as the same byte
  // \xFC, and not as the two bytes it has in UTF-8.
  Server server(819, 0);
  server.call(test_getName, {&self, result});
  EXPECT_STREQ(result, "M\xFCller");

  Server unknown(1, 999999);
  unknown.call(test_getName, {&self, result});
  EXPECT_STREQ(unknown.sqlState, "38M01");
  EXPECT_THAT(unknown.message, StartsWith("E 1601: "));
}

// Delivered methods, declared by way of those above that take as many pointers.
extern "C" test_setName_method::EntryPoint udf_setColumns, udf_defMiningData;
extern "C" test_getName_method::EntryPoint udf_getNOColumns;

// The environment must be set before the first call, and the trace ended before its file is read.
// A null input has different effects: setColumns gives back the value as it was, even though it is
// no XML, while defMiningData returns null.
TEST(TypeMethod, TracesWhatPeopleSearchFor) {
  const Folder folder;
  setenv("QRV_JW_TRACEFILE", std::string(folder / "trace").c_str(), 1);
  setenv("QRV_JW_TRACELEVEL", "ALL", 1);
  Clob self("<MiningData><Column/><Column/></MiningData>"), broken("no XML"), result;
  int32_t count = 0;
  char text[] = "T";
  result.length = sizeof result.text;
  Server().call(udf_getNOColumns, {&self, &count});
  Server().call(udf_getNOColumns, {&broken, &count});
  Server().call(udf_setColumns, {&broken, text, &result});
  Server().call(udf_defMiningData, {&self, text, &result});
  for (auto *method : {udf_setColumns, udf_defMiningData}) {
    Server withoutInput;
    withoutInput.nulls[2] = -1;
    withoutInput.call(method, {&broken, text, &result});
  }
  unsetenv("QRV_JW_TRACEFILE");
  unsetenv("QRV_JW_TRACELEVEL");
  QRVTrace::exit();

  expectInOrder(contentOf(folder / "trace"),
                {"udf_getNOColumns: rc after parse = 0\n", "udf_getNOColumns: rc=0, num=2\n",
                 "udf_getNOColumns: *pOut=2\n", "udf_getNOColumns: rc=-2, num=0\n",
                 "udf_setColumns: rc after parse = -2\n", "udf_setColumns: rc after setColumns = -2\n",
                 "udf_defMiningData: xmlIn=<MiningData>", "udf_defMiningData: xmlOut=<DataMining>",
                 "udf_setColumns: NULL input, xmlOut=no XML\n", "udf_defMiningData returns NULL\n"});
}

}  // namespace
