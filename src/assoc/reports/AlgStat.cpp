/*
 * Collects a row of figures for each step of a search and writes the closed rows to the trace as a
 * table. The last row is always open: the search fills it in, and closing it stamps the times and
 * appends a new one. A row is shown at its closing or by a later call of display, but not twice.
 * The virtual method line makes the text, which the derived class extends by its own columns.
 */
#include "AlgStat.h"

#include <algorithm>

#include "KernelTrace.h"

namespace assoc {

namespace {

double cpuSeconds() {
  return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

std::string blanks(size_t count) {
  return std::string(count, ' ');
}

std::string mebibytes(int64_t bytes) {
  return format("%8.2f ", bytes / 1048576.0);
}

}  // namespace

AlgStat::AlgStat(bool withNegative) : negative(withNegative), ivStartCpu(cpuSeconds()) {
  ivStart.mark();
}

// ---- Rows -------------------------------------------------------------------------------------------------

void AlgStat::inc_npasses(bool show) {
  RealTime elapsed;
  elapsed.mark();
  elapsed -= ivStart;
  // Both times are totals since the construction; laterLine takes the differences between rows.
  open().real_time = static_cast<float>(elapsed);
  open().cpu_time = cpuSeconds() - ivStartCpu;
  // The closing row is still the last here, so pass_no is its index. After the push it would be
  // that of the new row.
  if (show) display_dyn(pass_no());

  Row next;
  next.pass_num = open().pass_num + 1;
  next.item_len = open().item_len + 1;
  rows.push_back(next);
}

void AlgStat::next_pass() {
  inc_npasses(true);
}

void AlgStat::next_pass(int32_t length) {
  next_pass();
  open().item_len = length;
}

void AlgStat::same_pass() {
  inc_npasses(false);
  // Takes back the step that inc_npasses has added: after a row of pass 2 the new one gets 3 and
  // then 2 again, which the table shows as a dot.
  --open().pass_num;
}

void AlgStat::same_pass(int32_t length) {
  same_pass();
  open().item_len = length;
}

void AlgStat::set_prev(int32_t first, std::span<const Counts> counts) {
  for (int32_t i = 0; i < std::ssize(counts); ++i) {
    // The search runs from the back, as several batches can have the same length. A length without
    // a row is skipped.
    const auto row = std::ranges::find(rows.rbegin(), rows.rend(), first + i, &Row::item_len);
    // The cast assigns only the counts, so the times, memory and pruned candidates of the row
    // stay.
    if (row != rows.rend()) static_cast<Counts &>(*row) = counts[i];
  }
}

// Adds up all batches of the length before dividing: 200 large of 1000 and 100 of 500 give 300 /
// 1500 = 0.2.
double AlgStat::cand_frac_large(int32_t length) const {
  int64_t candidates = 0, large = 0;
  for (const Row &row : rows) {
    if (row.item_len != length) continue;
    candidates += row.ncand;
    large += row.nlarge;
  }
  return candidates == 0 ? 0 : static_cast<double>(large) / candidates;
}

// ---- The table --------------------------------------------------------------------------------------------

void AlgStat::display() {
  for (int32_t row = 0; row < pass_no(); ++row)
    if (!rows[row].displayed) display_dyn(row);
}

void AlgStat::display_dyn(int32_t row) {
  // Marked even if nothing is written, so a row closed while the trace is off does not turn up
  // later.
  rows[row].displayed = true;
  if (quiet || !isTracing()) return;
  if (row == 0) {
    trace("%s", line(Heading1).c_str());
    trace("%s", line(Heading2).c_str());
  }
  trace("%s", line(row).c_str());
}

std::string AlgStat::display_base(int32_t row) const {
  if (row == Heading1)
    return format("Pass  CPU    Real   Memory        #Freq %s  #Cand    #Cand     Freq     %s Cand  ",
                  negative ? "#Negative" : "", negative ? "Negative  " : "");
  if (row == Heading2)
    return format("Num.  Time   Time    Used   Len  Itemset  %sItemset   Pruned   Support  %s Support",
                  negative ? "Itemset  " : "", negative ? " Support  " : "");
  // The first row has no row before it to be compared with, hence its own layout.
  return row == 0 ? firstLine() : laterLine(rows[row], rows[row - 1]);
}

// Single items are counted without candidates.
std::string AlgStat::firstLine() const {
  const Row &row = rows[0];
  const std::string noNegative = blanks(negative ? 10 : 0);
  return format("%2d  %6.2f %6.2f", row.pass_num, row.cpu_time, row.real_time) +
         (row.mem_used != 0 ? mebibytes(row.mem_used) : blanks(8)) +
         format("%4d  %7ld", row.item_len, row.nlarge) + noNegative + blanks(19) +
         format("%8ld  ", row.largesup) + noNegative + format("%8ld", row.candsup);
}

// A dot stands for what is the same as in the row before.
std::string AlgStat::laterLine(const Row &row, const Row &before) const {
  std::string text = row.pass_num != before.pass_num ? format("%2d  ", row.pass_num) : " .  ";
  // Totals of 0.31 and 0.33 seconds show as 0.02 for the later row.
  text += format("%6.2f %6.2f", row.cpu_time - before.cpu_time, row.real_time - before.real_time);
  text += row.mem_used != 0 ? mebibytes(row.mem_used) : blanks(9);
  if (row.item_len == 0)
    text += "  *";
  else
    text += row.item_len != before.item_len ? format("%4d", row.item_len) : "   .";
  text += format("  %7ld  ", row.nlarge);
  if (negative) text += format("%7ld ", row.nneg);
  text += format("%7ld  ", row.ncand);
  // A zero is printed only if there were candidates to prune; otherwise the column stays blank.
  text += row.ncand != 0 || row.npruned != 0 ? format("%7ld ", row.npruned) : blanks(8);
  if (row.candsup == 0) return text + blanks(20);
  text += format("%8ld  ", row.largesup);
  if (negative) text += format("%8ld  ", row.negsup);
  return text + format("%8ld  ", row.candsup);
}

std::string AprioriStat::line(int32_t row) const {
  std::string text = display_base(row);
  if (row == Heading1) return text + "    Hit  " + (show_tlen ? "  Trans " : "");
  if (row == Heading2) return text + "   Ratio " + (show_tlen ? "   Len " : "");

  const Row &figures = rows[row];
  const bool hasLength = show_tlen && figures.tlen != 0;
  if (row == 0) return text + (hasLength ? blanks(11) + format("%7.2f", figures.tlen) : blanks(15));
  const bool hasHits = figures.hit_ratio != 0 && figures.candsup != 0;
  // Despite its name, hit_ratio is a number of itemsets looked at, and the ratio arises here: 3000
  // for a candidate support of 1500 give 2.00. The test above keeps the divisor from being 0.
  text += hasHits ? format("%8.2f ", static_cast<double>(figures.hit_ratio) / figures.candsup) : blanks(9);
  return text + (hasLength ? format("%7.2f", figures.tlen) : blanks(show_tlen ? 7 : 0));
}

}  // namespace assoc
