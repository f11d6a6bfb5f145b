-- The 2201 people on board of the Titanic, by class, sex, age and survival, mined in three ways.
CREATE TABLE IF NOT EXISTS PEOPLE (CLASS VARCHAR(6), SEX VARCHAR(6), AGE VARCHAR(5), SURVIVED VARCHAR(3));
DELETE FROM PEOPLE;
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

-- The data: a table and its columns. Settings for it take every column as a field to mine.
CREATE TABLE IF NOT EXISTS TASK (ID VARCHAR(20) PRIMARY KEY, DATA CLOB, SETTINGS CLOB, TASK CLOB);
REPLACE INTO TASK (ID, DATA) VALUES ('people', udf_setColumns(udf_defMiningData(NULL, 'PEOPLE'),
  '<Column name="CLASS" sqlType="VARCHAR"/><Column name="SEX" sqlType="VARCHAR"/>' ||
  '<Column name="AGE" sqlType="VARCHAR"/><Column name="SURVIVED" sqlType="VARCHAR"/>'));

-- 1. Clusters: which of the people were alike? A task is data and settings.
UPDATE TASK SET TASK = udf_defClusTask(NULL, DATA, udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)))
  WHERE ID = 'people';

-- The task reports here how far it is. Another session may look, or end it: CALL qrv_spCancelRequest('PROGRESS', NULL).
CREATE TABLE IF NOT EXISTS PROGRESS (CALLID CHAR(19) FOR BIT DATA, PROCNAME VARCHAR(100), KERNELPHASEID INTEGER,
  KERNELPHASE VARCHAR(500), KERNELINFO CLOB(32768), ITERATIONNO INTEGER, PROGRESS REAL, QUALITYID INTEGER,
  QUALITYMEASURE VARCHAR(500), QUALITYVALUE REAL, TIMESTMP TIMESTAMP, MESSAGEID INTEGER, MESSAGE VARCHAR(1000),
  CANCELREQUEST INTEGER);
UPDATE TASK SET TASK = udf_setProgTab(TASK, 'PROGRESS') WHERE ID = 'people';

-- The model is a row in a table for models, under a name of its own.
CREATE TABLE IF NOT EXISTS SEGMENTS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK WHERE ID = 'people'), NULL, 'SEGMENTS', 'MODEL', 'ID', 'people');

-- 2. A tree: who survived? It learns from two people in three, and is tested on the third.
REPLACE INTO TASK (ID, DATA) SELECT 'survival', udf_setWhereClause(DATA, 'rowid % 3 <> 0') FROM TASK WHERE ID = 'people';
REPLACE INTO TASK (ID, DATA) SELECT 'the others', udf_setWhereClause(DATA, 'rowid % 3 = 0') FROM TASK WHERE ID = 'people';
UPDATE TASK SET SETTINGS = udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'SURVIVED')
  WHERE ID = 'survival';
UPDATE TASK SET TASK = udf_defClasTask(NULL, DATA, NULL, SETTINGS) WHERE ID = 'survival';

CREATE TABLE IF NOT EXISTS TREES (ID VARCHAR(20), MODEL DM_CLASMODEL);
CALL qrv_spbuildClasModel((SELECT TASK FROM TASK WHERE ID = 'survival'), NULL, 'TREES', 'MODEL', 'ID', 'survival');

CREATE TABLE IF NOT EXISTS TESTS (ID VARCHAR(20), MODEL DM_CLASTESTRESULT);
CALL qrv_sptestClasInputModel((SELECT DATA FROM TASK WHERE ID = 'the others'),
  'TREES', 'MODEL', 'ID', 'survival', 'TESTS', 'MODEL', 'ID', 'survival');

-- The tree classifies anybody by the fields that it asks for, also when one of them is not known.
CREATE TABLE IF NOT EXISTS STRANGER (NAME VARCHAR(30), CLASS VARCHAR(6), SEX VARCHAR(6));
DELETE FROM STRANGER;
INSERT INTO STRANGER VALUES
  ('a lady in the first class', 'first', 'female'), ('a stoker', 'crew', 'male'), ('a woman, class unknown', NULL, 'female');
CREATE VIEW IF NOT EXISTS FATE AS
  SELECT S.NAME, A.PREDICTED, A.CONFIDENCE
    FROM STRANGER S, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'survival', qrv_record('CLASS', S.CLASS, 'SEX', S.SEX)) A;

-- 3. Rules: what goes together? They are found in baskets of items: a row for each thing that is known of a person.
CREATE TABLE IF NOT EXISTS TRAIT (PERSON VARCHAR(10), TRAIT VARCHAR(20));
DELETE FROM TRAIT;
INSERT INTO TRAIT
  SELECT rowid, iif(CLASS = 'crew', CLASS, CLASS || ' class') FROM PEOPLE UNION ALL
  SELECT rowid, SEX FROM PEOPLE UNION ALL
  SELECT rowid, AGE FROM PEOPLE UNION ALL
  SELECT rowid, iif(SURVIVED = 'yes', 'survived', 'died') FROM PEOPLE;
REPLACE INTO TASK (ID, DATA) VALUES ('traits', udf_setColumns(udf_defMiningData(NULL, 'TRAIT'),
  '<Column name="PERSON" sqlType="VARCHAR"/><Column name="TRAIT" sqlType="VARCHAR"/>'));

-- A rule has up to 3 items, is found in 1 percent of the people, and is true of 80 percent of those it speaks of.
UPDATE TASK SET SETTINGS = udf_ruleUseDataSpec(NULL, udf_genLogDataSpec(DATA)) WHERE ID = 'traits';
UPDATE TASK SET SETTINGS = udf_setItemFld(udf_ruleSetGroup(SETTINGS, 'PERSON'), 'TRAIT') WHERE ID = 'traits';
UPDATE TASK SET SETTINGS = udf_setMaxRuleLen(udf_setMinConf(udf_setMinSupport(SETTINGS, 1), 80), 3) WHERE ID = 'traits';
UPDATE TASK SET TASK = udf_defRuleTask(NULL, DATA, SETTINGS) WHERE ID = 'traits';

CREATE TABLE IF NOT EXISTS RULES (ID VARCHAR(20), MODEL DM_RULEMODEL);
CALL qrv_spbuildRuleModel((SELECT TASK FROM TASK WHERE ID = 'traits'), NULL, 'RULES', 'MODEL', 'ID', 'traits');
