-- The 2201 people on board of the Titanic, by class, sex, age and survival: which of them were alike?
CREATE TABLE PEOPLE (CLASS VARCHAR(6), SEX VARCHAR(6), AGE VARCHAR(5), SURVIVED VARCHAR(3));
INSERT INTO PEOPLE
  WITH KIND(PEOPLE, CLASS, SEX, AGE, SURVIVED) AS (VALUES  -- how many there were of each kind
    (  5, 'first',  'male',   'child', 'yes'), (118, 'first',  'male',   'adult', 'no'),
    ( 57, 'first',  'male',   'adult', 'yes'), (  1, 'first',  'female', 'child', 'yes'),
    (  4, 'first',  'female', 'adult', 'no'),  (140, 'first',  'female', 'adult', 'yes'),
    ( 11, 'second', 'male',   'child', 'yes'), (154, 'second', 'male',   'adult', 'no'),
    ( 14, 'second', 'male',   'adult', 'yes'), ( 13, 'second', 'female', 'child', 'yes'),
    ( 13, 'second', 'female', 'adult', 'no'),  ( 80, 'second', 'female', 'adult', 'yes'),
    ( 35, 'third',  'male',   'child', 'no'),  ( 13, 'third',  'male',   'child', 'yes'),
    (387, 'third',  'male',   'adult', 'no'),  ( 75, 'third',  'male',   'adult', 'yes'),
    ( 17, 'third',  'female', 'child', 'no'),  ( 14, 'third',  'female', 'child', 'yes'),
    ( 89, 'third',  'female', 'adult', 'no'),  ( 76, 'third',  'female', 'adult', 'yes'),
    (670, 'crew',   'male',   'adult', 'no'),  (192, 'crew',   'male',   'adult', 'yes'),
    (  3, 'crew',   'female', 'adult', 'no'),  ( 20, 'crew',   'female', 'adult', 'yes')),
  NUMBER(N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM NUMBER WHERE N < 670)
  SELECT CLASS, SEX, AGE, SURVIVED FROM KIND JOIN NUMBER ON N <= PEOPLE ORDER BY N;

-- 1. The data: a table and its columns.
CREATE TABLE TASK (ID VARCHAR(20), DATA CLOB, TASK CLOB);
INSERT INTO TASK (ID, DATA) VALUES ('people', udf_setColumns(udf_defMiningData(NULL, 'PEOPLE'),
  '<Column name="CLASS" sqlType="VARCHAR"/><Column name="SEX" sqlType="VARCHAR"/>' ||
  '<Column name="AGE" sqlType="VARCHAR"/><Column name="SURVIVED" sqlType="VARCHAR"/>'));

-- 2. The task: the data, and settings for it. By themselves they take every column as a field to mine.
UPDATE TASK SET TASK = udf_defClusTask(NULL, DATA, udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)));

-- The task reports here how far it is. Another session may look, or end it: CALL qrv_spCancelRequest('PROGRESS', NULL).
CREATE TABLE PROGRESS (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER,
  KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER,
  QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, MESSAGE VARCHAR(1000),
  CANCELREQUEST INTEGER);
UPDATE TASK SET TASK = udf_setProgTab(TASK, 'PROGRESS');

-- 3. The model: a row in a table for models, under a name of its own.
CREATE TABLE SEGMENTS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK WHERE ID = 'people'), NULL, 'SEGMENTS', 'MODEL', 'ID', 'people');

SELECT DISTINCT 'The task reported: ' || MESSAGE FROM PROGRESS WHERE MESSAGEID > 0;
