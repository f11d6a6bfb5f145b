-- The methods of DM_RuleSettings, each with values and with NULL. G and I are categorical fields, N is
-- numerical.
CREATE TABLE T (SPEC CLOB, S CLOB);
INSERT INTO T (SPEC) VALUES ('<LogicalDataSpec><MiningField name="G" type="categorical"></MiningField>' ||
  '<MiningField name="I" type="categorical"></MiningField><MiningField name="N" type="numerical"></MiningField>' ||
  '</LogicalDataSpec>');
UPDATE T SET S = udf_ruleUseDataSpec(NULL, SPEC);
SELECT '-- Data specification: comes back | is removed';
SELECT udf_ruleGetDataSpec(S) = SPEC, udf_ruleGetDataSpec(udf_ruleUseDataSpec(S, NULL)) IS NULL FROM T;
SELECT '-- One that is no XML';
SELECT udf_ruleUseDataSpec(S, 'not xml') FROM T;
SELECT '-- Settings that are NULL: data specification | support | confidence | length';
SELECT udf_ruleGetDataSpec(NULL), udf_getMinSupport(NULL), udf_getMinConf(NULL), udf_getMaxRuleLen(NULL);
SELECT '-- Settings that are NULL: group | item field | type of constraints | items in them';
SELECT udf_ruleGetGroup(NULL), udf_getItemFld(NULL), udf_getConstrType(NULL), udf_getNOConstrItem(NULL);

SELECT '-- Settings of the rules, all together';
SELECT udf_setMaxRuleLen(udf_setMinConf(udf_setMinSupport(NULL, 5), 0), 3);
SELECT '-- Set: support | confidence | length';
SELECT udf_getMinSupport(udf_setMinSupport(S, 2.5)), udf_getMinConf(udf_setMinConf(S, 100)),
  udf_getMaxRuleLen(udf_setMaxRuleLen(S, 0)) FROM T;
SELECT '-- Never set: support | confidence | length';
SELECT udf_getMinSupport(S), udf_getMinConf(S), udf_getMaxRuleLen(S) FROM T;
SELECT '-- Removed: support | confidence | length';
SELECT udf_getMinSupport(udf_setMinSupport(S, NULL)), udf_getMinConf(udf_setMinConf(S, NULL)),
  udf_getMaxRuleLen(udf_setMaxRuleLen(S, NULL)) FROM T;
SELECT '-- Out of range: support, confidence, length';
SELECT udf_setMinSupport(S, 101) FROM T;
SELECT udf_setMinConf(S, -0.5) FROM T;
SELECT udf_setMaxRuleLen(S, -1) FROM T;

SELECT '-- One field groups the records and one has the items';
UPDATE T SET S = udf_setItemFld(udf_ruleSetGroup(udf_setMinSupport(S, 5), 'G'), 'I');
SELECT substr(S, instr(S, '<RuleSettings')) FROM T;
SELECT '-- Group | item field';
SELECT udf_ruleGetGroup(S), udf_getItemFld(S) FROM T;
SELECT '-- Another takes the place of the first, whose entry goes: group | no item field';
SELECT udf_ruleGetGroup(R), udf_getItemFld(R) IS NULL
  FROM (SELECT udf_setItemFld(udf_ruleSetGroup(S, 'I'), NULL) AS R FROM T);
SELECT '-- The group is removed';
SELECT udf_ruleGetGroup(udf_ruleSetGroup(S, NULL)) IS NULL FROM T;
SELECT '-- Fields that are refused';
SELECT udf_ruleSetGroup(S, 'N') FROM T;
SELECT udf_setItemFld(S, 'X') FROM T;
SELECT udf_setItemFld(NULL, 'I');

SELECT '-- Items that rules must not have';
UPDATE T SET S = udf_addConstrItem(udf_addConstrItem(udf_addConstrItem(udf_setConstrType(NULL, 1), 'a'), 'b'),
  'a');
SELECT S FROM T;
SELECT '-- Type | items | the second | none without a position';
SELECT udf_getConstrType(S), udf_getNOConstrItem(S), udf_getConstrItem(S, 2), udf_getConstrItem(S, NULL) IS NULL FROM T;
SELECT '-- NULL sets the type back';
SELECT udf_getConstrType(udf_setConstrType(S, NULL)) FROM T;
SELECT '-- An item is removed';
SELECT udf_remConstrItem(S, 'a') FROM T;
SELECT '-- The type outlasts the last item';
SELECT udf_remConstrItem(udf_remConstrItem(S, 'a'), 'b') FROM T;
SELECT '-- A type without items is removed';
SELECT udf_setConstrType(udf_setConstrType(NULL, 1), NULL);
SELECT '-- Without an item the text stays: add | remove | NULL becomes an empty text';
SELECT udf_addConstrItem('not xml', NULL), udf_remConstrItem('not xml', NULL),
  udf_addConstrItem(NULL, NULL) = '';
SELECT '-- Constraints: what is refused';
SELECT udf_remConstrItem(S, 'A') FROM T;
SELECT udf_getConstrItem(S, 3) FROM T;
SELECT udf_getConstrItem(S, 0) FROM T;
SELECT udf_setConstrType(S, 2) FROM T;
