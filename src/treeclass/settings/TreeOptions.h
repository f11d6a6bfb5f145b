// How a task sets the kernel: first by its tree settings, then by its power options, in their order.
//
//   -growthDepth 8 -i t -gains "high risk" -onDisk
//
// The text also holds the options of others, so whatever is unknown is passed over. Only the letters are
// checked, by SetFlags; a text that is no number counts as 0.
#pragma once

#include "TreeGlobal.h"

class QRVTreeClassifParameters;

// Tokens are words, and whatever stands between double quotes. The first is number 1; more tells whether the
// text has that one.
QRV_EXPORT JString getToken(const JString &text, int number, bool &more);

QRV_EXPORT void setOrdinaryOptions(const QRVTreeClassifParameters &parameters, TreeGlobal &global);
QRV_EXPORT void setPowerAndCmdLineOptions(const JString &options, TreeGlobal &global);
QRV_EXPORT short SetFlags(TreeGlobal &global);  // turns the letters into methods; -2 for an unknown one
