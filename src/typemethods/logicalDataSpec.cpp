// The methods of DM_LogicalDataSpec: the fields of a mining run and what their values mean.
#include "QRVDMLogicalDataSpec.h"
#include "QRVTypeMethod.h"

using Self = QRVDMLogicalDataSpec;

// With no text for the changed line, the status of addDataSpecFld itself is not traced. After a
// NULL argument only the nullInput line appears, followed by SELF as it came.
QRV_METHOD(udf_addDataSpecFld, addDataSpecFld,
           .trace = {.input = ": xmlIn=",
                     .parsed = ": rc after parse = ",
                     .output = ": xmlOut=",
                     .nullInput = ": NULL input, xmlOut="});
QRV_METHOD(udf_remDataSpecFld, remDataSpecFld);
QRV_METHOD(udf_getNOFields, getNOFields);
QRV_METHOD(udf_getFieldName, getFieldName);
QRV_METHOD(udf_setFieldType, setFieldType,
           .trace = {.input = ": xmlIn =",
                     .parsed = ": rc after parse = ",
                     .output = ": xmlOut=",
                     .nullInput = ": fieldName NULL, xmlOut="});
// There is no nullInput text here, so a NULL argument gives NULL without a line in the trace.
QRV_METHOD(udf_getFieldType, getFieldType,
           .trace = {.input = ": xmlIn=", .parsed = ": rc after parse = ", .output = ": *pOut="});
// A NULL argument that the operation doesn't take is answered with 1, before SELF is parsed.
// Without this rule the answer would be NULL, as for the other methods that ask.
QRV_METHOD(udf_compatibleData, compatibleData, .forNull = QRVMethodRules::RETURNS_ONE);
QRV_METHOD(udf_setFldNmp, setFldNmp);
QRV_METHOD(udf_getFldNmp, getFldNmp);
QRV_METHOD(udf_setFldTax, setFldTax);
QRV_METHOD(udf_getFldTax, getFldTax);
QRV_METHOD(udf_setFldOutlLim, setFldOutlLim);
QRV_METHOD(udf_getFldOutlLimLo, getFldOutlLimLo);
QRV_METHOD(udf_getFldOutlLimUp, getFldOutlLimUp);

QRV_METHOD(udf_addNmp, addNmp);
QRV_METHOD(udf_remNmp, remNmp);
QRV_METHOD(udf_getNONmp, getNONmp);
QRV_METHOD(udf_getNmpName, getNmpName);
QRV_METHOD(udf_getNmpTabName, getNmpTabName);
QRV_METHOD(udf_getNmpValCol, getNmpValCol);
QRV_METHOD(udf_getNmpMapValCol, getNmpMapValCol);

QRV_METHOD(udf_addTax, addTax);
QRV_METHOD(udf_addTaxMap, addTaxMap);
QRV_METHOD(udf_remTax, remTax);
QRV_METHOD(udf_remTaxMap, remTaxMap);
QRV_METHOD(udf_getNOTax, getNOTax);
QRV_METHOD(udf_getTaxName, getTaxName);
QRV_METHOD(udf_getNOTaxMap, getNOTaxMap);
QRV_METHOD(udf_getTaxTabName, getTaxTabName);
QRV_METHOD(udf_getTaxChildCol, getTaxChildCol);
QRV_METHOD(udf_getTaxParentCol, getTaxParentCol);
// The operation has another name than the method: getTaxNameMap answers udf_getTaxParentNmp. It is
// not one of the getNmp operations above, which belong to other methods.
QRV_METHOD(udf_getTaxParentNmp, getTaxNameMap);
QRV_METHOD(udf_getTaxMapType, getTaxMapType);
