-- From a task to a stored tree.
CREATE TABLE T40 (X INTEGER, G CHAR(1), C VARCHAR(5));
INSERT INTO T40 WITH RECURSIVE N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 40)
  SELECT I, substr('abcd', I % 4 + 1, 1), CASE WHEN (I > 20 AND I % 2 = 0) <> (I IN (7, 33)) THEN 'hi' ELSE 'lo' END FROM N;
CREATE TABLE COSTS (ACTUAL CHAR(5), PREDICTED CHAR(5), COST DOUBLE);
INSERT INTO COSTS VALUES ('hi', 'lo', 5), ('lo', 'lo', 7), ('other', 'lo', 9);

CREATE TABLE BASE (DATA CLOB, SETTINGS CLOB);
INSERT INTO BASE (DATA) VALUES (udf_setColumns(udf_defMiningData(NULL, 'T40'),
  '<Column name="X" sqlType="INTEGER"/><Column name="G" sqlType="CHAR"/><Column name="C" sqlType="VARCHAR"/>'));
UPDATE BASE SET SETTINGS = udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C');

CREATE TABLE VARIANTS (ID VARCHAR(20), SETTINGS CLOB);
INSERT INTO VARIANTS
            SELECT 'plain', SETTINGS FROM BASE
  UNION ALL SELECT 'small', udf_setTreeClasPar(SETTINGS, 'MinRec', 25) FROM BASE
  UNION ALL SELECT 'costs', udf_setCostMat(SETTINGS, 'COSTS', 'ACTUAL', 'PREDICTED', 'COST') FROM BASE
  UNION ALL SELECT 'disk', udf_setPowerOptions(SETTINGS, '-onDisk -multiple -unified -depthFirst') FROM BASE
  UNION ALL SELECT 'bare', udf_setPowerOptions(SETTINGS, '-distrSizeThreshold 10') FROM BASE
  UNION ALL SELECT 'letter', udf_setPowerOptions(SETTINGS, '-pruning q') FROM BASE;
CREATE TABLE TASKS (ID VARCHAR(20), TASK DM_CLASTASK);
INSERT INTO TASKS SELECT ID, udf_setErrorTab(udf_defClasTask(NULL, DATA, NULL, VARIANTS.SETTINGS), 'ERRORS')
  FROM BASE, VARIANTS;

-- The confusion matrix of a model and its nodes, without their distributions.
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLASMODEL);
CREATE VIEW MARKS AS WITH RECURSIVE LINES (ID, LINE, REST) AS (
  SELECT ID, '', pmml(MODEL) FROM MODELS UNION ALL
  SELECT ID, substr(REST, 1, instr(REST, char(10)) - 1), substr(REST, instr(REST, char(10)) + 1) FROM LINES
  WHERE instr(REST, char(10)) > 0)
SELECT ID, LINE FROM LINES
  WHERE LINE LIKE '%<Node %' OR LINE LIKE '%Predicate %' OR LINE LIKE '%<Array%' AND instr(REST, '<MiningSchema') > 0;

UPDATE TASKS SET TASK = udf_setProgTab(TASK, 'PROGRESS') WHERE ID = 'plain';
SELECT '-- The first tree: confusion matrix and nodes';
CALL qrv_spbuildClasModel((SELECT TASK FROM TASKS WHERE ID = 'plain'), NULL, 'MODELS', 'MODEL', 'ID', 'tree');
SELECT LINE FROM MARKS;
SELECT '-- Its progress: phase | message | reports | share';
SELECT KERNELPHASE, MESSAGE, COUNT(*), MAX(PROGRESS) FROM PROGRESS WHERE KERNELPHASEID > 0
  GROUP BY KERNELPHASEID, MESSAGE;

SELECT '-- However it grows, it is the same tree';
CREATE TABLE FIRST AS SELECT pmml(MODEL) AS TEXT FROM MODELS;
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'disk', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT 'same', pmml(MODEL) = TEXT FROM MODELS, FIRST;

SELECT '-- At least 25 records in a node';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'small', 'MODELS', 'MODEL', 'ID', 'small');
SELECT LINE FROM MARKS WHERE ID = 'small';
SELECT '-- Costs: both matrices, and the nodes';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'costs', 'MODELS', 'MODEL', 'ID', 'costs');
SELECT LINE FROM MARKS WHERE ID = 'costs';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'bare', 'MODELS', 'MODEL', 'ID', 'bare');
SELECT '-- The limit of distributions: model | statistics | partitions';
SELECT ID, instr(pmml(MODEL), '<ModelStats') > 0, instr(pmml(MODEL), '<Partition') > 0 FROM MODELS
  WHERE ID IN ('tree', 'bare') ORDER BY ID;
SELECT '-- The warning about them';
SELECT MESSAGE FROM ERRORS WHERE RC = 'W';

SELECT '-- A cancel request ends the build in whichever phase it comes: error, phase';
CREATE TABLE WISH (PHASE INTEGER, MESSAGE INTEGER);
CREATE TRIGGER CANCEL AFTER INSERT ON PROGRESS
  WHEN EXISTS (SELECT * FROM WISH WHERE PHASE = NEW.KERNELPHASEID AND MESSAGE = coalesce(NEW.MESSAGEID, 0))
  BEGIN INSERT INTO PROGRESS (CALLID, CANCELREQUEST) VALUES (NEW.CALLID, 1); END;
UPDATE TASKS SET TASK = udf_setProgTab(TASK, 'PROGRESS') WHERE ID = 'small';
INSERT INTO WISH VALUES (8630, 0);
CALL qrv_spbuildClasModelTC('TASKS', 'TASK', 'ID', 'small', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT MAX(KERNELPHASEID) FROM PROGRESS WHERE CALLID IS NOT NULL;
UPDATE WISH SET PHASE = 8631, MESSAGE = 8632;
CALL qrv_spbuildClasModelTC('TASKS', 'TASK', 'ID', 'small', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT MAX(KERNELPHASEID) FROM PROGRESS WHERE CALLID IS NOT NULL;
UPDATE WISH SET PHASE = 8633, MESSAGE = 8632;
CALL qrv_spbuildClasModelTC('TASKS', 'TASK', 'ID', 'small', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT MAX(KERNELPHASEID) FROM PROGRESS WHERE CALLID IS NOT NULL;
UPDATE WISH SET PHASE = 8634, MESSAGE = 8632;
CALL qrv_spbuildClasModelTC('TASKS', 'TASK', 'ID', 'small', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT MAX(KERNELPHASEID) FROM PROGRESS WHERE CALLID IS NOT NULL;
DROP TRIGGER CANCEL;

-- What fails leaves the old model as it is.
SELECT '-- Errors: an unknown option, one class, no classes';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'letter', 'MODELS', 'MODEL', 'ID', 'tree');
DELETE FROM T40 WHERE C = 'hi';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'disk', 'MODELS', 'MODEL', 'ID', 'tree');
UPDATE T40 SET C = NULL;
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'small', 'MODELS', 'MODEL', 'ID', 'new');
SELECT '-- Error table: SQLSTATE | message';
SELECT SQLSTATE, EXCID FROM ERRORS WHERE RC = 'E';
SELECT '-- What fails leaves the old model: id | is the first tree';
SELECT ID, pmml(MODEL) = TEXT FROM MODELS, FIRST ORDER BY ID;
