/*
 * Translates the predicate element of a tree node once into a flat list of terms and evaluates
 * that list for each record with three truth values: yes, no and unknown. A compound term stands
 * before its operands, and each term knows its parent and the place behind its last descendant, so
 * evaluation moves only forward and can jump over operands that no longer matter. Simple
 * predicates that cannot be applied become faults, which are reported when an evaluation reaches
 * them. Ask isReadable first, since an unreadable term just evaluates to no.
 */
#include "QRVDTreePredicate.h"

#include <algorithm>

#include "QRVDReadXML.h"
#include "QRVDTreeClassifier.h"
#include "QRVDTreeDOM.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVNumber.h"

using enum QRVTruth;

namespace {

bool holds(double value, QRVRelation relation, double other) {
  switch (relation) {
    case QRVRelation::EQUAL:
      return value == other;
    case QRVRelation::NOT_EQUAL:
      return value != other;
    case QRVRelation::LESS_THAN:
      return value < other;
    case QRVRelation::LESS_OR_EQUAL:
      return value <= other;
    case QRVRelation::GREATER_THAN:
      return value > other;
    // Stands for GREATER_OR_EQUAL. UNKNOWN does not get here, since translateSimple makes a fault
    // of it.
    default:
      return value >= other;
  }
}

// A limit as a record would have that number, or none would equal it. One that no record can have stays as it is,
// and so does one that would become 0.
double limitFor(double number) {
  // Records hold floats. 0.1 as a float is about 0.1000000015, so a limit left as the double 0.1
  // would never equal it.
  const float inRecord = QRVDTreeFeature::inRecord(number);
  return inRecord != 0 && QRVNumericField::canHold(number) ? inRecord : number;
}

}  // namespace

QRVRelation relMapping(std::u16string_view operatorWord) {
  // In the order of the relations. For any other word, the place behind the last one is UNKNOWN.
  constexpr std::u16string_view words[] = {u"equal",       u"notEqual",    u"lessThan",
                                           u"lessOrEqual", u"greaterThan", u"greaterOrEqual"};
  // The place found is cast to the relation: lessThan gives 2, a word that is not listed gives 6.
  return static_cast<QRVRelation>(std::ranges::find(words, operatorWord) - words);
}

JString categoryOfPredicate(const DOM_Element &predicate, const QRVDOMDocument &document) {
  // Categories are compared byte by byte, so blanks at the end would prevent a match. Leading
  // blanks stay.
  return JString(qrvRemoveTrailingBlanks(getAttributeText(predicate, u"value", document).view()));
}

// ---- Translation ------------------------------------------------------------------------------------------

QRVDTreePredicate::QRVDTreePredicate(const DOM_Element &element, const QRVDTreeClassifier &model,
                                     const QRVDOMDocument &document) {
  // The elements that are still to come, with the places of their parents. The next one is last.
  std::vector<std::pair<DOM_Element, size_t>> pending = {{element, 0}};
  // A stack in the place of recursion, so nesting in the document costs no call stack. Each term
  // is entered before its operands.
  while (!pending.empty()) {
    const auto [next, parent] = std::move(pending.back());
    pending.pop_back();
    const size_t place = ivTerms.size();
    Term &term = ivTerms.emplace_back(translate(next, model, document));
    term.parent = parent;
    term.end = place + 1;
    // Only kinds from AND on take operands, so the order of the kinds matters here.
    if (term.kind < AND) continue;
    // Operands are pushed from the last to the first, so the first is popped next and the terms
    // keep the order of the document. FIRST_KNOWN depends on it.
    for (DOM_NodeList operands = qrvElementChildren(next); !operands.empty(); operands.pop_back())
      if (operands.back().getNodeName() != u"Extension") pending.emplace_back(operands.back(), place);
  }
  // Going backward, the end of a term is final before it is handed to its parent. For and(A, or(B,
  // C)) at places 0 to 4 the ends start as 1, 2, 3, 4, 5 and become 5, 2, 5, 4, 5.
  for (size_t place = ivTerms.size() - 1; place > 0; --place) {
    uint32_t &end = ivTerms[ivTerms[place].parent].end;
    end = std::max(end, ivTerms[place].end);
  }
}

QRVDTreePredicate::Term QRVDTreePredicate::translate(const DOM_Element &element,
                                                     const QRVDTreeClassifier &model,
                                                     const QRVDOMDocument &document) {
  const std::u16string_view name = element.getNodeName();
  if (name == simplePredicateName(model.ivPMMLVersion)) return translateSimple(element, model, document);
  if (name == u"True") return {CONSTANT, YES};
  // Other elements, False among them, count as no. Only those named like a predicate make the
  // whole unreadable.
  if (name != u"CompoundPredicate") return {name.ends_with(u"Predicate") ? UNREADABLE : CONSTANT, NO};

  const std::u16string_view word = element.getAttribute(u"booleanOperator");
  // The second value is the truth before the first operand, chosen so that it does not sway the
  // result: yes for and, no for or and xor.
  if (word == u"and") return {AND, YES};
  if (word == (model.ivPMMLVersion == 1 ? u"cascade" : u"surrogate")) return {FIRST_KNOWN, UNKNOWN};
  return {word == u"xor" ? XOR : OR, NO};
}

QRVDTreePredicate::Term QRVDTreePredicate::translateSimple(const DOM_Element &element,
                                                           const QRVDTreeClassifier &model,
                                                           const QRVDOMDocument &document) {
  const auto text = [&](const char16_t *name) { return getAttributeText(element, name, document); };
  Term term = {.kind = COMPARISON, .relation = relMapping(element.getAttribute(u"operator"))};
  // Keeps the message for later instead of failing the translation, so one bad predicate does not
  // stop the model from being read.
  const auto fault = [&](msg::Number message, const QRVString &word) {
    term.kind = FAULT;
    term.fault = ivFaults.size();
    ivFaults.push_back({message, text(u"field"), word});
    return term;
  };

  const int position = model.ivFeatureDOMList.getIndex(element.getAttribute(u"field"));
  if (position < 0) return fault(msg::evaluatedFieldNotInModel, {});
  if (position >= model.ivNumberOfFeatures) return fault(msg::predicateNotEvaluated, {});
  term.feature = position;
  if (const QRVDTreeFeature &feature = *model.ivFeatures[position]; feature.hasCategories()) {
    // A category that the table lacks gives -1, which is no id: for a known category equal is then
    // no and notEqual yes.
    term.value = feature.ivHashTable.lookup(categoryOfPredicate(element, document).view());
    const bool isEquality = term.relation == QRVRelation::EQUAL || term.relation == QRVRelation::NOT_EQUAL;
    return isEquality ? term : fault(msg::operatorDoesNotSuitCategories, text(u"operator"));
  }
  if (document.getAttributeValue(element, "value", term.value) < 0)
    return fault(msg::predicateValueNotANumber, text(u"value"));
  term.value = limitFor(term.value);
  return term.relation != QRVRelation::UNKNOWN ? term
                                               : fault(msg::operatorDoesNotSuitNumbers, text(u"operator"));
}

bool QRVDTreePredicate::isReadable() const {
  return std::ranges::none_of(ivTerms, [](const Term &term) { return term.kind == UNREADABLE; });
}

// ---- Evaluation -------------------------------------------------------------------------------------------

QRVTruth QRVDTreePredicate::evaluatePREDICATES(std::span<const float> record,
                                               std::span<const char> known) const {
  // The constructor enters at least one term, so front() exists.
  const uint32_t end = ivTerms.front().end;
  QRVTruth truth = UNKNOWN;
  // Gives the truth of a term to the compound term that it belongs to. When that is settled by it, the truth
  // of the compound term goes on upward in the same way. Returns the place of the next term to evaluate.
  const auto handUp = [&](uint32_t place) {
    while (place > 0) {
      const Term &term = ivTerms[place], &compound = ivTerms[term.parent];
      const bool isLastOperand = term.end == compound.end;
      // takeOperand has to be called first, for the last operand too, since it also updates soFar.
      // If neither settles the compound term nor ends it, evaluation goes on behind this operand.
      if (!compound.takeOperand(truth) && !isLastOperand) return term.end;
      truth = compound.soFar;
      place = term.parent;
    }
    return end;
  };

  // In and(A, or(B, C)) with A false, A at place 1 settles the and, handUp returns 5 and neither B
  // nor C is looked at.
  for (uint32_t place = 0; place < end;) {
    const Term &term = ivTerms[place];
    const bool hasOperands = term.end > place + 1;
    if (hasOperands) {
      // Clears what the previous record left. The running truth lives in the terms although the
      // method is const, so two threads must not evaluate one compound predicate at the same time.
      term.soFar = term.start;
      ++place;
    } else {
      truth = evaluatePredicate(term, record, known);
      place = handUp(place);
    }
  }
  return truth;
}

bool QRVDTreePredicate::Term::takeOperand(QRVTruth operand) const {
  if (kind == XOR && operand != UNKNOWN) {
    // Each yes flips the result and each no keeps it: yes, yes, yes gives yes. No known operand
    // can settle an xor, but an unknown one does, as unknown.
    soFar = operand == soFar ? NO : YES;
    return false;
  }
  const bool settles = kind == XOR || (kind == AND && operand == NO) || (kind == OR && operand == YES) ||
                       (kind == FIRST_KNOWN && operand != UNKNOWN);
  // An unknown operand leaves and and or unknown, and a later operand changes that only by
  // settling them: unknown, then no, makes an and no, but unknown, then yes, stays unknown.
  if (settles || operand == UNKNOWN) soFar = operand;
  return settles;
}

QRVTruth QRVDTreePredicate::evaluatePredicate(const Term &term, std::span<const float> record,
                                              std::span<const char> known) const {
  // Comes before the fault branch: a faulty comparison on a field without a value is unknown and
  // reports nothing.
  if (term.feature >= 0 && !known[term.feature]) return UNKNOWN;
  if (term.kind == COMPARISON) return holds(record[term.feature], term.relation, term.value) ? YES : NO;
  // What is left is a constant or a compound term without operands, whose start value is its
  // truth.
  if (term.kind != FAULT) return term.start;

  const auto &[message, field, word] = ivFaults[term.fault];
  QRVMsg::exception(QRV_ERROR, QRV_KERNEL, message, {field, word});
  if (message == msg::predicateValueNotANumber)
    QRVMsg::exception(QRV_ERROR, QRV_KERNEL, msg::predicateNotEvaluated, {field});
  // After its message a fault counts as yes, and it is reported again for each record that reaches
  // it.
  return YES;
}
