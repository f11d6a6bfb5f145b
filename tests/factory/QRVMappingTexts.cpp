/*
 * Reads mappings, discretizations and taxonomy paths from sections of a text, then uses them
 * directly or through a computed field. The fixture puts the name MAP in front of each section,
 * and the terms under test find the object by that name, so it must be alive while with() runs.
 * Refusals show up in two places: a wrong description fails in the constructor and sets rc, while
 * data that cannot be read fails only when the object is first used.
 */
#include <sys/stat.h>

#include <thread>

#include "QRVDDiscretization.h"
#include "QRVDNameMapping.h"
#include "QRVDTaxonomyPath.h"
#include "QRVDValueMapping.h"
#include "descriptions.h"

namespace {

struct MappingTexts : testing::Test {
  // Returns the object even when the section is refused; rc alone tells whether it can be used.
  // The text ends with this call, so the constructor has to take all it needs from it.
  template <class Mapping>
  std::unique_ptr<Mapping> read(const std::string &source, const std::string &fields) {
    Text text("MAP;" + source + plain + fields);
    return std::make_unique<Mapping>(rc, text);
  }
  // The number of the message with which the section is refused.
  template <class Mapping>
  int32_t refusal(const std::string &fields) {
    // The object is a temporary and ends with this statement, so it does not hold the name MAP for
    // the next call.
    read<Mapping>(mixed, fields);
    return rc < 0 ? messages.take() : 0;
  }
  // The records of a matrix with a computed field.
  static std::string with(const std::string &field, const std::string &source) {
    return recordsOf("DATA;" + source + "computed-fields 1;R;" + field + ";record-filter-disjunctions 0");
  }

  Messages messages;
  short rc = -1;
  const std::string mixed = matrix({"N;num", "X;cont", "A;cat", "B;cat"}, {"1;2;one;odd"});
  // The description itself is complete, so the missing file is noticed only when the records are
  // wanted.
  const std::string goneFile =
      "datatype UQXFILE datafiles 1;/no/such/file;reclen 1 datafields 2;"
      "N;num single 1 1 1;A;cat single 1 1 1;";
};

// The row for a and 1 comes twice, and the later value 7 replaces "old". No row has N = 9, so a
// with 9 falls to the row whose N is missing and gives "any". For b with 2 a row is found but its
// value is missing, and the result stays missing even with a default. For b with 1 there is no row
// at all, and only there does the default "no one" apply.
TEST_F(MappingTexts, AValueMappingLooksCombinationsUp) {
  const auto mapping =
      read<QRVDValueMapping>(matrix({"A;cat", "N;num", "V;cat"}, {"a;1;old", "b;2;", "a;;any", "a;1;7"}),
                             "argument-fields 2;A;N;value-field V");
  ASSERT_EQ(rc, 0);
  const auto a = QRVCategoricalField::constant("a");
  const auto one = QRVNumericField::constant(1), nine = QRVNumericField::constant(9);
  QRVField *known[] = {a.get(), one.get()}, *unseen[] = {a.get(), nine.get()};
  double number = 0;
  EXPECT_EQ(mapping->evalCurrentRecord(known, number), QRVDValueMapping::NoRecord);
  EXPECT_EQ(mapping->initialize("MAP"), 0);
  EXPECT_EQ(mapping->initialize("MAP"), 1);
  EXPECT_EQ(mapping->indexOfAllArgValues(unseen), 2);
  EXPECT_GE(mapping->evalCurrentRecord(known, number), 0);
  EXPECT_EQ(number, 7);

  const std::string data = matrix({"A;cat", "N;cont"}, {"a;1", "a;9", "a;", "b;2", "b;1"});
  EXPECT_EQ(with("cat single value MAP;FA;FN", data), "a,1,7 a,9,any a,-,any b,2,- b,1,-");
  EXPECT_EQ(with("cat single value MAP;default-value no one;FA;FN", data),
            "a,1,7 a,9,any a,-,any b,2,- b,1,no one");
  for (const auto &[field, message] : {std::pair{"cat single value MAP;FA;FZ", 2009},
                                       {"cat single value MAP;FN;FN", 2020},
                                       {"cat multiple value MAP;FA;FN", 2021},
                                       {"num single value MAP;FA;FN", 2022}}) {
    EXPECT_EQ(with(field, data), "refused");
    EXPECT_EQ(messages.take(), message);
  }
}

// Each call has its own, and may be over while others still compute.
TEST_F(MappingTexts, ATermTakesNoValueMappingOfAnotherThread) {
  const std::string fields = "argument-fields 1;A;value-field V", data = matrix({"A;cat"}, {"a"});
  const auto own = read<QRVDValueMapping>(matrix({"A;cat", "V;cat"}, {"a;own"}), fields);
  std::unique_ptr<QRVDValueMapping> others;
  // This mapping has the same name, is made later and is still alive when the term is computed, so
  // a lookup shared between threads could find it. The join comes first because read sets the
  // fixture's rc in this thread too.
  std::thread([&] {
    others = read<QRVDValueMapping>(matrix({"A;cat", "V;cat"}, {"a;other"}), fields);
  }).join();
  EXPECT_EQ(with("cat single value MAP;FA", data), "a,own");
}

TEST_F(MappingTexts, AValueMappingThatCannotBeReadWhollyIsNotUsed) {
  std::string tooMany = "argument-fields 64;";
  for (int i = 0; i < 64; ++i) tooMany += "N;";
  const Folder folder;
  // mkdir succeeds on the first run of the command and fails on the second, as the folder then
  // exists. The first pass over the pipe thus goes well and the next one fails.
  const std::string failsLater = "datatype PIPE command echo 1 && mkdir " + folder / "once" +
                                 " 2>&-;recllen 1 datafields 1;N;num single 1 1 1;";
  const std::tuple<std::string, std::string, int32_t> cases[] = {
      {mixed, "argument-fields 1;Z;value-field A", 2121},
      {mixed, tooMany + "value-field A", 2121},
      {goneFile, "argument-fields 1;N;value-field A", 2029},
      {failsLater, "argument-fields 1;N;value-field N", 2029},
  };
  for (const auto &[source, fields, message] : cases) {
    EXPECT_EQ(read<QRVDValueMapping>(source, fields)->initialize("MAP"), -2);
    EXPECT_EQ(messages.take(), message);
  }
  // The mappings above were temporaries, so none may be left under the name.
  EXPECT_FALSE(QRVDValueMapping::get("MAP"));
}

TEST_F(MappingTexts, AValueMappingNeedsTwoPasses) {
  const Folder folder;
  const std::string pipe = folder / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  // Opening a FIFO for writing waits for a reader, so the writer needs a thread of its own. It is
  // joined before the folder is removed.
  const std::jthread writer([&] { written(pipe, "1"); });
  const auto mapping = read<QRVDValueMapping>(
      "datatype UQXFILE datafiles 1;" + pipe + ";reclen 1 datafields 1;N;num single 1 1 1;",
      "argument-fields 1;N;value-field N");
  mapping->getSource().needMultiplePasses(false);
  EXPECT_EQ(mapping->initialize("MAP"), -2);
  EXPECT_EQ(messages.take(), 2122);
}

TEST_F(MappingTexts, ADiscretizationGivesTheValueOfTheInterval) {
  const std::string fields = "boundary-field N;interval-flag-field A;value-field V";
  const std::string data = matrix({"X;cont"}, {"9.9", "10", "20", "20.5"});
  // The rows are out of order on purpose. The flag < keeps the boundary out of its interval, so 10
  // is not low but mid, while 20 without a flag still belongs to mid. A missing boundary means no
  // upper end. Of two rows with the same boundary the first counts, so "twin" never appears.
  auto intervals = read<QRVDDiscretization>(
      matrix({"N;num", "A;cat", "V;cat"}, {"20;;mid", ";;high", "10;<;low", "10;;twin", ";;twin"}), fields);
  EXPECT_EQ(with("cat single discr MAP;FX", data), "9.9,low 10,mid 20,mid 20.5,high");
  for (const auto &[field, message] : {std::pair{"cat single discr map;FX", 2017},
                                       {"cat single discr MAP;Cnum1", 2163},
                                       {"cat single discr MAP", 2163},
                                       {"cat multiple discr MAP;FX", 2034},
                                       {"num single discr MAP;FX", 2035}}) {
    EXPECT_EQ(with(field, data), "refused");
    EXPECT_EQ(messages.take(), message);
  }
  // The fields are of the right kinds, but the name is taken while intervals lives. The refused
  // object must not push the first one out of the lookup when it ends.
  EXPECT_EQ(refusal<QRVDDiscretization>("boundary-field N;interval-flag-field A;value-field B"), 2013);
  EXPECT_EQ(QRVDDiscretization::get("MAP"), intervals.get());

  // Needed before the assignment, which would otherwise make the new object while the old one
  // still holds the name.
  intervals.reset();
  intervals = read<QRVDDiscretization>(matrix({"N;num", "A;cat", "V;num"}, {"10;;1", "20;<;"}), fields);
  EXPECT_EQ(with("num single discr MAP;FX", data), "9.9,1 10,1 20,- 20.5,-");
  intervals.reset();
  intervals = read<QRVDDiscretization>(goneFile, "boundary-field N;interval-flag-field A;value-field A");
  EXPECT_EQ(with("cat single discr MAP;FX", data), "refused");
  EXPECT_EQ(messages.take(), 2030);
}

TEST_F(MappingTexts, NameMappingsAndTaxonomyPathsFindTheirFields) {
  std::string found;
  const auto take = [&](const QRVString &from, const QRVString &to) {
    found += (from + ">" + to + " ").c_str();
  };
  read<QRVDNameMapping>(mixed, "argument-field N;description-field A")->forEachName(take);
  // Each level is a number and a field: 1 with A, then 5 with B. The value of A is the child and
  // that of B its parent, hence one>odd.
  const auto path = read<QRVDTaxonomyPath>(mixed, "taxonomy-path-fields 2;1 A;5;B");
  path->forEachParent(take);
  EXPECT_EQ(found, "1>one one>odd ");
  EXPECT_EQ(path->getLevels()[1].number, 5);
  EXPECT_TRUE(path->isRecursive());
}

TEST_F(MappingTexts, WithoutItsNameMappingAValueDescribesItself) {
  const auto names = read<QRVDNameMapping>(goneFile, "argument-field N;description-field A");
  QRVCategoricalField field("CODE");
  field.setValueRange({"1"});
  field.setNameMapping(names.get());
  EXPECT_THAT(logOf([&] { EXPECT_EQ(field.getDescriptionOfIndex(0), "1"); }), testing::HasSubstr("W 2028"));
}

// Reading stops at the first wrong field, so some of these texts end right there.
TEST_F(MappingTexts, FieldsMustBeOfTheirKind) {
  EXPECT_EQ(refusal<QRVDValueMapping>("argument-fields 99999999999;N"), 2009);
  EXPECT_EQ(refusal<QRVDValueMapping>("argument-fields 1;N;value A"), 2001);
  EXPECT_EQ(refusal<QRVDNameMapping>("argument-field X;description-field A"), 2010);
  EXPECT_EQ(refusal<QRVDNameMapping>("argument-field A;description-field N"), 2032);
  EXPECT_EQ(refusal<QRVDTaxonomyPath>("taxonomy-path-fields 1;1 N"), 2032);
  EXPECT_EQ(refusal<QRVDDiscretization>("boundary-field A"), 2163);
  EXPECT_EQ(refusal<QRVDDiscretization>("boundary-field N;interval-flag-field X"), 2032);
  EXPECT_EQ(refusal<QRVDDiscretization>("boundary-field N;interval-flag-field A;value-field Z"), 2009);
}

}  // namespace
