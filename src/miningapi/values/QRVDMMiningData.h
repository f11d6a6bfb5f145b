// A value of DM_MiningData: the table or view that a mining run reads, its columns and the rows that count.
//
// A column has a name in the table and an alias, under which the fields of a mining run know it. Without an alias it
// goes by its name. No two columns share a name or an alias, nor is the alias of one the name of another.
#pragma once

#include "QRVDMValue.h"

class QRV_EXPORT QRVDMMiningData : public QRVDMValue {
public:
  using QRVDMValue::QRVDMValue;
  using QRVDMValue::setXml;

  const QRVMiningData &getMiningData() const { return getDocument().miningData.get(); }
  QRVMiningData &openMiningData() { return ivDocument.miningData.open(); }
  short test() const;  // see testOf

  // Begins anew with a table; its name and its where clause stay.
  short defMiningData(const QRVString &tableName);
  // Takes the text of Column elements, one after the other, in place of all columns.
  short setColumns(const QRVString &columns);
  // The text goes into the SQL of a mining run as it is.
  short setWhereClause(const Text &condition);
  // Without an alias the column goes by its name again.
  short setFldAlias(const QRVString &column, const Text &alias);

  Text getWhereClause() const;
  int32_t getNOColumns() const;
  Text getColumnName(int32_t position) const;  // from 1
  Text getFldAlias(const QRVString &column) const;
  // A logical data specification with a field for each column.
  Xml genLogDataSpec() const;
  // A column without an alias is found by its name in both ways.
  Position findCol(const QRVString &name) const;
  Position findAlias(const QRVString &alias) const;

private:
  ParseRules parseRules() const override;
  short completeParse() override;
};

// The fields that fit the columns of a table. Those of numbers are numerical, those of a type that isn't known are
// what the caller says.
QRV_EXPORT QRVLogicalDataSpec qrvFieldsFor(const QRVMiningData &data, QRVMiningField::Type ofUnknownType);
