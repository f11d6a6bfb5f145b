-- Mining tasks are values of SQL, and so is everything that they are made of. A method takes a value and
-- returns the changed one. NULL is the empty value to start from.
CREATE TABLE IF NOT EXISTS CUSTOMER (ID INTEGER, AGE SMALLINT, JOB VARCHAR(30), BALANCE DOUBLE, HAS_LEFT CHAR(3));
CREATE TABLE IF NOT EXISTS PURCHASE (BASKET VARCHAR(10), ARTICLE VARCHAR(30));

-- A row for each task: the data that it reads, its settings, and the task that is made of both. A model is
-- built from it by CALL qrv_spbuildClusModel((SELECT TASK FROM TASK WHERE ID = 'segments'), ...).
CREATE TABLE IF NOT EXISTS TASK (ID VARCHAR(20) PRIMARY KEY, DATA CLOB, SETTINGS CLOB, TASK CLOB);

-- The data is a table, some of its columns and perhaps a condition.
REPLACE INTO TASK (ID, DATA) VALUES
  ('segments', udf_setColumns(udf_defMiningData(NULL, 'CUSTOMER'),
    '<Column name="AGE" sqlType="SMALLINT"/><Column name="JOB" sqlType="VARCHAR"/>' ||
    '<Column name="BALANCE" sqlType="DOUBLE"/><Column name="HAS_LEFT" sqlType="CHAR"/>')),
  ('baskets', udf_setColumns(udf_defMiningData(NULL, 'PURCHASE'),
    '<Column name="BASKET" sqlType="VARCHAR"/><Column name="ARTICLE" sqlType="VARCHAR"/>'));
UPDATE TASK SET DATA = udf_setWhereClause(DATA, 'AGE >= 18') WHERE ID = 'segments';
REPLACE INTO TASK (ID, DATA) SELECT 'leavers', DATA FROM TASK WHERE ID = 'segments';

-- Its columns are the fields to mine. Columns of numbers become numerical fields, all others categorical
-- ones.
SELECT 'The fields of the customers:';
SELECT udf_genLogDataSpec(DATA) FROM TASK WHERE ID = 'segments';

-- Clustering: which customers are alike? At most 5 clusters, where the balance counts twice, and where it
-- does not matter who has left.
UPDATE TASK SET SETTINGS = udf_clusUseDataSpec(NULL, udf_genLogDataSpec(DATA)) WHERE ID = 'segments';
UPDATE TASK SET SETTINGS = udf_setMaxNOClus(SETTINGS, 5) WHERE ID = 'segments';
UPDATE TASK SET SETTINGS = udf_setFldWeight(SETTINGS, 'BALANCE', 2) WHERE ID = 'segments';
UPDATE TASK SET SETTINGS = udf_setFldUsageType(SETTINGS, 'HAS_LEFT', 2) WHERE ID = 'segments';
UPDATE TASK SET TASK = udf_defClusTask(NULL, DATA, SETTINGS) WHERE ID = 'segments';

-- Classification: who is going to leave? With 4 levels, people can read the tree.
UPDATE TASK SET SETTINGS = udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)) WHERE ID = 'leavers';
UPDATE TASK SET SETTINGS = udf_clasSetTarget(SETTINGS, 'HAS_LEFT') WHERE ID = 'leavers';
UPDATE TASK SET SETTINGS = udf_setTreeClasPar(SETTINGS, 'MaxDth', 4) WHERE ID = 'leavers';
UPDATE TASK SET TASK = udf_defClasTask(NULL, DATA, NULL, SETTINGS) WHERE ID = 'leavers';

-- Association rules: what do people buy together? A rule has to be found in 5 percent of the baskets, and to
-- be true in half of those that it speaks of.
UPDATE TASK SET SETTINGS = udf_ruleUseDataSpec(NULL, udf_genLogDataSpec(DATA)) WHERE ID = 'baskets';
UPDATE TASK SET SETTINGS = udf_ruleSetGroup(SETTINGS, 'BASKET') WHERE ID = 'baskets';
UPDATE TASK SET SETTINGS = udf_setItemFld(SETTINGS, 'ARTICLE') WHERE ID = 'baskets';
UPDATE TASK SET SETTINGS = udf_setMinConf(udf_setMinSupport(SETTINGS, 5), 50) WHERE ID = 'baskets';
UPDATE TASK SET TASK = udf_defRuleTask(NULL, DATA, SETTINGS) WHERE ID = 'baskets';

-- Other methods answer questions about a value.
SELECT 'The tree will tell ' || udf_clasGetTarget(udf_clasGetSettings(TASK)) FROM TASK WHERE ID = 'leavers';
SELECT 'All tasks:';
SELECT ID, TASK FROM TASK;
