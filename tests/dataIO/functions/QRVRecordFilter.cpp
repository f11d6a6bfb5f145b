/*
 * Builds record filters from texts and checks which records pass. filtered() reads a text into a
 * filter, sets it on three records and returns those that pass, or "refused" for a wrong text. A
 * filter is a list of conjunctions, of which one has to hold, and a literal is a predicate with a
 * sign and arguments.
 */
#include "QRVRecordFilter.h"

#include "dataIO/texts.h"

namespace {

struct RecordFilter : testing::Test {
  std::string filtered(const std::string &description, long nbConjunctions = 1) {
    short rc = 0;
    Text text(description);
    records.setRecordFilter(std::make_unique<QRVRecordFilter>(rc, nbConjunctions, text, records));
    return rc < 0 ? "refused" : pass(records);
  }

  Messages messages;
  Records records{{{"9", "9"}, {"10", "10"}, {{}, "x"}}};
  QRVField &number = records.add<QRVNumericField>("N", QRV_NUMERIC);
  QRVField &word = records.add<QRVCategoricalField>("T", QRV_CATEGORICAL);
};

TEST_F(RecordFilter, PredicatesCompareNumbersOrTexts) {
  const std::pair<std::string, const char *> cases[] = {
      {"+ equal 2;FN;Cnum9", "9,9"},        {"- equal 2;FN;Cnum9", "10,10 -,x"},
      {"+ lessp 2;FN;Cnum10", "9,9"},       {"+ = 2;FT;FN", "9,9 10,10"},
      {"+ <> 2;FN;Cnum10", "9,9 -,x"},      {"+ < 2;FT;Ccat:9", "10,10"},
      {"+ <= 2;FN;Cnum9", "9,9"},           {"+ > 2;FN;Cnum9", "10,10 -,x"},
      {"+ >= 2;FN;Cnum9", "9,9 10,10 -,x"},
  };
  // The missing number passes <>, > and >= but neither <= nor lessp. Compared as texts, "10" is
  // less than "9".
  for (const auto &[literal, passing] : cases)
    EXPECT_EQ(filtered("conjunctions 1 " + literal), passing) << literal;
}

TEST_F(RecordFilter, OneConjunctionHasToHoldWithAllItsLiterals) {
  static int nbCalls;
  nbCalls = 0;
  short rc = 0;
  // Declares the built-in predicates first, so that "=" is already taken when twin asks for it.
  QRVPredicate::predicateDeclarations();
  const QRVSignature any = QRVExtendedFieldType::signature(QRV_SINGLE);
  const QRVPredicate counting(
      rc, "counts", [](QRVArgumentList) { return ++nbCalls > 0; }, any, 0);
  EXPECT_THAT(QRVPredicate::getPredicateNames(),
              testing::ElementsAre("equal", "lessp", "=", "<>", "<", "<=", ">", ">=", "counts"));
  const QRVPredicate twin(rc, "=", counting.getFunction(), any, 0);
  EXPECT_EQ(rc, -2);

  EXPECT_EQ(filtered("conjunctions 1 + = 2;FT;Ccat:x;conjunctions 2 + > 2;FN;Cnum9;+ counts 0", 2),
            "10,10 -,x");
  // The first record fails at N > 9 and the third already holds by its text x, so only the second
  // reaches counts.
  EXPECT_EQ(nbCalls, 1);
  // A conjunction without literals holds for each record.
  EXPECT_EQ(filtered("conjunctions 0"), "9,9 10,10 -,x");
}

TEST_F(RecordFilter, RefusesAWrongText) {
  const std::pair<const char *, int32_t> cases[] = {
      {"literals 1", 2001},
      {"conjunctions -1", 0},
      {"conjunctions 99999999999", 2002},
      {"conjunctions 1 + like 2", 2066},
      {"conjunctions 1 + = -2", 0},
      {"conjunctions 1 + = 2;FN", 2009},
      {"conjunctions 1 + = 3;FN;FN;FN", 2102},
      {"conjunctions 1 + lessp 2;FT;FN", 2101},
  };
  // A 0 means that the text is refused without a message.
  for (const auto &[text, message] : cases) {
    EXPECT_EQ(filtered(text), "refused") << text;
    EXPECT_EQ(messages.take(), message) << text;
  }
}

}  // namespace
