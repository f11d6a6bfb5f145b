-- Every kind of field: categories, some of them missing, empty or with characters that XML escapes; few and many
-- different numbers, which one half of the records does not have at all.
CREATE TABLE FRIEND ("R&D" VARCHAR(9), JOB VARCHAR(9), PETS SMALLINT, INCOME DOUBLE);
INSERT INTO FRIEND
  WITH N (N) AS (SELECT 0 UNION ALL SELECT N + 1 FROM N WHERE N < 399)
  SELECT iif(N < 200, 'a<b', '"c"'), CASE N % 4 WHEN 0 THEN NULL WHEN 1 THEN '' ELSE 'clerk' END,
         iif(N < 200, 4 * (N % 4 = 1), NULL), iif(N < 200, 9000 * (N % 4 = 1) + N, NULL) FROM N;
CREATE TABLE TASK (DATA CLOB);
INSERT INTO TASK VALUES (udf_setColumns(udf_defMiningData(NULL, 'FRIEND'),
  '<Column name="R&amp;D" sqlType="VARCHAR"/><Column name="JOB" sqlType="VARCHAR"/>' ||
  '<Column name="PETS" sqlType="SMALLINT"/><Column name="INCOME" sqlType="DOUBLE"/>'));
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CALL qrv_spbuildClusModel((SELECT udf_defClusTask(NULL, DATA,
  udf_setFldWeight(udf_setMaxNOClus(udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 4), 'JOB', 3)) FROM TASK),
  NULL, 'MODELS', 'MODEL', 'ID', 'friends');

-- The first record makes a cluster of its own, and fits better into the second one in the end.
CREATE TABLE DESERTER (A CHAR(1), B CHAR(1), C CHAR(1));
INSERT INTO DESERTER VALUES ('a', 'x', 'p'), ('a', 'y', 'q'), ('a', 'x', 'q'), ('a', 'x', 'q'), ('a', 'x', 'q'),
  ('a', 'x', 'q'), ('a', 'x', 'q'), ('a', 'x', 'q'), ('b', 'z', 'r'), ('b', 'z', 'r');
UPDATE TASK SET DATA = udf_setColumns(udf_defMiningData(NULL, 'DESERTER'),
  '<Column name="A" sqlType="CHAR"/><Column name="B" sqlType="CHAR"/><Column name="C" sqlType="CHAR"/>');
CALL qrv_spbuildClusModel((SELECT udf_defClusTask(NULL, DATA, udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)))
  FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'deserted');
SELECT pmml(MODEL) FROM MODELS ORDER BY ID DESC;
