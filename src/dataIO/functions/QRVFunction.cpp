/*
 * Keeps the functions that computed fields call in a registry for each result type, next to small
 * helpers for their bodies. An object checks its own declaration and enters itself under its name,
 * and its destructor takes it out. A lookup has the built-in functions declared before it
 * searches. The part for user functions only looks for a file, and refuses it when there is one.
 */
#include "QRVFunction.h"

#include <atomic>
#include <cctype>
#include <cstdlib>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVRegistry.h"
#include "QRVTrace.h"
#include "QRVUFile.h"

template <class T>
QRVFunction<T>::QRVFunction(short &rc, const QRVString &name, Body body, QRVSignature signature,
                            long nbArguments, bool isLocal)
    : ivName(name),
      ivBody(std::move(body)),
      ivSignature(std::move(signature)),
      ivNbArguments(nbArguments),
      ivIsLocal(isLocal) {
  rc = declare();
}

template <class T>
QRVFunction<T>::~QRVFunction() {
  // Also runs for an object whose declaration was refused, when another object may hold the same
  // name. That is why the object is handed over and not the name.
  QRVRegistry<QRVFunction>::remove(*this);
}

template <class T>
short QRVFunction<T>::declare() {
  if (ivName.isEmpty()) return qrvRefuse(msg::functionWithoutName);
  if (ivNbArguments < 0) return qrvRefuse(msg::declaredArgumentCountNegative, {ivName});
  if (ivSignature.empty()) return qrvRefuse(msg::functionWithoutSignature, {ivName});
  // Comes after the other checks, so a function that fails one of them never gets into the
  // registry.
  if (QRVRegistry<QRVFunction>::add(ivName, *this)) return 0;
  return qrvRefuse(msg::functionExists, {ivName});
}

template <class T>
const QRVFunction<T> *QRVFunction<T>::get(const QRVString &name) {
  functionDeclarations();
  return QRVRegistry<QRVFunction>::find(name);
}

template class QRVFunction<double>;
template class QRVFunction<std::string>;

// ---- For those who write a body ---------------------------------------------------------------------------

void qrvStrToUpper(std::string &text) {
  // Without the cast to unsigned char, a byte above 127 would be negative where char is signed,
  // and toupper is undefined for that.
  for (char &byte : text) byte = static_cast<char>(std::toupper(static_cast<unsigned char>(byte)));
}

void qrvStrToLower(std::string &text) {
  for (char &byte : text) byte = static_cast<char>(std::tolower(static_cast<unsigned char>(byte)));
}

bool qrvCompFieldDebug(long expectedCount, QRVArgumentList arguments) {
  return std::ssize(arguments) == expectedCount && std::ranges::count(arguments, nullptr) == 0;
}

// ---- Functions of the user --------------------------------------------------------------------------------

void qrvLookForUserFunctions() {
  static std::atomic_flag hasLooked;
  // test_and_set returns the former state, so one caller alone gets false and looks; threads that
  // come meanwhile go on without waiting for it.
  if (!hasLooked.test_and_set()) qrvUserDefinedFunctionDeclarations();
}

short qrvUserDefinedFunctionDeclarations() {
  const char *directory = std::getenv("QRV_BIN_DIR");
  const std::string path = QRVUFile::concatPathFileName(directory ? directory : "", "UserFunc.exe");
  if (!QRVUFile::exists(path)) return QRV_WARNING;
  return qrvUserDefinedFunctionDeclarationsExe(path.c_str(), "");
}

short qrvUserDefinedFunctionDeclarationsExe(const char *path, const char *arguments) {
  if (!path) return qrvRefuse(msg::noFunctionFilePath);
  if (!arguments) arguments = "";
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "load user-exe '" << path << "' '" << arguments << "'");
  return qrvRefuse(msg::functionFileNotUsable, {path, arguments, "-1", ""});
}
