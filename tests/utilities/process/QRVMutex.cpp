// The lock of the process, and the timer.
#include "QRVMutex.h"

#include <gtest/gtest.h>

#include <atomic>
#include <ctime>
#include <thread>

#include "QRVTimer.h"

using namespace std::chrono_literals;

namespace {

TEST(Mutex, KeepsOtherThreadsWaitingUntilItEnds) {
  std::atomic<bool> hasEntered = false;
  std::thread other;
  {
    const QRVMutex lock;
    other = std::thread([&] {
      EXPECT_EQ(QRVMutex::lockResource(), 0);
      hasEntered = true;
      EXPECT_EQ(QRVMutex::unlockResource(), 0);
    });
    // Gives the other thread time to reach the lock. The join has to wait until the block has
    // ended, or both threads would wait for each other.
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(hasEntered);
  }
  other.join();
  EXPECT_TRUE(hasEntered);
}

TEST(Timer, StartsAgainWhenItIsReset) {
  QRVTimer timer;
  // The copy keeps the old start when the timer is reset. It is read last, so the difference is at
  // least the 0.02 seconds slept.
  const QRVTimer first = timer;
  std::this_thread::sleep_for(20ms);
  timer.reset();
  const double sinceReset = timer.getElapsedTime();
  EXPECT_GE(first.getElapsedTime() - sinceReset, 0.02);
  EXPECT_NEAR(QRVTimer::getSystemTime(), std::time(nullptr), 60);
}

}  // namespace
