// The functions that computed fields call by name. T, the type of the result, is double or std::string; each has
// its own names. QRVBuiltInFunctions.cpp holds those that are always there.
#pragma once

#include <any>
#include <functional>
#include <string>

#include "QRVExtendedFieldType.h"

template <class T>
class QRV_EXPORT QRVFunction {
public:
  // Is told of every state of the data source, and returns whether the result is valid. At the open it sets the
  // width of its results. The scratch is its own, from one call of the same term to the next.
  using Body = std::function<bool(QRVArgumentList arguments, QRV_ComputationState state, T &result,
                                  long &width, std::any &scratch)>;

  // Declares the function for as long as this object lives. One that is not local depends on earlier records too.
  // With a negative rc it is not declared, which has been raised.
  QRVFunction(short &rc, const QRVString &name, Body body, QRVSignature signature, long nbArguments,
              bool isLocal);
  QRVFunction(const QRVFunction &) = delete;
  QRVFunction &operator=(const QRVFunction &) = delete;
  ~QRVFunction();

  static const QRVFunction *get(const QRVString &name);  // null: none
  static void functionDeclarations();                    // of the built-in ones, once

  const Body &getBody() const { return ivBody; }
  bool isLocal() const { return ivIsLocal; }
  short checkArguments(QRVArgumentList arguments) const {
    return QRVExtendedFieldType::checkSignature(ivName, arguments, ivSignature, ivNbArguments);
  }

private:
  short declare();

  QRVString ivName;
  Body ivBody;
  QRVSignature ivSignature;
  long ivNbArguments;
  bool ivIsLocal;
};

template <>
void QRVFunction<double>::functionDeclarations();
template <>
void QRVFunction<std::string>::functionDeclarations();

// ---- For those who write a body ---------------------------------------------------------------------------
QRV_EXPORT void qrvStrToUpper(std::string &text);  // byte by byte
QRV_EXPORT void qrvStrToLower(std::string &text);
// Whether there are this many arguments, and none is null.
QRV_EXPORT bool qrvCompFieldDebug(long expectedCount, QRVArgumentList arguments);
inline bool qrvCompFieldDebugNonIE(QRV_ComputationState state) {
  return state != QRV_COMPUTE_OPEN && state != QRV_COMPUTE_RECORD;
}

// ---- Functions of the user --------------------------------------------------------------------------------
// They would stand in the file UserFunc.exe in the directory QRV_BIN_DIR. It is never read or run: whoever has one
// is told so, once in a process, by the first look for a function.
QRV_EXPORT void qrvLookForUserFunctions();
QRV_EXPORT short qrvUserDefinedFunctionDeclarations();  // 1 without the file, else -2
QRV_EXPORT short qrvUserDefinedFunctionDeclarationsExe(const char *path, const char *arguments);  // always -2
