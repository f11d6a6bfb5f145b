/*
 * Runs clustering tasks from their XML text alone, with no connection set, and keeps status,
 * message and model of each run.
 */
#include "QRVDMMiningTask.h"

#include <gtest/gtest.h>

namespace {

struct Outcome {
  short status;
  int32_t message;
  bool hasModel;
};

Outcome run(const QRVString &xml) {
  short rc = 0;
  QRVDMClusTask task(rc, QRV_CALL_SQL, "DM_test", QRVString::getDefaultLocale(), "1208", xml);
  const short status = task.run();
  return {status, task.getErrorMsgId(), task.getModel() != nullptr};
}

TEST(MiningTask, EndsARunWithoutAModelAsAFailure) {
  const Outcome withoutEngine = run("<MiningTask/>");
  EXPECT_LT(withoutEngine.status, 0);
  EXPECT_EQ(withoutEngine.message, 1054);
  EXPECT_FALSE(withoutEngine.hasModel);

  // Text that cannot be parsed has a message of its own, apart from 1054 for a readable task that
  // yields no model.
  const Outcome unreadable = run("<MiningTask");
  EXPECT_LT(unreadable.status, 0);
  EXPECT_EQ(unreadable.message, 1259);
}

}  // namespace
