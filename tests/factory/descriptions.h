// Data sources as keyword texts.
#pragma once

#include "QRVDataCursorAux.h"
#include "dataIO/texts.h"

inline const std::string plain = "computed-fields 0 record-filter-disjunctions 0;";

// The section of a matrix. Each field is "NAME;TYPE", and reads the next column.
inline std::string matrix(const std::vector<std::string> &fields, const std::vector<std::string> &rows) {
  std::ostringstream text;
  text << "datatype MATRIX " << rows.size() << ' ' << fields.size() << " 0;";
  for (const std::string &row : rows) text << row << ';';
  text << "datafields " << fields.size() << ';';
  for (size_t i = 0; i < fields.size(); ++i) text << fields[i] << " single " << i + 1 << ';';
  return text.str();
}

// The records of the source, or "refused".
inline std::string recordsOf(QRVBuffer &in) {
  QRVDataCursorAux::Source source;
  return QRVDataCursorAux::createDataSourceInput(in, source) < 0 ? "refused" : pass(*source);
}

inline std::string recordsOf(const std::string &description) {
  Text text(description);
  return recordsOf(text);
}
