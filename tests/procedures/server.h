// The server's side of a call, for tests that call the entry points themselves.
#pragma once

#include "messaging/messaging.h"

using Text = const char *;

#define ROW Text, Text, Text, Text  // table, column, id column and id
#define SERVER_BLOCK char *sqlState, Text, Text, char *diagText, const void *information

using TaskProcedure = int(const void *task, const unsigned char *callId, ROW, const short *nulls,
                          SERVER_BLOCK);
extern "C" {
TaskProcedure qrv_spbuildClusModel, qrv_spbuildClasModel, qrv_spbuildRuleModel, qrv_sptestClasModel;
int qrv_spbuildClusModelT(ROW, ROW, const short *nulls, SERVER_BLOCK);
int qrv_sptestClasModelTC(ROW, const unsigned char *callId, ROW, const short *nulls, SERVER_BLOCK);
int qrv_sptestClasInputModel(const void *data, ROW, ROW, const short *nulls, SERVER_BLOCK);
int qrv_sptestClasInputModelT(ROW, ROW, ROW, const short *nulls, SERVER_BLOCK);
int qrv_spgetMiningData(Text table, char *description, short *nulls, SERVER_BLOCK);
int qrv_spCancelRequest(Text table, const unsigned char *callId, const short *nulls, SERVER_BLOCK);
int qrv_spSetenv(Text name, Text value, const short *nulls, SERVER_BLOCK);
int qrv_spGetenv(char *variables, const short *nulls, SERVER_BLOCK);
void qrvTreeClassApply(ROW, Text record, char *predicted, double *confidence, short *nulls, SERVER_BLOCK,
                       void **scratchpad, const int32_t *step);
}

#undef ROW
#undef SERVER_BLOCK

// What the server hands to every routine behind its arguments.
struct ServerBlock {
  explicit ServerBlock(uint32_t singleByte = 819, uint32_t mixed = 0) {
    information[65] = singleByte;  // the code pages lie at byte 260
    information[67] = mixed;
  }
  // The arguments end with their null indicators.
  int call(auto procedure, auto... arguments) {
    return procedure(arguments..., sqlState, "", "", diagText, information);
  }
  std::string answer() const { return std::string(sqlState) + " " + diagText; }

  char sqlState[6] = "00000", diagText[71] = "";
  uint32_t information[77] = {};
};

inline const std::string success = "00000 ";

// The bytes of a CLOB: its length, then the text.
inline std::string clobOf(const std::string &text) {
  const auto length = static_cast<uint32_t>(text.size());
  return std::string(reinterpret_cast<const char *>(&length), sizeof length) + text;
}

// All calls are traced in full, into the folder of the test.
class TracedRoutineTest : public RoutineTest {
protected:
  TracedRoutineTest() {
    setenv("TMPDIR", folder.path().c_str(), true);
    setenv("QRV_JW_TRACELEVEL", "ALL", true);
  }
  ~TracedRoutineTest() override {
    unsetenv("QRV_JW_TRACELEVEL");
    unsetenv("TMPDIR");
  }

  void expectTraceInOrder(std::initializer_list<std::string> lines) {
    expectInOrder(contentOf(folder / "qrvJwTrace.log"), lines);
  }
};
