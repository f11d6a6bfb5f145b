// The questions to the catalog, in the words of each dialect. A dialect begins with the queries of the one that
// it is based on. The texts stand in the trace as they are sent: their odd blanks are not to be tidied.
#pragma once

#include <optional>

// In the text, %0 is the schema of the catalog, and %1, %2 ... are the arguments, which become string
// constants. A piece in [brackets] is left out when the last argument is empty.
struct QRVPCatalogQuery {
  const char *className, *operation;  // whose words these are, in the trace
  const char *subject;                // "SQL for <subject>:  " there; null: it is not traced
  const char *text;                   // null: the server knows no such thing, ...
  const char *refusal = nullptr;      // ... which is refused with this reason
  bool tracesStatus = false;
  std::optional<bool> forUdts = {};  // it serves only servers with distinct types, or only those without
};

// With their arguments, and the columns of the answer. Those in parentheses come from some dialects only.
struct QRVPCatalogQueries {
  // schema, table: type (, table space) (, node group | database, number of partitions)
  QRVPCatalogQuery sql4QueryTable;
  // schema, table: name, number
  QRVPCatalogQuery sql4ColumnNames;
  // schema, table, column or none: name, type, length, scale, nulls, character set, code page, subtype,
  // number (, schema of the type, its source, 'T' for a distinct type)
  QRVPCatalogQuery sql4ColumnDefs;
  // schema of the tables: name
  QRVPCatalogQuery sql4IndexNames;
  // schema, table: name, schema, number of columns, unique rule, and then either
  // - their names (, number of unique ones, type, percent free (, minimum percent used, reverse scans)), or
  // - in a row for each column its name, place and ordering, buffer pool, first partition, close rule
  QRVPCatalogQuery sql4Indexes;
  // schema, index: number, primary and secondary pages, limit key
  QRVPCatalogQuery sql4IndexPart;
  // database, table space: number of partitions (, number of tables, database, buffer pool, close rule, implicit)
  QRVPCatalogQuery sql4QueryTableSpace;
  // database, table space: number, primary and secondary pages
  QRVPCatalogQuery sql4TableSpacePart;
  // schema, table: node group
  QRVPCatalogQuery sql4NGName;
  // node group: number (, name)
  QRVPCatalogQuery sql4Nodes;
  // schema, table: column, its place in the key
  QRVPCatalogQuery sql4PartitioningKey;

  static const QRVPCatalogQueries common, mirelDovane, parallel, serial2, version5, version52, version6,
      mainframe;
};
