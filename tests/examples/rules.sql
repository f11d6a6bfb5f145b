-- More rules than are shown, of different lifts and a limited length; one item has a readable name.
CREATE TABLE SALE (BASKET VARCHAR(9), ARTICLE VARCHAR(9));
INSERT INTO SALE
  WITH N (N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM N WHERE N < 60)
  SELECT B.N, 'A' || A.N FROM N B, N A WHERE A.N IN (2, 3, 5, 12, 20) AND B.N % A.N = 0;
CREATE TABLE NAMES (ARTICLE VARCHAR(9), NAME VARCHAR(20));
INSERT INTO NAMES VALUES ('A5', 'salt & pepper');
CREATE TABLE TASK (DATA CLOB, SETTINGS CLOB);
INSERT INTO TASK (DATA) VALUES (udf_setColumns(udf_defMiningData(NULL, 'SALE'),
  '<Column name="BASKET" sqlType="VARCHAR"/><Column name="ARTICLE" sqlType="VARCHAR"/>'));
UPDATE TASK SET SETTINGS = udf_ruleUseDataSpec(NULL,
  udf_setFldNmp(udf_addNmp(udf_genLogDataSpec(DATA), 'names', 'NAMES', 'ARTICLE', 'NAME'), 'ARTICLE', 'names'));
UPDATE TASK SET SETTINGS = udf_setMaxRuleLen(udf_setMinSupport(udf_setItemFld(udf_ruleSetGroup(SETTINGS, 'BASKET'), 'ARTICLE'), 4), 3);
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_RULEMODEL);
CALL qrv_spbuildRuleModel((SELECT udf_defRuleTask(NULL, DATA, SETTINGS) FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'sales');
SELECT pmml(MODEL) FROM MODELS;
