-- From a task to a stored model.
CREATE TABLE C10 (SEX CHAR(1), JOB VARCHAR(10), REGION CHAR(1));
INSERT INTO C10 VALUES ('m', 'clerk', 'n'), ('f', 'nurse', 's'), ('m', 'clerk', 's'), ('f', 'nurse', 'n'),
  ('m', 'smith', 'n'), ('f', 'nurse', 's'), ('m', 'clerk', 'n'), ('f', 'clerk', 's'), ('m', 'smith', 'n'),
  ('f', 'nurse', 's');
CREATE TABLE AGES (AGE INTEGER);
INSERT INTO AGES VALUES (20), (20), (22), (60), (60), (25), (62), (58), (20), (60);
CREATE TABLE EMPTY (A INTEGER);
CREATE TABLE CONSTANT (A VARCHAR(10));
INSERT INTO CONSTANT VALUES ('x'), ('x'), ('x');

-- Each task is named after the table that it mines.
CREATE TABLE TASKS (ID VARCHAR(20), DATA CLOB, SETTINGS CLOB, TASK DM_CLUSTASK);
INSERT INTO TASKS (ID, DATA) SELECT column1, udf_setColumns(udf_defMiningData(NULL, column1), column2) FROM (VALUES
  ('C10', '<Column name="SEX" sqlType="CHAR"/><Column name="JOB" sqlType="VARCHAR"/><Column name="REGION" sqlType="CHAR"/>'),
  ('AGES', '<Column name="AGE" sqlType="INTEGER"/>'),
  ('EMPTY', '<Column name="A" sqlType="INTEGER"/>'),
  ('CONSTANT', '<Column name="A" sqlType="VARCHAR"/>'));
UPDATE TASKS SET SETTINGS = udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA));
UPDATE TASKS SET SETTINGS = udf_setFldSimScale(SETTINGS, 'AGE', 10) WHERE ID = 'AGES';
UPDATE TASKS SET TASK = udf_setErrorTab(udf_defClusTask(NULL, DATA, SETTINGS), 'ERRORS');

-- What marks the clusters of a model: quality and sizes.
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CREATE VIEW MARKS AS WITH RECURSIVE LINES (ID, LINE, REST) AS (
  SELECT ID, '', pmml(MODEL) FROM MODELS UNION ALL
  SELECT ID, trim(substr(REST, 1, instr(REST, char(10)) - 1)), substr(REST, instr(REST, char(10)) + 1) FROM LINES
  WHERE instr(REST, char(10)) > 0)
SELECT ID, LINE FROM LINES WHERE LINE LIKE '<Clustering%' OR LINE LIKE '<Cluster name%' OR LINE LIKE '<Partition %';

SELECT '-- Clusters by categories';
CALL qrv_spbuildClusModel((SELECT TASK FROM TASKS WHERE ID = 'C10'), NULL, 'MODELS', 'MODEL', 'ID', 'first');
SELECT DISTINCT LINE FROM MARKS;
SELECT '-- Clusters by a number';
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'AGES', 'MODELS', 'MODEL', 'ID', 'ages');
SELECT DISTINCT LINE FROM MARKS WHERE ID = 'ages';

SELECT '-- A model takes the place of the one that had its id, here "first"';
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'AGES', 'MODELS', 'MODEL', 'ID', 'first');
SELECT ID, LINE FROM MARKS WHERE LINE LIKE '<ClusteringField%';

SELECT '-- Data that cannot be mined: no rows, texts as numbers, one value for all';
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'EMPTY', 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModel((SELECT replace(TASK, 'categorical', 'numerical') FROM TASKS WHERE ID = 'CONSTANT'), NULL,
  'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'CONSTANT', 'MODELS', 'MODEL', 'ID', 'other');
SELECT '-- Error table: code | SQLSTATE | procedure | message';
SELECT RC, SQLSTATE, PROCNAME, MESSAGE FROM ERRORS;

-- With a progress table only the rows of the last call with an id are there, between one that tells its start
-- and one that tells its end.
UPDATE TASKS SET TASK = udf_setProgTab(TASK, 'PROGRESS');
INSERT INTO PROGRESS (CALLID, PROCNAME) VALUES (x'00010000000000000000000000000000000000', 'earlier'),
  (x'00010000000000000000000000000000000001', 'other');
CALL qrv_spbuildClusModelTC('TASKS', 'TASK', 'ID', 'C10', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'c10');
SELECT '-- Start and end of a call: call id | procedure | rows';
SELECT hex(CALLID), PROCNAME, COUNT(*) FROM PROGRESS
  WHERE KERNELPHASE IS NULL AND KERNELINFO IS NULL AND CANCELREQUEST IS NULL GROUP BY CALLID, PROCNAME;
SELECT '-- Phases of the task';
SELECT DISTINCT KERNELPHASEID, KERNELPHASE FROM PROGRESS WHERE KERNELPHASEID > 0;
SELECT '-- What it tells after a pass';
SELECT DISTINCT MESSAGE FROM PROGRESS WHERE MESSAGEID = 3071;

SELECT '-- A cancel request ends a task; here a trigger asks, in the place of another session';
CREATE TRIGGER IMPATIENT AFTER INSERT ON PROGRESS WHEN NEW.KERNELPHASE = 'Final pass'
  BEGIN INSERT INTO PROGRESS (CALLID, CANCELREQUEST) VALUES (NEW.CALLID, 1); END;
CALL qrv_spbuildClusModelTC('TASKS', 'TASK', 'ID', 'C10', x'00010000000000000000000000000000000001', 'MODELS', 'MODEL', 'ID', 'ages');
DROP TRIGGER IMPATIENT;

SELECT '-- A table that refuses the model, whatever else is committed';
CREATE TABLE STRICT (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL, OWNER VARCHAR(20) NOT NULL);
INSERT INTO STRICT SELECT ID, MODEL, 'me' FROM MODELS WHERE ID = 'ages';
CREATE TRIGGER FROZEN BEFORE UPDATE ON STRICT BEGIN SELECT RAISE(ABORT, 'frozen'); END;
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'C10', 'STRICT', 'MODEL', 'ID', 'ages');
SELECT '-- keeps the older one: id | unchanged';
SELECT STRICT.ID, STRICT.MODEL = MODELS.MODEL FROM STRICT JOIN MODELS USING (ID);
SELECT '-- A build replaces the model alone: id | owner | changed';
DROP TRIGGER FROZEN;
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'C10', 'STRICT', 'MODEL', 'ID', 'ages');
SELECT STRICT.ID, OWNER, STRICT.MODEL <> MODELS.MODEL FROM STRICT JOIN MODELS USING (ID);
SELECT '-- No table for the model, no column of its type';
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'C10', 'NOWHERE', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'C10', 'TASKS', 'TASK', 'ID', 'C10');

SELECT '-- Texts that are no task: NULL, empty, cut off';
CALL qrv_spbuildClusModel(NULL, NULL, 'MODELS', 'MODEL', 'ID', NULL);
CALL qrv_spbuildClusModel('', NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModel('<MiningTask', NULL, 'MODELS', 'MODEL', 'ID', 'first');
SELECT '-- Rows without a task or a place for the model: no id, no table, a missing id, a column of texts';
CALL qrv_spbuildClusModelTC('TASKS', 'TASK', 'ID', NULL, NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'C10', NULL, 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'missing', 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClusModelT('TASKS', 'DATA', 'ID', 'C10', 'MODELS', 'MODEL', 'ID', 'first');

SELECT '-- A clustering task for the three procedures that build trees, and the three that build rules';
CALL qrv_spbuildClasModel((SELECT TASK FROM TASKS WHERE ID = 'C10'), NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClasModelTC('TASKS', 'TASK', 'ID', 'C10', NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildClasModelT('TASKS', 'TASK', 'ID', 'C10', 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildRuleModel((SELECT TASK FROM TASKS WHERE ID = 'C10'), NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildRuleModelTC('TASKS', 'TASK', 'ID', 'C10', NULL, 'MODELS', 'MODEL', 'ID', 'first');
CALL qrv_spbuildRuleModelT('TASKS', 'TASK', 'ID', 'C10', 'MODELS', 'MODEL', 'ID', 'first');
SELECT '-- None of this has changed a model';
SELECT ID, LINE FROM MARKS WHERE LINE LIKE '<ClusteringField%';
