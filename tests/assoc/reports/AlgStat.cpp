/*
 * Checks what the search reports about itself: the table of passes, the use of memory, the clock
 * and the time limit. A row of the table is open while its pass runs, is closed by the call that
 * begins the next one, and may get its counts later. Lines are printed once, so the expected
 * traces depend on the order of these calls.
 */
#include <thread>

#include "WorkingMem.h"
#include "assoc/shop.h"
#include "hostLocale.h"

namespace {

// Without the times, which stand in the columns 4 to 16.
Texts withoutTimes(Texts lines) {
  // The first two lines are headings and are left alone, so there must be at least two.
  for (std::string &line : std::span(lines).subspan(2)) line.replace(4, 13, "(time)");
  return lines;
}

TEST(AlgStat, ShowsEachClosedRowOnce) {
  const HostNumbers host;  // changes nothing in the trace
  AprioriStat stat(true);
  const Texts lines = traced([&] {
    // Everything goes to the open row until next_pass closes it, which also opens the row of
    // length 2.
    stat.open().addLarge(70);
    stat.open().candsup = 90;
    stat.open().tlen = 2.5;
    stat.next_pass();
    // 1572864 bytes, shown as 1.50 megabytes.
    stat.open().mem_used = 3 << 19;
    stat.open().npruned = 4;
    stat.open().hit_ratio = 1234;
    // Opens a row of the next length within the same pass, which shows a dot for its number. The
    // row of length 9 stays open and is therefore not displayed.
    stat.same_pass();
    stat.same_pass(9);
    // Gives the two closed rows the counts that were not known before. The hit ratio is then 1234
    // / 100 = 12.34, with 100 as the support of the candidates.
    stat.set_prev(2, std::vector<AlgStat::Counts>{{8, 100, 2, 60}, {}});
    stat.display();
    // Adds nothing, as the closed rows have been shown already; a quiet table adds nothing for the
    // next pass either.
    stat.display();
    stat.quiet = true;
    stat.next_pass();
  });
  EXPECT_THAT(
      withoutTimes(lines),
      ElementsAre(
          "Pass  CPU    Real   Memory        #Freq   #Cand    #Cand     Freq      Cand      Hit    Trans ",
          "Num.  Time   Time    Used   Len  Itemset  Itemset   Pruned   Support   Support   Ratio    Len ",
          " 1  (time)           1        1                         70        90              2.50",
          " 2  (time)    1.50    2        2        8        4       60       100     12.34        ",
          " .  (time)            3        0        0" + std::string(2 + 8 + 20 + 9 + 7, ' ')));
  // 2 of 8 candidates were large. A length without candidates gives 0, not a division by zero.
  EXPECT_EQ(stat.cand_frac_large(2), 0.25);
  EXPECT_EQ(stat.cand_frac_large(3), 0);
}

TEST(AlgStat, HasColumnsForNegativeItemsets) {
  AlgStat stat(true);
  const Texts lines = traced([&] {
    // The next row keeps the length 1, so it shows a dot in place of the length.
    stat.next_pass(1);
    stat.open().addCandidate(5);
    // The candidate and the negative itemset each count as 1 with a support of 5, and nothing
    // becomes frequent.
    stat.open().addNegative(5);
    stat.next_pass();
  });
  EXPECT_THAT(
      withoutTimes(lines),
      ElementsAre(
          "Pass  CPU    Real   Memory        #Freq #Negative  #Cand    #Cand     Freq     Negative   Cand  ",
          "Num.  Time   Time    Used   Len  Itemset  Itemset  Itemset   Pruned   Support   Support   Support",
          " 1  (time)           1        0" + std::string(10 + 19 + 7, ' ') + "0" + std::string(19, ' ') +
              "0",
          " 2  (time)            .        0        1       1        0        0         5         5  "));
}

TEST(WorkingMem, ShowsWhatStaysOnlyOnce) {
  // The total is 2048 + 1000 = 3048 bytes, and 1548 - 3048 = -1500 are free. Both are cut towards
  // zero, to 2K and -1K.
  WorkingMem memory = {.budget = 1548, .itemHashMem = 2048, .largeMem = 1000};
  EXPECT_THAT(traced([&] { memory.display(); }),
              ElementsAre("ItemHash : 2K", "HashTree: 0K", "FlatTax: 0K", "AgrioriGen: 0K", "DbStat: 0K",
                          "Total: 2K", "Free: -1K"));
  // The line of the item hash is not repeated. Assigning a new value below makes such lines appear
  // again.
  EXPECT_EQ(traced([&] { memory.display(); }).size(), 6u);

  memory = {.namesMem = 1024, .taxonomyMem = 3000};
  EXPECT_THAT(traced([&] { memory.display(); }), testing::IsSupersetOf({"Taxonomy: 2K", "NumName : 1K"}));
}

TEST(RealTime, CarriesAndBorrows) {
  RealTime time = {5, 300000};
  // 5.3 - 1.8 borrows a second to give 3.5, and adding 0.75 carries one to give 4.25.
  time -= {1, 800000};
  EXPECT_EQ(std::pair(time.sec, time.usec), std::pair(3l, 500000l));
  EXPECT_EQ(static_cast<float>(time += {0, 750000}), 4.25f);
  time.clear();
  EXPECT_EQ(static_cast<float>(time), 0);
}

TEST(ProgressIndicator, ATimeLimitStopsALoopThatReportsNothing) {
  Messages messages;
  QRVKProgressIndicator progress;
  // A negative limit only raises a warning, and the work goes on without one.
  progress.PortSetTimer(-60);
  EXPECT_EQ(messages.take(), 8092);
  EXPECT_TRUE(progress.report(0));

  progress.PortSetTimer(1);
  // The limit ends the loop after about a second; without it the loop would give up after some
  // three seconds.
  for (int i = 0; i < 300 && progress.goesOn(); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_EQ(messages.take(), 8114);
  EXPECT_FALSE(progress.goesOn() || progress.report(0));
  // The stop is told once, however often it is asked for.
  EXPECT_EQ(messages.take(), 0);
}

}  // namespace
