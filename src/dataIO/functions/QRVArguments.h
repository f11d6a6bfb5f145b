// The arguments of computed fields and of record filters, as keyword texts write them.
//
//   FAGE                  the field AGE; any letter but C may stand in front
//   Cnum2.5, Ccont2.5     a number
//   Ccat:red              a text; any character may stand for the colon
#pragma once

#include "QRVDataInput.h"

// Owns the fields that are made of constants, for as long as the arguments are used.
using QRVConstants = std::vector<std::unique_ptr<QRVField>>;

// Null for a text that names no field of the input and is no constant; nothing is raised.
QRV_EXPORT QRVField *qrvGetArgumentField(const QRVDataInput &input, std::string_view text,
                                         QRVConstants &constants);
// The same, but null has been raised.
QRV_EXPORT QRVField *qrvResolveArgument(const QRVDataInput &input, const QRVString &text,
                                        QRVConstants &constants);
// Like the first, for a numeric field or a constant written with Ccont.
QRV_EXPORT QRVNumericField *qrvGetNumericField(const QRVDataInput &input, std::string_view text,
                                               QRVConstants &constants);
