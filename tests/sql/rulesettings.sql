-- The methods of DM_RuleSettings, each with values and with NULL. G and I are categorical fields, N is
-- numerical.
CREATE TABLE T (SPEC CLOB, S CLOB);
INSERT INTO T (SPEC) VALUES ('<LogicalDataSpec><MiningField name="G" type="categorical"></MiningField>' ||
  '<MiningField name="I" type="categorical"></MiningField><MiningField name="N" type="numerical"></MiningField>' ||
  '</LogicalDataSpec>');
UPDATE T SET S = udf_ruleUseDataSpec(NULL, SPEC);
SELECT udf_ruleGetDataSpec(S) = SPEC, udf_ruleGetDataSpec(udf_ruleUseDataSpec(S, NULL)) IS NULL FROM T;
SELECT udf_ruleUseDataSpec(S, 'not xml') FROM T;
SELECT udf_ruleGetDataSpec(NULL), udf_getMinSupport(NULL), udf_getMinConf(NULL), udf_getMaxRuleLen(NULL),
  udf_ruleGetGroup(NULL), udf_getItemFld(NULL), udf_getConstrType(NULL), udf_getNOConstrItem(NULL);

SELECT udf_setMaxRuleLen(udf_setMinConf(udf_setMinSupport(NULL, 5), 0), 3);
SELECT udf_getMinSupport(udf_setMinSupport(S, 2.5)), udf_getMinConf(udf_setMinConf(S, 100)),
  udf_getMaxRuleLen(udf_setMaxRuleLen(S, 0)) FROM T;
SELECT udf_getMinSupport(S), udf_getMinConf(S), udf_getMaxRuleLen(S),
  udf_getMinSupport(udf_setMinSupport(S, NULL)),
  udf_getMinConf(udf_setMinConf(S, NULL)), udf_getMaxRuleLen(udf_setMaxRuleLen(S, NULL)) FROM T;
SELECT udf_setMinSupport(S, 101) FROM T;
SELECT udf_setMinConf(S, -0.5) FROM T;
SELECT udf_setMaxRuleLen(S, -1) FROM T;

-- One field groups the records and one has the items. Another takes the place of the first, whose entry goes.
UPDATE T SET S = udf_setItemFld(udf_ruleSetGroup(udf_setMinSupport(S, 5), 'G'), 'I');
SELECT substr(S, instr(S, '<RuleSettings')), udf_ruleGetGroup(S), udf_getItemFld(S) FROM T;
SELECT udf_ruleGetGroup(R), udf_getItemFld(R) IS NULL
  FROM (SELECT udf_setItemFld(udf_ruleSetGroup(S, 'I'), NULL) AS R FROM T);
SELECT udf_ruleGetGroup(udf_ruleSetGroup(S, NULL)) IS NULL FROM T;
SELECT udf_ruleSetGroup(S, 'N') FROM T;
SELECT udf_setItemFld(S, 'X') FROM T;
SELECT udf_setItemFld(NULL, 'I');

-- Items that rules must have, or must not have.
UPDATE T SET S = udf_addConstrItem(udf_addConstrItem(udf_addConstrItem(udf_setConstrType(NULL, 1), 'a'), 'b'),
  'a');
SELECT S, udf_getConstrType(S), udf_getNOConstrItem(S), udf_getConstrItem(S, 2),
  udf_getConstrItem(S, NULL) IS NULL FROM T;
SELECT udf_getConstrType(udf_setConstrType(S, NULL)), udf_remConstrItem(S, 'a') FROM T;
SELECT udf_remConstrItem(udf_remConstrItem(S, 'a'), 'b'), udf_setConstrType(udf_setConstrType(NULL, 1), NULL)
  FROM T;
SELECT udf_addConstrItem('not xml', NULL), udf_remConstrItem('not xml', NULL),
  udf_addConstrItem(NULL, NULL) = '';
SELECT udf_remConstrItem(S, 'A') FROM T;
SELECT udf_getConstrItem(S, 3) FROM T;
SELECT udf_getConstrItem(S, 0) FROM T;
SELECT udf_setConstrType(S, 2) FROM T;
