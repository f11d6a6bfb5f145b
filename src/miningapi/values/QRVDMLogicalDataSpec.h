// A value of DM_LogicalDataSpec: the fields of a mining run, and what their values mean. A categorical field may have a
// name mapping, a table with readable names for its values, and a taxonomy, a hierarchy of its values given by one or
// more tables (category maps). A numerical field may have limits outside which its values are outliers.
//
// Everything goes by its name; case and blanks count. Positions begin with 1.
#pragma once

#include "QRVDMValue.h"

class QRV_EXPORT QRVDMLogicalDataSpec : public QRVDMValue {
public:
  using QRVDMValue::QRVDMValue;

  void setXml(const QRVString &xml);

  // These work on the elements as they are: there are none in a value that is still text.
  const QRVLogicalDataSpec &getLogicalDataSpec() const { return ivDocument.logicalDataSpec.get(); }
  QRVLogicalDataSpec &openLogicalDataSpec() { return ivDocument.logicalDataSpec.open(); }
  short test() const { return testOf(ivDocument.logicalDataSpec); }
  Position findFld(const QRVString &field) const {
    return getLogicalDataSpec().miningField.positionOf(field);
  }
  Position findNmp(const QRVString &name) const { return getLogicalDataSpec().nameMapping.positionOf(name); }
  Position findTax(const QRVString &name) const { return getLogicalDataSpec().taxonomy.positionOf(name); }

  // ---- Fields -------------------------------------------------------------------------------------------------
  short addDataSpecFld(const QRVString &field);  // categorical at first
  short remDataSpecFld(const QRVString &field);
  int32_t getNOFields() const;
  Text getFieldName(int32_t position) const;
  // Types are those of QRVMiningField. What else the field has stays, whether it fits the new type or not.
  short setFieldType(const QRVString &field, std::optional<int32_t> type);
  std::optional<int16_t> getFieldType(const QRVString &field) const;
  // 1 when the other specification has all these fields, with the same types; else 0.
  std::optional<int32_t> compatibleData(const QRVDMXml &other) const;

  // Without a name, or without one of the limits, these remove what the field had.
  short setFldNmp(const QRVString &field, const Text &nameMapping);
  short setFldTax(const QRVString &field, const Text &taxonomy);
  short setFldOutlLim(const QRVString &field, std::optional<double> lower, std::optional<double> upper);
  Text getFldNmp(const QRVString &field) const;
  Text getFldTax(const QRVString &field) const;
  std::optional<double> getFldOutlLimLo(const QRVString &field) const;
  std::optional<double> getFldOutlLimUp(const QRVString &field) const;

  // ---- Name mappings ------------------------------------------------------------------------------------------
  // All four are needed.
  short addNmp(const Text &name, const Text &table, const Text &valueCol, const Text &displayValueCol);
  short remNmp(const QRVString &name);  // and whatever refers to it
  int32_t getNONmp() const;
  Text getNmpName(int32_t position) const;
  Text getNmpTabName(const QRVString &name) const;
  Text getNmpValCol(const QRVString &name) const;
  Text getNmpMapValCol(const QRVString &name) const;

  // ---- Taxonomies ---------------------------------------------------------------------------------------------
  // A new taxonomy with its first category map, or a further map. All but the name mapping are needed; the types of
  // maps are those of QRVCategoryMap.
  short addTax(const Text &taxonomy, const Text &table, const Text &childCol, const Text &parentCol,
               const Text &nameMapping, std::optional<int32_t> mapType);
  short addTaxMap(const Text &taxonomy, const Text &table, const Text &childCol, const Text &parentCol,
                  const Text &nameMapping, std::optional<int32_t> mapType);
  short remTax(const QRVString &taxonomy);                       // and whatever refers to it
  short remTaxMap(const QRVString &taxonomy, int32_t position);  // the last one takes the taxonomy with it
  int32_t getNOTax() const;
  Text getTaxName(int32_t position) const;
  std::optional<int32_t> getNOTaxMap(const QRVString &taxonomy) const;
  // These answer for the map at a position in the taxonomy of this name.
  Text getTaxTabName(const QRVString &name, int32_t at) const { return mapAt(name, at).tableName.get(); }
  Text getTaxChildCol(const QRVString &name, int32_t at) const { return mapAt(name, at).childCol.get(); }
  Text getTaxParentCol(const QRVString &name, int32_t at) const { return mapAt(name, at).parentCol.get(); }
  Text getTaxNameMap(const QRVString &name, int32_t at) const { return mapAt(name, at).nameMapping.get(); }
  std::optional<int32_t> getTaxMapType(const QRVString &name, int32_t at) const {
    return mapAt(name, at).mapType.get();
  }

private:
  using Property = QRVXMLText QRVCategoricalProperties::*;

  ParseRules parseRules() const override;
  short completeParse() override;

  // These raise a message when there is nothing to return.
  const QRVMiningField *categoricalField(const QRVString &field) const;
  const QRVMiningField *numericalField(const QRVString &field) const;
  const QRVNameMapping *nameMappingNamed(const QRVString &name) const;
  const QRVTaxonomy *taxonomyNamed(const QRVString &taxonomy) const;
  const QRVCategoryMap *categoryMapAt(const QRVString &taxonomy, int32_t position) const;
  const QRVCategoryMap &mapAt(const QRVString &taxonomy, int32_t position) const;  // blank in place of null
  std::optional<QRVCategoryMap> newCategoryMap(const Text &taxonomy, const Text &table, const Text &childCol,
                                               const Text &parentCol, const Text &nameMapping,
                                               std::optional<int32_t> mapType) const;

  short setProperty(const QRVString &field, Property property, const Text &name);
  void removeReferences(Property property, const QRVString &name);
};
