// What each step of a search has found and cost, as a table in the trace:
//
//   Pass  CPU    Real   Memory        #Freq   #Cand    #Cand     Freq      Cand
//   Num.  Time   Time    Used   Len  Itemset  Itemset   Pruned   Support   Support
//    1    0.31   0.31    0.14    1      998                     999591    999710
//    2    0.02   0.02    0.61    2     4610   497503        0   1191000   4996000
//    .    0.00   0.00    0.90    3 ...
//
// A step counts the candidates of one length, or a batch of them; several steps may share a pass over the
// data. The last row is the open one, into which the search adds its figures.
#pragma once

#include <ctime>
#include <span>
#include <string>
#include <vector>

#include "RealTime.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT AlgStat {
public:
  // Of the candidates, and of those among them that are large or negative: how many, and their supports.
  struct Counts {
    int64_t ncand = 0, candsup = 0, nlarge = 0, largesup = 0, nneg = 0, negsup = 0;

    void addCandidate(int64_t support) { add(ncand, candsup, support); }
    void addLarge(int64_t support) { add(nlarge, largesup, support); }
    void addNegative(int64_t support) { add(nneg, negsup, support); }

  private:
    static void add(int64_t &number, int64_t &sum, int64_t support) {
      ++number;
      sum += support;
    }
  };
  struct Row : Counts {
    int32_t pass_num = 1, item_len = 1;
    int64_t npruned = 0;
    int64_t mem_used = 0;                // bytes
    double cpu_time = 0, real_time = 0;  // seconds from the start of the table to the end of the step
    double tlen = 0;                     // items that a transaction had left for the counting, on average
    int64_t hit_ratio = 0;               // itemsets that the hash tree has looked at
    bool displayed = false;
  };

  explicit AlgStat(bool withNegative);
  virtual ~AlgStat() = default;

  Row &open() { return rows.back(); }
  int32_t pass_no() const { return static_cast<int32_t>(rows.size()) - 1; }  // closed rows

  // These close the open row, and open one for the next length unless another is given. The first shows the
  // closed row; the second leaves that to display, and the new row belongs to the same pass.
  void next_pass();
  void next_pass(int32_t length);
  void same_pass();
  void same_pass(int32_t length);

  // Puts the counts of the lengths from first on into the last row of each of these lengths.
  void set_prev(int32_t first, std::span<const Counts> counts);
  double cand_frac_large(int32_t length) const;  // 0 without candidates

  void display();  // the closed rows that have not been shown

  std::vector<Row> rows{1};
  bool negative;       // the table has columns for negative itemsets
  bool quiet = false;  // it is not shown

protected:
  static constexpr int32_t Heading1 = -1, Heading2 = -2;
  std::string display_base(int32_t row) const;
  virtual std::string line(int32_t row) const { return display_base(row); }

private:
  void inc_npasses(bool show);
  void display_dyn(int32_t row);
  std::string firstLine() const;
  std::string laterLine(const Row &row, const Row &before) const;

  double ivStartCpu;
  RealTime ivStart;
};

// With two more columns: how many itemsets the tree had to look at for a hit, and the transaction length.
class QRV_EXPORT AprioriStat final : public AlgStat {
public:
  explicit AprioriStat(bool withLength) : AlgStat(false), show_tlen(withLength) {}

  bool show_tlen;

private:
  std::string line(int32_t row) const override;
};

}  // namespace assoc
