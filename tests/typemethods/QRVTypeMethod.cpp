// What a server may pass to a method, beyond what the small one does.
#include <gtest/gtest.h>

extern "C" void udf_clusUseDataSpec(void *, void *, void *, void *, void *, void *, void *, void *, void *,
                                    void *, void *, void *, void *, void *);

namespace {

struct Clob {
  uint32_t length = 0;
  char text[200] = "";
};

Clob clob(std::string_view text) {
  Clob value{uint32_t(text.size())};
  text.copy(value.text, sizeof value.text);
  return value;
}

const Clob settings = clob("<MiningSettings></MiningSettings>");
const Clob dataSpec = clob("<LogicalDataSpec></LogicalDataSpec>");
const std::string changed =
    "<DataMining><MiningSettings><LogicalDataSpec></LogicalDataSpec></MiningSettings></DataMining>";

struct Call {
  Clob self = settings, spec = dataSpec, result{sizeof Clob::text};
  int16_t selfNull[2] = {0, 0}, specNull[2] = {0, 0}, resultNull[2] = {0, 0};
  char sqlState[6] = "00000", message[70] = "";

  // The changed settings, or the beginning of the message.
  std::string run() {
    uint32_t information[77] = {};
    information[65] = 1208;
    char name[] = "DM_useDataSpec";
    udf_clusUseDataSpec(&self, &spec, &result, &selfNull[0], &selfNull[1], &specNull[0], &specNull[1],
                        &resultNull[0], &resultNull[1], sqlState, name, nullptr, message, information);
    EXPECT_EQ(resultNull[0], resultNull[1]);
    return resultNull[0] < 0 ? std::string(message, 7) : std::string(result.text, result.length);
  }
};

TEST(TypeMethod, ReadsNoTextThatIsNull) {
  for (int indicator : {0, 1}) {
    Call call;
    call.self.length = 0xFFFFFFFF;
    call.selfNull[indicator] = -1;
    EXPECT_EQ(call.run(), changed);
  }
  Call call;
  call.spec.length = 0xFFFFFFFF;
  call.specNull[0] = -1;
  EXPECT_EQ(call.run(), changed);
}

TEST(TypeMethod, DoesNotTakeAValueWithoutTextForNull) {
  Call call;
  call.specNull[1] = -1;
  EXPECT_EQ(call.run(), "E 1230:");
  EXPECT_STREQ(call.sqlState, "38M01");
}

TEST(TypeMethod, FillsItsResultToTheLastByte) {
  Call call;
  call.result.length = changed.size();
  EXPECT_EQ(call.run(), changed);
  call.result.length = changed.size() - 1;
  EXPECT_EQ(call.run(), "E 5000:");
}

}  // namespace
