-- From baskets to a stored model of association rules.
CREATE TABLE SHOP (NAME VARCHAR(10), TID VARCHAR(10) COLLATE NOCASE, ITEM VARCHAR(20));
WITH RECURSIVE WORDS (NAME, TID, ITEM, REST) AS (
  SELECT column1, column2, NULL, column3 || ' ' FROM (VALUES
    ('corner', 'T01', 'bread milk'), ('corner', 'T02', 'bread butter milk'), ('corner', 'T03', 'beer chips'),
    ('corner', 'T04', 'bread butter'), ('corner', 'T05', 'beer bread chips milk'),
    ('corner', 'T06', 'bread butter milk'), ('corner', 'T07', 'beer chips'), ('corner', 'T08', 'butter milk'),
    ('corner', 'T09', 'bread milk'), ('corner', 'T10', 'bread butter chips milk'),
    ('cafe', '1', 'tea milk'), ('cafe', '2', 'tea sugar'), ('cafe', '3', 'tea milk sugar'),
    ('cafe', '4', 'coffee milk'), ('cafe', '5', 'coffee sugar'), ('cafe', '6', 'coffee'), ('cafe', '7', 'tea milk'),
    ('cafe', '8', 'coffee milk sugar'),
    ('fruit', '1', 'A12 P7'), ('fruit', '2', 'A12 P7'), ('x', '1', 'x'))
  UNION ALL
  SELECT NAME, TID, substr(REST, 1, instr(REST, ' ') - 1), substr(REST, instr(REST, ' ') + 1) FROM WORDS WHERE REST <> '')
INSERT INTO SHOP SELECT NAME, TID, ITEM FROM WORDS WHERE ITEM IS NOT NULL ORDER BY ITEM;
INSERT INTO SHOP VALUES ('gaps', 'g1', 'a'), ('gaps', 'G1', 'a'), ('gaps', 'g1', 'a'), ('gaps', 'g1', NULL), ('gaps', 'g2', 'b'),
  ('gaps', 'g2', '  '), ('gaps', NULL, 'c'), ('gaps', 'g3', 'a'), ('gaps', 'g3', 'b'), ('gaps', 'g4', NULL),
  ('empty', 'g1', NULL), ('empty', NULL, 'a'), ('odd', '1', 'a' || char(9) || '"<&' || char(10) || 'b');
CREATE TABLE KINDS (ITEM VARCHAR(20), KIND VARCHAR(20));
INSERT INTO KINDS VALUES ('tea', 'hot drinks'), ('coffee', 'hot drinks'), ('cocoa', 'hot drinks'),
  ('milk', 'additions'), ('sugar', 'additions');
CREATE TABLE CIRCLE (ITEM VARCHAR(20), KIND VARCHAR(20));
INSERT INTO CIRCLE VALUES ('a', 'b'), ('b', 'a');
CREATE TABLE CODES (CODE VARCHAR(20), NAME VARCHAR(20));
INSERT INTO CODES VALUES ('A12', 'Apples   '), ('A12', 'Apricots'), ('P7', NULL), ('hot drinks', 'Hot drinks');

-- The one row of RUN tells the next task: a shop, its fields and its settings.
CREATE TABLE FIELDS AS SELECT DATA, udf_genLogDataSpec(DATA) AS SPEC FROM (SELECT udf_setColumns(
  udf_defMiningData(NULL, 'SHOP'), '<Column name="TID" sqlType="VARCHAR"/><Column name="ITEM" sqlType="VARCHAR"/>') AS DATA);
CREATE TABLE RUN AS SELECT 'corner' AS SHOP, SPEC, 30 AS SUPPORT, 60 AS CONFIDENCE, '' AS OPTIONS FROM FIELDS;
CREATE TABLE TASK (ID VARCHAR(5), SETTINGS CLOB, TASK DM_RULETASK);
INSERT INTO TASK (ID) VALUES ('t');
CREATE TRIGGER NEW_RUN AFTER UPDATE ON RUN BEGIN
  UPDATE TASK SET SETTINGS = udf_setPowerOptions(udf_setMinConf(udf_setMinSupport(udf_setItemFld(udf_ruleSetGroup(
    udf_ruleUseDataSpec(NULL, NEW.SPEC), 'TID'), 'ITEM'), NEW.SUPPORT), NEW.CONFIDENCE), NEW.OPTIONS);
END;
CREATE TRIGGER NEW_SETTINGS AFTER UPDATE OF SETTINGS ON TASK BEGIN
  UPDATE TASK SET TASK = udf_defRuleTask(NULL,
    (SELECT udf_setWhereClause(DATA, 'NAME = ''' || SHOP || '''') FROM FIELDS, RUN), NEW.SETTINGS);
END;

-- The model by the values of its items. An element becomes a JSON object of its attributes.
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_RULEMODEL);
CREATE VIEW LINES AS WITH RECURSIVE CUT (NO, LINE, REST) AS (
  SELECT 0, '', pmml(MODEL) FROM MODELS UNION ALL
  SELECT NO + 1, trim(substr(REST, 1, instr(REST, char(10)) - 1)), substr(REST, instr(REST, char(10)) + 1) FROM CUT
  WHERE instr(REST, char(10)) > 0)
SELECT NO, LINE, substr(LINE, 2, instr(LINE, ' ') - 2) AS TAG,
  '{"' || replace(replace(rtrim(substr(LINE, instr(LINE, ' ') + 1), '/>'), '="', '":"'), '" ', '","') || '}' AS ATTR FROM CUT;
CREATE VIEW HEAD AS SELECT substr(LINE, instr(LINE, 'numberOfTransactions')) FROM LINES WHERE TAG = 'AssociationModel';
CREATE VIEW ITEMSETS AS WITH L AS MATERIALIZED (SELECT * FROM LINES)
SELECT ID, group_concat(ITEM, ', ') AS ITEMS, SUPPORT FROM (
  SELECT S.ATTR ->> 'id' AS ID, S.ATTR ->> 'support' AS SUPPORT, I.ATTR ->> 'value' AS ITEM FROM L S, L R, L I
  WHERE S.TAG = 'Itemset' AND R.TAG = 'ItemRef' AND I.TAG = 'Item'
    AND CASE WHEN S.TAG = 'Itemset' AND R.TAG = 'ItemRef' AND I.TAG = 'Item'
      THEN R.NO - S.NO BETWEEN 1 AND 0 + (S.ATTR ->> 'numberOfItems') AND I.ATTR ->> 'id' = R.ATTR ->> 'itemRef' END
  ORDER BY 1, 3) GROUP BY ID ORDER BY 2;
CREATE VIEW RULES AS WITH S AS MATERIALIZED (SELECT * FROM ITEMSETS),
  R AS MATERIALIZED (SELECT ATTR FROM LINES WHERE TAG = 'AssociationRule')
SELECT B.ITEMS || ' => ' || H.ITEMS, ATTR ->> 'support', ATTR ->> 'confidence' FROM R, S B, S H
WHERE B.ID = ATTR ->> 'antecedent' AND H.ID = ATTR ->> 'consequent' ORDER BY 1;

SELECT '-- Plain rules';
UPDATE RUN SET SHOP = 'corner';
CALL qrv_spbuildRuleModel((SELECT TASK FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'm');
SELECT LINE FROM LINES WHERE TAG IN ('DataField', 'AssociationModel', 'MiningField', 'ModelStats');
SELECT '-- Itemset | support';
SELECT ITEMS, SUPPORT FROM ITEMSETS;
SELECT '-- Rule | support | confidence';
SELECT * FROM RULES;

SELECT '-- Of two items at most';
UPDATE TASK SET SETTINGS = udf_setMaxRuleLen(SETTINGS, 2);
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT * FROM HEAD;

SELECT '-- With butter, without bread';
UPDATE RUN SET SHOP = 'corner';
UPDATE TASK SET SETTINGS = udf_addConstrItem(SETTINGS, 'butter');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT group_concat(ITEMS, '; ') FROM ITEMSETS;
SELECT * FROM RULES;
UPDATE TASK SET SETTINGS = udf_setConstrType(udf_remConstrItem(udf_addConstrItem(SETTINGS, 'bread'), 'butter'), 1);
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT group_concat(ITEMS, '; ') FROM ITEMSETS;
SELECT * FROM RULES;

SELECT '-- A taxonomy, with names for its categories';
UPDATE RUN SET SHOP = 'cafe', SUPPORT = 35, CONFIDENCE = 70, SPEC = udf_setFldTax(
  udf_addTax(udf_addNmp(SPEC, 'codes', 'CODES', 'CODE', 'NAME'), 'kinds', 'KINDS', 'ITEM', 'KIND', 'codes', 0), 'ITEM', 'kinds');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT * FROM HEAD;
SELECT ATTR ->> 'value', ATTR ->> 'mappedValue' FROM LINES WHERE TAG = 'Item' ORDER BY 1;
SELECT * FROM RULES;

SELECT '-- Rows without a group or an item, and baskets that differ in a capital';
UPDATE RUN SET SHOP = 'gaps', SUPPORT = 60, CONFIDENCE = 50, SPEC = (SELECT SPEC FROM FIELDS);
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT * FROM HEAD;
SELECT ITEMS, SUPPORT FROM ITEMSETS;

SELECT '-- Any text is an item';
UPDATE RUN SET SHOP = 'odd';
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT LINE FROM LINES WHERE TAG = 'Item';

SELECT '-- Constraints know an item by its name';
UPDATE RUN SET SHOP = 'fruit', SPEC = udf_setFldNmp(udf_addNmp(SPEC, 'codes', 'CODES', 'CODE', 'NAME'), 'ITEM', 'codes');
UPDATE TASK SET SETTINGS = udf_addConstrItem(SETTINGS, 'A12');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT * FROM HEAD;
UPDATE TASK SET SETTINGS = udf_addConstrItem(SETTINGS, 'Apples');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
SELECT ATTR ->> 'value', ATTR ->> 'mappedValue' FROM LINES WHERE TAG = 'Item' ORDER BY 1;
SELECT * FROM RULES;

SELECT '-- What fails leaves the old model';
CREATE TABLE OLD AS SELECT MODEL FROM MODELS;
UPDATE RUN SET SHOP = 'empty', SPEC = (SELECT SPEC FROM FIELDS);
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
UPDATE RUN SET SHOP = 'corner', OPTIONS = '-foo';
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
UPDATE RUN SET OPTIONS = '-buf 0.01';
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'new');
UPDATE RUN SET OPTIONS = '';
CALL qrv_spbuildRuleModel((SELECT replace(TASK, 'minSupport="60"', 'minSupport="150"') FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'm');
UPDATE RUN SET SHOP = 'x', SPEC = udf_setFldTax(udf_addTax(SPEC, 'round', 'CIRCLE', 'ITEM', 'KIND', NULL, 1), 'ITEM', 'round');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
INSERT INTO CIRCLE VALUES ('x', 'a');
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');
DELETE FROM CIRCLE;
CALL qrv_spbuildRuleModelT('TASK', 'TASK', 'ID', 't', 'MODELS', 'MODEL', 'ID', 'm');

-- A trigger asks for the end, in the place of another session.
UPDATE RUN SET SHOP = 'corner', SUPPORT = 30, SPEC = (SELECT SPEC FROM FIELDS);
UPDATE TASK SET TASK = udf_setErrorTab(udf_setProgTab(TASK, 'PROGRESS'), 'ERRORS');
CREATE TRIGGER IMPATIENT AFTER INSERT ON PROGRESS WHEN NEW.ITERATIONNO = 2 AND NEW.PROGRESS > 0.4
  BEGIN INSERT INTO PROGRESS (CALLID, CANCELREQUEST) VALUES (NEW.CALLID, 1); END;
CALL qrv_spbuildRuleModelTC('TASK', 'TASK', 'ID', 't', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'm');
SELECT '-- The model: id | is the old one';
SELECT ID, MODEL = (SELECT MODEL FROM OLD) FROM MODELS;

SELECT '-- A request during the rules comes too late';
DROP TRIGGER IMPATIENT;
CREATE TRIGGER IMPATIENT AFTER INSERT ON PROGRESS WHEN NEW.KERNELPHASEID = 8102
  BEGIN INSERT INTO PROGRESS (CALLID, CANCELREQUEST) VALUES (NEW.CALLID, 1); END;
CALL qrv_spbuildRuleModelTC('TASK', 'TASK', 'ID', 't', x'00010000000000000000000000000000000000', 'MODELS', 'MODEL', 'ID', 'm');
SELECT * FROM HEAD;
SELECT '-- It is told: code | message';
SELECT RC, MESSAGE FROM ERRORS WHERE EXCID > 8000;
SELECT '-- What the engine tells of itself';
SELECT KERNELINFO FROM PROGRESS WHERE KERNELINFO IS NOT NULL;
SELECT '-- Progress: phase | length of the itemsets | quality | messages | shares';
-- A slow machine repeats a report now and then.
SELECT KERNELPHASEID, ITERATIONNO, QUALITYVALUE, group_concat(DISTINCT MESSAGEID), group_concat(DISTINCT round(PROGRESS, 2))
  FROM PROGRESS WHERE KERNELPHASEID > 0 GROUP BY 1, 2, 3 ORDER BY min(rowid);
