// Item constraints tell which itemsets a user wants. The condition is an "or" of conjuncts, each an "and" of
// terms; a term asks for an item, or for one that is related to it in the taxonomy. With `exclude`, those
// itemsets are wanted for which it does not hold.
//
// The constraints of a task have one term in each conjunct, for an item and its descendants. The text form
// can say more. It has, for each conjunct, "or" and the number of its terms, and for each term a word without
// meaning, its kind (item, anc, desc or both), a number and the name:
//
//   or 2  and desc 0 "hot drinks"  and item 0 "milk"
//
// A number n above 0 appends the letter number n behind "a" to the name.
#pragma once

#include <iosfwd>

#include "FlatTax.h"
#include "HashTree.h"
#include "Names.h"
#include "export.h"

struct QRVDItemConstraints;

namespace assoc {

// Where the names in constraints are looked up: among the names if these are given, else among the keys.
struct ItemFinder {
  const ItemHash *items = nullptr;
  const Names *names = nullptr;
  Item operator()(std::string_view name) const { return names ? names->lookup(name) : items->lookup(name); }
};

// Each eval takes the lists of all items, or null without a taxonomy.
struct QRV_EXPORT Term {
  Item item = NoItem;  // an unknown name is in no itemset
  bool anc_flag = false, desc_flag = false;

  static Term ofKind(std::string_view kind, Item item);
  bool eval(const String &itemset, const FlatTax *taxonomy) const;
};

struct QRV_EXPORT Conjunct {
  std::vector<Term> terms;
  bool eval(const String &itemset, const FlatTax *taxonomy) const;
};

struct QRV_EXPORT Condition {
  std::vector<Conjunct> conj;
  bool exclude = false;

  // Reads this many conjuncts of the text form, as far as the text goes. One that lacks its "or" is left out.
  static Condition read(std::istream &text, bool exclude, int32_t count, const ItemFinder &find);
  bool eval(const String &itemset, const FlatTax *taxonomy) const;
  bool noConjunct() const;  // it is a plain list of terms
};

QRV_EXPORT Condition get_constraints(const QRVDItemConstraints &constraints, const ItemFinder &find);

// All items that any term of a condition accepts: the search tests an item with one bit.
class QRV_EXPORT ItemSelect {
public:
  ItemSelect(const Condition &condition, int32_t size, const Taxonomy *taxonomy);

  void add(const Term &term);
  void add(std::string_view kind, Item item) { add(Term::ofKind(kind, item)); }
  void compute(const Taxonomy *taxonomy);  // selects what has been added

  BitMap sel_map;

private:
  std::vector<Item> ivWithAncestors;
  BitMap ivWithDescendants;
};

// Removes the itemsets that are not wanted, from the trees up to the first empty one.
QRV_EXPORT void check_condition(Levels &trees, const Condition &condition, const Taxonomy *taxonomy);

}  // namespace assoc
