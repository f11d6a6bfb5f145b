// The methods of DM_MiningData: the table that a mining run reads.
#include "QRVDMMiningData.h"
#include "QRVTypeMethod.h"

using Self = QRVDMMiningData;

// Unlike the task definitions, this one has no ignoresSelf, so SELF is parsed first and has to be
// a value that parses. A NULL argument gives NULL instead of the unchanged SELF.
QRV_METHOD(udf_defMiningData, defMiningData, .forNull = QRVMethodRules::RETURNS_NULL,
           .trace = {.input = ": xmlIn=", .output = ": xmlOut=", .nullInput = " returns NULL"});
QRV_METHOD(udf_genLogDataSpec, genLogDataSpec, .trace = {.input = ": xmlIn=", .output = ": xmlOut="});
QRV_METHOD(udf_setColumns, setColumns,
           .trace = {.parsed = ": rc after parse = ",
                     .changed = ": rc after setColumns = ",
                     .output = ": xmlOut=",
                     .nullInput = ": NULL input, xmlOut="});
QRV_METHOD(udf_setWhereClause, setWhereClause, .trace = {.output = ": xmlOut="});
QRV_METHOD(udf_setFldAlias, setFldAlias,
           .trace = {.input = ": xmlIn=", .output = ": xmlOut=", .nullInput = ": xmlOut="});
// The room leaves 32671 bytes for the clause, with one for the NUL.
QRV_METHOD(udf_getWhereClause, getWhereClause, .room = 32672,
           .trace = {.input = ": xmlIn=", .output = ": xmlOut="});
// The counted line is written even if the parse has failed; the count is then 0, as in "rc=-1,
// num=0".
QRV_METHOD(udf_getNOColumns, getNOColumns,
           .trace = {.parsed = ": rc after parse = ", .counted = ": rc=", .output = ": *pOut="});
QRV_METHOD(udf_getColumnName, getColumnName);
QRV_METHOD(udf_getFldAlias, getFldAlias);
