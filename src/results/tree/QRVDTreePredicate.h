// The split of a node in another maker's tree: any PMML predicate. For a record it is true or false, or
// unknown when the record lacks a value that it needs.
//
// The element is translated once into a flat list of terms, each compound one before its operands:
//
//   and(AGE < 30, or(JOB = clerk, False))       and  AGE < 30  or  JOB = clerk  False
//
// So a record costs no conversion and no allocation, and no nesting is too deep. A comparison that cannot be
// made raises its error whenever a record comes to it, and counts as true. Extensions are passed over, and elements
// that are no predicates are false.
#pragma once

#include <span>

#include "DOM_Node.h"
#include "QRVComponent.h"
#include "QRVString.h"

class QRVDOMDocument;
class QRVDTreeClassifier;

// The version is 1 for PMML 1.1, and 2 for all later ones.
inline std::u16string_view simplePredicateName(int version) {
  return version == 1 ? u"Predicate" : u"SimplePredicate";
}
// The category that a simple predicate names, without the blanks at its end: a record has lost its own.
JString categoryOfPredicate(const DOM_Element &predicate, const QRVDOMDocument &document);

enum class QRVRelation : uint8_t {
  EQUAL,
  NOT_EQUAL,
  LESS_THAN,
  LESS_OR_EQUAL,
  GREATER_THAN,
  GREATER_OR_EQUAL,
  UNKNOWN
};
QRV_EXPORT QRVRelation relMapping(std::u16string_view operatorWord);

enum class QRVTruth : uint8_t { NO, YES, UNKNOWN };

class QRV_EXPORT QRVDTreePredicate {
public:
  // The model has its features and their categories. Neither it nor the document is needed afterwards.
  QRVDTreePredicate(const DOM_Element &element, const QRVDTreeClassifier &model,
                    const QRVDOMDocument &document);

  // False when one of the predicates is of a kind that is not known: SimpleSetPredicate, or the simple one of the
  // other version. It would be false for every record.
  bool isReadable() const;

  // Both lists go by the position of a feature. One thread at a time.
  QRVTruth evaluatePREDICATES(std::span<const float> record, std::span<const char> known) const;

private:
  enum Kind : uint8_t { CONSTANT, UNREADABLE, COMPARISON, FAULT, AND, OR, XOR, FIRST_KNOWN };
  // Kept small: a large tree does not fit into the cache of the processor, which then waits for each line.
  struct Term {
    Kind kind = CONSTANT;
    QRVTruth start = QRVTruth::NO;          // of a constant, or of a compound term without operands
    mutable QRVTruth soFar = QRVTruth::NO;  // what the operands have given
    QRVRelation relation = QRVRelation::UNKNOWN;
    int feature = -1;  // of a comparison or a fault; -1: no input of the model
    double value = 0;  // a number, or the id of a category
    // The places of the compound term that it belongs to, and of the first term behind its operands.
    uint32_t parent = 0, end = 0;
    uint32_t fault = 0;

    bool takeOperand(QRVTruth operand) const;  // true when the other operands do not matter any more
  };
  struct Fault {
    msg::Number message;
    QRVString field, word;
  };

  Term translate(const DOM_Element &element, const QRVDTreeClassifier &model, const QRVDOMDocument &document);
  Term translateSimple(const DOM_Element &element, const QRVDTreeClassifier &model,
                       const QRVDOMDocument &document);
  QRVTruth evaluatePredicate(const Term &term, std::span<const float> record,
                             std::span<const char> known) const;

  std::vector<Term> ivTerms;
  std::vector<Fault> ivFaults;
};
