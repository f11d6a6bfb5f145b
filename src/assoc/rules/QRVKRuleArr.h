// The rules of a build. A rule that is deleted leaves a gap, so that the others keep their positions until
// the gaps are removed.
#pragma once

#include <optional>

#include "QRVDAssocItemset.h"

namespace assoc {

// The measures compare the confidence with the support of the head. They are -1 until they are set.
struct QRVKRule : QRVDAssocRule {
  double pval = -1;  // their difference in percentage points
  double lift = -1;  // their quotient
};

class QRVKRuleArr {
public:
  void addRule(const QRVKRule &rule) { ivRules.emplace_back(rule); }
  size_t numberOfRules() const { return ivRules.size(); }  // with the gaps
  // Null for a gap, and behind the end.
  QRVKRule *getRule(size_t position) {
    return position < ivRules.size() && ivRules[position] ? &*ivRules[position] : nullptr;
  }
  void deleteRule(size_t position) { ivRules[position].reset(); }
  void removeGaps() { std::erase(ivRules, std::nullopt); }

  // The rules as a result holds them. None is left here.
  std::vector<QRVDAssocRule> releaseArray() {
    removeGaps();
    std::vector<QRVDAssocRule> rules;
    rules.reserve(ivRules.size());
    for (const std::optional<QRVKRule> &rule : ivRules) rules.push_back(*rule);
    *this = {};
    return rules;
  }

private:
  std::vector<std::optional<QRVKRule>> ivRules;
};

}  // namespace assoc
