/*
 * Takes mining settings out of a task, checks that they are there and exchanges their data
 * specification as XML. Setters pass beginChange before they open the settings, while questions
 * about the whole value go through parsedCheck or the stricter parsedAndContainerCheck.
 * useDataSpec comes before the setters for single fields, which refuse a field that the
 * specification doesn't have.
 */
#include "QRVDMMiningSettings.h"

#include "QRVMessages.h"

// Takes the settings out of the text of a task, unless the document has some beside it.
short QRVDMMiningSettings::completeParse() {
  const auto &ofTask = ivDocument.miningTask.get(0).miningSettings;
  // Settings beside the task win, and the task then stays in the document.
  if (ofTask.contains() && !ivDocument.miningSettings.contains()) {
    ivDocument.miningSettings.set(ofTask.get());
    ivDocument.miningTask.reset();
  }
  return 0;
}

std::optional<QRVDMXml> QRVDMMiningSettings::buildXml() {
  if (parsedCheck() < 0) return std::nullopt;
  return writeText();
}

short QRVDMMiningSettings::test() const {
  if (parsedCheck() < 0) return QRV_ERROR;
  return testOf(ivDocument.miningSettings);
}

short QRVDMMiningSettings::parsedAndContainerCheck() const {
  if (parsedCheck() < 0) return QRV_ERROR;
  return ivDocument.miningSettings.contains() ? 0 : refuse(msg::valueWithoutMiningSettings);
}

const QRVMiningSettings &QRVDMMiningSettings::getMiningSettings() const {
  parsedAndContainerCheck();
  return ivDocument.miningSettings.get();
}

short QRVDMMiningSettings::setPowerOpt(const Text &options) {
  if (beginChange() < 0) return QRV_ERROR;
  assign(openMiningSettings().powerOptions, options);
  return 0;
}

short QRVDMMiningSettings::useDataSpec(const Xml &dataSpec) {
  if (beginChange() < 0) return QRV_ERROR;
  QRVDataMining given;
  QRVString unknown;
  // Null skips the parsing, so a blank specification replaces the old one and getDataSpec finds no
  // field in it.
  if (dataSpec && (given.parseString(dataSpec->text, &unknown) != 0 || !given.logicalDataSpec.contains()))
    return refuse(msg::dataSpecNotReadable, {dataSpec->text});
  openMiningSettings().logicalDataSpec.set(given.logicalDataSpec.get());
  // Only a warning, as the specification has been stored by now.
  if (!unknown.isEmpty()) exception(QRV_WARNING, QRV_MODELING, msg::unknownElementIgnored, {unknown});
  return 0;
}

std::optional<QRVDMXml> QRVDMMiningSettings::getDataSpec() const {
  const QRVLogicalDataSpec &dataSpec = settings().logicalDataSpec.get();
  if (!dataSpec.miningField.contains()) return std::nullopt;
  return QRVDMXml::of(dataSpec);
}
