-- The methods of DM_ClasSettings, each with values and with NULL. C and D are categorical fields, N is
-- numerical.
CREATE TABLE T (SPEC CLOB, S CLOB);
INSERT INTO T (SPEC) VALUES ('<LogicalDataSpec><MiningField name="C" type="categorical"></MiningField>' ||
  '<MiningField name="D" type="categorical"></MiningField><MiningField name="N" type="numerical"></MiningField>' ||
  '</LogicalDataSpec>');
UPDATE T SET S = udf_clasUseDataSpec(NULL, SPEC);
SELECT '-- Data specification: comes back | is removed';
SELECT udf_clasGetDataSpec(S) = SPEC, udf_clasGetDataSpec(udf_clasUseDataSpec(S, NULL)) IS NULL FROM T;
SELECT '-- One that is no XML';
SELECT udf_clasUseDataSpec(S, 'not xml') FROM T;
SELECT '-- Settings that are NULL: data specification | target | cost rate | MaxPur';
SELECT udf_clasGetDataSpec(NULL), udf_clasGetTarget(NULL), udf_getClasCostRate(NULL), udf_getTreeClasPar(NULL, 'MaxPur');
SELECT '-- Cost matrix of NULL: table | actual value | predicted value | weight';
SELECT udf_getCostMatTab(NULL), udf_getCostMatAV(NULL), udf_getCostMatPV(NULL), udf_getCostMatWGT(NULL);

SELECT '-- Target: set | changed | removed';
SELECT udf_clasGetTarget(udf_clasSetTarget(S, 'C')),
  udf_clasGetTarget(udf_clasSetTarget(udf_clasSetTarget(S, 'C'), 'D')),
  udf_clasGetTarget(udf_clasSetTarget(udf_clasSetTarget(S, 'C'), NULL)) IS NULL FROM T;
SELECT '-- The field that was the target before has nothing left, not even a weight';
SELECT udf_clasSetTarget(replace(udf_clasSetTarget(S, 'C'), 'usageType', 'weight="2" usageType'), 'D') FROM T;
SELECT '-- Targets that are refused';
SELECT udf_clasSetTarget(S, 'N') FROM T;
SELECT udf_clasSetTarget(S, 'c') FROM T;

SELECT '-- Cost rate: set | removed';
SELECT udf_getClasCostRate(udf_clasSetCostRate(S, 80)),
  udf_getClasCostRate(udf_clasSetCostRate(S, NULL)) IS NULL FROM T;
SELECT '-- Cost rate out of range';
SELECT udf_clasSetCostRate(S, 100.5) FROM T;
SELECT '-- Parameters of the tree, all together';
SELECT udf_setTreeClasPar(udf_setTreeClasPar(udf_setTreeClasPar(NULL, 'MaxPur', 7.9), 'MaxDth', 7.9),
  'MinRec', 0);
SELECT '-- Set: MaxPur | MaxDth | MinRec';
SELECT udf_getTreeClasPar(udf_setTreeClasPar(S, 'MaxPur', 7.9), 'MaxPur'),
  udf_getTreeClasPar(udf_setTreeClasPar(S, 'MaxDth', 7.9), 'MaxDth'),
  udf_getTreeClasPar(udf_setTreeClasPar(S, 'MinRec', -0.9), 'MinRec') FROM T;
SELECT '-- Missing: MaxPur | MinRec | MaxDth, which was removed';
SELECT udf_getTreeClasPar(S, 'MaxPur') IS NULL, udf_getTreeClasPar(S, 'MinRec') IS NULL,
  udf_getTreeClasPar(udf_setTreeClasPar(udf_setTreeClasPar(S, 'MaxDth', 7), 'MaxDth', NULL),
  'MaxDth') IS NULL FROM T;
SELECT '-- Without the name of a parameter: the text stays | nothing is found';
SELECT udf_setTreeClasPar('not xml', NULL, 5), udf_getTreeClasPar('not xml', NULL) IS NULL;
SELECT '-- Parameters out of range, and unknown ones';
SELECT udf_setTreeClasPar(S, 'MaxDth', 3.0e10) FROM T;
SELECT udf_setTreeClasPar(S, 'MinRec', -1) FROM T;
SELECT udf_setTreeClasPar(S, 'MaxPur', 101) FROM T;
SELECT udf_setTreeClasPar('not xml', 'maxpur', NULL);
SELECT udf_getTreeClasPar('not xml', '');

SELECT '-- The first cost matrix';
SELECT udf_setCostMat(NULL, 'COSTS', 'IS', 'SAID', 'COST');
UPDATE T SET S = udf_setCostMat(udf_setCostMat(NULL, 'OLD', 'A', 'P', 'W'), 'COSTS', 'IS', 'SAID', 'COST');
SELECT '-- Another one replaces it: table | actual value | predicted value | weight | number of matrices';
SELECT udf_getCostMatTab(S), udf_getCostMatAV(S), udf_getCostMatPV(S), udf_getCostMatWGT(S),
  udf_getNOSimMat(S) FROM T;
SELECT '-- The cost matrix is removed';
SELECT udf_setCostMat(S, NULL, NULL, NULL, NULL) FROM T;
SELECT '-- One without the column of actual values';
SELECT udf_setCostMat(S, 'COSTS', NULL, 'SAID', 'COST') FROM T;
SELECT '-- A matrix of the user''s own is replaced, too';
SELECT udf_setCostMat('<MiningSettings><CategoryMatrix name="my own"><CategoryTable tableName="T"/></CategoryMatrix>' ||
  '<ClasSettings costMatrix="my own"/></MiningSettings>', 'COSTS', 'IS', 'SAID', 'COST');
SELECT '-- The settings name a matrix that is not there';
SELECT udf_getCostMatTab('<MiningSettings><ClasSettings costMatrix="my own"/></MiningSettings>');
