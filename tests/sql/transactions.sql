SELECT '-- A statement commits by itself: nothing to roll back';
CREATE TABLE T (A INTEGER);
INSERT INTO T VALUES (1);
ROLLBACK;
BEGIN;
INSERT INTO T VALUES (2);
ROLLBACK;
SELECT '-- After ROLLBACK';
SELECT A FROM T;
BEGIN;
INSERT INTO T VALUES (3);
COMMIT;
SELECT '-- After COMMIT';
SELECT A FROM T;

SELECT '-- A task commits each row of its progress table, and what its caller has begun goes on';
CREATE TABLE TEAM (JOB VARCHAR(10), REGION CHAR(1));
INSERT INTO TEAM VALUES ('clerk', 'n'), ('nurse', 's'), ('clerk', 'n'), ('nurse', 's'), ('clerk', 's'), ('nurse', 'n');
CREATE TABLE TASK AS SELECT udf_setErrorTab(udf_defClusTask(NULL, DATA, udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA))),
  'ERRORS') AS TASK FROM (SELECT udf_setColumns(udf_defMiningData(NULL, 'TEAM'),
    '<Column name="JOB" sqlType="VARCHAR"/><Column name="REGION" sqlType="CHAR"/>') AS DATA);
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
SAVEPOINT S;
INSERT INTO T VALUES (4);
CALL qrv_spbuildClusModel((SELECT udf_setProgTab(TASK, 'PROGRESS') FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'm');
INSERT INTO T VALUES (5);
RELEASE S;
BEGIN;
ROLLBACK;
SELECT group_concat(A) FROM T;

SELECT '-- What a trigger has rolled back is lost';
CREATE TRIGGER BACK BEFORE INSERT ON MODELS BEGIN SELECT RAISE(ROLLBACK, 'no more models'); END;
BEGIN;
INSERT INTO T VALUES (6);
CALL qrv_spbuildClusModel((SELECT udf_setErrorTab(TASK, NULL) FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'n');
COMMIT;
SELECT group_concat(A) FROM T;

SELECT '-- Routines inside routines without end';
CREATE VIEW CIRCLE AS SELECT ID, MODEL FROM MODELS UNION ALL
  SELECT 'a', PREDICTED FROM qrvTreeClassApply('CIRCLE', 'MODEL', 'ID', 'a', qrv_record('X', 1));
SELECT COUNT(*) FROM CIRCLE;

SELECT '-- Nobody commits this';
BEGIN;
INSERT INTO T VALUES (7);
