// The frame around every method of the mining types. A method is one line: the name by which the server calls it and
// the operation that it calls on its value, SELF. The C++ types of the operation say everything else.
//
//   using Self = QRVDMMiningData;
//   QRV_METHOD(udf_setFldAlias, setFldAlias);
//   QRV_METHOD(udf_getWhereClause, getWhereClause, .room = 32672);
//
// What a const operation returns is the answer of the method; an empty std::optional is NULL. Any other operation
// changes the value and returns a status, and the method returns the changed value.
//
// A NULL argument reaches the operation only as an empty std::optional. For an argument of any other type the method
// ends without a look at the value: one that changes it returns it as it came, one that answers returns NULL.
//
//   QRVString                       VARCHAR
//   int32_t, int16_t, double        INTEGER, SMALLINT, DOUBLE
//   QRVDMXml                        another mining value
//   QRVParameterName<"A", "B">      VARCHAR that has to be one of the names
//
// Where a method needs more than an operation of the value's class, Self is a class of its own, derived from it.
#pragma once

#include <algorithm>
#include <span>
#include <tuple>
#include <type_traits>

#include "QRVDMValue.h"
#include "QRVMessages.h"
#include "QRVServerCall.h"
#include "QRVTrace.h"

// The lines that a method traces: what stands between its name and the value, at each moment of a call. People search
// for these lines. A step that is left out after a failure traces the status of that failure.
struct QRVMethodTrace {
  const char *input = nullptr;      // SELF
  const char *parsed = nullptr;     // the status of the parse
  const char *changed = nullptr;    // the status of an operation that changes the value
  const char *counted = nullptr;    // the status of an operation that counts, with its count
  const char *output = nullptr;     // the result
  const char *nullInput = nullptr;  // the result, if any, for a NULL that the operation doesn't take
};

// What the types of an operation can't say.
struct QRVMethodRules {
  // What the method returns for a NULL argument that the operation doesn't take. USUAL: see the top of this file.
  enum ForNull { USUAL, RETURNS_NULL, RETURNS_ONE };

  uint32_t room = 128;       // bytes for a VARCHAR answer, its NUL included
  bool ignoresSelf = false;  // a definition: it begins with an empty value
  ForNull forNull = USUAL;
  QRVMethodTrace trace = {};
};

// A text as an argument of a template.
template <size_t size>
struct QRVTextArgument {
  char text[size];
  constexpr QRVTextArgument(const char (&literal)[size]) { std::copy_n(literal, size, text); }
};

template <QRVTextArgument... names>
struct QRVParameterName {
  static constexpr size_t count = sizeof...(names);
  QRVString given;

  template <QRVTextArgument name>
  bool is() const {
    static_assert(((std::string_view(names.text) == name.text) || ...));
    return given == name.text;
  }
  bool isKnown() const { return ((given == names.text) || ...); }
};

// ---- The call ------------------------------------------------------------------------------------------------

// The last pointers that the server passes, the same for every method.
struct QRVClosingPointers {
  static constexpr size_t count = 5;
  explicit QRVClosingPointers(std::span<void *const> allPointers);

  char *sqlState;
  const char *name;  // of the method
  char *message;
  const void *databaseInformation;

  QRVStpAnswer answer() const;
};

// One call of a method, as the server passes it. Every argument is a pointer, in this order: SELF, the inputs and the
// result; a null indicator for each, or two for a mining value; the QRVClosingPointers.
class QRVMethodCall {
public:
  struct Shape {
    size_t arguments;         // SELF, the inputs and the result
    size_t resultIndicators;  // 1 or 2
  };
  // Does the work of a method. No exception leaves it.
  static void run(const char *method, std::span<void *const> pointers, Shape shape,
                  void (*work)(QRVMethodCall &));

  // The next argument; nothing for NULL.
  template <class Type>
  std::optional<Type> take() {
    const bool isNull = isNextNull();
    const void *argument = *ivArgument++;
    Type value{};
    if constexpr (std::is_same_v<Type, QRVDMXml>) {
      value = takeXml(argument, isNull);
    } else if (!isNull) {
      read(argument, value);
    }
    return isNull ? std::nullopt : std::optional(std::move(value));
  }

  // Refuses a parameter name that the method doesn't know.
  template <class Type>
  bool accepts(const std::optional<Type> &input) const {
    if constexpr (requires { input->isKnown(); }) {
      if (!input->isKnown()) {
        fail(msg::unknownParameterName, {input->given});
        return false;
      }
    }
    return true;
  }

  // Whether a step on the value, which has returned rc, has succeeded. The server is told of an error or a warning.
  bool succeeded(const QRVDMBase &value, short rc) const;

  // A line of QRVMethodTrace, if the method has it.
  void trace(const char *text, const auto &value) const {
    if (text) QRVTRACE(QRV_MODELING, QRVTRC_ALL, ivMethod << text << value);
  }
  void traceCount(const char *text, short rc, int32_t count) const {
    QRVTRACE(QRV_MODELING, QRVTRC_ALL, ivMethod << text << rc << ", num=" << count);
  }

  // The result, with its line for the trace. Without this it is NULL. Only a text needs its room, in bytes.
  void give(const QRVDMXml &value, const char *traceText, uint32_t = 0) const;
  void give(const QRVString &text, const char *traceText, uint32_t room) const;
  template <class Number>
  void give(Number number, const char *traceText, uint32_t = 0) const {
    *static_cast<Number *>(ivResult) = number;
    setResultIndicators(0);
    trace(traceText, number);
  }

  const QRVString &name() const { return ivName; }
  const QRVString &codePage() const { return ivCodePage; }

private:
  QRVMethodCall(const char *method, std::span<void *const> pointers, Shape shape);

  static void read(const void *argument, QRVString &text) { text = static_cast<const char *>(argument); }
  static void read(const void *argument, int32_t &number) {
    number = *static_cast<const int32_t *>(argument);
  }
  static void read(const void *argument, double &number) { number = *static_cast<const double *>(argument); }
  template <QRVTextArgument... names>
  static void read(const void *argument, QRVParameterName<names...> &name) {
    read(argument, name.given);
  }
  QRVDMXml takeXml(const void *argument, bool isNull);
  bool isNextNull() { return *static_cast<const int16_t *>(*ivIndicator++) < 0; }

  void setResultIndicators(int16_t value) const;
  // Raises an error of the call itself, for which there is no value, and tells the server.
  void fail(msg::Number number, const QRVInserts &inserts) const;

  const char *ivMethod;
  void *const *ivArgument;
  void *const *ivIndicator;
  void *ivResult;
  std::span<void *const> ivResultIndicators;
  QRVStpAnswer ivAnswer;
  QRVString ivName, ivCodePage;
};

// ---- The method ----------------------------------------------------------------------------------------------

template <class Type>
struct QRVArgumentOf {
  using Plain = Type;
  static constexpr bool takesNull = false;
};
template <class Type>
struct QRVArgumentOf<std::optional<Type>> {
  using Plain = Type;
  static constexpr bool takesNull = true;
};
template <class Type>
constexpr size_t qrvIndicatorsOf = std::is_same_v<typename QRVArgumentOf<Type>::Plain, QRVDMXml> ? 2 : 1;

template <class Self, auto operation, const QRVMethodRules &rules, class Types = decltype(operation),
          bool changesValue = true>
class QRVTypeMethod;

template <class Self, auto operation, const QRVMethodRules &rules, class Result, class Class, class... Inputs>
class QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...) const>
    : public QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...), false> {};

template <class Self, auto operation, const QRVMethodRules &rules, bool changesValue, class Result,
          class Class, class... Inputs>
class QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...), changesValue> {
  static_assert(!changesValue || std::is_same_v<Result, short>, "An operation that answers is const.");
  static constexpr QRVMethodCall::Shape shape = {2 + sizeof...(Inputs),
                                                 changesValue ? 2 : qrvIndicatorsOf<Result>};
  // Of SELF and the inputs.
  static constexpr size_t givenIndicators =
      (qrvIndicatorsOf<QRVDMXml> + ... + qrvIndicatorsOf<std::decay_t<Inputs>>);
  static constexpr size_t pointers =
      shape.arguments + givenIndicators + shape.resultIndicators + QRVClosingPointers::count;

  template <size_t>
  using Pointer = void *;
  template <size_t... i>
  static auto entryPoint(std::index_sequence<i...>) -> void (*)(Pointer<i>...);

public:
  // A function that takes all the pointers.
  using EntryPoint = std::remove_pointer_t<decltype(entryPoint(std::make_index_sequence<pointers>()))>;

  static void run(const char *method, std::span<void *const, pointers> list) {
    QRVMethodCall::run(method, list, shape, work);
  }

private:
  static void work(QRVMethodCall &call) {
    const QRVString self = call.take<QRVDMXml>().value_or(QRVDMXml()).text;
    // The braces of the tuple take the arguments in their order; a function's parentheses need not.
    std::apply([&](const auto &...inputs) { answer(call, self, inputs...); },
               std::tuple<std::optional<typename QRVArgumentOf<std::decay_t<Inputs>>::Plain>...>{
                   call.take<typename QRVArgumentOf<std::decay_t<Inputs>>::Plain>()...});
  }

  static void answer(QRVMethodCall &call, const QRVString &self, const auto &...inputs) {
    if (((!inputs && !QRVArgumentOf<std::decay_t<Inputs>>::takesNull) || ...)) return answerNull(call, self);
    if (!(call.accepts(inputs) && ...)) return;

    call.trace(rules.trace.input, self);
    short rc = 0;
    Self value(rc, QRV_CALL_SQL, call.name(), QRVString::getDefaultLocale(), call.codePage(),
               rules.ignoresSelf ? QRVString() : self);
    if (rc >= 0 && !rules.ignoresSelf) rc = value.parse();
    call.trace(rules.trace.parsed, rc);
    if constexpr (changesValue) {
      change(call, value, rc, inputs...);
    } else {
      ask(call, value, rc, inputs...);
    }
  }

  // rc of both: the status of the parse.
  static void change(QRVMethodCall &call, Self &value, short rc, const auto &...inputs) {
    if (call.succeeded(value, rc)) rc = (value.*operation)(inputFor<Inputs>(inputs)...);
    call.trace(rules.trace.changed, rc);
    if (!call.succeeded(value, rc)) return;  // a warning is told now: buildXml clears it
    const std::optional<QRVDMXml> changed = value.buildXml();
    if (call.succeeded(value, value.getStatus())) call.give(*changed, rules.trace.output);
  }

  static void ask(QRVMethodCall &call, const Self &value, short rc, const auto &...inputs) {
    std::optional<typename QRVArgumentOf<Result>::Plain> result;
    if (call.succeeded(value, rc)) {
      result = (value.*operation)(inputFor<Inputs>(inputs)...);
      rc = value.getStatus();
    }
    if constexpr (rules.trace.counted != nullptr)
      call.traceCount(rules.trace.counted, rc, result.value_or(0));
    if (call.succeeded(value, rc) && result) call.give(*result, rules.trace.output, rules.room);
  }

  static void answerNull(QRVMethodCall &call, const QRVString &self) {
    if constexpr (rules.forNull == QRVMethodRules::RETURNS_ONE) {
      call.give(typename QRVArgumentOf<Result>::Plain(1), rules.trace.nullInput);
    } else if constexpr (changesValue && rules.forNull == QRVMethodRules::USUAL) {
      call.give(QRVDMXml{self}, rules.trace.nullInput);
    } else {
      call.trace(rules.trace.nullInput, "");
    }
  }

  // An argument as the operation takes it: with its std::optional, or the value in it.
  template <class Input, class Given>
  static decltype(auto) inputFor(const std::optional<Given> &input) {
    if constexpr (QRVArgumentOf<std::decay_t<Input>>::takesNull) {
      return (input);
    } else {
      return (*input);
    }
  }
};

// How many pointers a method gets follows from its types. C++ has one kind of plain function whose parameters can come
// from a type: the friend that a class template defines. The compiler leaves it out when nothing uses it, and the
// server's use is invisible: therefore the pointer to it at the end.
#define QRV_METHOD(name, operation, ...)                                                   \
  constexpr QRVMethodRules name##_rules{__VA_ARGS__};                                      \
  using name##_method = QRVTypeMethod<Self, &Self::operation, name##_rules>;               \
  extern "C" QRV_EXPORT name##_method::EntryPoint name;                                    \
  template <class>                                                                         \
  struct name##_body;                                                                      \
  template <class... Pointer>                                                              \
  struct name##_body<void(Pointer...)> {                                                   \
    friend void name(Pointer... pointers) {                                                \
      name##_method::run(#name, std::array<void *const, sizeof...(Pointer)>{pointers...}); \
    }                                                                                      \
  };                                                                                       \
  template struct name##_body<name##_method::EntryPoint>;                                  \
  [[gnu::used]] static constexpr auto name##_isExported = &name
