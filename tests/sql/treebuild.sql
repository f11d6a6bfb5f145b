-- From a task to a stored tree.
CREATE TABLE T40 (X INTEGER, G CHAR(1), C VARCHAR(5));
INSERT INTO T40 WITH RECURSIVE N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 40)
  SELECT I, substr('abcd', I % 4 + 1, 1), CASE WHEN (I > 20 AND I % 2 = 0) <> (I IN (7, 33)) THEN 'hi' ELSE 'lo' END FROM N;
CREATE TABLE COSTS (ACTUAL CHAR(5), PREDICTED CHAR(5), COST DOUBLE);
INSERT INTO COSTS VALUES ('hi', 'lo', 5), ('lo', 'lo', 7), ('other', 'lo', 9);

CREATE TABLE PROGRESS (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER,
  KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER,
  QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, MESSAGE VARCHAR(1000),
  CANCELREQUEST INTEGER);
CREATE TABLE ERRORS (CALLID CHAR(19) FOR BIT DATA, RC CHAR(1), SQLSTATE CHAR(5), EXCID INTEGER,
  PROCNAME VARCHAR(100), COMPNAME VARCHAR(100), TIMESTMP TIMESTAMP, MESSAGE VARCHAR(1000));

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
  UNION ALL SELECT 'letter', udf_setPowerOptions(SETTINGS, '-pruning q') FROM BASE
  UNION ALL SELECT 'nowhere', udf_setPowerOptions(SETTINGS, '-onDisk -space /nowhere') FROM BASE;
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
CALL qrv_spbuildClasModel((SELECT TASK FROM TASKS WHERE ID = 'plain'), NULL, 'MODELS', 'MODEL', 'ID', 'tree');
SELECT LINE FROM MARKS;
SELECT KERNELPHASE, MESSAGE, COUNT(*), MAX(PROGRESS) FROM PROGRESS WHERE KERNELPHASEID > 0
  GROUP BY KERNELPHASEID, MESSAGE;

-- However it grows, it is the same tree.
CREATE TABLE FIRST AS SELECT pmml(MODEL) AS TEXT FROM MODELS;
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'disk', 'MODELS', 'MODEL', 'ID', 'tree');
SELECT 'same', pmml(MODEL) = TEXT FROM MODELS, FIRST;

CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'small', 'MODELS', 'MODEL', 'ID', 'small');
SELECT LINE FROM MARKS WHERE ID = 'small';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'costs', 'MODELS', 'MODEL', 'ID', 'costs');
SELECT LINE FROM MARKS WHERE ID = 'costs';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'bare', 'MODELS', 'MODEL', 'ID', 'bare');
SELECT ID, instr(pmml(MODEL), '<ModelStats') > 0, instr(pmml(MODEL), '<Partition') > 0 FROM MODELS
  WHERE ID IN ('tree', 'bare') ORDER BY ID;
SELECT MESSAGE FROM ERRORS WHERE RC = 'W';

-- What fails leaves the old model as it is.
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'letter', 'MODELS', 'MODEL', 'ID', 'tree');
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'nowhere', 'MODELS', 'MODEL', 'ID', 'tree');
DELETE FROM T40 WHERE C = 'hi';
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'disk', 'MODELS', 'MODEL', 'ID', 'tree');
UPDATE T40 SET C = NULL;
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'small', 'MODELS', 'MODEL', 'ID', 'new');
SELECT SQLSTATE, EXCID FROM ERRORS WHERE RC = 'E';
SELECT ID, pmml(MODEL) = TEXT FROM MODELS, FIRST ORDER BY ID;
