#include "catalog.h"

#include "columntype.h"
#include "database.h"
#include "schemacolumns.h"

namespace hrx {

namespace {

// The queries behind the tables of the catalog. Both schemas answer with the same ones, under different
// names, and each table has the columns of all editions that use it.
constexpr const char *columns = R"(
    SELECT name, tableName, creator, position, colType, nulls, length, scale, typeName, typeSchema,
           codePage, 0, iif(codePage = 0 AND colType IN ('CHAR', 'VARCHAR', 'LONGVAR'), 'B', '')
    FROM hrx_columns)";
// The first column stands for its table.
constexpr const char *tables = "SELECT tableName, creator, tableType, iif(tableType = 'T', 'TABLES', NULL)";
constexpr const char *fromTables = " FROM hrx_columns WHERE position = 0";
// The indexes that SQLite makes for a key have names that nobody else may use. It makes none for an INTEGER PRIMARY
// KEY, the number of the row: the second half lists that key as an index SQL_..._0.
// DISTINCT changes no row. It keeps SQLite from joining each half by itself with other tables, in a slow order.
constexpr const char *indexes = R"(
    SELECT replace(i.name, 'sqlite_autoindex_', 'SQL_'), t.creator, t.tableName, t.creator,
           (SELECT count(*) FROM pragma_index_info(i.name, t.creator)),
           CASE WHEN i.origin = 'pk' OR i.name = 'PK_' || t.tableName THEN 'P'
                WHEN i."unique" THEN 'U' ELSE 'D' END,
           (SELECT group_concat(iif("desc", '-', '+') || name, '')
            FROM pragma_index_xinfo(i.name, t.creator) WHERE key),
           -1, 'REG', -1, 0, 'Y', '', ''
    FROM hrx_columns t, pragma_index_list(t.tableName, t.creator) i WHERE t.position = 0
    UNION ALL
    SELECT DISTINCT 'SQL_' || t.tableName || '_0', t.creator, t.tableName, t.creator, 1, 'P', '+' || k.name,
           -1, 'REG', -1, 0, 'Y', '', ''
    FROM hrx_columns t, pragma_table_info(t.tableName, t.creator) k
    WHERE t.position = 0 AND k.pk
      AND NOT EXISTS (SELECT 1 FROM pragma_index_list(t.tableName, t.creator)
                      WHERE origin = 'pk' OR name = 'PK_' || t.tableName))";
// These two are joined with the indexes. The limit makes SQLite read them once, and not anew for each row.
constexpr const char *keys = R"(
    SELECT t.creator, replace(i.name, 'sqlite_autoindex_', 'SQL_'), k.name, k.seqno + 1,
           iif(k."desc", 'D', 'A')
    FROM hrx_columns t CROSS JOIN pragma_index_list(t.tableName, t.creator) i
         CROSS JOIN pragma_index_xinfo(i.name, t.creator) k
    WHERE t.position = 0 AND k.key
    UNION ALL
    SELECT CREATOR, NAME, substr(COLNAMES, 2), 1, 'A' FROM SYSINDEXES
    WHERE UNIQUERULE = 'P' AND NAME = 'SQL_' || TBNAME || '_0' LIMIT -1)";
constexpr const char *indexParts = "SELECT CREATOR, NAME, 0, 1, 1 FROM SYSINDEXES LIMIT -1";

struct CatalogTable {
  std::string name, columns, query;
};
// Never destroyed: sessions may still begin while the process ends.
const auto &catalogTables = *new std::vector<CatalogTable>{
    {"SYSVYK.SYSCOLUMNS",
     "NAME, TBNAME, TBCREATOR, COLNO, COLTYPE, NULLS, LENGTH, SCALE, TYPENAME, TYPESCHEMA,"
     " CODEPAGE, PARTKEYSEQ, FOREIGNKEY",
     columns},
    {"SYSCAT.COLUMNS",
     "COLNAME, TABNAME, TABSCHEMA, COLNO, COLTYPE, NULLS, LENGTH, SCALE, TYPENAME, TYPESCHEMA,"
     " CODEPAGE, PARTKEYSEQ, FOREIGNKEY",
     columns},
    // No table is in a node group of its own, and on the mainframe even a view names a table space.
    {"SYSVYK.SYSTABLES", "NAME, CREATOR, TYPE, TBSPACE, NGNAME, TSNAME, DBNAME",
     std::string(tables) + ", NULL, 'TABLES', 'HRXDB04'" + fromTables},
    {"SYSCAT.TABLES", "TABNAME, TABSCHEMA, TYPE, TBSPACE", std::string(tables) + fromTables},
    {"SYSVYK.SYSINDEXES",
     "NAME, CREATOR, TBNAME, TBCREATOR, COLCOUNT, UNIQUERULE, COLNAMES,"
     " UNIQUE_COLCOUNT, INDEXTYPE, PCTFREE, MINPCTUSED, REVERSE_SCANS, BPOOL, CLOSERULE",
     indexes},
    {"SYSCAT.INDEXES",
     "INDNAME, INDSCHEMA, TABNAME, TABSCHEMA, COLCOUNT, UNIQUERULE, COLNAMES,"
     " UNIQUE_COLCOUNT, INDEXTYPE, PCTFREE, MINPCTUSED, REVERSE_SCANS, BPOOL, CLOSERULE",
     indexes},
    // SQLite cannot declare a distinct type.
    {"SYSVYK.SYSDATATYPES", "SCHEMA, NAME, SOURCETYPE, LENGTH, SCALE", "SELECT '', '', '', 0, 0 WHERE 0"},
    {"SYSCAT.DATATYPES", "TYPESCHEMA, TYPENAME, SOURCENAME, METATYPE, LENGTH, SCALE",
     "SELECT 'SYSVYK', column1, '', 'S', 0, 0 FROM (VALUES " + builtInTypes() + ")"},
    // All tables lie in one table space, on the one node there is.
    {"SYSVYK.SYSTABLESPACES", "TBSPACE", "SELECT 'TABLES'"},
    {"SYSCAT.TABLESPACES", "TBSPACE, NGNAME", "SELECT 'TABLES', 'NODES'"},
    {"SYSCAT.NODEGROUPDEF", "NGNAME, NODENUM, IN_USE", "SELECT 'NODES', 0, 'Y'"},
    {"SYSVYK.SYSNODEGROUPDEF", "NGNAME, NODENUM, NODENAME, IN_USE", "SELECT 'NODES', 0, 'NODE0', 'Y'"},
    // The same for the mainframe, where what is not partitioned has the one part 0.
    {"SYSVYK.SYSTABLESPACE", "NAME, DBNAME, PARTITIONS, NTABLES, BPOOL, CLOSERULE, IMPLICIT",
     "SELECT 'TABLES', 'HRXDB04', 0, 1, '', '', 'N'"},
    {"SYSVYK.SYSTABLEPART", "DBNAME, TSNAME, PARTITION, PQTY, SQTY, IXCREATOR, IXNAME, LIMITKEY",
     "SELECT 'HRXDB04', 'TABLES', 0, 1, 1, '', '', ''"},
    {"SYSVYK.SYSKEYS", "IXCREATOR, IXNAME, COLNAME, COLSEQ, ORDERING", keys},
    {"SYSVYK.SYSINDEXPART", "IXCREATOR, IXNAME, PARTITION, PQTY, SQTY", indexParts},
    {"SYSVYK.SYSSTOGROUP", "NAME", "SELECT '' WHERE 0"},
};

}  // namespace

void attachCatalog(sqlite3 *database, const uint64_t &changes) {
  defineSchemaColumns(database, changes);
  std::string script = "ATTACH ':memory:' AS SYSVYK; ATTACH ':memory:' AS SYSCAT;";
  for (const CatalogTable &table : catalogTables) {
    script += "CREATE VIEW " + table.name + "(" + table.columns + ") AS " + table.query + ";";
  }
  // SQLite declares the tables below the catalog when they are first read, which would look like a change of
  // the schema to whoever watches the reader's statement.
  script += "SELECT * FROM SYSVYK.SYSINDEXES WHERE TBNAME = '';";
  if (sqlite3_exec(database, script.c_str(), nullptr, nullptr, nullptr)) {
    throw DatabaseError("58004", sqlite3_errmsg(database));
  }
}

}  // namespace hrx
