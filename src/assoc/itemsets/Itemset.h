// An itemset is a string of item ids with a count of the transactions that hold them all, its support. It is
// "large" when that count reaches the minimum support. Wherever itemsets are searched or compared, their ids
// ascend and do not repeat.
//
//   String                 a candidate that is being counted
//    +- XString            a large itemset, with its measures
//    +- Transaction        the items of one basket
//    +- Sequence ...       itemsets one after the other (Sequence.h)
//
// memUsed is what an object is charged to the memory budget. The figures are a fixed tariff, about half of
// the real bytes: a budget means the same search on every machine.
#pragma once

#include "Item.h"
#include "QRVDAssocItemset.h"
#include "export.h"

namespace assoc {

class QRV_EXPORT String : public QRVDAssocItemset {
public:
  explicit String(std::vector<Item> items = {}, int32_t support = 0)
      : QRVDAssocItemset{std::move(items), support} {}
  String(const String &) = default;
  String(String &&) = default;
  String &operator=(const String &) = default;
  virtual ~String() = default;

  // New itemsets, without support: the items of both one after the other, and all items but one.
  static String join(Items first, Items second);
  String truncate(size_t position) const;
  static String truncate(const String &itemset, size_t position);  // and cleaned up

  Items items() const { return ivItems; }
  int32_t num_items() const { return static_cast<int32_t>(ivItems.size()); }
  virtual void cleanup();  // makes the ids ascend and not repeat
  void rm_dupl();          // of equal neighbours the first stays

  // The items decide, not the support.
  friend bool operator==(const String &a, const String &b) { return a.equals(b); }
  bool equalsToWithHead(Item head, const String &rest) const;
  bool equalsToWithTail(const String &rest, Item tail) const;
  virtual bool contains(const String &part) const;  // its items, in their order
  bool selected(const BitMap &selection) const;     // at least one of the items is

  // Counts a customer once, as long as the transactions of a customer come together.
  void incr_csupport(int32_t customer) {
    ivSupport += cust_id != customer;
    cust_id = customer;
  }

  virtual double get_pval() const { return 0; }
  virtual double get_lift() const { return 0; }
  virtual int32_t getStringID() const { return -1; }
  virtual void setStringID(int32_t) {}
  virtual int64_t memUsed() const;

  // The customer of a transaction, from 1; of other itemsets the one that was counted last. Where itemsets
  // are displayed, it is their group.
  int32_t cust_id = 0;

protected:
  virtual bool equals(const String &other) const { return ivItems == other.ivItems; }
};

// How a support compares with the one that independent items would have.
struct Measures {
  // Marks in the place of the lift. Such an itemset gives no rules, but serves as body or head of others.
  static constexpr double Unselected = -1;  // a single item that the item constraints do not name
  static constexpr double Negative = -2;    // not large, and much rarer than expected
  static constexpr double OnlyBody = -3;    // counted for the rules of longer itemsets
  static constexpr double Uninteresting = -4, LowLift = -5, LowPvalue = -6;
  bool isMarked() const { return lift < 0; }

  double pval = 0;              // their difference in percentage points; no probability
  double lift = 0;              // their quotient
  double lconf = 0, rconf = 0;  // the confidence interval of the support, as fractions
  int32_t level = 0;            // the depths of the items in the taxonomy, added up
};

class QRV_EXPORT XString final : public String, public Measures {
public:
  explicit XString(String itemset, const Measures &measures = {})
      : String(std::move(itemset)), Measures(measures) {}

  double get_pval() const override { return pval; }
  double get_lift() const override { return lift; }
  int32_t getStringID() const override { return string_id; }
  void setStringID(int32_t id) override { string_id = id; }
  int64_t memUsed() const override { return String::memUsed() + 40; }

  int32_t string_id = -1;  // its position in the model, by which rules refer to it
};

// One object serves a whole pass. With its index it tells in one step whether it holds an item.
class QRV_EXPORT Transaction final : public String {
public:
  explicit Transaction(size_t capacity = 0) { ivItems.reserve(capacity); }

  void build_index(size_t size);  // for the ids below, at least
  // The items must not change between these two.
  void set_index() { writeIndex(true); }
  void reset_index() { writeIndex(false); }

  bool contains(const String &part) const override;  // with the index in any order
  int64_t memUsed() const override { return String::memUsed() + 16 + std::ssize(index); }

  int32_t trans_id = 0;        // its time
  std::vector<uint8_t> index;  // by item id: 1 for the items of the transaction
  bool indexed = false;        // the index is up to date

private:
  void writeIndex(bool present);
};

// ---- Orders: negative when a comes first, positive when b does --------------------------------------------

// The shorter one, then by items. For the second, the first item counts last.
QRV_EXPORT int64_t str_cmp(const String &a, const String &b);
QRV_EXPORT int64_t str_2_cmp(const String &a, const String &b);
// The longer one, then by group, then by items.
QRV_EXPORT int64_t str_dispcmp(const String &a, const String &b);
// The lower p-value, then the higher lift.
QRV_EXPORT int64_t str_dispcmp_pval(const String &a, const String &b);
// The lower level.
QRV_EXPORT int64_t qsort_lvlcmp(const XString &a, const XString &b);

}  // namespace assoc
