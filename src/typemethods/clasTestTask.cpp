// The methods of DM_ClasTestTask: the test of a stored classification model.
#include "QRVDMClasTestTask.h"
#include "QRVTypeMethod.h"

using Self = QRVDMClasTestTask;

// Because of ignoresSelf the value starts from an empty text and parse() is left out, so nothing
// that SELF held gets into the definition.
QRV_METHOD(udf_defClasTestTask, defClasTestTask, .ignoresSelf = true);
QRV_METHOD(udf_clasTestData, getClasTestData);
QRV_METHOD(udf_getClasMdlTab, getClasMdlTab);
QRV_METHOD(udf_getClasMdlCol, getClasMdlCol);
QRV_METHOD(udf_getClasMdlIdCol, getClasMdlIDCol);
QRV_METHOD(udf_getClasMdlId, getClasMdlID);

// The TT keeps these extern "C" names apart from udf_setErrorTab and its like in buildTasks.cpp;
// with equal names they would be the same functions.
QRV_METHOD(udf_setErrorTabTT, setErrorTable);
QRV_METHOD(udf_getErrorTabTT, getErrorTable);
QRV_METHOD(udf_setProgTabTT, setProgressTable);
QRV_METHOD(udf_getProgTabTT, getProgressTable);
