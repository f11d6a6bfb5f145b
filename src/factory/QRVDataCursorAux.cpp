/*
 * Builds a data source from its keyword text: the name, a section that selects and constructs one
 * of four cursors, the computed fields, and last the record filter. The section may be redirected
 * into a parameter file, but the name, computed fields and filter still come from the calling
 * text. Each step reads on where the one before it stopped, so the calls must keep the order of
 * the text. A negative status ends the reading.
 */
#include "QRVDataCursorAux.h"

#include <fstream>

#include "QRVDMessages.h"
#include "QRVFlatFileDataCursor.h"
#include "QRVHRXDataCursorCS.h"
#include "QRVMatrixDataCursor.h"
#include "QRVMessages.h"
#include "QRVPipeDataCursor.h"
#include "QRVTerm.h"

namespace {

short readFromParameterFile(QRVBuffer &in, const QRVString &name, QRVDataCursorAux::Source &source,
                            QRV_CursorType type, const char *dataFile) {
  const std::optional<QRVString> path = in.getLine();
  if (!path) return QRV_ERROR;
  std::ifstream file(path->c_str());
  if (!file) return qrvRefuse(msg::parameterFileNotOpened, {*path});
  QRVBuffer section(file);
  // The file begins with an integer that gives the position of the section within it. With 5000
  // there, the stream is moved to byte 5000 before the section is read through the same buffer.
  const std::optional<long> offset = section.readInteger();
  if (!offset) return QRV_ERROR;
  file.seekg(*offset);
  return QRVDataCursorAux::createDataSourceInput2(section, name, source, type, dataFile);
}

// The term is read against the source before the new field joins it. Ownership then moves from
// term to field and from field to source, so a failure on the way adds no field.
template <class Field, class Value>
short readComputedField(QRVBuffer &in, const QRVFieldDeclaration &declared, QRVDataSourceInput &source) {
  std::unique_ptr<QRVTerm<Value>> term;
  if (QRVTerm<Value>::readTerm(in, declared, source, term) < 0) return QRV_ERROR;
  short rc = 0;
  auto field = std::make_unique<Field>(rc, in, declared.name, declared.type);
  if (rc < 0) return rc;
  field->setComputation(std::move(term));
  source.addComputedField(std::move(field));
  return 0;
}

short readComputedFields(QRVBuffer &in, QRVDataSourceInput &source) {
  const std::optional<long> count = in.readIntegerAfter("computed-fields");
  if (!count) return QRV_ERROR;
  for (long i = 0; i < *count; ++i) {
    const std::optional<QRVFieldDeclaration> declared = qrvReadFieldDeclaration(in);
    if (!declared) return QRV_ERROR;
    const short rc = qrvIsNumeric(declared->type)
                         ? readComputedField<QRVNumericField, double>(in, *declared, source)
                         : readComputedField<QRVCategoricalField, std::string>(in, *declared, source);
    if (rc < 0) return rc;
  }
  return 0;
}

short readRecordFilter(QRVBuffer &in, QRVDataSourceInput &source) {
  const std::optional<long> nbConjunctions = in.readIntegerAfter("record-filter-disjunctions");
  if (!nbConjunctions) return QRV_ERROR;
  // A count of zero or less leaves the source without a filter and is no error.
  if (*nbConjunctions <= 0) return 0;
  short rc = 0;
  auto filter = std::make_unique<QRVRecordFilter>(rc, *nbConjunctions, in, source);
  // A positive status still installs the filter; after a negative one it is destroyed here.
  if (rc >= 0) source.setRecordFilter(std::move(filter));
  return rc;
}

}  // namespace

short QRVDataCursorAux::createDataSourceInput(QRVBuffer &in, Source &source, QRV_CursorType type,
                                              const char *dataFile) {
  source.reset();
  const std::optional<QRVString> name = in.getLine();
  if (!name) return QRV_ERROR;
  const short rc = in.checkOptionalToken("output-parameter-file")
                       ? readFromParameterFile(in, *name, source, type, dataFile)
                       : createDataSourceInput2(in, *name, source, type, dataFile);
  if (rc < 0) return rc;
  if (readComputedFields(in, *source) < 0 || readRecordFilter(in, *source) < 0) return QRV_ERROR;
  // At this point rc is 0 or a positive status of the cursor, which the caller thus gets to see.
  return rc;
}

short QRVDataCursorAux::createDataSourceInput2(QRVBuffer &in, const QRVString &name, Source &source,
                                               QRV_CursorType type, const char *dataFile) {
  enum Kind : size_t { FLAT_FILE, PIPE, MATRIX, TABLE };
  // The order must match Kind, because the position of the word found selects the case: MATRIX
  // gives 2.
  constexpr const char *kinds[] = {"UQXFILE", "PIPE", "MATRIX", "HRX"};
  const std::optional<size_t> kind = in.checkToken("datatype") ? in.checkTokens(kinds) : std::nullopt;
  if (!kind) return QRV_ERROR;
  short rc = 0;
  switch (*kind) {
    case FLAT_FILE:
      source = std::make_unique<QRVFlatFileDataCursor>(rc, in, name, type, dataFile);
      break;
    case PIPE:
      source = std::make_unique<QRVPipeDataCursor>(rc, in, name);
      break;
    case MATRIX:
      source = std::make_unique<QRVMatrixDataCursor>(rc, in, name, type);
      break;
    case TABLE:
      source = std::make_unique<QRVHRXDataCursorCS>(rc, in, name, type);
      break;
  }
  return rc;
}
