/*
 * Builds one set of catalog questions for each dialect as a compile-time constant. Each lambda
 * copies the set it is based on and replaces the entries whose words differ, so an untouched entry
 * keeps the text, class name and flags of its ancestor. A base therefore has to stand above the
 * sets that copy it. The placeholders and brackets are still unfilled here, and the selected
 * columns must keep the order that the header gives for each answer.
 */
#include "QRVPCatalogQueries.h"

namespace {

// Changes its own copy. An entry that a later set assigns anew without this call goes back to
// tracesStatus = false, as sql4ColumnNames does in version5.
constexpr QRVPCatalogQuery withStatus(QRVPCatalogQuery query) {
  query.tracesStatus = true;
  return query;
}

// A dialect that does know the thing must assign the whole entry, as parallel does with sql4Nodes:
// setting the text alone would leave the refusal beside it.
constexpr QRVPCatalogQuery unsupported(const char *operation, const char *reason) {
  return {"QRVPDbManager", operation, nullptr, nullptr, reason};
}

}  // namespace

// What every dialect begins with. The questions about tables, their columns and indexes, and table spaces have no
// common words: each dialect puts in its own.
constexpr QRVPCatalogQueries QRVPCatalogQueries::common = [] {
  const char *name = "QRVPDbManager";
  // The braces make the pointers null. Four entries stay so, with neither text nor refusal, until
  // a dialect assigns them: sql4QueryTable, sql4ColumnDefs, sql4Indexes and sql4QueryTableSpace.
  QRVPCatalogQueries queries{};
  queries.sql4ColumnNames = withStatus({name, "sql4ColumnNames", "column names",
                                        "SELECT NAME, COLNO FROM %0.SYSCOLUMNS WHERE TBNAME = %2 AND "
                                        "TBCREATOR = %1 ORDER BY COLNO FOR FETCH ONLY"});
  queries.sql4IndexNames = withStatus({name, "sql4IndexNames", "index names",
                                       "SELECT NAME FROM %0.SYSINDEXES WHERE TBCREATOR = %1 FOR FETCH ONLY"});
  queries.sql4IndexPart =
      unsupported("sql4IndexPart", "Partitioned indexes are not supported by this Db Manager.");
  queries.sql4TableSpacePart =
      unsupported("sql4TableSpacePart", "Partitioned table spaces are not supported by this Db Manager.");
  queries.sql4NGName = unsupported("sql4NGName", "Nodegroups are not supported by this Db Manager.");
  queries.sql4Nodes =
      unsupported("sql4Nodes", "Nodegroups and node names are not supported by this Db Manager.");
  queries.sql4PartitioningKey =
      unsupported("sql4PartitioningKey", "Partioning key is not available for this table.");
  return queries;
}();

// ---- The workstation editions -----------------------------------------------------------------------------

constexpr QRVPCatalogQueries QRVPCatalogQueries::mirelDovane = [] {
  const char *name = "QRVPDbMirelDovane";
  QRVPCatalogQueries queries = common;
  queries.sql4QueryTable = {name, "sql4QueryTable", nullptr,
                            "SELECT TYPE FROM %0.SYSTABLES WHERE NAME = %2 AND CREATOR = %1 FOR FETCH ONLY"};
  // The first nine columns have fixed places in every dialect, so constants fill those that this
  // text does not take from the catalog: 0 for the character set and 'X' for the subtype.
  queries.sql4ColumnDefs = {
      name, "sql4ColumnDefs", "table columns",
      " SELECT NAME, COLTYPE, LENGTH, SCALE, NULLS , 0, CODEPAGE, 'X', COLNO FROM %0.SYSCOLUMNS "
      " WHERE TBCREATOR = %1 AND TBNAME = %2[ AND NAME = %3] ORDER BY COLNO FOR FETCH ONLY"};
  queries.sql4ColumnDefs.forUdts = false;
  queries.sql4Indexes = {name, "sql4Indexes", "table indexes",
                         "SELECT NAME, CREATOR, COLCOUNT, UNIQUERULE, COLNAMES FROM %0.SYSINDEXES"
                         " WHERE TBNAME = %2 AND TBCREATOR = %1"};
  // A table space that exists gives one row with the constant 0 as its number of partitions; an
  // unknown one gives no row. The database in %1 plays no part.
  queries.sql4QueryTableSpace = {name, "sql4QueryTableSpace", "table space query",
                                 "SELECT 0  FROM %0.SYSTABLESPACES WHERE TBSPACE = %2"};
  return queries;
}();

constexpr QRVPCatalogQueries QRVPCatalogQueries::parallel = [] {
  const char *name = "QRVPDbParallelMirelDovane";
  QRVPCatalogQueries queries = mirelDovane;
  // Only the text changes, so the trace still names QRVPDbMirelDovane. The second column is the
  // node group here, but the table space in serial2.
  queries.sql4QueryTable.text =
      "SELECT TYPE, NGNAME FROM %0.SYSTABLES WHERE NAME = %2 AND CREATOR = %1 FOR FETCH ONLY";
  queries.sql4NGName = {name, "sql4NGName", "node group name",
                        "SELECT NGNAME FROM %0.SYSTABLES WHERE NAME=%2 AND CREATOR=%1 FOR FETCH ONLY"};
  queries.sql4Nodes = {name, "sql4Nodes", "node names",
                       "SELECT NODENUM, NODENAME FROM %0.SYSNODEGROUPDEF WHERE NGNAME=%1 AND IN_USE='Y'"
                       " ORDER BY NODENUM FOR FETCH ONLY"};
  queries.sql4PartitioningKey = {
      name, "sql4PartitioningKey", "partitioning key info",
      "SELECT NAME, PARTKEYSEQ FROM %0.SYSCOLUMNS WHERE TBNAME=%2 AND TBCREATOR=%1"
      " AND PARTKEYSEQ <> 0 AND PARTKEYSEQ IS NOT NULL ORDER BY PARTKEYSEQ FOR FETCH ONLY"};
  return queries;
}();

// Release 2 of the serial edition. It is asked for its columns in SYSCAT, with their distinct types, and for
// all else in the older catalog.
constexpr QRVPCatalogQueries QRVPCatalogQueries::serial2 = [] {
  QRVPCatalogQueries queries = mirelDovane;
  queries.sql4QueryTable.text =
      "SELECT TYPE, TBSPACE FROM %0.SYSTABLES WHERE NAME = %2 AND CREATOR = %1 FOR FETCH ONLY";
  // The first half takes types with METATYPE 'S' and the column's own length and scale. The second
  // takes distinct types, whose length and scale come from the type and whose source fills the
  // eleventh column. The bracketed piece must stand in both halves, or a question about one column
  // would also bring others from the half without it. SYSCAT is written out because %0 is still
  // SYSVYK for this release.
  queries.sql4ColumnDefs = {
      "QRVPDbSMDVersion2", "sql4ColumnDefs", "table columns",
      " SELECT C.COLNAME, C.TYPENAME, C.LENGTH, C.SCALE, C.NULLS, 0, C.CODEPAGE, 'X', C.COLNO,"
      " C.TYPESCHEMA, T.TYPENAME, T.METATYPE FROM SYSCAT.COLUMNS C, SYSCAT.DATATYPES T"
      " WHERE T.METATYPE = 'S' AND C.TYPESCHEMA = T.TYPESCHEMA AND C.TYPENAME = T.TYPENAME"
      " AND C.TABSCHEMA = %1 AND C.TABNAME = %2[ AND C.COLNAME = %3]"
      " UNION SELECT C.COLNAME, C.TYPENAME, T.LENGTH, T.SCALE, C.NULLS, 0, C.CODEPAGE, 'X', C.COLNO,"
      " C.TYPESCHEMA, T.SOURCENAME, T.METATYPE FROM SYSCAT.COLUMNS C, SYSCAT.DATATYPES T"
      " WHERE T.METATYPE = 'T' AND C.TYPESCHEMA = T.TYPESCHEMA AND C.TYPENAME = T.TYPENAME"
      " AND C.TABSCHEMA = %1 AND C.TABNAME = %2[ AND C.COLNAME = %3]"
      " ORDER BY COLNO FOR FETCH ONLY"};
  queries.sql4ColumnDefs.forUdts = true;
  return queries;
}();

constexpr QRVPCatalogQueries QRVPCatalogQueries::version5 = [] {
  const char *name = "QRVPDbXNRVersion5";
  // From here on %0 stands for SYSCAT, so each inherited text that puts %0 before an older table
  // name has to be replaced. sql4ColumnDefs can stay, since it names SYSCAT itself.
  QRVPCatalogQueries queries = serial2;
  // Type 'T' is joined to its table space to learn the node group. The other types come from the
  // second half with blanks in both places, so they need no partner in the join.
  queries.sql4QueryTable = {
      name, "sql4QueryTable", nullptr,
      "SELECT T.TYPE, T.TBSPACE, S.NGNAME FROM %0.TABLES T, %0.TABLESPACES S"
      " WHERE T.TABNAME = %2 AND T.TABSCHEMA = %1 AND T.TBSPACE = S.TBSPACE AND T.TYPE = 'T'"
      " UNION SELECT T.TYPE, '', '' FROM %0.TABLES T"
      " WHERE T.TABNAME = %2 AND T.TABSCHEMA = %1 AND T.TYPE <> 'T' FOR FETCH ONLY"};
  queries.sql4ColumnNames = {name, "sql4ColumnNames", "column names",
                             "SELECT COLNAME, COLNO FROM %0.COLUMNS WHERE TABNAME = %2 AND TABSCHEMA = %1"
                             " ORDER BY COLNO FOR FETCH ONLY"};
  queries.sql4IndexNames = {name, "sql4IndexNames", "index names",
                            "SELECT INDNAME FROM %0.INDEXES WHERE TABSCHEMA = %1 FOR FETCH ONLY"};
  queries.sql4Indexes = {name, "sql4Indexes", "table indexes",
                         "SELECT INDNAME, INDSCHEMA, COLCOUNT, UNIQUERULE, COLNAMES FROM %0.INDEXES"
                         " WHERE TABNAME = %2 AND TABSCHEMA = %1"};
  // This counts the nodes that are not in use, too.
  queries.sql4QueryTableSpace = {
      name, "sql4QueryTableSpace", "table space query",
      "SELECT (SELECT COUNT(*) FROM %0.TABLESPACES S, %0.NODEGROUPDEF N"
      " WHERE S.TBSPACE = %2 AND S.NGNAME = N.NGNAME ) FROM %0.TABLESPACES S2 WHERE S2.TBSPACE = %2"};
  queries.sql4NGName = {name, "sql4NGName", "node group name",
                        "SELECT NGNAME FROM %0.TABLESPACES S, %0.TABLES T"
                        " WHERE T.TABNAME=%2 AND T.TABSCHEMA=%1 AND T.TBSPACE=S.TBSPACE FOR FETCH ONLY"};
  // Lists only nodes in use, so it can be shorter than the count from sql4QueryTableSpace. Unlike
  // parallel, it gives no node names.
  queries.sql4Nodes = {
      name, "sql4Nodes", "node names",
      "SELECT NODENUM FROM %0.NODEGROUPDEF WHERE NGNAME=%1 AND IN_USE='Y' ORDER BY NODENUM FOR FETCH ONLY"};
  queries.sql4PartitioningKey = {
      name, "sql4PartitioningKey", "partitioning key info",
      "SELECT COLNAME, PARTKEYSEQ FROM %0.COLUMNS WHERE TABNAME=%2 AND TABSCHEMA=%1"
      " AND PARTKEYSEQ <> 0 AND PARTKEYSEQ IS NOT NULL ORDER BY PARTKEYSEQ FOR FETCH ONLY"};
  return queries;
}();

constexpr QRVPCatalogQueries QRVPCatalogQueries::version52 = [] {
  QRVPCatalogQueries queries = version5;
  // The three new columns go behind the five of version5, whose places do not move. version6 adds
  // its two behind these in the same way.
  queries.sql4Indexes = withStatus(
      {"QRVPDbXNRVersion52", "sql4Indexes", "table indexes",
       "SELECT INDNAME, INDSCHEMA, COLCOUNT, UNIQUERULE, COLNAMES, UNIQUE_COLCOUNT, INDEXTYPE, PCTFREE"
       " FROM %0.INDEXES WHERE TABSCHEMA = %1 AND  TABNAME  = %2FOR FETCH ONLY"});
  return queries;
}();

constexpr QRVPCatalogQueries QRVPCatalogQueries::version6 = [] {
  QRVPCatalogQueries queries = version52;
  queries.sql4Indexes = withStatus(
      {"QRVPDbXNRVersion6", "sql4Indexes", "table indexes",
       "SELECT INDNAME, INDSCHEMA, COLCOUNT, UNIQUERULE, COLNAMES, UNIQUE_COLCOUNT, INDEXTYPE, PCTFREE,"
       " MINPCTUSED, REVERSE_SCANS FROM %0.INDEXES WHERE TABSCHEMA = %1 AND  TABNAME  = %2FOR FETCH ONLY"});
  return queries;
}();

// ---- The mainframe edition --------------------------------------------------------------------------------

constexpr QRVPCatalogQueries QRVPCatalogQueries::mainframe = [] {
  const char *name = "QRVPDbZYV";
  QRVPCatalogQueries queries = common;
  queries.sql4QueryTable = withStatus(
      {name, "sql4QueryTable", "table info",
       "SELECT T.TYPE, T.TSNAME, T.DBNAME, S.PARTITIONS FROM %0.SYSTABLES T, %0.SYSTABLESPACE S"
       " WHERE T.NAME = %2 AND T.CREATOR = %1 AND T.DBNAME = S.DBNAME AND T.TSNAME = S.NAME FOR FETCH ONLY"});
  // The code page is a constant 0 and tells nothing about the column. The zyv dialect turns
  // bitDataByCodepage off, or each text column would count as bytes. FOREIGNKEY takes the place of
  // the subtype.
  queries.sql4ColumnDefs =
      withStatus({name, "sql4ColumnDefs", "table column(s)",
                  " SELECT NAME, COLTYPE, LENGTH, SCALE, NULLS , 0, 0, FOREIGNKEY, COLNO FROM %0.SYSCOLUMNS "
                  " WHERE TBCREATOR = %1 AND TBNAME = %2[ AND NAME = %3] ORDER BY COLNO FOR FETCH ONLY"});
  queries.sql4ColumnDefs.forUdts = false;
  // An index has either one part, with the number 0, or partitions that count from 1. The join takes the
  // first one only: each further one would repeat the columns.
  queries.sql4Indexes = withStatus(
      {name, "sql4Indexes", "table indexes",
       "SELECT I.NAME, I.CREATOR, I.COLCOUNT, I.UNIQUERULE, K.COLNAME, K.COLSEQ, K.ORDERING, I.BPOOL,"
       " IP.PARTITION, I.CLOSERULE FROM %0.SYSINDEXES I, %0.SYSKEYS K, %0.SYSINDEXPART IP"
       " WHERE I.TBCREATOR = %1 AND  I.TBNAME    = %2"
       " AND  I.CREATOR   = K.IXCREATOR AND  I.NAME      = K.IXNAME "
       " AND  I.CREATOR   = IP.IXCREATOR AND  I.NAME      = IP.IXNAME "
       " AND (IP.PARTITION = 0 OR IP.PARTITION = 1) ORDER BY I.CREATOR, I.NAME, K.COLSEQ FOR FETCH ONLY"});
  // The limit key comes from the table's partition. Without the match on PARTITION, each part of
  // the index would be paired with every part of the table.
  queries.sql4IndexPart = withStatus(
      {name, "sql4IndexPart", "index partitions",
       "SELECT I.PARTITION, I.PQTY, I.SQTY, T.LIMITKEY FROM %0.SYSINDEXPART I, %0.SYSTABLEPART T"
       " WHERE I.IXCREATOR = %1 AND I.IXNAME = %2 AND I.IXCREATOR = T.IXCREATOR AND I.IXNAME    = T.IXNAME"
       " AND I.PARTITION = T.PARTITION ORDER BY I.PARTITION FOR FETCH ONLY"});
  queries.sql4QueryTableSpace =
      withStatus({name, "sql4QueryTableSpace", "table space",
                  "SELECT PARTITIONS, NTABLES, DBNAME, BPOOL, CLOSERULE, IMPLICIT FROM %0.SYSTABLESPACE"
                  " WHERE NAME = %2 AND DBNAME = %1 FOR FETCH ONLY"});
  queries.sql4TableSpacePart =
      withStatus({name, "sql4TableSpacePart", "table space partitions",
                  "SELECT PARTITION, PQTY, SQTY FROM %0.SYSTABLEPART WHERE DBNAME = %1 AND TSNAME = %2"
                  " ORDER BY PARTITION FOR FETCH ONLY"});
  return queries;
}();
