// Two documents for the tests that read and apply trees.
#pragma once

#include <string>

// X < 21.5 gives lo, G in (a, c) hi, all else lo. With the pruned nodes and the validation of a real build.
inline const std::string ownTree = R"(<PMML version="2.0"><Header copyright="Copyright Quarrox. 1999"/>
<DataDictionary>
 <DataField name="C" optype="categorical"><Value value="lo"/><Value value="hi"/></DataField>
 <DataField name="G" optype="categorical"><Value value="b"/><Value value="c"/><Value value="d"/><Value value="a"/></DataField>
 <DataField name="X" optype="continuous"/><DataField name="S" optype="continuous"/>
</DataDictionary>
<TreeModel modelName="T40">
 <Extension><X-TreeModelExtension><X-ConfusionMatrix/></X-TreeModelExtension></Extension>
 <MiningSchema><MiningField usageType="active" name="X"/><MiningField name="G"/>
  <MiningField usageType="supplementary" name="S"/><MiningField usageType="predicted" name="C"/></MiningSchema>
 <ModelStats><UnivariateStats field="X"><NumericInfo minimum="1" maximum="40"/><ContStats><Array>40</Array></ContStats></UnivariateStats></ModelStats>
 <Node score="lo" recordCount="40"><True/>
  <ScoreDistribution recordCount="28" value="lo"/><ScoreDistribution recordCount="12" value="hi"/>
  <Node score="lo"><SimplePredicate field="X" operator="lessThan" value="21.5"/>
   <ScoreDistribution recordCount="20" value="lo"/><ScoreDistribution recordCount="1" value="hi"/>
   <Extension name="prunedNodes"><Node score="hi"/></Extension></Node>
  <Node score="hi"><True/><ScoreDistribution recordCount="8" value="lo"/><ScoreDistribution recordCount="11" value="hi"/>
   <Node score="hi"><CompoundPredicate booleanOperator="or"><SimplePredicate field="G" operator="equal" value="a"/>
    <SimplePredicate field="G" operator="equal" value="c"/></CompoundPredicate>
    <ScoreDistribution recordCount="10" value="hi"/></Node>
   <Node score="lo"><True/><ScoreDistribution recordCount="8" value="lo"/><ScoreDistribution recordCount="1" value="hi"/></Node>
  </Node>
 </Node>
 <Extension><TreeModel><MiningSchema><MiningField usageType="predicted" name="C"/></MiningSchema><ModelStats/></TreeModel></Extension>
</TreeModel></PMML>)";

// A node with three children, of which the last has a predicate that does not count.
inline const std::string foreignTree = R"(<PMML version="2.1"><Header copyright="Somebody else"/>
<DataDictionary><DataField name="PLAY" optype="categorical"/><DataField name="SKY" optype="ordinal"/>
 <DataField name="WIND" optype="continuous"/></DataDictionary>
<TreeModel>
 <MiningSchema><MiningField name="PLAY" usageType="predicted"/><MiningField name="SKY"/><MiningField name="WIND"/></MiningSchema>
 <Node score="no"><True/><ScoreDistribution value="yes" recordCount="6.0"/><ScoreDistribution value="no" recordCount="10"/>
  <ScoreDistribution value="maybe" recordCount="4"/>
  <Node score="yes"><SimplePredicate field="SKY" operator="equal" value="sunny"/>
   <ScoreDistribution value="yes" recordCount="6"/><ScoreDistribution value="no" recordCount="4"/></Node>
  <Node score="maybe"><CompoundPredicate booleanOperator="and"><SimplePredicate field="SKY" operator="notEqual" value="rain"/>
   <SimplePredicate field="WIND" operator="lessOrEqual" value="3"/></CompoundPredicate></Node>
  <Node score="no"><False/></Node>
 </Node>
</TreeModel></PMML>)";
