-- Every method of the task types, once with a value and once with NULL.
CREATE TABLE V (D CLOB, S CLOB, T CLOB);
INSERT INTO V (D, S) SELECT udf_setColumns(udf_defMiningData(NULL, 'T1'), '<Column name="A" sqlType="INTEGER"/>'),
  '<MiningSettings><LogicalDataSpec><MiningField name="A" type="numerical"/></LogicalDataSpec></MiningSettings>';

SELECT '-- A clustering task: the settings of the function are there even when nobody has set any';
UPDATE V SET T = udf_defClusTask('ignored', D, S);
SELECT T FROM V;
SELECT '-- The first argument makes no difference';
SELECT udf_defClusTask(NULL, D, S) = T FROM V;
SELECT '-- Its data, its settings';
SELECT udf_clusTrainData(T) FROM V;
SELECT udf_clusGetSettings(T) FROM V;
SELECT '-- NULL is no task: data, settings';
SELECT udf_clusTrainData(NULL);
SELECT udf_clusGetSettings(NULL);
SELECT '-- An empty task: no settings | no data of the name that it tells';
SELECT udf_clusGetSettings('<MiningTask/>') IS NULL, udf_clusTrainData('<MiningTask trainData="none"/>') IS NULL;
SELECT '-- It names no data';
SELECT udf_clusTrainData('<MiningTask/>');
SELECT '-- No clustering task: settings NULL, data NULL, data no XML, settings no XML, data wrong, settings wrong';
SELECT udf_defClusTask(NULL, D, NULL) FROM V;
SELECT udf_defClusTask(NULL, NULL, S) FROM V;
SELECT udf_defClusTask(NULL, 'no XML', S) FROM V;
SELECT udf_defClusTask(NULL, D, 'no XML') FROM V;
SELECT udf_defClusTask(NULL, S, S) FROM V;
SELECT udf_defClusTask(NULL, D, D) FROM V;

SELECT '-- Fields and columns have to fit: no such column, a category of DOUBLE, a number of DATE';
SELECT udf_defClusTask(NULL, D, replace(S, '"A"', '"B"')) FROM V;
SELECT udf_defClusTask(NULL, replace(D, 'INTEGER', 'DOUBLE'), replace(S, 'numerical', 'categorical')) FROM V;
SELECT udf_defClusTask(NULL, replace(D, 'INTEGER', 'DATE'), S) FROM V;
SELECT '-- A category of INTEGER fits';
SELECT length(udf_defClusTask(NULL, D, replace(S, 'numerical', 'categorical'))) > 0 FROM V;

SELECT '-- A clustering needs an active field';
SELECT udf_defClusTask(NULL, D, replace(S, '</M', '<FieldUsageEntry field="A" usageType="supplementary"/></M')) FROM V;
SELECT '-- A field is active unless its entry says otherwise';
SELECT length(udf_defClusTask(NULL, D, replace(S, '</M', '<FieldUsageEntry field="A" weight="2"/></M'))) > 0 FROM V;
SELECT '-- A task that warns is complete';
SELECT udf_defClusTask(NULL, D, replace(S, 'Settings><L', 'Settings minPercentData="50"><L')) FROM V;

-- Where a task reports to.
UPDATE V SET T = udf_setProgTab(udf_setErrorTab(T, 'BANK."ERR"'), 'BANK.PROGRESS');
SELECT '-- Error table | progress table | the data is there';
SELECT udf_getErrorTab(T), udf_getProgTab(T), udf_clusTrainData(T) LIKE '<MiningData %' FROM V;
SELECT '-- The error table is removed';
SELECT udf_setErrorTab(T, NULL) FROM V;
SELECT '-- No error table | no progress table';
SELECT udf_getErrorTab(udf_setErrorTab(T, NULL)) IS NULL, udf_getProgTab(udf_setProgTab(T, NULL)) IS NULL FROM V;
SELECT '-- Removed though it is not there: error table, progress table';
SELECT udf_setErrorTab('<MiningTask/>', NULL);
SELECT udf_setProgTab('<MiningTask/>', NULL);
SELECT '-- No table to find, no task to change';
SELECT udf_getErrorTab('<MiningTask/>');
SELECT udf_getProgTab('<MiningTask/>');
SELECT udf_setErrorTab(NULL, 'ERR');

SELECT '-- A classification task with data that validates the tree';
UPDATE V SET S = replace(S, '</M', '<FieldUsageEntry field="A" usageType="target"/></M');
UPDATE V SET T = udf_defClasTask(NULL, D, replace(D, 'T1', 'T2'), S);
SELECT T FROM V;
SELECT '-- Its data, its validation data, its settings';
SELECT udf_clasTrainData(T) FROM V;
SELECT udf_clasValiData(T) FROM V;
SELECT udf_clasGetSettings(T) FROM V;
SELECT '-- Without validation data: data, validation data';
SELECT udf_clasTrainData(udf_defClasTask(NULL, D, NULL, S)) FROM V;
SELECT udf_clasValiData(udf_defClasTask(NULL, D, NULL, S)) FROM V;
SELECT '-- No classification task: validation data with another field, no XML, no target';
SELECT udf_defClasTask(NULL, D, replace(D, '"A"', '"B"'), S) FROM V;
SELECT udf_defClasTask(NULL, D, 'no XML', S) FROM V;
SELECT udf_defClasTask(NULL, D, NULL, replace(S, 'target', 'active')) FROM V;
SELECT '-- NULL is no task: data, settings';
SELECT udf_clasTrainData(NULL);
SELECT udf_clasGetSettings(NULL);

SELECT '-- A rule task has a field for the items and one for their groups';
SELECT udf_defRuleTask(NULL, D, S) FROM V;
SELECT udf_defRuleTask(NULL, D, replace(S, 'target', 'item')) FROM V;
UPDATE V SET T = udf_defRuleTask(NULL, D,
  replace(S, '</M', '<FieldUsageEntry field="A" usageType="item"/><FieldUsageEntry field="A" usageType="group"/></M'));
SELECT '-- The methods of two tasks find the same data';
SELECT udf_ruleTrainData(T) = udf_clasTrainData(T) FROM V;
SELECT '-- Its settings';
SELECT udf_ruleGetSettings(T) FROM V;
SELECT '-- NULL is no task: data, settings';
SELECT udf_ruleTrainData(NULL);
SELECT udf_ruleGetSettings(NULL);

SELECT '-- The test of a stored classification model';
UPDATE V SET T = udf_defClasTestTask(NULL, D, 'MODELS', 'MODEL', 'ID', 'm1');
SELECT T FROM V;
SELECT '-- Its data';
SELECT udf_clasTestData(T) FROM V;
SELECT '-- Its model: table | column | id column | id';
SELECT udf_getClasMdlTab(T), udf_getClasMdlCol(T), udf_getClasMdlIdCol(T), udf_getClasMdlId(T) FROM V;
UPDATE V SET T = udf_setProgTabTT(udf_setErrorTabTT(T, 'ERR'), 'PROGRESS');
SELECT '-- Error table | progress table | error table removed | progress table removed';
SELECT udf_getErrorTabTT(T), udf_getProgTabTT(T), udf_getErrorTabTT(udf_setErrorTabTT(T, NULL)) IS NULL,
  udf_getProgTabTT(udf_setProgTabTT(T, NULL)) IS NULL FROM V;
SELECT '-- An id that is missing is empty';
SELECT udf_getClasMdlId(replace(T, ' id="m1"', '')) = '' FROM V;
SELECT '-- A test whose model has empty names';
SELECT udf_setErrorTabTT(udf_defClasTestTask(NULL, D, '', '', '', ''), NULL) FROM V;
SELECT '-- No test: an id that is NULL, data that is no XML, settings as data, no columns, a column without an alias';
SELECT udf_defClasTestTask(NULL, D, 'MODELS', 'MODEL', 'ID', NULL) FROM V;
SELECT udf_defClasTestTask(NULL, 'no XML', 'MODELS', 'MODEL', 'ID', 'm1') FROM V;
SELECT udf_defClasTestTask(NULL, S, 'MODELS', 'MODEL', 'ID', 'm1') FROM V;
SELECT udf_defClasTestTask(NULL, '<MiningData tableName="T"/>', 'MODELS', 'MODEL', 'ID', 'm1') FROM V;
SELECT udf_defClasTestTask(NULL, '<MiningData tableName="T"><Column name="A"/></MiningData>', '', '', '', '');
SELECT '-- A test without an error table';
SELECT udf_getErrorTabTT(udf_defClasTestTask(NULL, D, 'MODELS', 'MODEL', 'ID', 'm1')) FROM V;
SELECT '-- NULL is no test: data, the model''s table, column, id column and id, progress table; nor is a mining task';
SELECT udf_clasTestData(NULL);
SELECT udf_getClasMdlTab(NULL);
SELECT udf_getClasMdlCol(NULL);
SELECT udf_getClasMdlIdCol(NULL);
SELECT udf_getClasMdlId(NULL);
SELECT udf_getProgTabTT(NULL);
SELECT udf_setProgTabTT('<MiningTask/>', 'PROGRESS');

SELECT '-- Training and validation data that come with one name stay apart';
WITH NAMES(NAME) AS (VALUES ('trainData'), ('validData')),
     TASKS(TASK) AS (SELECT udf_defClasTask(NULL,
       '<MiningData name="' || NAME || '" tableName="TRAIN"><Column name="A" alias="A"/></MiningData>',
       '<MiningData name="' || NAME || '" tableName="VALID"><Column name="A" alias="A"/></MiningData>',
       udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_addDataSpecFld(NULL, 'A')), 'A')) FROM NAMES)
SELECT substr(udf_clasTrainData(TASK), 1, 47), substr(udf_clasValiData(TASK), 1, 47) FROM TASKS;

CREATE TABLE EMPTIED (SETTINGS CLOB);
INSERT INTO EMPTIED VALUES (udf_remConstrItem(udf_addConstrItem(udf_setConstrType(udf_setItemFld(udf_ruleSetGroup(
  udf_ruleUseDataSpec(NULL, udf_addDataSpecFld(udf_addDataSpecFld(NULL, 'A'), 'B')), 'A'), 'B'), 1), 'a'), 'a'));
SELECT '-- Type of the item constraints: outlasts their last item | is not there in a task without any';
SELECT udf_getConstrType(udf_addConstrItem(SETTINGS, 'b')), quote(udf_getConstrType(udf_ruleGetSettings(udf_defRuleTask(NULL,
  '<MiningData tableName="T"><Column name="A" alias="A"/><Column name="B" alias="B"/></MiningData>', SETTINGS)))) FROM EMPTIED;

SELECT '-- A field that once had a weight, and is gone: the task says nothing about it';
WITH FIELDS(ALL_OF_THEM) AS (SELECT udf_addDataSpecFld(udf_addDataSpecFld(NULL, 'A'), 'B')),
     WEIGHTED(SETTINGS) AS (SELECT udf_setFldWeight(udf_setFldWeight(udf_clusUseDataSpec(NULL, ALL_OF_THEM), 'B', 2), 'B', NULL)
       FROM FIELDS)
SELECT udf_clusGetSettings(udf_defClusTask(NULL, '<MiningData tableName="T"><Column name="A" alias="A"/></MiningData>',
  udf_clusUseDataSpec(SETTINGS, udf_remDataSpecFld(ALL_OF_THEM, 'B')))) FROM WEIGHTED, FIELDS;
