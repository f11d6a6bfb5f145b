-- A tree is tested by each of the five procedures, and classifies rows.
CREATE TABLE T40 (X INTEGER, G VARCHAR(9), C VARCHAR(9));
WITH RECURSIVE I(X) AS (VALUES (1) UNION ALL SELECT X + 1 FROM I WHERE X < 40)
INSERT INTO T40 SELECT X, substr('abcd', X % 4 + 1, 1),
  CASE WHEN (X > 20 AND X % 2 = 0) <> (X IN (7, 33)) THEN 'hi' ELSE 'lo' END FROM I;
CREATE TABLE DOCUMENTS (ID VARCHAR(20), DATA DM_MININGDATA, TASK DM_CLASTESTTASK);
INSERT INTO DOCUMENTS (ID, DATA) VALUES ('all', udf_setColumns(udf_defMiningData(NULL, 'T40'),
  '<Column name="X" sqlType="INTEGER"/><Column name="G" sqlType="VARCHAR"/><Column name="C" sqlType="VARCHAR"/>'));
CREATE VIEW ALL_ROWS AS SELECT DATA FROM DOCUMENTS WHERE ID = 'all';
CREATE TABLE TREES (ID VARCHAR(20), MODEL DM_CLASMODEL);
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL,
  udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C')) FROM ALL_ROWS), NULL, 'TREES', 'MODEL', 'ID', 'oak');

-- The tree as plain PMML, with a wrong check value, and something that is no model.
CREATE TABLE FILES (ID VARCHAR(20), MODEL BLOB);
INSERT INTO FILES SELECT 'plain', CAST(pmml(MODEL) AS BLOB) FROM TREES;
INSERT INTO FILES SELECT 'damaged', CAST(substr(MODEL, 1, 58) || x'00000000' || substr(MODEL, 63) AS BLOB) FROM TREES;
INSERT INTO FILES VALUES ('text', CAST('no model' AS BLOB));

-- ---- Tests. The tree is wrong about rows 7 and 33.
CREATE TABLE RESULTS (ID VARCHAR(20), RESULT DM_CLASTESTRESULT);
INSERT INTO DOCUMENTS (ID, DATA) SELECT 'first ten', udf_setWhereClause(DATA, 'X <= 10') FROM ALL_ROWS;
UPDATE DOCUMENTS SET TASK = udf_defClasTestTask(NULL, DATA, 'TREES', 'MODEL', 'ID', 'oak');
CALL qrv_sptestClasModel((SELECT TASK FROM DOCUMENTS WHERE ID = 'all'), NULL, 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModelTC('DOCUMENTS', 'TASK', 'ID', 'first ten', zeroblob(19), 'RESULTS', 'RESULT', 'ID', 'row, call id');
CALL qrv_sptestClasModelT('DOCUMENTS', 'TASK', 'ID', 'all', 'RESULTS', 'RESULT', 'ID', 'row');
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'plain', 'RESULTS', 'RESULT', 'ID', 'data');
CALL qrv_sptestClasInputModelT('DOCUMENTS', 'DATA', 'ID', 'first ten', 'TREES', 'MODEL', 'ID', 'oak', 'RESULTS', 'RESULT', 'ID', 'data in a row');
CALL qrv_sptestClasModel((SELECT substr(TASK, 1, instr(TASK, '<LogicalDataSpec>') - 1) || substr(TASK, instr(TASK, '</LogicalDataSpec>') + 18)
  FROM DOCUMENTS WHERE ID = 'all'), NULL, 'RESULTS', 'RESULT', 'ID', 'no fields');
CREATE VIEW TEXTS AS SELECT ID, P, instr(P, '<X-ConfusionMatrix>') START, instr(P, '</X-ConfusionMatrix>') STOP
  FROM (SELECT ID, replace(replace(pmml(RESULT), char(10), ''), '  ', '') P FROM RESULTS);
SELECT '-- Tested by each procedure: id | is the name of the model | is a validation | confusion matrix';
SELECT ID, instr(P, 'modelName="' || ID || '"') > 0, instr(P, 'x-type="validation"') > 0,
  replace(substr(P, START, STOP - START), ' type="int" n="2"', '') FROM TEXTS;

SELECT '-- Ids reach the tables as they are, with what XML would change and with bytes that the code page lacks';
INSERT INTO FILES SELECT 'a&amp;b', MODEL FROM FILES WHERE ID = 'plain';
INSERT INTO FILES SELECT 'a&b', MODEL FROM FILES WHERE ID = 'text';
SELECT PREDICTED FROM qrvTreeClassApply('FILES', 'MODEL', 'ID', 'a&amp;b', qrv_record('X', 25, 'G', 'a'));
CREATE TABLE OTHERS (ID VARCHAR(20), RESULT DM_CLASTESTRESULT);
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'a&amp;b', 'OTHERS', 'RESULT', 'ID', 'x&lt;y');
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'a&amp;b', 'OTHERS', 'RESULT', 'ID', CAST(x'61E4' AS TEXT));
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'a&amp;b', 'OTHERS', 'RESULT', 'ID', CAST(x'61E5' AS TEXT));
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'c&amp;d', 'OTHERS', 'RESULT', 'ID', 'x');
SELECT '-- The ids of the results (bytes)';
SELECT hex(ID) FROM OTHERS;

-- What fails leaves the older result.
CREATE TABLE BEFORE AS SELECT * FROM RESULTS;
SELECT '-- No test: NULL, cut off, empty, without a model, with an unknown one';
CALL qrv_sptestClasModel(NULL, NULL, 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModel('<DataMining', NULL, 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModel('', NULL, 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModel('<ClasTestTask><LogicalDataSpec/></ClasTestTask>', NULL, 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModel('<ClasTestTask><LogicalDataSpec/><ModelLocator tableName="TREES"/><TaskControl errorTable="ERRORS"/></ClasTestTask>',
  NULL, 'RESULTS', 'RESULT', 'ID', 'text');
SELECT '-- Error table: message | procedure';
SELECT EXCID, PROCNAME FROM ERRORS;
SELECT '-- No such row, a column of another type, no data, no such model, a damaged one, data that lacks a field';
CALL qrv_sptestClasModelT('DOCUMENTS', 'TASK', 'ID', 'none', 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasModelT('DOCUMENTS', 'TASK', 'ID', 'all', 'TREES', 'MODEL', 'ID', 'oak');
CALL qrv_sptestClasInputModel('', 'TREES', 'MODEL', 'ID', 'oak', 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'TREES', 'MODEL', 'ID', 'elm', 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALL_ROWS), 'FILES', 'MODEL', 'ID', 'damaged', 'RESULTS', 'RESULT', 'ID', 'text');
CALL qrv_sptestClasInputModel((SELECT udf_setColumns(DATA, '<Column name="X" sqlType="INTEGER"/><Column name="C" sqlType="VARCHAR"/>') FROM ALL_ROWS),
  'TREES', 'MODEL', 'ID', 'oak', 'RESULTS', 'RESULT', 'ID', 'text');
SELECT '-- What fails leaves the older results: unchanged | all';
SELECT count(*), (SELECT count(*) FROM RESULTS) FROM RESULTS NATURAL JOIN BEFORE;

-- ---- Apply.
CREATE TABLE NEW (X INTEGER, G VARCHAR(9));
INSERT INTO NEW VALUES (25, 'a'), (33, 'b'), (7, 'd'), (25, '<other>'), (NULL, 'a');
SELECT '-- Rows: X | G | class | confidence | class by the tree as plain PMML | confidence';
SELECT X, G, A.PREDICTED, round(A.CONFIDENCE, 6), B.PREDICTED, round(B.CONFIDENCE, 6)
  FROM NEW, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record('X', X, 'G', G)) A,
            qrvTreeClassApply('FILES', 'MODEL', 'ID', 'plain', qrv_record('G', G, 'X', X)) B;
SELECT '-- The confidence is a number, also beside a text: all rows | sure ones';
SELECT count(*), total(CONFIDENCE > '0.9') FROM NEW, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record('X', X, 'G', G));
CREATE VIEW GUESSES AS SELECT T40.*, CAST(PREDICTED AS VARCHAR(9)) PREDICTED
  FROM T40, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record('X', X, 'G', G));
SELECT '-- The rows about which it is wrong';
SELECT X FROM GUESSES WHERE PREDICTED <> C;

SELECT '-- Categories with the characters of XML, a tab and a letter outside ASCII survive build, test and apply';
UPDATE T40 SET G = '"&<' || char(9) || 'ä' || G, C = '<&"ö' || C;
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL,
  udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C')) FROM ALL_ROWS), NULL, 'TREES', 'MODEL', 'ID', 'oak');
CALL qrv_sptestClasModelT('DOCUMENTS', 'TASK', 'ID', 'all', 'RESULTS', 'RESULT', 'ID', 'row');
SELECT replace(substr(P, START, STOP - START), ' type="int" n="2"', '') FROM TEXTS WHERE ID = 'row';
SELECT '-- Wrong: row | class';
SELECT X, PREDICTED FROM GUESSES WHERE PREDICTED <> C;
SELECT '-- So do bytes that the code page lacks, as a file in another one brings them: wrong rows';
UPDATE T40 SET G = CAST(x'e4' AS TEXT) || G;
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL,
  udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C')) FROM ALL_ROWS), NULL, 'TREES', 'MODEL', 'ID', 'oak');
SELECT group_concat(X) FROM GUESSES WHERE PREDICTED <> C;

-- The tree of another maker has no counts here, and so no confidence. Each row may name its model.
INSERT INTO FILES VALUES ('foreign', CAST('<PMML version="1.1"><Header copyright="x"/><DataDictionary>
  <DataField name="X" optype="continuous"/><DataField name="C" optype="categorical"><Value value="small"/><Value value="big"/></DataField>
  </DataDictionary><TreeModel modelName="f"><MiningSchema><MiningField name="X"/><MiningField name="C" usageType="predicted"/></MiningSchema>
  <Node score="small"><True/><Node score="big"><Predicate field="X" operator="greaterThan" value="10"/></Node>
  <Node score="small"><True/></Node></Node></TreeModel></PMML>' AS BLOB));
SELECT '-- Another maker''s tree has no counts here, and so no confidence: model | X | class | confidence';
SELECT column1, column2, PREDICTED, quote(round(CONFIDENCE, 2)) FROM (VALUES ('foreign', 7), ('plain', 7), ('foreign', 11)),
  qrvTreeClassApply('FILES', 'MODEL', 'ID', column1, qrv_record('X', column2));
SELECT '-- The length of the longest class, and one that is longer';
INSERT INTO FILES SELECT 'long classes', CAST(replace(replace(MODEL, 'small', printf('%032672d', 0)), 'big', printf('%032673d', 0)) AS BLOB)
  FROM FILES WHERE ID = 'foreign';
SELECT length(PREDICTED) FROM (VALUES (7), (11)), qrvTreeClassApply('FILES', 'MODEL', 'ID', 'long classes', qrv_record('X', column1));
SELECT '-- A predicate that cannot be evaluated counts as true, and the statement is warned once';
UPDATE FILES SET MODEL = CAST(replace(MODEL, 'greaterThan', 'isMissing') AS BLOB) WHERE ID = 'foreign';
SELECT PREDICTED FROM (VALUES (7), (11)), qrvTreeClassApply('FILES', 'MODEL', 'ID', 'foreign', qrv_record('X', column1));

SELECT '-- A procedure may read what the function gives, and goes on reporting into its tables: procedure';
DELETE FROM ERRORS;
CALL qrv_sptestClasModel((SELECT udf_setErrorTabTT(udf_defClasTestTask(NULL,
  udf_setWhereClause(replace(DATA, 'T40', 'GUESSES'), 'PREDICTED <> C'), 'TREES', 'MODEL', 'ID', 'oak'), 'ERRORS') FROM ALL_ROWS),
  NULL, 'NOWHERE', 'RESULT', 'ID', 'wrong');
SELECT DISTINCT PROCNAME FROM ERRORS;

SELECT '-- A record that lacks a field warns';
SELECT PREDICTED FROM NEW, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record('X', X)) LIMIT 2;
SELECT '-- A record that cannot be read ends the statement';
SELECT PREDICTED FROM (VALUES (qrv_record('X', 25, 'G', 'a')), ('<row>broken')), qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', column1);
SELECT '-- So does no record, no id, an unknown id, a damaged model, a text that is no model';
SELECT PREDICTED FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', NULL);
SELECT PREDICTED FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', NULL, '');
SELECT PREDICTED FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'elm', '');
SELECT PREDICTED FROM qrvTreeClassApply('FILES', 'MODEL', 'ID', 'damaged', '');
SELECT PREDICTED FROM qrvTreeClassApply('FILES', 'MODEL', 'ID', 'text', '');
SELECT '-- None of them has left a transaction open';
BEGIN;
COMMIT;
