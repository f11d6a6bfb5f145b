-- What a stored tree makes of records that it has not seen: in the validation of a build, and in a test.
CREATE TABLE TRAIN (AGE INTEGER, CAR VARCHAR(9), C VARCHAR(9));
INSERT INTO TRAIN SELECT column1, 'van', iif(column1 <= 30, 'y', 'n')
  FROM (VALUES (20), (22), (25), (28), (30), (35), (40), (45), (50), (55));
CREATE TABLE OTHER (AGE INTEGER, CAR VARCHAR(9), C VARCHAR(9));
INSERT INTO OTHER (AGE, C) VALUES (21, 'n'), (23, 'n'), (26, 'y'), (29, 'n'), (36, 'y'), (41, 'n'), (46, 'y'), (51, 'n');
CREATE TABLE COSTS (ACTUAL VARCHAR(9), PREDICTED VARCHAR(9), COST DOUBLE);

CREATE TABLE BASE (TRAINING CLOB, OTHERS CLOB, SETTINGS CLOB, TEST CLOB);
INSERT INTO BASE (TRAINING) VALUES (udf_setColumns(udf_defMiningData(NULL, 'TRAIN'),
  '<Column name="AGE" sqlType="INTEGER"/><Column name="CAR" sqlType="VARCHAR"/><Column name="C" sqlType="VARCHAR"/>'));
UPDATE BASE SET OTHERS = replace(TRAINING, 'TRAIN', 'OTHER'),
  SETTINGS = udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(TRAINING)), 'C');
UPDATE BASE SET TEST = udf_setErrorTabTT(udf_defClasTestTask(NULL, OTHERS, 'TREES', 'MODEL', 'ID', 'tree'), 'ERRORS');
CREATE VIEW BUILD AS SELECT udf_setErrorTab(udf_defClasTask(NULL, TRAINING, OTHERS, SETTINGS), 'ERRORS') FROM BASE;

-- The models in a document, with their matrices and their nodes.
CREATE TABLE TREES (ID VARCHAR(20), MODEL DM_CLASMODEL);
CREATE TABLE RESULTS (ID VARCHAR(20), MODEL DM_CLASTESTRESULT);
CREATE VIEW MARKS AS WITH RECURSIVE LINES (ID, LINE, REST) AS (
  SELECT ID, '', pmml(MODEL) FROM (SELECT * FROM TREES UNION ALL SELECT * FROM RESULTS) UNION ALL
  SELECT ID, trim(substr(REST, 1, instr(REST, char(10)) - 1)), substr(REST, instr(REST, char(10)) + 1) FROM LINES
  WHERE instr(REST, char(10)) > 0)
SELECT ID, LINE FROM LINES WHERE LINE LIKE '<TreeModel%' OR LINE LIKE '<Node %' OR LINE LIKE '%Predicate %'
  OR LINE LIKE '<Array%' AND instr(REST, '</Matrix>') BETWEEN 1 AND 200;

SELECT '-- The validation is predicted from the training, not from its own classes: five of eight are wrong';
CALL qrv_spbuildClasModel((SELECT * FROM BUILD), NULL, 'TREES', 'MODEL', 'ID', 'tree');
SELECT LINE FROM MARKS;

SELECT '-- Such a model can be applied';
SELECT group_concat(PREDICTED, '') FROM OTHER, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'tree', qrv_record('AGE', AGE));
SELECT '-- and tested, without a complaint about its second TreeModel';
CALL qrv_sptestClasModel((SELECT TEST FROM BASE), NULL, 'RESULTS', 'MODEL', 'ID', 'test');
SELECT LINE FROM MARKS WHERE ID = 'test';
SELECT 'complaints', count(*) FROM ERRORS WHERE RC <> 'I';

SELECT '-- A new class gets its row, a record without a class is left out, and one without an age goes down both sides';
INSERT INTO OTHER (AGE, C) VALUES (60, 'new'), (61, NULL), (NULL, 'n');
CALL qrv_sptestClasModel((SELECT TEST FROM BASE), NULL, 'RESULTS', 'MODEL', 'ID', 'test');
SELECT LINE FROM MARKS WHERE ID = 'test';

SELECT '-- The costs of the build decide in its tests too: here for n, where the counts are even';
INSERT INTO COSTS VALUES ('n', 'y', 2);
UPDATE BASE SET SETTINGS = udf_setCostMat(SETTINGS, 'COSTS', 'ACTUAL', 'PREDICTED', 'COST');
CALL qrv_spbuildClasModel((SELECT * FROM BUILD), NULL, 'TREES', 'MODEL', 'ID', 'tree');
CALL qrv_sptestClasModel((SELECT TEST FROM BASE), NULL, 'RESULTS', 'MODEL', 'ID', 'test');
SELECT LINE FROM MARKS WHERE ID = 'test' AND LINE LIKE '<Array%';
SELECT '-- Costs of 1 are stored, and the counts are found all the same: class | confidence';
UPDATE COSTS SET COST = 1;
CALL qrv_spbuildClasModel((SELECT * FROM BUILD), NULL, 'TREES', 'MODEL', 'ID', 'tree');
SELECT PREDICTED, CONFIDENCE FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'tree', qrv_record('AGE', 50));

SELECT '-- The statistics of a tree that has grown from a sample fit their totals';
UPDATE BASE SET SETTINGS = udf_setPowerOptions(SETTINGS, '-S -sampleFraction 0.8');
CALL qrv_spbuildClasModel((SELECT * FROM BUILD), NULL, 'TREES', 'MODEL', 'ID', 'tree');
SELECT LINE FROM MARKS WHERE ID = 'tree' AND LINE LIKE '<Node%' LIMIT 1;
CALL qrv_sptestClasModel((SELECT TEST FROM BASE), NULL, 'RESULTS', 'MODEL', 'ID', 'test');
SELECT 'complaints', count(*) FROM ERRORS WHERE RC <> 'I';

SELECT '-- The fields of other data meet those of the model by their aliases, whatever their columns are called';
CREATE TABLE HERE AS SELECT AGE AS F1, AGE * 7 % 11 AS F2, C FROM TRAIN;
CREATE TABLE THERE AS SELECT F2 AS F1, F1 AS F2, C AS KIND FROM HERE;
CREATE VIEW ALIASED AS SELECT column1 AS ID, udf_setColumns(udf_defMiningData(NULL, column1), '<Column name="' || column2
  || '" alias="AGE" sqlType="INTEGER"/><Column name="' || column3 || '" alias="NOISE" sqlType="INTEGER"/><Column name="'
  || column4 || '" alias="CLASS" sqlType="VARCHAR"/>') AS DATA FROM (VALUES ('HERE', 'F1', 'F2', 'C'), ('THERE', 'F2', 'F1', 'KIND'));
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, H.DATA, T.DATA, udf_clasSetTarget(udf_clasUseDataSpec(NULL,
  udf_genLogDataSpec(H.DATA)), 'CLASS')) FROM ALIASED H, ALIASED T WHERE H.ID < T.ID), NULL, 'TREES', 'MODEL', 'ID', 'aliased');
CALL qrv_sptestClasInputModel((SELECT DATA FROM ALIASED WHERE ID = 'THERE'), 'TREES', 'MODEL', 'ID', 'aliased', 'RESULTS', 'MODEL', 'ID', 'aliased');
SELECT LINE FROM MARKS WHERE ID = 'aliased' AND LINE NOT LIKE '<Node%';

SELECT '-- A field that a task names twice is one field of the model';
CALL qrv_spbuildClasModel((SELECT replace(udf_defClasTask(NULL, TRAINING, OTHERS, SETTINGS), '</LogicalDataSpec>',
  '<MiningField name="AGE" type="categorical"/></LogicalDataSpec>') FROM BASE), NULL, 'TREES', 'MODEL', 'ID', 'aliased');
SELECT PREDICTED FROM qrvTreeClassApply('TREES', 'MODEL', 'ID', 'aliased', qrv_record('AGE', 50));

SELECT '-- A test takes no other maker''s tree';
CREATE TABLE FILES (ID VARCHAR(20), MODEL BLOB);
INSERT INTO FILES SELECT ID, CAST(replace(pmml(MODEL), 'Copyright', 'Not') AS BLOB) FROM TREES;
CALL qrv_sptestClasInputModel((SELECT OTHERS FROM BASE), 'FILES', 'MODEL', 'ID', 'tree', 'RESULTS', 'MODEL', 'ID', 'test');
SELECT '-- A validation that fails leaves the old models';
CREATE TABLE OLD AS SELECT * FROM TREES;
UPDATE OTHER SET C = NULL;
CALL qrv_spbuildClasModel((SELECT * FROM BUILD), NULL, 'TREES', 'MODEL', 'ID', 'tree');
SELECT 'kept', count(*) FROM TREES NATURAL JOIN OLD;

SELECT '-- A class that only records outside the sample have is never the answer: the test counts as the build did';
CREATE TABLE ANSWERS (AGE INTEGER, C VARCHAR(9));
INSERT INTO ANSWERS WITH N (I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE I < 2000)
  SELECT I % 50, CASE WHEN I = 1234 THEN 'refused' WHEN I * 7919 % 101 < 20 + I % 50 THEN 'yes' ELSE 'no' END FROM N;
INSERT INTO COSTS VALUES ('yes', 'no', 4), ('no', 'yes', 5), ('yes', 'refused', 20), ('no', 'refused', 20);
CREATE VIEW POLL AS SELECT udf_setColumns(udf_defMiningData(NULL, 'ANSWERS'),
  '<Column name="AGE" sqlType="INTEGER"/><Column name="C" sqlType="VARCHAR"/>') AS DATA;
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, NULL, udf_setPowerOptions(udf_setCostMat(udf_clasSetTarget(
  udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C'), 'COSTS', 'ACTUAL', 'PREDICTED', 'COST'),
  '-S -sampleFraction 0.1')) FROM POLL), NULL, 'TREES', 'MODEL', 'ID', 'poll');
CALL qrv_sptestClasInputModel((SELECT DATA FROM POLL), 'TREES', 'MODEL', 'ID', 'poll', 'RESULTS', 'MODEL', 'ID', 'test');
SELECT LINE FROM MARKS WHERE ID = 'poll' AND LINE LIKE '<Array%';
SELECT LINE FROM MARKS WHERE ID = 'test' AND LINE LIKE '<Array%';
SELECT PREDICTED, count(*) FROM ANSWERS, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'poll', qrv_record('AGE', AGE)) GROUP BY 1;
SELECT '-- and the validation does as well, also when it is the wanted class';
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, DATA, DATA, udf_setPowerOptions(udf_clasSetTarget(
  udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C'), '-S -sampleFraction 0.1 -gains refused')) FROM POLL),
  NULL, 'TREES', 'MODEL', 'ID', 'poll');
SELECT LINE FROM MARKS WHERE ID = 'poll' AND LINE LIKE '<Array%';
