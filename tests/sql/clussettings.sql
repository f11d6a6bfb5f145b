-- The methods of DM_ClusSettings, each with values and with NULL. A is a numerical field, C a categorical
-- one.
CREATE TABLE T (SPEC CLOB, S CLOB);
INSERT INTO T (SPEC) VALUES ('<LogicalDataSpec><MiningField name="A" type="numerical"></MiningField>' ||
  '<MiningField name="C" type="categorical"></MiningField></LogicalDataSpec>');
UPDATE T SET S = udf_clusUseDataSpec(NULL, SPEC);

-- The run as a whole.
SELECT udf_clusGetDataSpec(S) = SPEC FROM T;
SELECT udf_setMaxNOClus(S, 5) FROM T;
SELECT udf_clusUseDataSpec(S, NULL), udf_clusGetDataSpec(udf_clusUseDataSpec(S, NULL)) IS NULL FROM T;
SELECT udf_clusUseDataSpec(S, '<LogicalDataSpec><MiningField name="A"') FROM T;
SELECT udf_clusUseDataSpec(S, S) FROM T;
SELECT udf_clusUseDataSpec(S, '') FROM T;
SELECT udf_setExecTime(NULL, 5), udf_setMinData(NULL, 100), udf_setMaxNOClus(NULL, 0);
SELECT udf_getExecTime(udf_setExecTime(S, 1)), udf_getMinData(udf_setMinData(S, 0.001)),
  udf_getMaxNOClus(udf_setMaxNOClus(S, 5)), udf_getDClusPar(udf_setDClusPar(S, 'SimThr', 0.5), 'SimThr')
  FROM T;
SELECT udf_setExecTime(udf_setExecTime(NULL, 5), NULL), udf_setMinData(udf_setMinData(NULL, 50), NULL),
  udf_setMaxNOClus(udf_setMaxNOClus(NULL, 5), NULL),
  udf_setDClusPar(udf_setDClusPar(NULL, 'SimThr', 1), 'SimThr', NULL);
SELECT udf_clusGetDataSpec(NULL), udf_getExecTime(NULL), udf_getMinData(NULL), udf_getMaxNOClus(NULL), udf_getDClusPar(NULL, 'SimThr');
SELECT udf_setExecTime(S, 0) FROM T;
SELECT udf_setMinData(S, 0.0) FROM T;
SELECT udf_setMinData(S, 100.5) FROM T;
SELECT udf_setMaxNOClus(S, -1) FROM T;
SELECT udf_setDClusPar(S, 'SimThr', 1.5) FROM T;
SELECT udf_setDClusPar('not xml', 'simthr', 0.5);
SELECT udf_getDClusPar('not xml', 'SimThr ');
SELECT udf_setDClusPar('not xml', NULL, 0.5), udf_getDClusPar('not xml', NULL) IS NULL;

-- Similarity matrices.
UPDATE T SET S = udf_addSimMat(udf_addSimMat(S, 'M', 'S.T<1>', 'V1', 'V2', 'SIM'), 'N', '', '', '', '');
SELECT udf_getNOSimMat(S), udf_getSimMatName(S, 1), udf_getSimMatTab(S, 'M'), udf_getSimMatVal1(S, 'M'),
  udf_getSimMatVal2(S, 'M'), udf_getSimMatSim(S, 'M'), udf_getSimMatName(udf_remSimMat(S, 'M'), 1) FROM T;
SELECT udf_getNOSimMat(NULL), udf_getSimMatName(S, NULL) IS NULL, udf_getSimMatTab('not xml', NULL) IS NULL,
  udf_getSimMatVal1(S, NULL) IS NULL, udf_getSimMatVal2(S, NULL) IS NULL, udf_getSimMatSim(S, NULL) IS NULL,
  udf_remSimMat('not xml', NULL) FROM T;
SELECT udf_addSimMat(S, 'M', 'T', 'V1', 'V2', 'SIM') FROM T;
SELECT udf_addSimMat(S, 'M', 'T', 'V1', 'V2', NULL) FROM T;
SELECT udf_getSimMatName(S, 3) FROM T;
SELECT udf_getSimMatTab(S, 'm') FROM T;
SELECT udf_remSimMat(NULL, 'M');
SELECT length(udf_getSimMatName(udf_addSimMat(NULL, printf('%0127d', 0), 'T', '', '', ''), 1));
SELECT udf_getSimMatName(udf_addSimMat(NULL, printf('%0128d', 0), 'T', '', '', ''), 1);
SELECT udf_getSimMatVal1('<MiningSettings><CategoryMatrix name="M"/></MiningSettings>', 'M');
SELECT udf_getSimMatName('<MiningSettings><CategoryMatrix/></MiningSettings>', 1);

-- What fields are for. A getter knows some defaults.
SELECT udf_getFldOutlTreat(S, 'A'), udf_getFldWeight(S, 'A'), udf_getFldUsageType(S, 'A') IS NULL,
  udf_getFldSimScale(S, 'A') IS NULL, udf_getFldSimMat(S, 'C') IS NULL,
  udf_getDClusFldPar(S, 'A', 'ValueWeighting') IS NULL FROM T;
UPDATE T SET S = udf_setFldOutlTreat(udf_setFldUsageType(udf_setFldWeight(S, 'A', 2.5), 'A', 2), 'A', 1);
UPDATE T SET S = udf_setFldSimScale(udf_setDClusFldPar(udf_setFldSimMat(S, 'C', 'M'), 'C', 'ValueWeighting',
  'compProb'), 'A', 3);
SELECT substr(S, instr(S, '<FieldUsageEntry')) FROM T;
SELECT udf_getFldOutlTreat(S, 'A'), udf_getFldUsageType(S, 'A'), udf_getFldWeight(S, 'A'),
  udf_getFldSimScale(S, 'A'),
  udf_getFldSimMat(S, 'C'), udf_getDClusFldPar(S, 'C', 'ValueWeighting') FROM T;

-- NULL removes a property, and the last one for clustering takes the entry with it.
UPDATE T SET S = udf_setFldOutlTreat(udf_setFldUsageType(udf_setFldWeight(S, 'A', NULL), 'A', NULL), 'A', NULL);
UPDATE T SET S = udf_setFldSimMat(S, 'C', NULL);
SELECT substr(S, instr(S, '<FieldUsageEntry')) FROM T;
UPDATE T SET S = udf_setDClusFldPar(udf_setFldSimScale(S, 'A', NULL), 'C', 'ValueWeighting', NULL);
SELECT instr(S, '<FieldUsageEntry'), instr(udf_setFldWeight(S, 'A', NULL), '<FieldUsageEntry'),
  instr(udf_setFldWeight(udf_setFldWeight(S, 'A', 1), 'A', NULL), '<FieldUsageEntry field="A"></FieldUsageEntry>') > 0
  FROM T;
SELECT udf_setFldOutlTreat('not xml', NULL, 1), udf_setFldUsageType('not xml', NULL, 1),
  udf_setFldWeight('not xml', NULL, 1), udf_setFldSimScale('not xml', NULL, 1),
  udf_setFldSimMat('not xml', NULL, 'M'), udf_setDClusFldPar('not xml', NULL, 'unknown', 'log'),
  udf_getDClusFldPar('not xml', NULL, 'unknown') IS NULL;
SELECT udf_getFldOutlTreat(S, NULL) FROM T;
SELECT udf_getFldUsageType(S, NULL) FROM T;
SELECT udf_getFldWeight(S, NULL) FROM T;
SELECT udf_getFldSimScale(S, NULL) FROM T;
SELECT udf_getFldSimMat(S, NULL) FROM T;

-- What is refused.
SELECT udf_getFldOutlTreat(S, 'C') FROM T;
SELECT udf_setFldOutlTreat(S, 'C', NULL) FROM T;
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
SELECT udf_setFldWeight(NULL, 'A', 1);
SELECT udf_getFldWeight(NULL, 'A');

-- The power options of any settings.
SELECT udf_getPowerOptions(udf_setPowerOptions(S, '-x "<&>"')),
  udf_getPowerOptions(udf_setPowerOptions(S, '')) = '' FROM T;
SELECT udf_setPowerOptions(udf_setPowerOptions(NULL, '-x'), NULL), udf_getPowerOptions(NULL) IS NULL;

-- The settings of a task are settings too, unless there are others beside it.
SELECT udf_setMaxNOClus('<DataMining><MiningTask><MiningSettings desiredExecutionTime="3"/></MiningTask></DataMining>', 2);
SELECT udf_setMaxNOClus('<DataMining><MiningSettings/><MiningTask/></DataMining>', 2);
