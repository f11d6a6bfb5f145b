// A table function of the extender, as statements call it: it gives one row of results for each call.
//
//   SELECT P.ID, A.PREDICTED FROM PEOPLE P, qrvTreeClassApply('TREES', 'MODEL', 'ID', 'oak', qrv_record(...)) A
//
// The function is opened once in a statement for each set of values of its inputs that are not marked ROW, and
// closed when the statement ends, however it does.
#pragma once

#include "routineCaller.h"

namespace hrx {

// The caller and the routine must last as long as statements run.
Database::TableFunction tableFunctionOf(const Routine &routine, RoutineCaller &caller);

}  // namespace hrx
