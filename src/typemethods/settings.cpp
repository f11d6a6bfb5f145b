// The methods of every type of settings.
#include "QRVDMMiningSettings.h"
#include "QRVTypeMethod.h"

using Self = QRVDMMiningSettings;

QRV_METHOD(udf_setPowerOptions, setPowerOpt);
QRV_METHOD(udf_getPowerOptions, getPowerOpt, .room = 32672);
