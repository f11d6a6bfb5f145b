-- A tree with a threshold, a set of categories, pruned nodes and costs, validated on data with a class of its own.
CREATE TABLE T (X DOUBLE, "R&D" VARCHAR(9), C VARCHAR(9));
INSERT INTO T
  WITH N (N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM N WHERE N < 40)
  SELECT N / 10.0, substr('<bcd', N % 4 + 1, 1), iif((N > 20 AND N % 2 = 0) <> (N IN (7, 33)), '高い', 'très bas') FROM N;
INSERT INTO T VALUES (9, 'b', 'other');
CREATE TABLE COSTS (ACTUAL VARCHAR(9), PREDICTED VARCHAR(9), COST DOUBLE);
INSERT INTO COSTS VALUES ('高い', 'très bas', 1.25);
CREATE TABLE TASK (DATA CLOB);
INSERT INTO TASK VALUES (udf_setColumns(udf_defMiningData(NULL, 'T'),
  '<Column name="X" sqlType="DOUBLE"/><Column name="R&amp;D" sqlType="VARCHAR"/><Column name="C" sqlType="VARCHAR"/>'));
CREATE TABLE MODELS (ID VARCHAR(20), MODEL DM_CLASMODEL);
CALL qrv_spbuildClasModel((SELECT udf_defClasTask(NULL, udf_setWhereClause(DATA, 'X < 9'), DATA, udf_setCostMat(
  udf_clasSetTarget(udf_clasUseDataSpec(NULL, udf_genLogDataSpec(DATA)), 'C'), 'COSTS', 'ACTUAL', 'PREDICTED', 'COST'))
  FROM TASK), NULL, 'MODELS', 'MODEL', 'ID', 'own');
SELECT pmml(MODEL) FROM MODELS;

-- Another maker's tree: three children, predicates within predicates, no counts.
SELECT pmml('<PMML version="2.0"><DataDictionary><DataField name="X" optype="continuous"/></DataDictionary>
  <TreeModel modelName="foreign"><MiningSchema><MiningField name="C" usageType="predicted"/></MiningSchema>
  <Node score="a"><True/>
    <Node score="b"><SimplePredicate field="X" operator="lessOrEqual" value="1"/></Node>
    <Node score="c"><CompoundPredicate booleanOperator="and">
      <SimplePredicate field="X" operator="greaterThan" value="2"/>
      <CompoundPredicate booleanOperator="or">
        <SimplePredicate field="G" operator="equal" value="g"/><SimplePredicate field="H" operator="notEqual" value="h"/>
      </CompoundPredicate></CompoundPredicate></Node>
    <Node score="a"><True/></Node>
  </Node></TreeModel></PMML>');

-- A condition that just fits; more categories than a line should name; and, in a longer condition, one within another.
SELECT pmml('<PMML version="2.0"><TreeModel modelName="long"><MiningSchema><MiningField name="C" usageType="predicted"/></MiningSchema>
  <Node score="a"><True/>
    <Node score="d"><SimplePredicate field="前年度の購入金額の合計（税抜き）" operator="lessThan" value="1234567"/></Node>
    <Node score="b"><CompoundPredicate booleanOperator="or">' || G || '</CompoundPredicate></Node>
    <Node score="c"><CompoundPredicate booleanOperator="or">' || G || '<CompoundPredicate booleanOperator="and">' || G ||
      '</CompoundPredicate><SimplePredicate field="H" operator="lessThan" value="0"/></CompoundPredicate></Node>
  </Node></TreeModel></PMML>')
  FROM (SELECT replace(hex(zeroblob(12)), '00', '<SimplePredicate field="G" operator="equal" value="g"/>') AS G);
