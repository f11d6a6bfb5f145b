/*
 * Holds the settings of a mining run and the fields they refer to, which go in and out as XML.
 * Settings can also be taken from a whole task, but those that stand beside the task in the
 * document win over its own.
 */
#include "QRVDMMiningSettings.h"

// Of a task these are its settings, unless the document has some beside it.
short QRVDMMiningSettings::completeParse() {
  const auto &ofTask = ivDocument.miningTask.get(0).miningSettings;
  if (ofTask.contains() && !ivDocument.miningSettings.contains()) {
    ivDocument.miningSettings.set(ofTask.get());
    ivDocument.miningTask.reset();
  }
  return 0;
}

short QRVDMMiningSettings::setPowerOpt(const Text &options) {
  assign(openMiningSettings().powerOptions, options);
  return 0;
}

short QRVDMMiningSettings::useDataSpec(const std::optional<QRVDMXml> &dataSpec) {
  QRVDataMining given;
  // The document must hold the specification itself; one inside a task is not looked for. Without
  // an argument an empty specification is stored, for which getDataSpec gives null.
  if (dataSpec && (given.parseString(dataSpec->text) != 0 || !given.logicalDataSpec.contains()))
    return refuse(1230, {dataSpec->text});
  openMiningSettings().logicalDataSpec.set(given.logicalDataSpec.get());
  return 0;
}

std::optional<QRVDMXml> QRVDMMiningSettings::getDataSpec() const {
  const QRVLogicalDataSpec &dataSpec = getMiningSettings().logicalDataSpec.get();
  if (!dataSpec.miningField.contains()) return std::nullopt;
  return QRVDMXml::of(dataSpec);
}
