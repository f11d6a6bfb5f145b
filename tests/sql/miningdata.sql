-- Every method of DM_MiningData and DM_LogicalDataSpec, once with a value and once with NULL.
CREATE TABLE V (D CLOB, S CLOB, F CLOB);
INSERT INTO V (D) SELECT udf_defMiningData(NULL, 'SHOP.SALES');
UPDATE V SET D = udf_setColumns(D, '<Column name="AGE" sqlType="INTEGER"/>
  <Column name="CITY" alias="TOWN" sqlType="VARCHAR"/><Column name="SINCE"/>');
SELECT '-- A table and its columns';
SELECT D FROM V;
SELECT '-- Columns | name of the second | alias of CITY | alias of AGE';
SELECT udf_getNOColumns(D), udf_getColumnName(D, 2), udf_getFldAlias(D, 'CITY'), udf_getFldAlias(D, 'AGE') FROM V;
SELECT '-- The alias of AGE changes';
SELECT udf_setFldAlias(D, 'AGE', 'YEARS') FROM V;
SELECT '-- The alias of CITY is removed';
SELECT udf_setFldAlias(D, 'CITY', NULL) FROM V;
SELECT '-- The fields that follow from the columns';
SELECT udf_genLogDataSpec(D) FROM V;
UPDATE V SET D = udf_setWhereClause(D, 'AGE < 30 AND "CITY" <> ''A&B''');
SELECT '-- A condition, in the data and alone';
SELECT D FROM V;
SELECT udf_getWhereClause(D) FROM V;
SELECT '-- Another table keeps the condition, not the columns';
SELECT udf_defMiningData(D, 'SHOP.OTHERS') FROM V;
SELECT '-- The condition is removed';
SELECT udf_setWhereClause(D, NULL) FROM V;
SELECT '-- The lines of a condition stay apart: a comment ends with its line';
SELECT udf_getWhereClause(udf_setFldAlias(udf_setWhereClause(D, 'AGE > 17 -- adults' || char(10) || 'AND CITY = 1'),
  'AGE', 'YEARS')) FROM V;
SELECT '-- So they do in a document that somebody else has written, and numbers stand for characters there';
SELECT udf_getWhereClause('<MiningData tableName="T" whereClause="AGE &#62; 17 -- adults' || char(10) ||
  'AND CITY = &#39;K&#xF6;ln&#39;"/>');
SELECT '-- A value that nobody could read again does not take the place of a good one';
SELECT udf_setWhereClause(D, 'AGE > 17' || char(1)) FROM V;

SELECT '-- Data that is NULL: columns | no condition';
SELECT udf_getNOColumns(NULL), udf_getWhereClause(NULL) IS NULL;
SELECT '-- Without an argument: no data | the columns stay | the aliases stay';
SELECT udf_defMiningData(D, NULL) IS NULL, udf_setColumns(D, NULL) = D, udf_setFldAlias(D, NULL, 'X') = D FROM V;
SELECT '-- Without an argument nothing is found: name | alias';
SELECT udf_getColumnName(D, NULL) IS NULL, udf_getFldAlias(D, NULL) IS NULL FROM V;
SELECT '-- Without an argument: the text stays | NULL becomes an empty text';
SELECT udf_setColumns('no XML', NULL), udf_setFldAlias(NULL, NULL, NULL) = '';
SELECT '-- No fields without data';
SELECT udf_genLogDataSpec(NULL);

SELECT '-- Aliases that are taken';
SELECT udf_setFldAlias(D, 'AGE', 'TOWN') FROM V;
SELECT udf_setFldAlias(D, 'AGE', 'AGE') FROM V;
SELECT '-- Columns that repeat a name, break off, come without a table';
SELECT udf_setColumns(D, '<Column name="A"/><Column name="B" alias="A"/>') FROM V;
SELECT udf_setColumns(D, '<Column name="A"') FROM V;
SELECT udf_setColumns(NULL, '<Column name="A"/>');
SELECT '-- An empty text removes the columns';
SELECT udf_setColumns(D, '') FROM V;
SELECT '-- A misspelt element is left out, which only the error log tells';
SELECT udf_setColumns(D, '<Colum name="A"/><Column name="B"/>') FROM V;
SELECT '-- Columns that are not there';
SELECT udf_getColumnName(D, 0) FROM V;
SELECT udf_getColumnName(D, 4) FROM V;
SELECT udf_getFldAlias(D, 'age') FROM V;
SELECT '-- Texts that are no mining data';
SELECT udf_getNOColumns('<MiningData tableName="T');
SELECT udf_getNOColumns('no XML');
SELECT udf_getNOColumns('<DataMining><MiningData></DataMining>');

SELECT '-- A task stands for its first data';
SELECT udf_setWhereClause('<DataMining><MiningTask><MiningData tableName="T"/><MiningData/></MiningTask></DataMining>', 'A');
SELECT '-- and for the fields of its settings';
SELECT udf_addDataSpecFld('<MiningTask><MiningSettings>' || udf_genLogDataSpec(D) || '</MiningSettings></MiningTask>', 'B') FROM V;

SELECT '-- A new field is categorical';
UPDATE V SET S = udf_genLogDataSpec(D);
SELECT udf_addDataSpecFld(S, 'NEW') FROM V;
SELECT '-- Fields | name of the third';
SELECT udf_getNOFields(S), udf_getFieldName(S, 3) FROM V;
SELECT '-- TOWN is removed';
SELECT udf_remDataSpecFld(S, 'TOWN') FROM V;
SELECT '-- Type of AGE | of TOWN';
SELECT udf_getFieldType(S, 'AGE'), udf_getFieldType(S, 'TOWN') FROM V;
SELECT '-- TOWN becomes a number';
SELECT udf_setFieldType(S, 'TOWN', 1) FROM V;
SELECT '-- NULL makes AGE a category';
SELECT udf_setFieldType(S, 'AGE', NULL) FROM V;
SELECT '-- Data fits a specification: fewer fields | more fields | another type | no specification';
SELECT udf_compatibleData(udf_remDataSpecFld(S, 'AGE'), S), udf_compatibleData(S, udf_remDataSpecFld(S, 'AGE')),
  udf_compatibleData(udf_setFieldType(S, 'AGE', 0), S), udf_compatibleData('no XML', NULL) FROM V;
SELECT '-- The first field';
SELECT udf_addDataSpecFld(NULL, 'A');
SELECT '-- Fields of NULL';
SELECT udf_getNOFields(NULL);
SELECT '-- Without an argument nothing changes or is found: add | remove | set the type | name | type';
SELECT udf_addDataSpecFld(S, NULL) = S, udf_remDataSpecFld(S, NULL) = S, udf_setFieldType(S, NULL, 1) = S,
  udf_getFieldName(S, NULL) IS NULL, udf_getFieldType(S, NULL) IS NULL FROM V;
SELECT '-- Fields: what is refused';
SELECT udf_addDataSpecFld(S, 'AGE') FROM V;
SELECT udf_remDataSpecFld(S, 'age') FROM V;
SELECT udf_setFieldType(S, 'AGE', 2) FROM V;
SELECT udf_getFieldName(S, 4) FROM V;
SELECT udf_compatibleData(S, 'no XML') FROM V;
SELECT udf_getNOFields('no XML');

SELECT '-- Limits of a number: both or none';
UPDATE V SET S = udf_setFldOutlLim(S, 'AGE', 0.5, 120);
SELECT S FROM V;
SELECT '-- Lower limit | upper limit';
SELECT udf_getFldOutlLimLo(S, 'AGE'), udf_getFldOutlLimUp(S, 'AGE') FROM V;
SELECT '-- One that is NULL removes both';
SELECT udf_setFldOutlLim(S, 'AGE', 0.5, NULL) FROM V;
SELECT '-- Without a field: nothing changes | no lower limit | no upper limit | none without a lower one';
SELECT udf_setFldOutlLim(S, NULL, 1, 2) = S, udf_getFldOutlLimLo(S, NULL) IS NULL, udf_getFldOutlLimUp(S, NULL) IS NULL,
  udf_getFldOutlLimLo(udf_setFldOutlLim(S, 'AGE', NULL, 1), 'AGE') IS NULL FROM V;
SELECT '-- Limits that are refused';
SELECT udf_setFldOutlLim(S, 'AGE', 2, 2) FROM V;
SELECT udf_setFldOutlLim(S, 'TOWN', NULL, NULL) FROM V;

SELECT '-- Name mappings';
UPDATE V SET S = udf_addNmp(udf_addNmp(S, 'TOWNS', 'SHOP.TOWNS', 'ID', 'NAME'), 'OTHER', 'T', 'A', 'B');
UPDATE V SET S = udf_setFldNmp(S, 'TOWN', 'TOWNS');
SELECT S FROM V;
SELECT '-- Name mapping of TOWN';
SELECT udf_getFldNmp(S, 'TOWN') FROM V;
SELECT '-- Name mappings: number | second name | table | column of values | column of names';
SELECT udf_getNONmp(S), udf_getNmpName(S, 2), udf_getNmpTabName(S, 'TOWNS'), udf_getNmpValCol(S, 'TOWNS'),
  udf_getNmpMapValCol(S, 'TOWNS') FROM V;
SELECT '-- TOWN has lost its name mapping';
SELECT udf_getFldNmp(udf_setFldNmp(S, 'TOWN', NULL), 'TOWN') IS NULL FROM V;
SELECT '-- Name mappings of NULL';
SELECT udf_getNONmp(NULL);
SELECT '-- Without a name nothing changes or is found: remove | set | name mapping of a field';
SELECT udf_remNmp(S, NULL) = S, udf_setFldNmp(S, NULL, 'TOWNS') = S, udf_getFldNmp(S, NULL) IS NULL FROM V;
SELECT '-- Without a name nothing is found: name | table | column of values | column of names';
SELECT udf_getNmpName(S, NULL) IS NULL, udf_getNmpTabName(S, NULL) IS NULL, udf_getNmpValCol(S, NULL) IS NULL,
  udf_getNmpMapValCol(S, NULL) IS NULL FROM V;
SELECT '-- Name mappings: what is refused';
SELECT udf_addNmp(S, 'TOWNS', 'T', 'A', NULL) FROM V;
SELECT udf_addNmp(S, 'TOWNS', 'T', 'A', 'B') FROM V;
SELECT udf_setFldNmp(S, 'AGE', 'TOWNS') FROM V;
SELECT udf_setFldNmp(S, 'TOWN', 'towns') FROM V;
SELECT udf_remNmp(S, 'towns') FROM V;
SELECT udf_getNmpName(S, 3) FROM V;

SELECT '-- Taxonomies: each map has its number for good';
UPDATE V SET S = udf_addTax(S, 'REGIONS', 'SHOP.REGIONS', 'TOWN', 'COUNTY', 'TOWNS', 0);
UPDATE V SET S = udf_addTaxMap(S, 'REGIONS', 'SHOP.REGIONS', 'COUNTY', 'STATE', NULL, 0);
UPDATE V SET S = udf_addTaxMap(S, 'REGIONS', 'SHOP.STATES', 'PART', 'WHOLE', NULL, 1);
UPDATE V SET S = udf_setFldTax(S, 'TOWN', 'REGIONS');
SELECT udf_addTaxMap(udf_remTaxMap(S, 'REGIONS', 2), 'REGIONS', 'T', 'A', 'B', NULL, 0) FROM V;
SELECT '-- Taxonomy of TOWN | taxonomies | name of the first | its maps';
SELECT udf_getFldTax(S, 'TOWN'), udf_getNOTax(S), udf_getTaxName(S, 1), udf_getNOTaxMap(S, 'REGIONS') FROM V;
SELECT '-- Map 1: table | child | parent | parent''s name mapping | type of map 3 | map 2 has no name mapping';
SELECT udf_getTaxTabName(S, 'REGIONS', 1), udf_getTaxChildCol(S, 'REGIONS', 1), udf_getTaxParentCol(S, 'REGIONS', 1),
  udf_getTaxParentNmp(S, 'REGIONS', 1), udf_getTaxMapType(S, 'REGIONS', 3),
  udf_getTaxParentNmp(S, 'REGIONS', 2) IS NULL FROM V;
SELECT '-- TOWN has lost its taxonomy';
SELECT udf_getFldTax(udf_setFldTax(S, 'TOWN', NULL), 'TOWN') IS NULL FROM V;
SELECT '-- Taxonomies of NULL';
SELECT udf_getNOTax(NULL);
SELECT '-- Without an argument nothing changes: remove | remove a map | set';
SELECT udf_remTax(S, NULL) = S, udf_remTaxMap(S, 'REGIONS', NULL) = S, udf_setFldTax(S, NULL, 'X') = S FROM V;
SELECT '-- Without an argument nothing is found: taxonomy of a field | name | number of maps';
SELECT udf_getFldTax(S, NULL) IS NULL, udf_getTaxName(S, NULL) IS NULL, udf_getNOTaxMap(S, NULL) IS NULL FROM V;
SELECT '-- Without an argument no map is found: table | child | parent | parent''s name mapping | type';
SELECT udf_getTaxTabName(S, 'REGIONS', NULL) IS NULL, udf_getTaxChildCol(S, NULL, 1) IS NULL,
  udf_getTaxParentCol(S, NULL, 1) IS NULL, udf_getTaxParentNmp(S, NULL, 1) IS NULL, udf_getTaxMapType(S, NULL, 1) IS NULL
  FROM V;
SELECT '-- Taxonomies: what is refused';
SELECT udf_addTax(S, 'NEW', 'T', 'A', NULL, NULL, 0) FROM V;
SELECT udf_addTax(S, 'NEW', 'T', 'A', 'B', NULL, 2) FROM V;
SELECT udf_addTax(S, 'NEW', 'T', 'A', 'B', '', 0) FROM V;
SELECT udf_addTax(S, 'REGIONS', 'T', 'A', 'B', NULL, 0) FROM V;
SELECT udf_addTaxMap(S, 'REGIONS', 'SHOP.REGIONS', 'COUNTY', 'STATE', 'TOWNS', 1) FROM V;
SELECT udf_addTaxMap(S, 'NEW', 'T', 'A', 'B', NULL, 0) FROM V;
SELECT udf_setFldTax(S, 'TOWN', 'NEW') FROM V;
SELECT udf_remTaxMap(S, 'REGIONS', 4) FROM V;
SELECT udf_getTaxName(S, 2) FROM V;
SELECT udf_getTaxMapType(S, 'NEW', 1) FROM V;

SELECT '-- A name mapping takes its references with it';
SELECT udf_remNmp(S, 'TOWNS') FROM V;
SELECT '-- A taxonomy takes its references with it';
SELECT udf_remTax(S, 'REGIONS') FROM V;
SELECT '-- The last map takes its taxonomy with it';
SELECT udf_remTaxMap(udf_remTaxMap(udf_remTaxMap(S, 'REGIONS', 1), 'REGIONS', 1), 'REGIONS', 1) = udf_remTax(S, 'REGIONS') FROM V;
SELECT '-- Both are gone';
SELECT udf_remTax(udf_remNmp(S, 'TOWNS'), 'REGIONS') FROM V;

SELECT '-- A numeric reference is plain text, beside the line end that it would stand for (bytes)';
SELECT hex(udf_getWhereClause(udf_setWhereClause(NULL, 'x&#10;' || char(10))));
SELECT udf_addDataSpecFld(udf_addDataSpecFld(NULL, 'a&#9;b'), 'a&#9;b');

SELECT '-- Elements that lack an attribute or a child, as only people write them';
CREATE TABLE BY_HAND (SPEC CLOB);
INSERT INTO BY_HAND VALUES ('<LogicalDataSpec><NameMapping/><Taxonomy/><MiningField type="numerical"/></LogicalDataSpec>');
SELECT udf_remTaxMap(SPEC, '', 1) FROM BY_HAND;
SELECT udf_getTaxTabName(SPEC, '', 1) FROM BY_HAND;
SELECT '-- What such elements hold: taxonomy | table of the name mapping | maps | name mappings left | lower limit';
SELECT quote(udf_getTaxName(SPEC, 1)), quote(udf_getNmpTabName(SPEC, '')), udf_getNOTaxMap(SPEC, ''),
       udf_getNONmp(udf_remNmp(SPEC, '')), quote(udf_getFldOutlLimLo(SPEC, '')) FROM BY_HAND;
