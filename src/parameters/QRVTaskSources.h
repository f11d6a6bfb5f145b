// The data that a task names: tables, and matrices in the task itself. Each function makes one source from
// its element. It reads no record yet. What does not work is raised, and the result is null.
#pragma once

#include "QRVDNameMapping.h"
#include "QRVDValueMapping.h"
#include "QRVHRXDataCursorCS.h"
#include "QRVTaskElement.h"

// A cursor over these columns of a table, with a field for each.
QRV_EXPORT std::unique_ptr<QRVHRXDataCursorCS> newTableCursor(
    QRVHRXDatabaseDescrCS &database, const QRVString &name, const QRVTableLocator &table,
    const std::vector<QRVHRXDataCursorCS::Column> &columns);
// Raises that the mining data cannot be read, with the reason that its cursor has raised.
QRV_EXPORT short refuseMiningData(const QRVInsert &table = nullptr);
// The cursor over the table of the MiningData element, with a field for each MiningField, in their order.
QRV_EXPORT std::unique_ptr<QRVHRXDataCursorCS> newMiningDataXML(QRVHRXDatabaseDescrCS &database,
                                                                const QRVTaskElement &miningData,
                                                                const QRVTaskElement &logicalDataSpec);
QRV_EXPORT std::unique_ptr<QRVDNameMapping> newNameMappingXML(QRVHRXDatabaseDescrCS &database,
                                                              const QRVTaskElement &nameMapping);
QRV_EXPORT std::unique_ptr<QRVDValueMapping> newValueMappingXML(QRVHRXDatabaseDescrCS &database,
                                                                const QRVTaskElement &categoryMatrix);

// The mapping of that name among those of a task; null when there is none.
template <class Mapping>
const Mapping *findMapping(const std::vector<std::unique_ptr<Mapping>> &mappings, const QRVString &name) {
  for (const std::unique_ptr<Mapping> &mapping : mappings) {
    if (mapping->getName() == name) return mapping.get();
  }
  return nullptr;
}
