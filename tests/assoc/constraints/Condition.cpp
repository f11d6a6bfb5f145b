/*
 * Checks conditions on items that are read from a text form. The first test wants the same items
 * from two routes: evaluation with the flattened taxonomy, and a selection built with the taxonomy
 * itself. The others cover exclusion and the pruning of trees of item sets.
 */
#include "QRVDItemConstraints.h"
#include "assoc/shop.h"

namespace {

// all (1) is above drinks (2), which is above tea (3); milk (4) and milkc (5) stand alone.
class ConditionTest : public testing::Test {
protected:
  ConditionTest() {
    // Ids follow the order of these keys, from 1; the taxonomy pairs and the expected numbers
    // depend on it.
    for (const char *key : {"all", "hot drinks", "tea", "milk", "milkc"}) items.convert(key);
    lists.init(taxonomy, nullptr);
  }
  Condition read(const std::string &form, bool exclude = false) {
    std::istringstream in(form);
    return Condition::read(in, exclude, 5, {.items = &items});
  }
  // The single items for which it holds, and those that it selects.
  std::string holdsFor(const Condition &condition) {
    std::vector<Item> ids;
    for (Item id = 1; id <= 5; ++id)
      if (condition.eval(String({id}), &lists)) ids.push_back(id);
    return text(ids);
  }
  std::string selectedBy(const Condition &condition, const Taxonomy *with) {
    const ItemSelect selection(condition, 6, with);
    std::vector<Item> ids;
    for (Item id = 0; id <= 5; ++id)
      if (selection.sel_map.is_set(id)) ids.push_back(id);
    return text(ids);
  }

  ItemHash items;
  const Taxonomy taxonomy = taxonomyOf({{1, 2}, {2, 3}});
  FlatTax lists;
};

TEST_F(ConditionTest, ATermAcceptsTheRelativesOfItsKind) {
  const std::pair<std::string, const char *> cases[] = {
      {R"(or 1 and item 0 "hot drinks")", "2"},
      {R"(or 1 and anc 0 "hot drinks")", "1 2"},
      {R"(or 1 and desc 0 junk "all")", "1 2 3"},
      {R"(or 1 and both 0 "hot drinks" or 1 and other 2 "milk")", "1 2 3 5"},
      {R"(or 1 and desc 0 "unknown")", ""},
      {R"(nor or 1 and item 0 "tea)", "3"},
      {"or -1 or 2000000000 and " + std::string(9999, 'x'), ""},
      {"", ""}};
  for (const auto &[form, ids] : cases) {
    EXPECT_EQ(holdsFor(read(form)), ids) << form;
    EXPECT_EQ(selectedBy(read(form), &taxonomy), ids) << form;
  }
  // Without the taxonomy the selection knows no relatives, so of 1 2 3 only item 2 itself is left.
  EXPECT_EQ(selectedBy(read(R"(or 1 and both 0 "hot drinks")"), nullptr), "2");
  // An alternative without terms holds for each item, while the empty text above holds for none.
  EXPECT_EQ(holdsFor(read("or 0")), "1 2 3 4 5");
}

TEST_F(ConditionTest, TheConstraintsOfATaskTakeInTheDescendants) {
  const Condition without = get_constraints(QRVDItemConstraints(false, {"hot drinks"}), {.items = &items});
  EXPECT_TRUE(without.noConjunct());
  EXPECT_EQ(holdsFor(without), "1 4 5");
  // Item 3 was refused above as a descendant of 2; without the lists that link is unknown, and it
  // passes.
  EXPECT_TRUE(without.eval(String({3}), nullptr));

  ItemSelect more(without, 6, &taxonomy);
  more.add("anc", 2);
  more.compute(&taxonomy);
  EXPECT_TRUE(more.sel_map.is_set(1) && more.sel_map.is_set(3) && !more.sel_map.is_set(4));
}

TEST_F(ConditionTest, UnwantedItemsetsLeaveTheTrees) {
  const Condition both = read(R"(or 2 and desc 0 "all" and item 0 "milk")");
  EXPECT_FALSE(both.noConjunct());
  Levels trees;
  trees.set(1, std::make_unique<HashTree>(treeOf({{3}, {4}})));
  trees.set(2, std::make_unique<HashTree>(treeOf({{3, 4}, {3, 5}, {4, 5}})));
  // A set has to meet both terms: 3 4 does, 3 5 lacks milk, 4 5 has nothing from "all" downwards,
  // and no single item can meet both.
  check_condition(trees, both, &taxonomy);
  EXPECT_EQ(trees[1]->size(), 0);
  EXPECT_THAT(texts(trees[2]->get_all()), ElementsAre("3 4"));
}

}  // namespace
