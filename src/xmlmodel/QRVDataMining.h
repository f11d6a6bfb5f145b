// The "DataMining" document and the tasks in it.
#pragma once

#include "QRVMiningSettings.h"

// The tables that a running task reports to.
struct QRV_EXPORT QRVTaskControl : QRVXMLElementOf<ID_TaskControl> {
  Text errorTable{this, "errorTable"};
  Text progressTable{this, "progressTable"};
};

// Where a stored model lies: in the row of the table that has the id in its id column.
struct QRV_EXPORT QRVModelLocator : QRVXMLElementOf<ID_ModelLocator> {
  Text name{this, "name"};
  Text id{this, "id", REQUIRED};
  Text idCol{this, "idCol", REQUIRED};
  Text modelCol{this, "modelCol", REQUIRED};
  Text tableName{this, "tableName", REQUIRED};

  QRVModelLocator() = default;
  QRVModelLocator(const QRVString &table, const QRVString &modelColumn, const QRVString &idColumn,
                  const QRVString &modelId) {
    setPlace(table, modelColumn, idColumn, modelId);
  }
  void setPlace(const QRVString &table, const QRVString &modelColumn, const QRVString &idColumn,
                const QRVString &modelId) {
    tableName.set(table);
    modelCol.set(modelColumn);
    idCol.set(idColumn);
    id.set(modelId);
  }
};

// Builds a model.
struct QRV_EXPORT QRVMiningTask : QRVXMLElementOf<ID_MiningTask> {
  Text name{this, "name"};
  Text trainData{this, "trainData", REQUIRED | refersTo(ID_MiningData)};
  Text validData{this, "validData", refersTo(ID_MiningData)};
  List<QRVMiningData> miningData{this, REQUIRED};
  Child<QRVMiningSettings> miningSettings{this, REQUIRED};
  Child<QRVTaskControl> taskControl{this};
};

// Tests a classification model.
struct QRV_EXPORT QRVClasTestTask : QRVXMLElementOf<ID_ClasTestTask> {
  Text name{this, "name"};
  Child<QRVMiningData> miningData{this, REQUIRED};
  Child<QRVLogicalDataSpec> logicalDataSpec{this, REQUIRED};
  Child<QRVModelLocator> modelLocator{this, REQUIRED};
  Child<QRVTaskControl> taskControl{this};
};

struct QRV_EXPORT QRVDataMining : QRVXMLElementOf<ID_DataMining> {
  enum Type { DM_MiningData, DM_LogicalDataSpec, DM_Settings, DM_Task, DM_TestTask };
  Word type{this, "type", "DM_MiningData DM_LogicalDataSpec DM_Settings DM_Task DM_TestTask"};
  Text version{this, "version"};
  Child<QRVMiningData> miningData{this};
  Child<QRVLogicalDataSpec> logicalDataSpec{this};
  Child<QRVMiningSettings> miningSettings{this};
  List<QRVMiningTask> miningTask{this};
  List<QRVClasTestTask> clasTestTask{this};

  // A document has one kind of content; one with three or all five kinds is accepted too.
  bool hasValidChoice() const override {
    const int nbKinds = miningData.contains() + logicalDataSpec.contains() + miningSettings.contains() +
                        miningTask.contains() + clasTestTask.contains();
    return nbKinds % 2 == 1;
  }
};
