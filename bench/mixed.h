// A new database with the table MIXED, which is the same on every machine: five numbers X1 to X5 and five
// categories C1 to C5 from eight hidden groups, and a CLASS that depends on five of them and is wrong for
// every tenth row. The first row is 20.68, 79.678, 77.844, 73.196, 43.202, c1, c1, c5, c3, c0, no.
#pragma once

#include <sqlite3.h>

#include <array>
#include <random>

#include "scratchDatabase.h"

struct MixedRow {
  std::array<double, 5> x;
  std::array<int, 5> c;
  bool isYes;

  explicit MixedRow(std::minstd_rand &generator) {
    const auto r = [&generator](int n) { return static_cast<int>(generator() % n); };
    const int group = r(8);
    for (int j = 1; j <= 5; ++j) {
      const int first = r(20000), second = r(20000);
      x[j - 1] = (10000 * ((group * (2 * j - 1) + j) % 8) + first + second) / 1000.0;
    }
    constexpr int categories[] = {2, 4, 6, 8, 12};
    for (int j = 1; j <= 5; ++j)
      c[j - 1] = r(10) < 7 ? (group + j) % categories[j - 1] : r(categories[j - 1]);
    isYes = (x[0] + x[1] > 110) != (c[2] < 2) || (x[2] < 30 && c[3] == 1);
    if (r(10) == 0) isYes = !isYes;
  }
};

struct MixedTable : ScratchDatabase {
  explicit MixedTable(long rows) {
    database.run(
        "CREATE TABLE MIXED (X1 DOUBLE, X2 DOUBLE, X3 DOUBLE, X4 DOUBLE, X5 DOUBLE, C1 VARCHAR(40),"
        " C2 VARCHAR(40), C3 VARCHAR(40), C4 VARCHAR(40), C5 VARCHAR(40), CLASS VARCHAR(40))");
    database.run("BEGIN");
    sqlite3_stmt *insert;
    sqlite3_prepare_v2(
        database.handle(),
        "INSERT INTO MIXED VALUES (?, ?, ?, ?, ?, 'c' || ?, 'c' || ?, 'c' || ?, 'c' || ?, 'c' || ?, ?)", -1,
        &insert, nullptr);
    std::minstd_rand generator(1);
    for (long i = 0; i < rows; ++i) {
      const MixedRow row(generator);
      int column = 0;
      for (const double number : row.x) sqlite3_bind_double(insert, ++column, number);
      for (const int category : row.c) sqlite3_bind_int(insert, ++column, category);
      sqlite3_bind_text(insert, ++column, row.isYes ? "yes" : "no", -1, SQLITE_STATIC);
      sqlite3_step(insert);
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    database.run("COMMIT");
  }
};
