// The constructors with which the mappings of dataIO read themselves from a keyword text. They stand here because
// each text begins with a data source of any kind. Behind it they name their fields, each at the end of a line:
//
//   value mapping          argument-fields 2, two names, value-field NAME
//   name mapping           argument-field NAME, description-field NAME
//   taxonomy path          taxonomy-path-fields 2, and twice the number of a level and a name
//   discretization         boundary-field NAME, interval-flag-field NAME, value-field NAME
#include "QRVDDiscretization.h"
#include "QRVDMessages.h"
#include "QRVDNameMapping.h"
#include "QRVDTaxonomyPath.h"
#include "QRVDValueMapping.h"
#include "QRVDataCursorAux.h"
#include "QRVMessages.h"

namespace {

// A kind of field: how it is found, and what is raised when it is not.
template <class Field>
struct Kind {
  Field *(QRVDataInput::*find)(const QRVString &) const;
  msg::Number message;
};
constexpr Kind<QRVField> Any = {.find = &QRVDataInput::findField, .message = msg::noFieldInDataSource};
constexpr Kind<QRVField> Discrete = {.find = &QRVDataInput::findDiscrField,
                                     .message = msg::noDiscreteFieldInDataSource};
constexpr Kind<QRVNumericField> Numeric = {.find = &QRVDataInput::findNumField,
                                           .message = msg::noNumericFieldInDataSource};
constexpr Kind<QRVCategoricalField> Categorical = {.find = &QRVDataInput::findDiscrNonNumField,
                                                   .message = msg::noCategoricalFieldInDataSource};

// Reads a data source and what follows it. After the first failure, which has been raised, it reads no more, and
// all fields are null and all numbers 0.
class Section {
public:
  Section(QRVBuffer &in, QRVDataCursorAux::Source &source)
      : ivIn(in),
        ivIsGood(QRVDataCursorAux::createDataSourceInput(in, source) >= 0),
        ivSource(source.get()) {}

  bool isGood() const { return ivIsGood; }
  short status() const { return ivIsGood ? 0 : QRV_ERROR; }

  Section &after(const char *keyword) {
    ivIsGood = ivIsGood && ivIn.checkToken(keyword);
    return *this;
  }

  long number() {
    const std::optional<long> found = ivIsGood ? ivIn.readInteger() : std::nullopt;
    ivIsGood = found.has_value();
    return found.value_or(0);
  }

  template <class Field>
  Field *field(const Kind<Field> &kind) {
    if (!ivIsGood) return nullptr;
    const QRVString name = ivIn.getLine().value_or("");
    Field *found = (ivSource->*kind.find)(name);
    ivIsGood = found != nullptr;
    if (!found) qrvRefuse(kind.message, {ivSource->getName(), name});
    return found;
  }

private:
  QRVBuffer &ivIn;
  bool ivIsGood;
  const QRVDataInput *ivSource;
};

}  // namespace

QRVDValueMapping::QRVDValueMapping(short &rc, QRVBuffer &in) {
  Section section(in, ivSource);
  for (long left = section.after("argument-fields").number(); left > 0 && section.isGood(); --left)
    ivArgumentFields.push_back(section.field(Any));
  ivValueField = section.after("value-field").field(Any);
  rc = section.status();
  if (rc >= 0) declare();
}

QRVDNameMapping::QRVDNameMapping(short &rc, QRVBuffer &in) {
  Section section(in, ivSource);
  ivValueField = section.after("argument-field").field(Discrete);
  ivDescriptionField = section.after("description-field").field(Categorical);
  rc = section.status();
}

QRVDTaxonomyPath::QRVDTaxonomyPath(short &rc, QRVBuffer &in) : ivIsRecursive(true) {
  Section section(in, ivSource);
  for (long left = section.after("taxonomy-path-fields").number(); left > 0 && section.isGood(); --left) {
    const long number = section.number();
    if (const QRVCategoricalField *field = section.field(Categorical)) ivLevels.push_back({field, number});
  }
  rc = section.status();
}

QRVDDiscretization::QRVDDiscretization(short &rc, QRVBuffer &in) {
  Section section(in, ivSource);
  ivBoundaryField = section.after("boundary-field").field(Numeric);
  ivIntervalFlagField = section.after("interval-flag-field").field(Categorical);
  ivValueField = section.after("value-field").field(Any);
  rc = section.isGood() ? declare() : section.status();
}
