// A value mapping is a table in which each record gives a value to a combination of arguments. Tasks have one for
// pairs of categories: how similar they are, or what it costs to take one for the other. A computed field looks
// its arguments up in one.
#pragma once

#include <functional>
#include <unordered_map>

#include "QRVDataInput.h"

class QRV_EXPORT QRVDValueMapping {
public:
  // With a negative rc the source lacks one of the fields, which has been raised; the mapping can only be
  // destroyed then.
  QRVDValueMapping(short &rc, std::unique_ptr<QRVDataSourceInput> source, QRVDataInput::Names argumentNames,
                   const QRVString &valueName);
  // From a keyword text (factory/QRVMappingTexts.cpp). From then on the terms of this thread find it by the name of
  // its source; of several with one name, the newest.
  QRVDValueMapping(short &rc, QRVBuffer &in);
  ~QRVDValueMapping();

  static QRVDValueMapping *get(const QRVString &name);  // of this thread; null: none

  const QRVString &getName() const { return ivSource->getName(); }
  QRVDataSourceInput &getSource() const { return *ivSource; }
  const std::vector<QRVField *> &getArgumentFields() const { return ivArgumentFields; }
  const QRVField &getValueField() const { return *ivValueField; }

  // For each record that has two arguments and a number. A pair may come again; its last number counts. Returns -2
  // when the mapping has not two arguments, a value is no number, or the source cannot be read to its end.
  using TakePair = std::function<void(const QRVString &row, const QRVString &column, double number)>;
  short forEachPair(const TakePair &take) const;

  // ---- As a function --------------------------------------------------------------------------------------
  // A record whose argument is missing is for all values in that place that no other record has. Of several
  // records for the same arguments, the last counts. Continuous fields have no value indexes, and map nothing.
  using Arguments = std::span<QRVField *const>;  // one for each argument field
  static constexpr long NoRecord = -10;

  // Reads the table; 1 when it has before. The name is for messages.
  short initialize(const QRVString &name);
  long indexOfAllArgValues(Arguments arguments) const;  // a number for their combination; -1: none
  // Returns the value's index in the value field. With a negative one, which is NoRecord or that of a missing
  // value, the result is untouched.
  long evalCurrentRecord(Arguments arguments, double &result) const;
  long evalCurrentRecord(Arguments arguments, std::string &result) const;

private:
  void declare();
  short readTable(const QRVString &name);
  bool setRadices();
  long findValue(Arguments arguments) const;

  std::unique_ptr<QRVDataSourceInput> ivSource;
  std::vector<QRVField *> ivArgumentFields;
  const QRVField *ivValueField = nullptr;  // null: the mapping lacks a field

  // A combination is a number with a digit for each argument: its value index, or the highest digit without one.
  bool ivIsInitialized = false;
  std::vector<long> ivRadices;
  std::unordered_map<long, long> ivValueIndexes;  // by combination
};
