#include "AssocOptions.h"

#include <cmath>

#include "Condition.h"
#include "DbStat.h"
#include "KernelTrace.h"
#include "QRVAssocSeqPatParameters.h"
#include "QRVMessages.h"

namespace assoc {

// ---- The settings of the task -----------------------------------------------------------------------------

short get_args(PatternPar &pp, ControlPar &cp, const QRVAssocSeqPatParameters &parameters) {
  const auto isFraction = [](double value) { return value >= 0 && value <= 1; };
  pp.minSupport = parameters.ivMinSupport / 100;
  pp.minSupportCount = PatternPar::NotGiven;
  if (!isFraction(pp.minSupport))
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::minimumSupportFractionNotValid,
                             {format("%g", pp.minSupport)});
  trace("Minimum support (between 0 and 1) = %g", pp.minSupport);

  pp.minConfidence = confidenceOf(parameters.ivMinConfidence / 100);
  if (!isFraction(pp.minConfidence))
    return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::minimumConfidenceFractionNotValid,
                             {format("%g", pp.minConfidence)});
  trace("Minimum confidence (between 0 and 1) = %g", pp.minConfidence);

  if (parameters.ivMaxRuleLength >= 1) {
    pp.maxPasses = pp.maxItemsetLength = parameters.ivMaxRuleLength;
    trace("MaxItemsetLength = %d", pp.maxItemsetLength);
  } else {
    trace("MaxItemsetLength **not** set");
  }

  cp.taxonomyPresent = parameters.taxonomyPresent();
  trace(cp.taxonomyPresent ? "Taxonomy present" : "Taxonomy **not** present");
  cp.nameMappingPresent = parameters.nameMappingsPresent();
  trace(cp.nameMappingPresent ? "Name mapping present" : "Name mapping **not** present");
  cp.constraintsPresent = parameters.ivItemConstraints.has_value();
  cp.itemConstraints = cp.constraintsPresent ? &*parameters.ivItemConstraints : nullptr;
  trace(cp.constraintsPresent ? "Item constraints present" : "Item constraint **not** present");

  if (parameters.ivPowerOptions.isEmpty()) {
    trace("No power options present");
    return 0;
  }
  trace("Power options present: %s", parameters.ivPowerOptions.c_str());
  return read_args(pp, cp, tokenize_string(parameters.ivPowerOptions.view()));
}

// ---- The constraints --------------------------------------------------------------------------------------

bool PatternPar::needsSelectedItem() const {
  return constraintKind == ConstraintKind::INCLUDING ||
         (constraintKind == ConstraintKind::COMPLEX && !constraint->exclude);
}

// ---- The minimum support ----------------------------------------------------------------------------------

namespace {

// Rounded up, and computed with more digits than a double has. As a double, 0.1 is slightly more than a
// tenth, so 10 percent of 1000 are 101; 0.3 is slightly less than three tenths, so 30 percent are 300.
// Returns 0 when the count is too large for its type.
int32_t countOfFraction(double fraction, int32_t base) {
  const long double count = std::ceil(static_cast<long double>(fraction) * base);
  return count <= INT32_MAX ? static_cast<int32_t>(count) : 0;
}

// The count that the most frequent quarter of the items reach, or of more than 2000 items the first 500. It is
// at least ten, or all transactions when there are fewer.
int32_t automaticCount(const DbStat &stat) {
  std::vector<int32_t> counts = stat.item_cnt;
  std::erase(counts, 0);
  std::sort(counts.begin(), counts.end(), std::greater());
  const size_t position = stat.nids() > 2000 ? 500 : counts.size() / 4;
  const int32_t count = counts.empty() ? 0 : counts[std::min(position, counts.size() - 1)];
  return count >= 10 ? count : std::min(stat.base(), 10);
}

}  // namespace

short find_support(PatternPar &pp, const DbStat &stat) {
  if (pp.minSupportCount <= 0 && pp.minSupport > 0) {
    pp.minSupportCount = countOfFraction(pp.minSupport, stat.base());
  } else {
    if (pp.minSupportCount <= 0) pp.minSupportCount = automaticCount(stat);
    pp.minSupport = static_cast<double>(pp.minSupportCount) / stat.base();
  }
  return pp.minSupportCount > 0 ? 0 : QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::minimumSupportNotValid);
}

}  // namespace assoc
