// The methods of DM_MiningData: the table that a mining run reads.
#include "QRVDMMiningData.h"
#include "QRVTypeMethod.h"

using Self = QRVDMMiningData;

QRV_METHOD(udf_defMiningData, defMiningData, .nullKey = QRVMethodRules::RETURNS_NULL);
QRV_METHOD(udf_genLogDataSpec, genLogDataSpec);
QRV_METHOD(udf_setColumns, setColumns);
QRV_METHOD(udf_setWhereClause, setWhereClause);
QRV_METHOD(udf_setFldAlias, setFldAlias);
QRV_METHOD(udf_getWhereClause, getWhereClause, .room = 32672);
QRV_METHOD(udf_getNOColumns, getNOColumns);
QRV_METHOD(udf_getColumnName, getColumnName);
QRV_METHOD(udf_getFldAlias, getFldAlias);
