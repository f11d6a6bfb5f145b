// The lists in statements: of columns, of their definitions, of partitions.
#pragma once

#include <functional>

#include "QRVPCatalogInfo.h"
#include "QRVSqlName.h"

// The texts of all elements, with ", " between them.
template <class Range, class TextOf>
QRVString qrvpList(Range &&elements, TextOf textOf) {
  QRVString list;
  const char *separator = "";
  for (const auto &element : elements) {
    list.append(separator).append(std::invoke(textOf, element));
    separator = ", ";
  }
  return list;
}

// "A", "B"
template <class Range>
QRVString qrvpNameList(Range &&columns) {
  return qrvpList(columns, [](const QRVPIndexColumnInfo &column) { return asSQLIdentifier(column.name); });
}
