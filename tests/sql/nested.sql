-- The server runs routines within the SQL of a task. The task goes on reporting into its own tables and under its own
-- name, and none of their messages is taken for one of its own.
CREATE TABLE C10 (SEX CHAR(1), JOB VARCHAR(10), REGION CHAR(1));
INSERT INTO C10 VALUES ('m', 'clerk', 'n'), ('f', 'nurse', 's'), ('m', 'clerk', 's'), ('f', 'nurse', 'n'), ('m', 'smith', 'n'),
  ('f', 'nurse', 's'), ('m', 'clerk', 'n'), ('f', 'clerk', 's'), ('m', 'smith', 'n'), ('f', 'nurse', 's');
CREATE TABLE SETTING (DATA CLOB, CLUSTERS CLOB, TREE CLOB);
INSERT INTO SETTING SELECT DATA, udf_clusUseDataSpec(NULL, FIELDS), udf_clasSetTarget(udf_clasUseDataSpec(NULL, FIELDS), 'SEX')
  FROM (SELECT DATA, udf_genLogDataSpec(DATA) FIELDS FROM (SELECT udf_setColumns(udf_defMiningData(NULL, 'C10'),
    '<Column name="SEX" sqlType="CHAR"/><Column name="JOB" sqlType="VARCHAR"/><Column name="REGION" sqlType="CHAR"/>') DATA));
CREATE TABLE TREES (ID VARCHAR(9), MODEL DM_CLASMODEL);
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL, TREE) FROM SETTING), NULL, 'TREES', 'MODEL', 'ID', 'sex');

CREATE VIEW TASK AS SELECT udf_setProgTab(udf_setErrorTab(udf_defClusTask(NULL, DATA, CLUSTERS), 'ERRORS'), 'PROGRESS') TASK FROM SETTING;
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLUSTERINGMODEL);
CREATE VIEW REPORTED AS SELECT ID, group_concat(DISTINCT P.PROCNAME), (SELECT group_concat(PROCNAME || ' ' || EXCID) FROM ERRORS)
  FROM MODELS, PROGRESS P GROUP BY ID;

SELECT '-- A method and the function warn, alone: result of the method | of the function';
CREATE VIEW WARNS AS SELECT length(udf_defClusTask(NULL, DATA, udf_setMinData(CLUSTERS, 50))) > 0 METHOD FROM SETTING;
CREATE VIEW GUESSES AS SELECT PREDICTED FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'sex', qrv_record('REGION', 'n'));
SELECT * FROM WARNS, GUESSES;

SELECT '-- They warn in the data that is mined';
ALTER TABLE C10 RENAME TO ROWS;
CREATE VIEW C10 AS SELECT ROWS.* FROM ROWS, GUESSES WHERE (SELECT METHOD FROM WARNS);
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'view');
SELECT '-- Model | its progress is told by | its messages are told by';
SELECT * FROM REPORTED;
DROP VIEW C10;
ALTER TABLE ROWS RENAME TO C10;

SELECT '-- They warn in the table for the model';
CREATE TABLE SEEN (METHOD INTEGER, PREDICTED VARCHAR(5));
CREATE TRIGGER STORED AFTER INSERT ON MODELS BEGIN INSERT INTO SEEN SELECT * FROM WARNS, GUESSES; END;
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'model');
SELECT '-- Model | its progress is told by | its messages are told by';
SELECT * FROM REPORTED WHERE ID = 'model';
DROP TRIGGER STORED;

SELECT '-- They warn in the tables into which the task reports';
CREATE TRIGGER PROGRESSED AFTER INSERT ON PROGRESS WHEN NEW.KERNELINFO IS NOT NULL BEGIN INSERT INTO SEEN SELECT * FROM WARNS, GUESSES; END;
CREATE TRIGGER FAILED AFTER INSERT ON ERRORS WHEN NEW.EXCID = 2359 BEGIN INSERT INTO SEEN SELECT * FROM WARNS, GUESSES; END;
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'progress');
SELECT '-- Model | its progress is told by | its messages are told by';
SELECT * FROM REPORTED WHERE ID = 'progress';
SELECT '-- They warn beside an error of the task';
CALL qrv_spbuildClusModel((SELECT TASK FROM TASK), NULL, 'NOWHERE', 'MODEL', 'ID', 'error');
SELECT '-- The error is told by | message';
SELECT PROCNAME, EXCID FROM ERRORS WHERE RC = 'E';
