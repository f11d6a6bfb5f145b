// Writes a list as a PMML Array element: each value after a blank, texts in double quotes.
//
//   <Array n="3" type="real"> 1 2.5 4</Array>
//   <Array n="2" type="string"> "red" "a \"quoted\" red"</Array>
#pragma once

#include <algorithm>
#include <concepts>
#include <type_traits>

#include "QRVArray.h"
#include "QRVSeverity.h"
#include "QRVString.h"
#include "QRVUXMLostream.h"

// Readers take a quote behind a backslash as part of the text. So quotes inside get one, and a backslash at the end is
// kept away from the closing quote by a blank, without which the whole list could not be read.
inline QRVString qrvQuoted(QRVString text) {
  text.replaceAll("\"", "\\\"");
  if (text.view().ends_with('\\')) text += " ";
  return "\"" + text + "\"";
}

// The type of the values, as the attribute "type" names it.
template <class T>
constexpr const char *qrvArrayType() {
  if (std::is_integral_v<T>) return "int";
  return std::is_floating_point_v<T> ? "real" : "string";
}

// Writes the values that a function gives for 0 to n - 1.
template <std::invocable<long> ValueAt>
void qrvWriteArrayXML(QRVUXMLostream &out, long n, ValueAt valueAt) {
  using T = std::remove_cvref_t<std::invoke_result_t<ValueAt, long>>;
  out.startElem("Array");
  out.writeAttr("n", n);
  out.writeAttr("type", qrvArrayType<T>());
  for (long i = 0; i < n; ++i) {
    out.writePCDATA(" ");
    if constexpr (std::is_arithmetic_v<T>) {
      out.writePCDATA(valueAt(i));
    } else {
      out.writePCDATA(qrvQuoted(valueAt(i)).view());
    }
  }
  out.endElem("Array");
}

// Writes at least n values: those beyond the end of the list are its init value. -2 when there is no list.
template <class T>
int qrvWriteArrayXML(QRVUXMLostream &out, const QRVArray<T> *values, long n = -1) {
  if (!values) return QRV_ERROR;
  qrvWriteArrayXML(out, std::max(n, values->numberOfElements()), [values](long i) { return (*values)[i]; });
  return 0;
}
