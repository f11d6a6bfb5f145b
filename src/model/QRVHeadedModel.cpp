// How a model comes to be, and how it is given away.
#include "QRVHeadedModel.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "QRVBareTree.h"
#include "QRVDMError.h"
#include "QRVDResult.h"
#include "QRVDResultFile.h"
#include "QRVMessages.h"
#include "QRVModelMessages.h"
#include "QRVModelPacker.h"
#include "QRVTrace.h"

using namespace std::string_view_literals;

namespace {

// The codes of the writers, beside QRV_ERROR.
constexpr int32_t cvNoTextForRow = -1, cvNotWritten = -3, cvNoText = -11, cvIncompleteLocator = -15;

// The view shares the memory of the units and is valid only as long as they are. Its length counts
// bytes, so three units give six.
std::string_view bytesOf(std::u16string_view units) {
  return {reinterpret_cast<const char *>(units.data()), units.size() * sizeof(char16_t)};
}

// What a scan of the result's document would find, as far as the result knows it itself.
QRVHMDLTransferStruct describe(const QRVDResult &result) {
  QRVHMDLTransferStruct known;
  known.ivModelType = result.getResultType();
  known.ivModelName = result.getName();
  // canAnswer takes a missing version for a document that could not be read, so a model from a
  // result needs one as well.
  known.ivPMMLVersion = 2.0;
  for (const auto &[field, usage] : result.getFields())
    known.ivDataFields.push_back({field->getName(), std::nullopt, field->getFieldType(), usage});
  std::ranges::reverse(known.ivDataFields);  // the order in which callers get the fields of a new model

  const QRVDKeyFigures figures = result.getKeyFigures();
  known.ivTargetField = figures.targetField;
  known.ivErrorRate = figures.errorRate;
  known.ivCostRate = figures.costRate;
  known.ivNumberOfAssocRules = figures.numberOfRules;
  if (figures.clusterNames) {
    // The count is taken from the names, so the two agree, which getClusterName demands before it
    // looks one up.
    known.ivNumberOfClusters = static_cast<int32_t>(figures.clusterNames->size());
    known.ivClusterNames.assign(figures.clusterNames->begin(), figures.clusterNames->end());
  }
  if (qrvIsClustering(known.ivModelType))
    known.ivClusteringModelType = qrvIsDemographic(known.ivModelType) ? "distributionBased" : "centerBased";
  return known;
}

// Nothing for a locator that lacks one of its parts, which has been raised.
std::optional<QRVLobLocator> rowOf(const QRVModelLocator &locator) {
  // Missing parts become empty texts, so that the message can show all four, whichever are
  // lacking.
  const QRVLobLocator row = {locator.tableName.get().value_or(""), locator.modelCol.get().value_or(""),
                             locator.idCol.get().value_or(""), locator.id.get().value_or("")};
  if (locator.compliesToDTD()) return row;
  qrvRefuseModel(msg::placeOfModelIncomplete, {row.tableName, row.lobColName, row.lobIdColName, row.lobId});
  return std::nullopt;
}

int32_t writeRow(QRVHRXDatabaseDescrCS &database, const QRVLobLocator &row, std::string_view bytes,
                 QRV_ResultType kind) {
  if (QRVDBLobHandler(database).writeLOBFromBuffer(row, bytes, kind) < 0) return QRV_ERROR;
  return static_cast<int32_t>(bytes.size());
}

void traceCopy(const char *form, const QRVLobLocator &row) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL,
           "copy " << form << " into DB, name=" << row.tableName << ", modelcol=" << row.lobColName
                   << ", idcol=" << row.lobIdColName << ", id=" << row.lobId);
}

// Returns 0, -2 when the headers cannot be written, or cvNotWritten. A failure has been raised.
int32_t writeModelFile(const QRVString &fileName, std::string_view headers, std::string_view rest) {
  const short rc = qrvReplaceFile(fileName, [&](std::fstream &file) {
    // The flush makes a failure show here, where it can still be told from one in the rest: a disk
    // that is full during the headers gives QRV_ERROR, after them cvNotWritten.
    if (!(file << headers << std::flush)) return short{QRV_ERROR};
    return file << rest << std::flush ? short{0} : short{cvNotWritten};
  });
  if (rc < 0) qrvRefuseModel(msg::modelFileFailed, {fileName});
  return rc;
}

std::optional<std::string> readDataFromFile(const QRVString &fileName) {
  std::ifstream file(fileName.c_str(), std::ios::binary);
  std::ostringstream bytes;
  // Inserting a stream buffer that yields no characters sets the failbit, so an empty file is
  // refused with the same message as one that cannot be opened.
  if (!file || !(bytes << file.rdbuf())) {
    qrvRefuseModel(msg::modelFileFailed, {fileName});
    return std::nullopt;
  }
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "reading from file, length =" << bytes.view().size());
  return std::move(bytes).str();
}

std::string readDataFromBuffer(std::string bytes) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "reading model from memory, " << bytes.size() << " bytes");
  return bytes;
}

// Reads a model with the converter of an encoding. Only after that the converter becomes the thread's own: the
// model belongs to the code page of the call.
template <class Read>
std::unique_ptr<QRVHeadedModel> readIn(const QRVString &encoding, Read read) {
  const bool isSystem = ucnv_compareNames(encoding.c_str(), "system") == 0;  // in either case
  QRVConverter converter = QRVDMError::createConverter(isSystem ? QRVString() : encoding, false);
  if (!converter) {
    qrvRefuseModel(msg::noConverterForEncoding, {encoding});
    return nullptr;
  }
  // A model copies the thread's default converter when it is constructed, which happens inside
  // read. Were the new default set first, ivCodePage would become the encoding of the document.
  // The raw pointer holds during the call because the converter is moved away only afterwards. The
  // default changes even when read returns null.
  std::unique_ptr<QRVHeadedModel> model = read(converter.get());
  QRVString::setDefaultConverter(std::move(converter));
  return model;
}

// The encoding in which a document has just been scanned. A byte order mark decides, or a first bracket of
// several bytes, since "UTF-16" in a declaration does not tell their order; then the declaration.
QRVString encodingOf(std::string_view document, const std::u16string &declared) {
  // The suffix sv keeps the NULs in the patterns. As plain C strings they would end at the first
  // one, and "\0<" would be empty and match every document.
  static constexpr std::pair<std::string_view, const char *> wideBrackets[] = {
      {"<\0\0\0"sv, "UTF-32LE"}, {"\0\0\0<"sv, "UTF-32BE"}, {"<\0"sv, "UTF-16LE"}, {"\0<"sv, "UTF-16BE"}};
  UErrorCode error = U_ZERO_ERROR;
  if (const char *marked = ucnv_detectUnicodeSignature(document.data(), document.size(), nullptr, &error))
    return marked;
  // The order counts: a document in UTF-32LE begins with "<\0\0\0", hence also with "<\0", and
  // would be taken for UTF-16LE if that were tried first.
  for (const auto &[bracket, encoding] : wideBrackets)
    if (document.starts_with(bracket)) return encoding;
  if (!declared.empty()) return QRVString(QRVUTF16ptr{declared});
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "we still could not find out about the encoding, finally try UTF-8");
  return "UTF-8";
}

// The document up to its first NUL, without a byte order mark.
std::u16string asUTF16BE(std::string document, UConverter &encoding) {
  std::u16string units = QRVString(std::move(document)).asUTF16BE(encoding);
  // The mark is two bytes but a single unit. Comparing bytes instead of units makes the test
  // independent of the byte order of the machine.
  if (bytesOf(units).starts_with("\xFE\xFF")) units.erase(0, 1);
  // Without a NUL, find returns npos and the minimum keeps the full length. With one at index 5 of
  // 9 units, five remain.
  units.resize(std::min(units.find(u'\0'), units.size()));
  return units;
}

}  // namespace

QRVHeadedModel::~QRVHeadedModel() {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Exiting destructor");
}

// ---- From a result ----------------------------------------------------------------------------------------

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromResult(const QRVDResult &result) {
  std::unique_ptr<QRVHeadedModel> model(new QRVHeadedModel);
  if (model->readFromQRVResult(result) < 0) return nullptr;
  return model;
}

short QRVHeadedModel::readFromQRVResult(const QRVDResult &result) {
  // The packer is the buffer behind the stream. While the result writes its XML, the text is
  // converted from ivCodePage and compressed piece by piece, so the plain document need not lie in
  // memory as a whole.
  QRVModelPacker packer(*ivCodePage);
  std::ostream out(&packer);
  out.exceptions(std::ios::badbit);  // lets memory that runs out through to the caller
  // With the default of six significant digits, 0.1234567 would be stored as 0.123457.
  out.precision(16);
  QRVUXMLostream xml(out);
  // Once the packer takes no more, the stream can throw ios::failure. That ends the writing early
  // and leaves the outcome to finish, which then returns an empty string.
  try {
    if (result.saveResults(xml) < 0) return qrvRefuseModel(msg::resultNotWrittenAsPmml);
  } catch (const std::ios::failure &) {
    // The document has become too long, which finish raises.
  }
  if (const short rc = keep(packer.finish(result.getResultType(), result.getName())); rc < 0) return rc;
  // This has to follow keep, which sets kind and name in ivTransfer: here the whole structure is
  // replaced by what the result knows.
  ivTransfer = describe(result);
  // Nothing was scanned, but the flag keeps assertBasicInformation from unpacking the document and
  // overwriting what the result has told.
  ivPMMLScanned = true;
  return 0;
}

// ---- From bytes -------------------------------------------------------------------------------------------

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromDb(QRVHRXDatabaseDescrCS &database,
                                                       const QRVModelLocator &locator) {
  const std::optional<QRVLobLocator> row = rowOf(locator);
  return row ? fromDb(database, *row) : nullptr;
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromDb(QRVHRXDatabaseDescrCS &database,
                                                       const QRVLobLocator &row) {
  QRVTRACE(QRV_MODELING, QRVTRC_MOST,
           "Reading from DB, Name=" << row.tableName << " ModelCol=" << row.lobColName
                                    << " IdCol=" << row.lobIdColName << " Id=" << row.lobId);
  return fromBytes(QRVDBLobHandler(database).readLOBIntoBuffer(row), nullptr);
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromFile(const QRVString &fileName) {
  return fromBytes(readDataFromFile(fileName), nullptr);
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromFile(const QRVString &fileName,
                                                         const QRVString &encoding) {
  // An empty name must not reach readIn, which would take it for a converter to use and leave that
  // behind as the thread's default.
  if (encoding.isEmpty()) return fromFile(fileName);
  return readIn(encoding, [&](UConverter *given) { return fromBytes(readDataFromFile(fileName), given); });
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromBuffer(std::string bytes) {
  return fromBytes(readDataFromBuffer(std::move(bytes)), nullptr);
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromBuffer(std::string bytes, const QRVString &encoding) {
  // The bytes are moved out when the lambda runs, so readIn may call it only once.
  return readIn(encoding,
                [&](UConverter *given) { return fromBytes(readDataFromBuffer(std::move(bytes)), given); });
}

std::unique_ptr<QRVHeadedModel> QRVHeadedModel::fromBytes(std::optional<std::string> bytes,
                                                          UConverter *encoding) {
  // readDataFromFile gives no bytes after it has raised its message, so nothing is raised again
  // here.
  if (!bytes) return nullptr;
  std::unique_ptr<QRVHeadedModel> model(new QRVHeadedModel);
  if (model->analyzeData(std::move(*bytes), encoding) < 0) return nullptr;
  return model;
}

short QRVHeadedModel::analyzeData(std::string bytes, UConverter *encoding) {
  // A stored model is kept byte for byte, and a given encoding has no effect on it. Anything else
  // is taken for a document and packed.
  if (QRVStoredModel::checkForHeader(bytes)) return keep(std::move(bytes));
  return readPlainPMML(std::move(bytes), encoding);
}

// A pass over the document finds its kind and name for the header, and its encoding where none is given.
short QRVHeadedModel::readPlainPMML(std::string bytes, UConverter *encoding) {
  QRVHMDLTransferStruct found;
  std::u16string document;
  if (encoding) {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL,
             "received plain PMML and encoding was provided, converting to UTF-16BE");
    document = asUTF16BE(std::move(bytes), *encoding);
    // The encoding is given because the declaration inside the text still names the one from
    // before the conversion.
    found = parsePMML(bytesOf(document), u"UTF-16BE");
    if (found.ivRC < 0) return found.ivRC;
  } else {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, "received plain PMML but encoding is lacking, try to detect");
    found = parsePMML(bytes);
    if (found.ivRC < 0) return found.ivRC;
    // The scan has to come first, as it supplies the declared encoding. The bytes are moved away
    // only after this call, which still looks at their beginning.
    const QRVString name = encodingOf(bytes, found.ivEncoding);
    const QRVConverter detected = QRVString::createConverter(name);
    if (!detected) return qrvRefuseModel(msg::noConverterForEncoding, {name});
    document = asUTF16BE(std::move(bytes), *detected);
  }
  QRVModelPacker packer(*ivCodePage);
  packer.appendUTF16BE(document);
  // Only kind and name survive from this pass. The first question that needs more has the packed
  // document scanned again. A missing name is stored as an empty one, which keep treats as none.
  return keep(packer.finish(found.ivModelType, found.ivModelName.value_or("")));
}

short QRVHeadedModel::keep(std::string stored) {
  // The bytes move to their final place before they are read, because ivStored.data points into
  // them and getHeaderLength subtracts the two addresses. ivHeadedModel must not change after
  // this.
  ivHeadedModel = std::move(stored);
  // The packer returns an empty string when it has already raised its failure, so that case does
  // not go through the reading of headers.
  std::optional<QRVStoredModel> headers =
      ivHeadedModel.empty() ? std::nullopt : QRVStoredModel::read(ivHeadedModel);
  if (!headers) return QRV_ERROR;
  ivStored = std::move(*headers);
  // With these two set, getType and getName can answer without unpacking the document.
  ivTransfer.ivModelType = ivStored.kind;
  if (!ivStored.name.empty()) ivTransfer.ivModelName = QRVString(QRVUTF16BEptr{ivStored.name}, *ivCodePage);
  return 0;
}

// ---- The stored form --------------------------------------------------------------------------------------

int32_t QRVHeadedModel::copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database,
                                              const QRVModelLocator &locator) {
  const std::optional<QRVLobLocator> row = rowOf(locator);
  return row ? copyHeadedModelIntoDb(database, *row) : cvIncompleteLocator;
}

int32_t QRVHeadedModel::copyHeadedModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVLobLocator &row) {
  traceCopy("headed model", row);
  // The row is written together with the kind of the model. When the headers tell none, the
  // document is scanned for it, and a scan that fails keeps the row from being written. The stored
  // bytes themselves stay as they are.
  const bool needsScan = ivTransfer.ivModelType == QRV_NO_RESULT && !ivPMMLScanned;
  if (needsScan && assertBasicInformation().ivRC < 0) return QRV_ERROR;
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "optimized case");  // the bytes lie in one block
  return writeRow(database, row, ivHeadedModel, getType());
}

int32_t QRVHeadedModel::copyHeadedModelIntoFile(const QRVString &fileName) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "copy headed model into file=" << fileName);
  const std::string_view bytes = ivHeadedModel;
  const size_t headers = getHeaderLength();
  const int32_t rc = writeModelFile(fileName, bytes.substr(0, headers), bytes.substr(headers));
  // With 100 bytes of headers, 900 of data and 24 that followed them, 1024 bytes are written but
  // 1000 are returned.
  return rc < 0 ? rc : getHeaderLength() + getPMMLCompressedLength();
}

// ---- The document -----------------------------------------------------------------------------------------

std::optional<std::string_view> QRVHeadedModel::getPMMLUTF16BEInBuffer() {
  // The document is unpacked once and then kept, since views of it are handed out. After a failure
  // ivPMML stays empty, and the next call tries again.
  if (!ivPMML) ivPMML = ivStored.uncompressPMML();
  if (!ivPMML) return std::nullopt;
  return bytesOf(*ivPMML);
}

std::optional<std::string_view> QRVHeadedModel::getPMMLOfBareTree() {
  if (ivPMMLOfBareTree.empty()) {
    QRVBareTree document;
    // The pieces go straight to the bare tree, so ivPMML is not filled on this path. A negative rc
    // is a failure. A positive one leaves ivPMMLOfBareTree empty, and the caller gets the full
    // document below.
    const short rc =
        ivStored.uncompressPMML([&document](std::u16string_view piece) { return document.take(piece); });
    if (rc < 0) return std::nullopt;
    if (rc == 0) ivPMMLOfBareTree = document.finish();
  }
  return ivPMMLOfBareTree.empty() ? getPMMLUTF16BEInBuffer() : bytesOf(ivPMMLOfBareTree);
}

short QRVHeadedModel::createPMMLEncoded() {
  if (ivPMMLEncoded) return 0;
  if (!getPMMLUTF16BEInBuffer()) return QRV_ERROR;
  // This uses the model's own converter, since the default of the thread may have changed since
  // the model was made.
  ivPMMLEncoded.emplace(QRVUTF16BEptr{*ivPMML}, *ivCodePage);
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "Allocated memory for pivPMMLEncoded");
  return 0;
}

std::optional<std::string_view> QRVHeadedModel::getPMMLInBuffer() {
  if (createPMMLEncoded() < 0) return std::nullopt;
  return ivPMMLEncoded->view();
}

int32_t QRVHeadedModel::getPMMLLength() {
  const std::optional<std::string_view> text = getPMMLInBuffer();
  // The length counts bytes in the code page, not characters, so the document is unpacked and
  // converted to find it. Both results are kept for later calls.
  return text ? static_cast<int32_t>(text->size()) : cvNoText;
}

QRVString QRVHeadedModel::convertToCodepage(std::string_view utf16be, const QRVString &converterName,
                                            int &ok) {
  const QRVString text = QRVString::fromCodepage(utf16be, ok, "UTF-16BE");
  // Going through c_str cuts the text at its first NUL. The status of the first step is tested
  // before the second one gets the same variable.
  return ok ? QRVString(text.c_str()).toCodepage(ok, converterName) : QRVString();
}

int32_t QRVHeadedModel::copyPMMLModelIntoDb(QRVHRXDatabaseDescrCS &database, const QRVModelLocator &locator) {
  const std::optional<QRVLobLocator> row = rowOf(locator);
  if (!row) return cvIncompleteLocator;
  traceCopy("PMML", *row);
  const std::optional<std::string_view> text = getPMMLInBuffer();
  // QRV_NO_RESULT as the kind goes with a plain document. A text that cannot be had gives -1 here,
  // but -11 when the target is a file.
  return text ? writeRow(database, *row, *text, QRV_NO_RESULT) : cvNoTextForRow;
}

int32_t QRVHeadedModel::copyPMMLModelIntoFile(const QRVString &fileName) {
  QRVTRACE(QRV_MODELING, QRVTRC_ALL, "copy PMML into file=" << fileName);
  const std::optional<std::string_view> text = getPMMLInBuffer();
  if (!text) return cvNoText;
  // There are no headers to tell apart here, so either failure of the writer becomes cvNotWritten.
  // The text is already converted, so asking for its length costs no second pass.
  return writeModelFile(fileName, {}, *text) < 0 ? cvNotWritten : getPMMLLength();
}
