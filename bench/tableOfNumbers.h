// A new database with the table T: 1,000,000 rows of the 8 numeric columns A to H.
#pragma once

#include "scratchDatabase.h"

struct TableOfNumbers : ScratchDatabase {
  static constexpr size_t columns = 8;

  TableOfNumbers() {
    database.run(R"(
        CREATE TABLE T (A INTEGER, B INTEGER, C DOUBLE, D DOUBLE, E DOUBLE, F REAL, G SMALLINT,
                        H DECIMAL(9,2)))");
    database.run(R"(
        WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 1000000)
        INSERT INTO T SELECT I, I % 90, I / 7.0, I * 0.001, sqrt(I), 1.0 / I, I % 7, I / 100.0 FROM N)");
  }
};
