/*
 * Compares the kernel's account of its memory with the budget to report an excess, and tells the
 * progress how far the writing of a result has come.
 */
#include "TreeGlobal.h"

#include "QRVMessages.h"

// A result may also be written after its run, by a thread without messaging.
bool TreeGlobal::goesOnWriting(long numbers) {
  constexpr long StepsOfNumber = 100;
  return !QRVMsg::instanceExists() || progress.worked(StepsOfNumber * numbers) >= 0;
}

short ReportMemoryError(const TreeGlobal &global) {
  return QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::noMemoryForTree,
                           {global.memoryBudget, global.memoryInUse});
}

short CheckMemoryUsage(const TreeGlobal &global) {
  // With a budget of 100 MiB and a factor of 1.2, an account of 120 MiB still passes.
  const double tolerated = static_cast<double>(global.memoryBudget) * global.memChkRelax;
  return static_cast<double>(global.memoryInUse) > tolerated ? ReportMemoryError(global) : short{0};
}

short WarnMemoryUsage(TreeGlobal &global) {
  if (global.memoryWarned || global.memoryInUse <= global.memoryBudget) return 0;
  // Set before the message is raised, so that later calls in the same run return 0.
  global.memoryWarned = true;
  return QRVMsg::exception(QRV_WARNING, QRV_KERNEL, msg::moreMemoryThanAllowed,
                           {global.memoryBudget, global.memoryInUse});
}
