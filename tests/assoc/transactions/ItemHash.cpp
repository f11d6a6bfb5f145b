/*
 * Checks how ItemHash numbers the keys it is given and how NumName shows names from a mapping
 * table in their place. Keys go in through convert, which counts ids from 1, and come back as
 * keys, values or names. A source that fails on purpose then passes through the name mapping, a
 * taxonomy path and the database, and each of them has to hand on its code -2.
 */
#include "QRVDNameMapping.h"
#include "assoc/shop.h"

namespace {

TEST(ItemHash, IdsStayWhenItGrows) {
  ItemHash items(16, 0.6);
  EXPECT_EQ(items.hash("\x01\xff"), (1 - 13) & 15u);
  for (int id = 1; id <= 100; ++id) ASSERT_EQ(items.convert(itemKey(-1, std::to_string(id))), id);
  // The table doubles as it fills: 100 items are more than 0.6 * 128 = 76.8 but fewer than 0.6 *
  // 256 = 153.6.
  EXPECT_EQ(items.tsize(), 256u);
  for (int id = 1; id <= 100; ++id) ASSERT_EQ(items.lookup(itemKey(-1, std::to_string(id))), id);
  EXPECT_EQ(items.lookup("0@1"), NoItem);
  const int64_t before = items.memUsed();
  EXPECT_EQ(items.convert(""), 101);
  EXPECT_EQ(items.convert(""), 101);
  EXPECT_EQ(items.memUsed(), before + 1);
}

TEST(ItemHash, ShowsItsKeysAndGivesTheirValues) {
  ItemHash items(4, 0.9);
  for (const char *key : {"2@a@b", "0@c", "d"}) items.convert(key);
  // A place stands for an old id and holds the new one, or -1 to drop it: item 1 stays 1, item 3
  // becomes 0. The value is what follows the first @, so "d" gives an empty text.
  EXPECT_THAT(items.newItemMap(std::vector{-1, 1, -1, 0}, 2), ElementsAre("", "a@b"));
  EXPECT_THAT(traced([&] { items.display(); }),
              UnorderedElementsAre("3 items", "(2@a@b -> 1)", "(0@c -> 2)", "(d -> 3)"));
  EXPECT_STREQ(Names(items)[2], "0@c");
}

// A source that fails without a word, at once or after its first record.
class Broken : public QRVDataSourceInput {
public:
  explicit Broken(bool opens) : QRVDataSourceInput("BROKEN"), ivOpens(opens) {
    for (const char *name : {"A", "B"}) addField(std::make_unique<QRVCategoricalField>(name));
  }
  long getInputSize() override { return 0; }

private:
  short open2() override {
    ivState = ivOpens ? OPEN : FAILED;
    return ivOpens ? 0 : -2;
  }
  bool getNextRecord2() override {
    ivState = FAILED;
    return false;
  }
  bool skipRecord2(long) override { return false; }
  short rewind2() override { return -2; }
  void close2() override {}

  bool ivOpens;
};

TEST(Names, TheFirstNameOfAnItemOnItsLevelCounts) {
  ItemHash items;
  for (const char *key : {"0@A12", "0@P7", "1@A12", "1@Apples"}) items.convert(key);
  short rc = 0;
  // The blank name of A12 is passed over and Apples loses its trailing blanks, while P7 has no
  // name and shows its own value. The mapping is used for level 0, so item 3 on level 1 stays A12.
  const QRVDNameMapping mapping(
      rc, pairs({{"A12", " "}, {"A12", "Apples  "}, {"A12", "Apricots"}, {"P7", {}}, {"Q", "Quinces"}}), "A",
      "B");
  const NumName::Mapping used[] = {{&mapping, 0}};
  const NumName names(rc, items, used, false);
  EXPECT_EQ(rc, 0);
  EXPECT_THAT(traced([&] { names.display(); }), ElementsAre("1 Apples", "2 P7", "3 A12", "4 Apples"));
  EXPECT_EQ(names.lookup("Apples"), 1);
  EXPECT_EQ(names.lookup("Quinces"), NoItem);
  for (const Item id : {-1, 0, 5}) EXPECT_EQ(names.get_name(id), nullptr);
  EXPECT_THAT(NumName(rc, items, used, true).newNameMap(std::vector{-1, 0, 1}, 2),
              ElementsAre("0@A12 Apples", "P7"));
}

TEST(Names, ATableThatCannotBeReadIsNeverASilentFailure) {
  Messages messages;
  for (const bool opens : {false, true}) {
    short rc = 0;
    const QRVDNameMapping mapping(rc, std::make_unique<Broken>(opens), "A", "B");
    const NumName::Mapping used[] = {{&mapping, 0}};
    const Texts lines = traced([&] { NumName(rc, ItemHash(), used, false); });
    EXPECT_EQ(std::ranges::count(lines, "Cannot access name mapping"), !opens);
    EXPECT_EQ(std::pair(+rc, messages.take()), std::pair(-2, 8074));

    Shop shop(rowsOf({"a"}));
    auto source = std::make_unique<Broken>(opens);
    // Taken before the source is moved away. The move hands over ownership only, so these pointers
    // stay valid.
    const auto fields = source->getCategoricalFields();
    shop.paths.push_back(std::make_unique<QRVDTaxonomyPath>(
        std::move(source), std::vector<QRVDTaxonomyPath::Level>{{fields[0], 0}, {fields[1], 1}}, opens));
    EXPECT_EQ(shop.open(), -2);
    EXPECT_EQ(messages.take(), 8075);

    Broken rows(opens);
    Db db(rc, {rows, *rows.getCategoricalFields()[0], *rows.getCategoricalFields()[1]}, {});
    EXPECT_EQ(DbIter(db)(rc), nullptr);
    EXPECT_EQ(rc, -2);
  }
}

}  // namespace
