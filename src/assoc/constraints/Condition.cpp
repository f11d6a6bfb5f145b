/*
 * Makes a condition from the constraints of a task or from their text form, and applies it in two
 * ways. To test an itemset, the condition asks its conjuncts, a conjunct its terms and a term the
 * items of the itemset, with the taxonomy lists handed down along the way. ItemSelect instead
 * gathers the single items that some term accepts; it knows neither "and" nor `exclude`, so its
 * user has to allow for both.
 */
#include "Condition.h"

#include <algorithm>
#include <istream>
#include <limits>

#include "QRVDItemConstraints.h"

namespace assoc {

// ---- Making a condition -----------------------------------------------------------------------------------

Term Term::ofKind(std::string_view kind, Item item) {
  const bool isKind = kind == "item" || kind == "anc" || kind == "desc" || kind == "both";
  return {isKind ? item : NoItem, kind == "anc" || kind == "both", kind == "desc" || kind == "both"};
}

Condition get_constraints(const QRVDItemConstraints &constraints, const ItemFinder &find) {
  Condition condition = {.conj = {}, .exclude = !constraints.including};
  for (const std::vector<QRVString> &names : constraints.conjunctions) {
    std::vector<Term> &terms = condition.conj.emplace_back().terms;
    for (const QRVString &name : names) terms.push_back({.item = find(name.view()), .desc_flag = true});
  }
  return condition;
}

namespace {

// A kind that is none of the four means the item itself.
Term readTerm(std::istream &text, const ItemFinder &find) {
  std::string unused, kind, name;
  int32_t letter = 0;
  text >> unused >> kind >> letter;
  text.ignore(std::numeric_limits<std::streamsize>::max(), '"');
  std::getline(text, name, '"');
  // The name "milk" with the number 2 becomes "milkc".
  if (letter > 0) name += static_cast<char>('a' + letter % 256);
  // The item is set after ofKind, which would put NoItem in its place for a kind that it does not
  // know.
  Term term = Term::ofKind(kind, NoItem);
  term.item = find(name);
  return term;
}

}  // namespace

Condition Condition::read(std::istream &text, bool exclude, int32_t count, const ItemFinder &find) {
  Condition condition = {.conj = {}, .exclude = exclude};
  for (std::string word; count > 0 && text >> word; --count) {
    int32_t nterms = 0;
    // A word other than "or" still uses up one of `count`. A conjunct of 0 terms is kept, and
    // holds for every itemset.
    if (word != "or" || !(text >> nterms) || nterms < 0) continue;
    std::vector<Term> &terms = condition.conj.emplace_back().terms;
    for (; nterms > 0 && text; --nterms) terms.push_back(readTerm(text, find));
  }
  return condition;
}

// ---- Testing an itemset -----------------------------------------------------------------------------------

bool Term::eval(const String &itemset, const FlatTax *taxonomy) const {
  const auto isAtOrAbove = [&](Item upper, Item lower) {
    return std::ranges::count(taxonomy->anc(lower), upper) > 0;
  };
  return std::ranges::any_of(itemset.ivItems, [&](Item each) {
    if (!taxonomy || (!anc_flag && !desc_flag)) return each == item;
    // One related item in the itemset is enough. With anc_flag it may lie above the item of the
    // term, with desc_flag below it.
    return (anc_flag && isAtOrAbove(each, item)) || (desc_flag && isAtOrAbove(item, each));
  });
}

bool Conjunct::eval(const String &itemset, const FlatTax *taxonomy) const {
  return std::ranges::all_of(terms, [&](const Term &term) { return term.eval(itemset, taxonomy); });
}

bool Condition::eval(const String &itemset, const FlatTax *taxonomy) const {
  const auto holds = [&](const Conjunct &conjunct) { return conjunct.eval(itemset, taxonomy); };
  // With `exclude`, a conjunct that holds gives true != true, so the itemset is unwanted. Without
  // conjuncts the result is `exclude` itself.
  return std::ranges::any_of(conj, holds) != exclude;
}

bool Condition::noConjunct() const {
  return std::ranges::all_of(conj, [](const Conjunct &conjunct) { return conjunct.terms.size() <= 1; });
}

void check_condition(Levels &trees, const Condition &condition, const Taxonomy *taxonomy) {
  FlatTax lists;
  if (taxonomy) lists.init(*taxonomy, nullptr);
  for (int32_t length = 1; trees.hasItemsets(length); ++length)
    trees[length]->remove_if(
        [&](const String &itemset) { return !condition.eval(itemset, taxonomy ? &lists : nullptr); });
}

// ---- The selection ----------------------------------------------------------------------------------------

ItemSelect::ItemSelect(const Condition &condition, int32_t size, const Taxonomy *taxonomy)
    : sel_map(size), ivWithDescendants(size) {
  for (const Conjunct &conjunct : condition.conj)
    for (const Term &term : conjunct.terms) add(term);
  compute(taxonomy);
}

void ItemSelect::add(const Term &term) {
  // An item of 0 or below sets no bit.
  if (term.item <= 0) return;
  sel_map.set_bit(term.item);
  if (term.anc_flag) ivWithAncestors.push_back(term.item);
  if (term.desc_flag) ivWithDescendants.set_bit(term.item);
}

void ItemSelect::compute(const Taxonomy *taxonomy) {
  if (!taxonomy) return;
  taxonomy->add_ancestors(ivWithAncestors);
  for (const Item item : ivWithAncestors) sel_map.set_bit(item);

  const auto isWithDescendants = [this](Item item) { return ivWithDescendants.is_set(item); };
  // One pass is enough only because parents come before their children: a mark on "drinks" reaches
  // "hot drinks" first and then, through it, "tea".
  for (const Item item : taxonomy->topDown()) {
    if (std::ranges::none_of(taxonomy->node(item).parents, isWithDescendants)) continue;
    ivWithDescendants.set_bit(item);
    sel_map.set_bit(item);
  }
}

}  // namespace assoc
