// The elements that describe data: the table that a mining run reads, and the logical view of it, which calls the
// columns fields and knows more about their values.
#pragma once

#include "QRVXMLElement.h"

// ---- The table -----------------------------------------------------------------------------------------------

// A column, known to the rest of the document by its alias.
struct QRV_EXPORT QRVColumn : QRVXMLElementOf<ID_Column> {
  // SMALLINT and what follows are numbers, REAL and what follows are not whole.
  enum SqlType {
    CHAR,
    VARCHAR,
    LONG_VARCHAR,
    DATE,
    TIME,
    TIMESTAMP,
    SMALLINT,
    INTEGER,
    BIGINT,
    REAL,
    FLOAT,
    DOUBLE,
    DECIMAL
  };
  Text alias{this, "alias", REQUIRED | REFERABLE};
  Text name{this, "name", REQUIRED};
  Word sqlType{
      this, "sqlType",
      "CHAR VARCHAR LONG_VARCHAR DATE TIME TIMESTAMP SMALLINT INTEGER BIGINT REAL FLOAT DOUBLE DECIMAL"};
};

// A table or view, the rows of it that count and the columns to read.
struct QRV_EXPORT QRVMiningData : QRVXMLElementOf<ID_MiningData> {
  Text name{this, "name", REFERABLE};
  Text tableName{this, "tableName", REQUIRED};
  Text whereClause{this, "whereClause"};
  List<QRVColumn> column{this};
};

// ---- The logical view ----------------------------------------------------------------------------------------

// A table that has a readable name for each value of a field.
struct QRV_EXPORT QRVNameMapping : QRVXMLElementOf<ID_NameMapping> {
  Text displayValueCol{this, "displayValueCol", REQUIRED};
  Text name{this, "name", REQUIRED | REFERABLE};
  Text tableName{this, "tableName", REQUIRED};
  Text valueCol{this, "valueCol", REQUIRED};
};

// A table that has the parent category of each child category.
struct QRV_EXPORT QRVCategoryMap : QRVXMLElementOf<ID_CategoryMap> {
  enum MapType { NON_RECURSIVE, RECURSIVE };
  Text childCol{this, "childCol", REQUIRED};
  Word mapType{this, "mapType", "non-recursive recursive", REQUIRED};
  Text name{this, "name", REQUIRED};
  Text nameMapping{this, "nameMapping", refersTo(ID_NameMapping)};
  Text parentCol{this, "parentCol", REQUIRED};
  Text tableName{this, "tableName", REQUIRED};
};

// A hierarchy of categories.
struct QRV_EXPORT QRVTaxonomy : QRVXMLElementOf<ID_Taxonomy> {
  Text name{this, "name", REQUIRED | REFERABLE};
  List<QRVCategoryMap> categoryMap{this, REQUIRED};
};

struct QRV_EXPORT QRVCategoricalProperties : QRVXMLElementOf<ID_CategoricalProperties> {
  Text nameMapping{this, "nameMapping", refersTo(ID_NameMapping)};
  Text taxonomy{this, "taxonomy", refersTo(ID_Taxonomy)};
};

// Values outside the bounds are outliers.
struct QRV_EXPORT QRVNumericalProperties : QRVXMLElementOf<ID_NumericalProperties> {
  Real lowerBound{this, "lowerBound"};
  Real upperBound{this, "upperBound"};
};

// A field of a mining run; it reads the column that has its name as alias.
struct QRV_EXPORT QRVMiningField : QRVXMLElementOf<ID_MiningField> {
  enum Type { CATEGORICAL, NUMERICAL };
  Text name{this, "name", REQUIRED | REFERABLE | refersTo(ID_Column)};
  Word type{this, "type", "categorical numerical", REQUIRED};
  Child<QRVCategoricalProperties> categoricalProperties{this};
  Child<QRVNumericalProperties> numericalProperties{this};

  bool hasValidChoice() const override {
    return !categoricalProperties.contains() || !numericalProperties.contains();
  }
};

struct QRV_EXPORT QRVLogicalDataSpec : QRVXMLElementOf<ID_LogicalDataSpec> {
  Text name{this, "name"};
  List<QRVNameMapping> nameMapping{this};
  List<QRVTaxonomy> taxonomy{this};
  List<QRVMiningField> miningField{this, REQUIRED};
};
