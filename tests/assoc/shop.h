// What the tests of the rule engine share: baskets that stand in a test, itemsets as texts, and the trace.
#pragma once

#include <fstream>
#include <functional>
#include <map>
#include <sstream>

#include "Apriori.h"
#include "Condition.h"
#include "QRVDTaxonomyPath.h"
#include "QRVTrace.h"
#include "dataIO/records.h"
#include "utilities/scratch.h"

using namespace assoc;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

using Rows = std::vector<std::vector<Records::Value>>;
using Texts = std::vector<std::string>;

// A source with two categorical fields, A and B.
inline std::unique_ptr<Records> pairs(Rows rows) {
  // The order of the fields matters: open takes A as the group and B as the item, and addPath
  // takes them as child and parent.
  auto records = std::make_unique<Records>(std::move(rows));
  records->add<QRVCategoricalField>("A", QRV_CATEGORICAL);
  records->add<QRVCategoricalField>("B", QRV_CATEGORICAL);
  return records;
}

// From {"bread milk", "beer"}.
inline Rows rowsOf(const Texts &baskets) {
  Rows rows;
  // The number of the basket is its group, so the example gives the rows 0 bread, 0 milk and 1
  // beer. An empty basket gives no row.
  for (size_t i = 0; i < baskets.size(); ++i)
    for (const std::string_view item : tokenize_string(baskets[i]))
      rows.push_back({std::to_string(i), std::string(item)});
  return rows;
}

// All that a search needs, around some rows.
struct Shop {
  explicit Shop(Rows rows) : source(pairs(std::move(rows))) { pp.minConfidence = 0.6; }

  // Has to come before open, which hands the paths to the Db.
  void addPath(Rows childAndParent, bool isRecursive) {
    auto records = pairs(std::move(childAndParent));
    const auto fields = records->getCategoricalFields();
    // Each path starts at the level where the one before it ended: the first links levels 0 and 1,
    // the second 1 and 2. A path added later therefore has the parents of the former as its
    // children.
    const long level = std::ssize(paths);
    std::vector<QRVDTaxonomyPath::Level> levels = {{fields[0], level}, {fields[1], level + 1}};
    paths.push_back(std::make_unique<QRVDTaxonomyPath>(std::move(records), levels, isRecursive));
  }
  short open(Db::Options options = {}) {
    // The taxonomy settings follow from the paths and replace whatever the caller has put there.
    options.withTaxonomy = !paths.empty();
    options.taxonomyPaths = paths;
    const auto fields = source->getCategoricalFields();
    short rc = 0;
    db.emplace(rc, TransactionRows{*source, *fields[0], *fields[1]}, options);
    return rc;
  }
  // Up to the minimum support, with power options.
  void prepare(const std::string &options, int64_t keptBytes = 1 << 20) {
    // A failed ASSERT leaves only this function, and the calling test goes on. The options are
    // read first because the steps below depend on pp.
    ASSERT_EQ(read_args(pp, cp, tokenize_string(options)), 0);
    // A Db that the test has opened itself is kept, and keptBytes then has no effect.
    if (!db) {
      ASSERT_EQ(open({.keptBytes = keptBytes}), 0);
    }
    short rc = 0;
    dbStat = DbStat(rc, *db, pp.countCustomers);
    ASSERT_EQ(rc, 0);
    names.emplace(rc, db->item_dict, std::span<const NumName::Mapping>(), false);
    // The minimum support has to be settled before calc_nlarge is given its count.
    ASSERT_EQ(find_support(pp, dbStat), 0);
    dbStat.calc_nlarge(pp.minSupportCount);
  }
  // Needs prepare first, for the names and the Db. Afterwards pp points into this Shop, so the
  // Shop must stay where it is while pp is in use.
  void constrain(ConstraintKind kind, const std::string &text) {
    std::istringstream in(text);
    condition = Condition::read(in, kind == ConstraintKind::EXCLUDING, 100, {.names = &*names});
    // One more than the number of names, since items count from 1.
    selection.emplace(condition, names->size() + 1, db->taxonomy());
    pp.constraintKind = kind;
    pp.constraint = &condition;
    pp.selectedItems = &selection->sel_map;
  }
  // Needs prepare first, as the Db and the names are dereferenced here.
  Apriori search() { return {*db, pp, cp, dbStat, stat, progress, &*names}; }

  // Members are destroyed from the last to the first, so the source and the paths outlive the Db
  // that was opened on them, and the Db outlives the names and the selection.
  std::unique_ptr<Records> source;
  std::vector<std::unique_ptr<QRVDTaxonomyPath>> paths;
  PatternPar pp;
  ControlPar cp;
  std::optional<Db> db;
  DbStat dbStat;
  std::optional<NumName> names;
  Condition condition;
  std::optional<ItemSelect> selection;
  AprioriStat stat{true};
  QRVKProgressIndicator progress;
};

// "1 2 3"
inline std::string text(Items items) {
  // An itemset without items gives an empty text.
  std::string result;
  for (const Item item : items) result.append(result.empty() ? "" : " ").append(std::to_string(item));
  return result;
}

// Takes any range of pointers to itemsets, none of them null, and keeps their order.
inline Texts texts(const auto &itemsets) {
  Texts result;
  for (const String *itemset : itemsets) result.push_back(text(itemset->items()));
  return result;
}

inline HashTree treeOf(const std::vector<std::vector<Item>> &itemsets, int32_t maxlist = 2) {
  HashTree tree(maxlist, 0);
  for (const std::vector<Item> &items : itemsets) tree.add(std::make_unique<XString>(String(items)));
  return tree;
}

// From pairs of a parent and its child.
inline Taxonomy taxonomyOf(const std::vector<std::pair<Item, Item>> &edges) {
  Taxonomy taxonomy;
  for (const auto &[parent, child] : edges) taxonomy.add(parent, child);
  // The levels are computed once all edges are in. A result that is not empty fails the test but
  // does not stop it.
  EXPECT_THAT(taxonomy.calc_levels(), IsEmpty());
  taxonomy.collect_stat();
  return taxonomy;
}

inline BitMap bitsOf(std::initializer_list<Item> items) {
  // Bits count from 0, so the highest item needs one more: {4} takes 5 bits. The list must not be
  // empty, because std::max needs an element.
  BitMap bits(std::max(items) + 1);
  for (const Item item : items) bits.set_bit(item);
  return bits;
}

// The lines that some work writes to the trace of the kernel.
inline Texts traced(const std::function<void()> &work) {
  // The trace gets a bare file name and is read back from this folder, so the folder has to exist
  // until the lines are read.
  const Scratch scratch;
  QRVTrace::init("", "test.log", "", QRVTRC_BASIC, "", QRV_KERNEL, nullptr, nullptr);
  work();
  // The trace is ended before the file is opened, so that all its lines are there to read.
  QRVTrace::exit();
  Texts lines;
  std::ifstream file(scratch / "test.log");
  for (std::string line; std::getline(file, line);)
    if (line.starts_with("(KERNEL")) lines.push_back(line.substr(line.find(") ") + 2));
  return lines;
}
