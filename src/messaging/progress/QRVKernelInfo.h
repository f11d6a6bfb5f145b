// What a mining engine tells of itself at the start of its run, so that whoever watches the progress table
// knows which phases will come and whether the engine keeps to a time limit.
#pragma once

#include <span>

#include "QRVComponent.h"
#include "QRVMessageCatalog.h"

struct QRVKernelInfo {
  std::span<const msg::Number> phaseIds;  // the names of the phases, in the order in which they run
  msg::Number subPhaseTypeId{};
  int32_t maxExecTime = 0;  // minutes; 0 without a limit, below 0 when the engine takes none
};

// The KernelInfo document of the progress table.
QRVString kernelInfoAsXML(const QRVKernelInfo &info, const QRVMessageCatalog &catalog);
