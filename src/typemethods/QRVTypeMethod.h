// The frame around every method of the mining types. A method is one line: the name by which the server calls it and
// the operation that it calls on its value, SELF. The C++ types of the operation say everything else.
//
//   using Self = QRVDMMiningData;
//   QRV_METHOD(udf_setFldAlias, setFldAlias);
//   QRV_METHOD(udf_getWhereClause, getWhereClause, .room = 32672);
//
// An operation that returns a status changes the value, and the method returns the changed value. What any other
// operation returns is the answer of the method; an empty std::optional is NULL.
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
#include "QRVServerCall.h"
#include "QRVTrace.h"

// What the types of an operation can't say.
struct QRVMethodRules {
  enum NullKey { USUAL, RETURNS_NULL, RETURNS_ONE };

  uint32_t room = 128;       // bytes for a VARCHAR answer, its NUL included
  bool ignoresSelf = false;  // a definition: it begins with an empty value
  NullKey nullKey = USUAL;   // what the method does about a NULL argument that the operation doesn't take
};

template <size_t size>
struct QRVLiteral {
  char text[size];
  constexpr QRVLiteral(const char (&literal)[size]) { std::copy_n(literal, size, text); }
};

template <QRVLiteral... names>
struct QRVParameterName {
  QRVString given;

  template <QRVLiteral name>
  bool is() const {
    static_assert(((std::string_view(names.text) == name.text) || ...));
    return given == name.text;
  }
  bool isKnown() const { return ((given == names.text) || ...); }
};

// ---- The call ------------------------------------------------------------------------------------------------

// One call of a method, as the server passes it. Every argument is a pointer, in this order: SELF, the inputs and the
// result; a null indicator for each, or two for a mining value; SQLSTATE, the names of the method, the message, and
// what is to know of the database.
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
      if (!input->isKnown()) return refuse(5001, {input->given}), false;
    }
    return true;
  }

  // Tells the server about a status other than 0. False for an error.
  bool passes(const QRVDMBase &value, short rc) const;

  // A few methods trace what they do.
  enum Moment { INPUT, PARSED, DONE, OUTPUT, UNCHANGED };
  template <class... Values>
  void trace(Moment moment, const Values &...values) const {
    const char *text = traceText(moment);
    if (!text) return;
    std::ostringstream line;
    (line << ivMethod << text << ... << values);
    QRVTrace::write(line.str(), QRV_MODELING, QRVTRC_ALL);
  }

  // The result. Without this it is NULL.
  void give(const QRVDMXml &value, uint32_t = 0, Moment moment = OUTPUT) const;
  void give(const QRVString &text, uint32_t room) const;
  template <class Number>
  void give(Number number, uint32_t = 0) const {
    *static_cast<Number *>(ivResult) = number;
    setResultIndicators(0);
    trace(OUTPUT, number);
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
  template <QRVLiteral... names>
  static void read(const void *argument, QRVParameterName<names...> &name) {
    read(argument, name.given);
  }
  QRVDMXml takeXml(const void *argument, bool isNull);
  bool isNextNull() { return *static_cast<const int16_t *>(*ivIndicator++) < 0; }
  static QRVStpAnswer answerOf(std::span<void *const> pointers);

  void setResultIndicators(int16_t value) const;
  void refuse(int32_t number, const QRVInserts &inserts) const;
  const char *traceText(Moment moment) const;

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

template <class Self, auto operation, QRVMethodRules rules, class Types = decltype(operation)>
class QRVTypeMethod;

template <class Self, auto operation, QRVMethodRules rules, class Result, class Class, class... Inputs>
class QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...) const>
    : public QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...)> {};

template <class Self, auto operation, QRVMethodRules rules, class Result, class Class, class... Inputs>
class QRVTypeMethod<Self, operation, rules, Result (Class::*)(Inputs...)> {
  static constexpr bool changesValue = std::is_same_v<Result, short>;
  static constexpr QRVMethodCall::Shape shape = {2 + sizeof...(Inputs),
                                                 changesValue ? 2 : qrvIndicatorsOf<Result>};
  // SELF has two indicators, and five pointers close every list.
  static constexpr size_t inputIndicators = (0 + ... + qrvIndicatorsOf<std::decay_t<Inputs>>);
  static constexpr size_t pointers = shape.arguments + 2 + inputIndicators + shape.resultIndicators + 5;

  template <size_t... i>
  static auto entryPoint(std::index_sequence<i...>) -> void (*)(decltype((void)i, static_cast<void *>(0))...);

public:
  // A function that takes all the pointers.
  using EntryPoint = std::remove_pointer_t<decltype(entryPoint(std::make_index_sequence<pointers>()))>;

  static void run(const char *method, std::span<void *const, pointers> list) {
    QRVMethodCall::run(method, list, shape, work);
  }

private:
  static void work(QRVMethodCall &call) {
    const QRVString self = call.take<QRVDMXml>().value_or(QRVDMXml()).text;
    std::apply([&](const auto &...inputs) { answer(call, self, inputs...); },
               std::tuple<std::optional<typename QRVArgumentOf<std::decay_t<Inputs>>::Plain>...>{
                   call.take<typename QRVArgumentOf<std::decay_t<Inputs>>::Plain>()...});
  }

  static void answer(QRVMethodCall &call, const QRVString &self, const auto &...inputs) {
    if (((!inputs && !QRVArgumentOf<std::decay_t<Inputs>>::takesNull) || ...)) return answerNull(call, self);
    if (!(call.accepts(inputs) && ...)) return;

    call.trace(QRVMethodCall::INPUT, self);
    short rc = 0;
    Self value(rc, QRV_CALL_SQL, call.name(), QRVString::getDefaultLocale(), call.codePage(),
               rules.ignoresSelf ? QRVString() : self);
    if (rc >= 0 && !rules.ignoresSelf) rc = value.parse();
    call.trace(QRVMethodCall::PARSED, rc);

    if constexpr (changesValue) {
      if (rc >= 0) rc = (value.*operation)(pass<Inputs>(inputs)...);
      call.trace(QRVMethodCall::DONE, rc);
      std::optional<QRVDMXml> changed;
      if (rc >= 0) changed = value.buildXml();
      if (!changed) rc = QRV_ERROR;
      if (call.passes(value, rc)) call.give(*changed);
    } else {
      std::optional<typename QRVArgumentOf<Result>::Plain> result;
      if (rc >= 0) {
        result = (value.*operation)(pass<Inputs>(inputs)...);
        rc = value.getStatus();
      }
      if constexpr (std::is_same_v<Result, int32_t>)  // udf_getNOColumns traces it
        call.trace(QRVMethodCall::DONE, rc, ", num=", result.value_or(0));
      if (call.passes(value, rc) && result) call.give(*result, rules.room);
    }
  }

  static void answerNull(QRVMethodCall &call, const QRVString &self) {
    if constexpr (rules.nullKey == QRVMethodRules::RETURNS_ONE) {
      call.give(typename QRVArgumentOf<Result>::Plain(1));
    } else if constexpr (changesValue && rules.nullKey == QRVMethodRules::USUAL) {
      call.give(QRVDMXml{self}, 0, QRVMethodCall::UNCHANGED);
    } else {
      call.trace(QRVMethodCall::UNCHANGED);
    }
  }

  template <class Input, class Given>
  static decltype(auto) pass(const std::optional<Given> &input) {
    if constexpr (QRVArgumentOf<std::decay_t<Input>>::takesNull) {
      return (input);
    } else {
      return (*input);
    }
  }
};

// How many pointers a method gets follows from its types. C++ has one kind of plain function whose parameters can come
// from a type: the friend that a class template defines.
#define QRV_METHOD(name, operation, ...)                                                    \
  using name##_method = QRVTypeMethod<Self, &Self::operation, QRVMethodRules{__VA_ARGS__}>; \
  extern "C" QRV_EXPORT name##_method::EntryPoint name;                                     \
  template <class>                                                                          \
  struct name##_body;                                                                       \
  template <class... Pointer>                                                               \
  struct name##_body<void(Pointer...)> {                                                    \
    friend void name(Pointer... pointers) {                                                 \
      name##_method::run(#name, std::array<void *const, sizeof...(Pointer)>{pointers...});  \
    }                                                                                       \
  };                                                                                        \
  template struct name##_body<name##_method::EntryPoint>;                                   \
  [[gnu::used]] static constexpr auto name##_isExported = &name
