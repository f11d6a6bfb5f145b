/*
 * Asks sqlfxsys for the processor speed, then for an item it must refuse.
 */
#include "hrxadmin.h"

#include <gtest/gtest.h>

TEST(AdministrativeApi, TellsTheProcessorSpeedAndRefusesEverythingElse) {
  float speed = 0;
  HRXStatusArea status = {};
  HRXSystemItem item = {HRX_PROCESSOR_SPEED, &speed};
  sqlfxsys(1, &item, &status);
  EXPECT_EQ(status.code, 0);
  EXPECT_GT(speed, 0);

  // A refused call must leave this value alone.
  speed = -1;
  item.token = 41;
  sqlfxsys(1, &item, &status);
  EXPECT_LT(status.code, 0);
  EXPECT_EQ(speed, -1);
}
