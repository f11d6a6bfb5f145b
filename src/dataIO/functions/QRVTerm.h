// A term computes the value of a field from other fields of the same record. T is double or std::string. In a
// keyword text it is one of four; each argument has a line to itself (QRVArguments.h):
//
//   function sum 2         a function (QRVFunction.h), and this many arguments
//
//   value PRICES           a value mapping, which outlives the term, and an argument for each of its own
//   default-value 0          for arguments that it has no record for; may be left out
//
//   discr AGES             a discretization, and its one argument
//
//   rules                  nothing follows: only a caller can add rules
//
// A negative rc has been raised.
#pragma once

#include "QRVArguments.h"
#include "QRVFieldText.h"
#include "QRVFunction.h"
#include "QRVRecordFilter.h"

class QRVDDiscretization;
class QRVDValueMapping;

template <class T>
class QRV_EXPORT QRVTerm : public QRVComputation<T> {
public:
  // Reads the term of a field that will be computed of the input's fields. It is null after a failure.
  static short readTerm(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input,
                        std::unique_ptr<QRVTerm> &term);

  static constexpr QRV_FieldDataType DataType = std::is_same_v<T, double> ? QRV_REAL_DATA : QRV_TEXT_DATA;
  static const char *returnType() { return QRVExtendedFieldType(QRV_SINGLE, DataType).fieldTypeNames(); }
  static T invalidValue() { return {}; }

protected:
  QRVConstants ivConstants;
  std::vector<QRVField *> ivArguments;
};

template <class T>
class QRV_EXPORT QRVFunctionTerm : public QRVTerm<T> {
public:
  QRVFunctionTerm() = default;  // to be initialized
  QRVFunctionTerm(short &rc, QRVBuffer &in, const QRVDataInput &input) { rc = read(in, input); }
  short initialize(const QRVString &functionName, std::vector<QRVField *> arguments);

  bool eval(T &result, QRV_ComputationState state) override;
  bool isNonLocal() const override { return ivIsNonLocal; }

private:
  short read(QRVBuffer &in, const QRVDataInput &input);

  typename QRVFunction<T>::Body ivBody;
  bool ivIsNonLocal = false;
  std::any ivScratch;
};

template <class T>
class QRV_EXPORT QRVValueMappingTerm : public QRVTerm<T> {
public:
  QRVValueMappingTerm(short &rc, QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input) {
    rc = read(in, field, input);
  }
  bool setDefaultValue(std::string_view text);  // false, and there is none, for blanks and for what is no T

  bool eval(T &result, QRV_ComputationState state) override;

private:
  short read(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input);
  short readArgument(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input,
                     const QRVField &ofMapping);

  QRVDValueMapping *ivMapping = nullptr;
  std::optional<T> ivDefault;
};

// It has a copy of the intervals. An argument that is missing counts as the number that its field still
// holds.
template <class T>
class QRV_EXPORT QRVDiscrTerm : public QRVTerm<T> {
public:
  QRVDiscrTerm(short &rc, QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input) {
    rc = read(in, field, input);
  }

  bool eval(T &result, QRV_ComputationState state) override;

private:
  struct Interval {
    double boundary;  // the upper one
    bool isStrict;    // the boundary itself belongs to the next interval
    std::optional<T> value;
  };

  short read(QRVBuffer &in, const QRVFieldDeclaration &field, const QRVDataInput &input);
  short readIntervals(const QRVDDiscretization &discretization);

  std::vector<Interval> ivIntervals;  // ascending
  std::optional<T> ivValueAbove;      // all of them
};

// The first rule whose condition holds gives the value; without one it is missing.
template <class T>
class QRV_EXPORT QRVRulesTerm : public QRVTerm<T> {
public:
  using Body = std::function<bool(QRVArgumentList arguments, T &result, long width)>;

  explicit QRVRulesTerm(std::vector<QRVField *> arguments = {}) { this->ivArguments = std::move(arguments); }
  void addRule(QRVDisjunctiveNF condition, Body body) {
    ivRules.emplace_back(std::move(condition), std::move(body));
  }

  bool eval(T &result, QRV_ComputationState state) override;

private:
  std::vector<std::pair<QRVDisjunctiveNF, Body>> ivRules;
};
