-- The methods of DM_ClusSettings, each with values and with NULL. A is a numerical field, C a categorical
-- one.
CREATE TABLE T (SPEC CLOB, S CLOB);
INSERT INTO T (SPEC) VALUES ('<LogicalDataSpec><MiningField name="A" type="numerical"></MiningField>' ||
  '<MiningField name="C" type="categorical"></MiningField></LogicalDataSpec>');
UPDATE T SET S = udf_clusUseDataSpec(NULL, SPEC);

SELECT '-- The data specification comes back';
SELECT udf_clusGetDataSpec(S) = SPEC FROM T;
SELECT '-- Another setting beside it';
SELECT udf_setMaxNOClus(S, 5) FROM T;
SELECT '-- Data specification removed: settings | nothing is found';
SELECT udf_clusUseDataSpec(S, NULL), udf_clusGetDataSpec(udf_clusUseDataSpec(S, NULL)) IS NULL FROM T;
SELECT '-- Data specifications that break off, are settings, are empty';
SELECT udf_clusUseDataSpec(S, '<LogicalDataSpec><MiningField name="A"') FROM T;
SELECT udf_clusUseDataSpec(S, S) FROM T;
SELECT udf_clusUseDataSpec(S, '') FROM T;
SELECT '-- The first setting: execution time, share of the data, clusters';
SELECT udf_setExecTime(NULL, 5);
SELECT udf_setMinData(NULL, 100);
SELECT udf_setMaxNOClus(NULL, 0);
SELECT '-- Set: execution time | share of the data | clusters | SimThr';
SELECT udf_getExecTime(udf_setExecTime(S, 1)), udf_getMinData(udf_setMinData(S, 0.001)),
  udf_getMaxNOClus(udf_setMaxNOClus(S, 5)), udf_getDClusPar(udf_setDClusPar(S, 'SimThr', 0.5), 'SimThr')
  FROM T;
SELECT '-- Set and removed: execution time, share of the data, clusters, SimThr';
SELECT udf_setExecTime(udf_setExecTime(NULL, 5), NULL);
SELECT udf_setMinData(udf_setMinData(NULL, 50), NULL);
SELECT udf_setMaxNOClus(udf_setMaxNOClus(NULL, 5), NULL);
SELECT udf_setDClusPar(udf_setDClusPar(NULL, 'SimThr', 1), 'SimThr', NULL);
SELECT '-- Settings that are NULL: data specification | execution time | share of the data | clusters | SimThr';
SELECT udf_clusGetDataSpec(NULL), udf_getExecTime(NULL), udf_getMinData(NULL), udf_getMaxNOClus(NULL), udf_getDClusPar(NULL, 'SimThr');
SELECT '-- Out of range: execution time, share of the data (twice), clusters, SimThr';
SELECT udf_setExecTime(S, 0) FROM T;
SELECT udf_setMinData(S, 0.0) FROM T;
SELECT udf_setMinData(S, 100.5) FROM T;
SELECT udf_setMaxNOClus(S, -1) FROM T;
SELECT udf_setDClusPar(S, 'SimThr', 1.5) FROM T;
SELECT '-- Names that differ from SimThr in a capital or a blank';
SELECT udf_setDClusPar('not xml', 'simthr', 0.5);
SELECT udf_getDClusPar('not xml', 'SimThr ');
SELECT '-- Without the name of a parameter: the text stays | nothing is found';
SELECT udf_setDClusPar('not xml', NULL, 0.5), udf_getDClusPar('not xml', NULL) IS NULL;

SELECT '-- Similarity matrices: number | name | table | value 1 | value 2 | similarity | first name without M';
UPDATE T SET S = udf_addSimMat(udf_addSimMat(S, 'M', 'S.T<1>', 'V1', 'V2', 'SIM'), 'N', '', '', '', '');
SELECT udf_getNOSimMat(S), udf_getSimMatName(S, 1), udf_getSimMatTab(S, 'M'), udf_getSimMatVal1(S, 'M'),
  udf_getSimMatVal2(S, 'M'), udf_getSimMatSim(S, 'M'), udf_getSimMatName(udf_remSimMat(S, 'M'), 1) FROM T;
SELECT '-- Similarity matrices of NULL';
SELECT udf_getNOSimMat(NULL);
SELECT '-- Nothing is found without a name: name | table | value 1 | value 2 | similarity';
SELECT udf_getSimMatName(S, NULL) IS NULL, udf_getSimMatTab('not xml', NULL) IS NULL,
  udf_getSimMatVal1(S, NULL) IS NULL, udf_getSimMatVal2(S, NULL) IS NULL, udf_getSimMatSim(S, NULL) IS NULL FROM T;
SELECT '-- Nothing is removed without a name';
SELECT udf_remSimMat('not xml', NULL);
SELECT '-- Similarity matrices that cannot be added, are not there, or cannot be removed';
SELECT udf_addSimMat(S, 'M', 'T', 'V1', 'V2', 'SIM') FROM T;
SELECT udf_addSimMat(S, 'M', 'T', 'V1', 'V2', NULL) FROM T;
SELECT udf_getSimMatName(S, 3) FROM T;
SELECT udf_getSimMatTab(S, 'm') FROM T;
SELECT udf_remSimMat(NULL, 'M');
SELECT '-- The length of the longest name, and one that is longer';
SELECT length(udf_getSimMatName(udf_addSimMat(NULL, printf('%0127d', 0), 'T', '', '', ''), 1));
SELECT udf_getSimMatName(udf_addSimMat(NULL, printf('%0128d', 0), 'T', '', '', ''), 1);
SELECT '-- A similarity matrix without columns, one without a name';
SELECT udf_getSimMatVal1('<MiningSettings><CategoryMatrix name="M"/></MiningSettings>', 'M');
SELECT udf_getSimMatName('<MiningSettings><CategoryMatrix/></MiningSettings>', 1);

SELECT '-- Defaults: outlier treatment | weight | no usage type | no scale | no matrix | no value weighting';
SELECT udf_getFldOutlTreat(S, 'A'), udf_getFldWeight(S, 'A'), udf_getFldUsageType(S, 'A') IS NULL,
  udf_getFldSimScale(S, 'A') IS NULL, udf_getFldSimMat(S, 'C') IS NULL,
  udf_getDClusFldPar(S, 'A', 'ValueWeighting') IS NULL FROM T;
UPDATE T SET S = udf_setFldOutlTreat(udf_setFldUsageType(udf_setFldWeight(S, 'A', 2.5), 'A', 2), 'A', 1);
UPDATE T SET S = udf_setFldSimScale(udf_setDClusFldPar(udf_setFldSimMat(S, 'C', 'M'), 'C', 'ValueWeighting',
  'compProb'), 'A', 3);
SELECT '-- Fields with all properties';
SELECT substr(S, instr(S, '<FieldUsageEntry')) FROM T;
SELECT '-- Set: outlier treatment | usage type | weight | scale | matrix | value weighting';
SELECT udf_getFldOutlTreat(S, 'A'), udf_getFldUsageType(S, 'A'), udf_getFldWeight(S, 'A'),
  udf_getFldSimScale(S, 'A'),
  udf_getFldSimMat(S, 'C'), udf_getDClusFldPar(S, 'C', 'ValueWeighting') FROM T;

SELECT '-- NULL removes a property';
UPDATE T SET S = udf_setFldOutlTreat(udf_setFldUsageType(udf_setFldWeight(S, 'A', NULL), 'A', NULL), 'A', NULL);
UPDATE T SET S = udf_setFldSimMat(S, 'C', NULL);
SELECT substr(S, instr(S, '<FieldUsageEntry')) FROM T;
UPDATE T SET S = udf_setDClusFldPar(udf_setFldSimScale(S, 'A', NULL), 'C', 'ValueWeighting', NULL);
SELECT '-- Entry: gone with its last property (0) | not made by a removal (0) | left empty by a weight (1)';
SELECT instr(S, '<FieldUsageEntry'), instr(udf_setFldWeight(S, 'A', NULL), '<FieldUsageEntry'),
  instr(udf_setFldWeight(udf_setFldWeight(S, 'A', 1), 'A', NULL), '<FieldUsageEntry field="A"></FieldUsageEntry>') > 0
  FROM T;
SELECT '-- The weight of a field whose similarity scale is removed';
SELECT udf_getFldWeight(udf_setFldSimScale(udf_setFldSimScale(udf_setFldWeight(S, 'A', 2.5), 'A', 3), 'A', NULL), 'A') FROM T;
SELECT '-- Without a field the text stays: outlier treatment | usage type | weight | scale | matrix | value weighting';
SELECT udf_setFldOutlTreat('not xml', NULL, 1), udf_setFldUsageType('not xml', NULL, 1),
  udf_setFldWeight('not xml', NULL, 1), udf_setFldSimScale('not xml', NULL, 1),
  udf_setFldSimMat('not xml', NULL, 'M'), udf_setDClusFldPar('not xml', NULL, 'unknown', 'log');
SELECT '-- Without a field no value weighting is found';
SELECT udf_getDClusFldPar('not xml', NULL, 'unknown') IS NULL;
SELECT '-- Without a field the other properties cannot be read';
SELECT udf_getFldOutlTreat(S, NULL) FROM T;
SELECT udf_getFldUsageType(S, NULL) FROM T;
SELECT udf_getFldWeight(S, NULL) FROM T;
SELECT udf_getFldSimScale(S, NULL) FROM T;
SELECT udf_getFldSimMat(S, NULL) FROM T;

SELECT '-- The outlier treatment of a category, read and removed';
SELECT udf_getFldOutlTreat(S, 'C') FROM T;
SELECT udf_setFldOutlTreat(S, 'C', NULL) FROM T;
SELECT '-- Values and names that are refused';
SELECT udf_setFldOutlTreat(S, 'A', 3) FROM T;
SELECT udf_setFldUsageType(S, 'A', 3) FROM T;
SELECT udf_setFldWeight(S, 'a', 1) FROM T;
SELECT udf_setFldWeight(S, 'A', 0) FROM T;
SELECT udf_setFldSimScale(S, 'A', -1) FROM T;
SELECT udf_setFldSimMat(S, 'A', 'M') FROM T;
SELECT udf_setFldSimMat(S, 'C', 'O') FROM T;
SELECT udf_setDClusFldPar(S, 'A', 'ValueWeighting', 'Log') FROM T;
SELECT udf_setDClusFldPar('not xml', 'A', 'Value', 'log');
SELECT udf_getDClusFldPar('not xml', 'A', 'valueWeighting');
SELECT '-- No settings: a weight is set, a weight is read';
SELECT udf_setFldWeight(NULL, 'A', 1);
SELECT udf_getFldWeight(NULL, 'A');

SELECT '-- Power options: set | empty';
SELECT udf_getPowerOptions(udf_setPowerOptions(S, '-x "<&>"')),
  udf_getPowerOptions(udf_setPowerOptions(S, '')) = '' FROM T;
SELECT '-- Power options: removed | none in NULL';
SELECT udf_setPowerOptions(udf_setPowerOptions(NULL, '-x'), NULL), udf_getPowerOptions(NULL) IS NULL;

SELECT '-- The settings of a task are settings too';
SELECT udf_setMaxNOClus('<DataMining><MiningTask><MiningSettings desiredExecutionTime="3"/></MiningTask></DataMining>', 2);
SELECT '-- unless there are others beside it';
SELECT udf_setMaxNOClus('<DataMining><MiningSettings/><MiningTask/></DataMining>', 2);
