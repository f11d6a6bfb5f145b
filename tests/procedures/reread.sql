-- Prints the documents of clusterings that have all that a document can hold; reread.cpp reads them.
CREATE TABLE PEOPLE (JOB VARCHAR(9), SEX CHAR(1), ROOMS INTEGER, INCOME DOUBLE, LAND CHAR(1), NOTE CHAR(1),
  NAME VARCHAR(9), DEBT INTEGER, SHARE DOUBLE, MILLISECOND DOUBLE);
INSERT INTO PEOPLE
  WITH NUMBER(N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM NUMBER WHERE N < 400)
  SELECT CASE N % 7 WHEN 0 THEN NULL WHEN 1 THEN 'R&D "<x>"' WHEN 2 THEN 'clerk' WHEN 3 THEN 'clerk' ELSE 'nurse' END,
    CASE WHEN N % 7 < 3 THEN 'm' ELSE 'f' END, nullif(N % 5, 4), nullif(N % 7, 6) * 1000 - 2500 + N / 3.0, 'D', NULL,
    'N' || N, NULL, N % 3 / 3.0, 1.7e12 + N
  FROM NUMBER;
CREATE TABLE ALIKE (A VARCHAR(9), B VARCHAR(9), SIMILARITY DOUBLE);
INSERT INTO ALIKE VALUES ('clerk', 'nurse', 0.25);
-- Three groups that share nothing: their similarities are a diagonal.
CREATE TABLE APART (A CHAR(1), B CHAR(1), C CHAR(1));
INSERT INTO APART VALUES ('a', 'a', '1'), ('a', 'a', '2'), ('b', 'b', '3'), ('b', 'b', '4'), ('c', 'c', '5'),
  ('c', 'c', '6');

CREATE TABLE TASKS (ID VARCHAR(20), DATA CLOB, SETTINGS CLOB, TASK DM_CLUSTASK);
INSERT INTO TASKS (ID, DATA) SELECT column1, udf_setColumns(udf_defMiningData(NULL, column2), column3) FROM (VALUES
  ('apart', 'APART',
   '<Column name="A" sqlType="CHAR"/><Column name="B" sqlType="CHAR"/><Column name="C" sqlType="CHAR"/>'),
  ('discrete', 'PEOPLE', '<Column name="LAND" sqlType="CHAR"/><Column name="JOB" sqlType="VARCHAR"/>' ||
   '<Column name="NOTE" sqlType="CHAR"/><Column name="SEX" sqlType="CHAR"/><Column name="ROOMS" sqlType="INTEGER"/>' ||
   '<Column name="NAME" sqlType="VARCHAR"/><Column name="DEBT" sqlType="INTEGER"/><Column name="SHARE" sqlType="DOUBLE"/>'),
  ('mixed', 'PEOPLE', '<Column name="INCOME" sqlType="DOUBLE"/><Column name="JOB" sqlType="VARCHAR"/>' ||
   '<Column name="LAND" sqlType="CHAR"/><Column name="ROOMS" sqlType="INTEGER"/>' ||
   '<Column name="MILLISECOND" sqlType="DOUBLE"/>'));
UPDATE TASKS SET SETTINGS = udf_setMaxNOClus(udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 5);
UPDATE TASKS SET SETTINGS = udf_setFldSimMat(udf_addSimMat(SETTINGS, 'M', 'ALIKE', 'A', 'B', 'SIMILARITY'), 'JOB', 'M')
  WHERE ID = 'discrete';
UPDATE TASKS SET SETTINGS = udf_setFldSimScale(udf_setFldWeight(SETTINGS, 'SEX', 2.5), 'ROOMS', 1.5)
  WHERE ID = 'discrete';
UPDATE TASKS SET SETTINGS = udf_setDClusFldPar(SETTINGS, 'JOB', 'ValueWeighting', 'compProb') WHERE ID = 'mixed';
UPDATE TASKS SET SETTINGS = udf_setFldOutlTreat(SETTINGS, 'INCOME', 2) WHERE ID = 'mixed';
UPDATE TASKS SET TASK = udf_defClusTask(NULL, DATA, SETTINGS);

CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'apart', 'MODELS', 'MODEL', 'ID', 'apart');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'discrete', 'MODELS', 'MODEL', 'ID', 'discrete');
CALL qrv_spbuildClusModelT('TASKS', 'TASK', 'ID', 'mixed', 'MODELS', 'MODEL', 'ID', 'mixed');
SELECT pmml(MODEL) FROM MODELS ORDER BY ID;
