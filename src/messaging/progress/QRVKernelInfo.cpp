/*
 * Writes the phases of an engine, its kind of subphase and its time limit as one XML text, with
 * numbered or fixed names as fallbacks for the catalog.
 */
#include "QRVKernelInfo.h"

#include <sstream>

QRVString kernelInfoAsXML(const QRVKernelInfo &info, const QRVMessageCatalog &catalog) {
  std::ostringstream xml;
  // Keeps digit grouping out of the numbers, whatever the global locale.
  xml.imbue(std::locale::classic());
  xml.exceptions(std::ios::badbit);  // the end of memory is not the end of the text
  xml << "<KernelInfo><KernelPhaseList size=\"" << info.phaseIds.size() << "\">";
  int position = 0;
  for (const msg::Number id : info.phaseIds) {
    ++position;
    const std::string unnamed = "Phase " + std::to_string(position);
    xml << "<KernelPhase id=\"" << id << "\" sequence=\"" << position << "\">"
        << catalog.text(id, unnamed.c_str()) << "</KernelPhase>";
  }
  xml << "</KernelPhaseList><SubPhaseType id=\"" << info.subPhaseTypeId << "\">"
      << catalog.text(info.subPhaseTypeId, "Subphase") << "</SubPhaseType><MaxExecTime supported=\""
      << (info.maxExecTime < 0 ? "no" : "yes") << "\"";
  // A limit of 90 gives "yes" with the value 90, 0 gives "yes" without a value, and -1 gives "no".
  if (info.maxExecTime > 0) xml << " value=\"" << info.maxExecTime << "\"";
  xml << "/></KernelInfo>";
  return xml.str();
}
