// Documents as people and the system write them: what is read, what is written again, and what is refused.
#include "QRVDataMining.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "QRVTrace.h"
#include "utilities/scratch.h"

namespace {

// Serves the root and single elements alike; whatever has buildXML can be passed.
template <class Element>
std::string written(const Element &element) {
  QRVString text;
  element.buildXML(text);
  return text.c_str();
}

// A failed parse is reported but does not end the test, and the text returned then shows what the
// document held at that point.
std::string rewritten(const std::string &text) {
  QRVDataMining document;
  EXPECT_EQ(document.parseString(text), 0) << text;
  return written(document);
}

// The example documents are as the system writes them, but for the line breaks.
std::string example(const std::string &name) {
  // Joins the lines and drops what stands before the first '<' of each, which removes the
  // indentation. Every line of an example therefore needs a '<'; substr throws for a line without
  // one. A file that cannot be opened gives an empty text, which parseString accepts.
  std::ifstream file(DOCUMENTS "/" + name + ".xml");
  std::string text;
  for (std::string line; std::getline(file, line);) text += line.substr(line.find('<'));
  return text;
}

TEST(Document, OfEveryTypeIsWrittenAsItWasRead) {
  const struct {
    const char *name;
    bool isWhole;  // the columns are there that its fields read
  } cases[] = {{"miningData", true},    {"logicalDataSpec", false}, {"clasSettings", false},
               {"ruleSettings", false}, {"clusTask", true},         {"clasTestTask", true}};
  for (const auto &[name, isWhole] : cases) {
    std::string text = example(name);
    QRVDataMining document;
    ASSERT_EQ(document.parseString(text), 0) << name;
    const size_t categories = text.find("low high");
    // Writing puts a blank before the categories, so the expected text gets one as well. The
    // position is found in the text as read, before anything is compared.
    if (categories != text.npos) text.insert(categories, " ");  // each time one more
    EXPECT_EQ(written(document), text);
    EXPECT_TRUE(document.compliesToDTD()) << name;
    EXPECT_EQ(document.hasDanglingReferences(), !isWhole) << name;
  }
}

// The parse must succeed for the answer to mean anything: a missing attribute or child is no parse
// error but shows up just in compliesToDTD.
bool complies(const std::string &text) {
  QRVDataMining document;
  EXPECT_EQ(document.parseString(text), 0) << text;
  return document.compliesToDTD();
}

// What stands between the tag's '<' and its attributes.
std::string nameOfTag(const std::string &text, size_t tag) {
  // For "<Column name=" with the tag at 0, the blank is found at 7 and the 6 characters from 1 are
  // returned. A closing tag keeps its slash, as in "/Column", which the callers use to tell the
  // two apart.
  return text.substr(tag + 1, text.find_first_of(" >", tag) - tag - 1);
}

// The set sorts the names and drops repetitions, so the result does not depend on the order of the
// examples. Each name is followed by a blank, also the last, and the expected lists end with one
// for that reason.
std::string listOf(const std::set<std::string> &names) {
  std::string list;
  for (const std::string &name : names) list += name + " ";
  return list;
}

// An attribute with a misspelt name is as good as absent.
TEST(Document, CompliesOnlyWithEveryRequiredAttribute) {
  std::set<std::string> required;
  for (const char *name : {"logicalDataSpec", "clasSettings", "ruleSettings", "clusTask", "clasTestTask"}) {
    const std::string text = example(name);
    // The X goes in front of the equals sign, so tableName becomes tableNameX, which the document
    // ignores. If it then no longer complies, the attribute was required. Each round changes a
    // fresh copy, so one attribute is missing at a time.
    for (size_t end = text.find("=\""); end != text.npos; end = text.find("=\"", end + 1)) {
      if (complies(std::string(text).insert(end, "X"))) continue;
      // The attribute's name runs from behind the last blank to the equals sign, and its element
      // is the one opened by the last '<' before it.
      const size_t begin = text.rfind(' ', end) + 1;
      required.insert(nameOfTag(text, text.rfind('<', end)) + "." + text.substr(begin, end - begin));
    }
  }
  EXPECT_EQ(listOf(required),
            "CategoryMap.childCol CategoryMap.mapType CategoryMap.name CategoryMap.parentCol "
            "CategoryMap.tableName CategoryMatrix.name CategoryTable.actualValueCol "
            "CategoryTable.predictedValueCol CategoryTable.tableName CategoryTable.weightCol Column.alias "
            "Column.name FieldUsageEntry.field Item.name MatCell.col MatCell.row MiningData.tableName "
            "MiningField.name MiningField.type MiningTask.trainData ModelLocator.id ModelLocator.idCol "
            "ModelLocator.modelCol ModelLocator.tableName NameMapping.displayValueCol NameMapping.name "
            "NameMapping.tableName NameMapping.valueCol Taxonomy.name ");
}

TEST(Document, CompliesOnlyWithEveryRequiredChild) {
  const struct {
    const char *name;
    std::string child;
    bool isRequired;
  } cases[] = {
      {"clusTask", "MiningData", true},           {"clusTask", "MiningSettings", true},
      {"clusTask", "TaskControl", false},         {"clusTask", "Column", false},
      {"clusTask", "CategoryMatrix", false},      {"clusTask", "FieldUsageEntry", false},
      {"clasTestTask", "MiningData", true},       {"clasTestTask", "LogicalDataSpec", true},
      {"clasTestTask", "ModelLocator", true},     {"clasTestTask", "TaskControl", false},
      {"logicalDataSpec", "MiningField", true},   {"logicalDataSpec", "NameMapping", false},
      {"logicalDataSpec", "Taxonomy", false},     {"ruleSettings", "Item", true},
      {"ruleSettings", "ItemConstraints", false}, {"clasSettings", "MatCell", false},
  };
  for (const auto &[name, child, isRequired] : cases) {
    std::string text = example(name);
    for (size_t tag = 0; tag != text.npos; tag = text.find('<', tag + 1)) {
      const std::string found = nameOfTag(text, tag);
      // Both the opening and the closing tag get the X, so the text stays well formed and the
      // child becomes an unknown element that is skipped with its content. All children of that
      // name are renamed at once, since a single one left over could satisfy the grammar.
      if (found == child || found == "/" + child) text.insert(tag + 1 + found.size(), "X");
    }
    EXPECT_EQ(complies(text), !isRequired) << name << " without " << child;
  }
}

// Besides dropping what is unknown, reading settles unusable values: sqlType="Integer" disappears,
// while type='Excluding' turns into "including" and a Matrix without a kind gets "any". A real
// number comes back with at most 15 digits, and a MatCell holding just a blank becomes 0, whereas
// an empty one stays empty.
TEST(Document, KeepsWhatTheGrammarKnowsAndPutsItInOrder) {
  const struct {
    const char *read, *expected;
  } cases[] = {
      // names and words count letter by letter; the order, the blanks and the rest do not
      {R"(<?xml version="1.0" encoding="EBCDIC-CP-US"?><!DOCTYPE DataMining SYSTEM "no/such.dtd">
          <DataMining version='1' type="DM_MiningData"> <MiningData Name="n" x:name="n" tableName='a&amp;"b"'>text
            <Column name="X" sqlType="Integer" alias="a1"/><Foo><Column alias="no"/><Foo/>no</Foo>
            <Column name="Y" alias="" sqlType="DECIMAL" extra="1"><Foo/></Column></MiningData></DataMining>)",
       R"(<DataMining type="DM_MiningData" version="1"><MiningData tableName="a&amp;&quot;b&quot;"><Column alias="a1" name="X"></Column><Column alias="" name="Y" sqlType="DECIMAL"></Column></MiningData></DataMining>)"},
      {R"(<DataMining><MiningSettings><FieldUsageEntry/><ClasSettings/><CategoryMatrix/><LogicalDataSpec/>
            <FieldUsageEntry field='f'/></MiningSettings></DataMining>)",
       R"(<DataMining><MiningSettings><LogicalDataSpec></LogicalDataSpec><CategoryMatrix></CategoryMatrix><ClasSettings></ClasSettings><FieldUsageEntry></FieldUsageEntry><FieldUsageEntry field="f"></FieldUsageEntry></MiningSettings></DataMining>)"},
      // a number is what the text starts with
      {R"(<DataMining><MiningSettings desiredExecutionTime='12x' minPercentData='abc'>
            <RuleSettings maxRuleLength='3.7' minConfidence='66.6666666666666666' minSupport='0.00001'>
              <ItemConstraints type='Excluding'/></RuleSettings></MiningSettings></DataMining>)",
       R"(<DataMining><MiningSettings desiredExecutionTime="12" minPercentData="0"><RuleSettings maxRuleLength="3" minConfidence="66.6666666666667" minSupport="1e-05"><ItemConstraints type="including"></ItemConstraints></RuleSettings></MiningSettings></DataMining>)"},
      // the text of an element is all that stands between its tags, but for what has tags of its own
      {R"(<DataMining><MiningSettings><CategoryMatrix>
            <MiningCategories>R&amp;D a<b>x<c>y</c></b> d</MiningCategories>
            <Matrix><MatCell col='1'>1<!-- -->.5 x</MatCell><MatCell row='1'> </MatCell><MatCell/></Matrix>
          </CategoryMatrix></MiningSettings></DataMining>)",
       R"(<DataMining><MiningSettings><CategoryMatrix><MiningCategories> R&amp;D a d</MiningCategories><Matrix kind="any"><MatCell col="1"> 1.5</MatCell><MatCell row="1"> 0</MatCell><MatCell></MatCell></Matrix></CategoryMatrix></MiningSettings></DataMining>)"},
      // a child comes alone, too; what the root does not know leaves nothing
      {"<MiningData tableName='T'/>", R"(<DataMining><MiningData tableName="T"></MiningData></DataMining>)"},
      {"<Other><DataMining version='1'/></Other>", "<DataMining></DataMining>"},
      {"", "<DataMining></DataMining>"},
      // an element directly in one of its own kind starts that anew
      {"<DataMining version='1'><DataMining type='DM_Task'/></DataMining>",
       R"(<DataMining type="DM_Task"></DataMining>)"},
  };
  for (const auto &[read, expected] : cases) EXPECT_EQ(rewritten(read), expected);
}

// The second parse goes into the same object, so anything left over from the first example would
// show up in the written text.
TEST(Document, ReplacesWhatTheElementHeld) {
  QRVDataMining document;
  ASSERT_EQ(document.parseString(example("clusTask")), 0);
  ASSERT_EQ(document.parseString(example("clasTestTask")), 0);
  EXPECT_EQ(written(document), example("clasTestTask"));
}

// What counts as a second child depends on the order. A MiningData in the root makes one in a
// later task an error, but two in a task followed by one in the root pass. Two MiningSettings in
// one task are refused, while two tasks may have one each, because the first task has ended by
// then.
TEST(Document, BreaksOffWhereTheTextIsWrong) {
  const std::string data = "<MiningData/>", spec = "<LogicalDataSpec/>", settings = "<MiningSettings/>";
  const auto root = [](const std::string &content) { return "<DataMining>" + content + "</DataMining>"; };
  const auto aTask = [](const std::string &content) { return "<MiningTask>" + content + "</MiningTask>"; };
  const struct {
    std::string text;
    int status;
  } cases[] = {
      {" ", -1},
      {"<DataMining", -1},
      {"<DataMining>", -1},
      {"<DataMining a='1' a='2'/>", -1},
      {"<DataMining version='&unknown;'/>", -1},
      {example("clusTask").substr(0, 1000), 1},
      {"<DataMining><Unknown></DataMining>", 1},
      // at most one, also deeper, until the element that has it ends
      {root(spec + spec), 1},
      {root("<LogicalDataSpec>" + spec + "</LogicalDataSpec>"), 1},
      {root(spec + "<MiningSettings>" + spec + "</MiningSettings>"), 1},
      {root(data + aTask(data)), 1},
      {root(aTask(data + data) + data), 0},
      {root(aTask(settings + settings)), 1},
      {root(aTask(settings) + aTask(settings)), 0},
      {root(data + "<ClasTestTask/>" + data), 1},
  };
  // Each text gets a new document, so no child counted in one case can make the next fail.
  for (const auto &[text, status] : cases) EXPECT_EQ(QRVDataMining().parseString(text), status) << text;
}

// Each element of the examples gets an empty twin before it, one at a time.
TEST(Document, RefusesASecondChildWhereThereMayBeOneAndTracesItsName) {
  const Scratch scratch;
  QRVTrace::init("", "test.log", "", QRVTRC_MOST, "", QRV_MODELING, nullptr, nullptr);
  std::set<std::string> refused;
  for (const char *name : {"logicalDataSpec", "clasSettings", "ruleSettings", "clusTask", "clasTestTask"}) {
    const std::string text = example(name);
    // The search starts behind the first '<', so the root itself gets no twin.
    for (size_t tag = text.find('<', 1); tag != text.npos; tag = text.find('<', tag + 1)) {
      const std::string child = nameOfTag(text, tag);
      if (child.starts_with('/')) continue;
      // The empty twin comes first, which makes the original the second child, the one that is
      // refused. Only status 1 counts. Elements that may repeat, such as Column, are parsed
      // without an error and so stay out of the list.
      if (QRVDataMining().parseString(std::string(text).insert(tag, "<" + child + "/>")) == 1)
        refused.insert(child);
    }
  }
  // The trace is ended before its file is read back below.
  QRVTrace::exit();
  EXPECT_EQ(listOf(refused),
            "CategoricalProperties CategoryTable ClasSettings ClusSettings DemClusSettings FieldUsageClus "
            "FieldUsageDemClus ItemConstraints LogicalDataSpec Matrix MiningCategories MiningData "
            "MiningSettings ModelLocator NumericalProperties RuleSettings TaskControl TreeClasSettings ");

  const std::string trace = contentOf(scratch / "test.log");
  for (const std::string &child : refused) {
    // The trace names the element Matrix as CMatrix; the other names are the same as in the
    // document.
    const std::string name = child == "Matrix" ? "CMatrix" : child;
    EXPECT_NE(trace.find("parse error: element " + name + " appears twice\n"), trace.npos) << name;
  }
}

// Three ways to give &e; a forbidden content: straight from a file, through a file that declares
// it, and by expansion. In the last, e0 has 10 characters and each of the eight further steps
// multiplies by ten, so e8 would have 1,000,000,000.
TEST(Document, ShowsNothingOfTheServersFilesAndDoesNotGrowByItself) {
  const Scratch scratch;
  std::ofstream(scratch / "secret") << "secret";
  std::ofstream(scratch / "entities") << "<!ENTITY e 'secret'>";
  const std::string file = "'file://" + scratch / "secret" + "'>";
  std::string bomb = "<!ENTITY e0 '0123456789'>";
  for (int i = 1; i < 9; ++i) {
    bomb += "<!ENTITY e" + std::to_string(i) + " '";
    for (int j = 0; j < 10; ++j) bomb += "&e" + std::to_string(i - 1) + ";";
    bomb += "'>";
  }
  for (const std::string &subset :
       {"<!ENTITY e SYSTEM " + file, "<!ENTITY % p SYSTEM 'file://" + scratch / "entities" + "'>%p;",
        bomb + "<!ENTITY e '&e8;'>"}) {
    // A new matrix for each subset. What it holds is checked although the parse failed, since a
    // broken off parse may leave a part of the text behind.
    QRVCategoryMatrix matrix;
    EXPECT_NE(
        matrix.parseString("<!DOCTYPE CategoryMatrix [" + subset +
                           "]><CategoryMatrix><MiningCategories>a&e;</MiningCategories></CategoryMatrix>"),
        0);
    EXPECT_EQ(written(matrix).find("secret"), std::string::npos);
    EXPECT_LT(written(matrix).size(), 10000u);
  }
}

// With 200000 levels, a reader that called itself for each would run out of stack. The MiningTask
// behind them shows that the skipping ends at the matching closing tag and not earlier or later.
TEST(Document, SkipsAnyDepthOfUnknownTags) {
  std::string text = "<DataMining>";
  for (int i = 0; i < 200000; ++i) text += "<a>";
  for (int i = 0; i < 200000; ++i) text += "</a>";
  EXPECT_EQ(rewritten(text + "<MiningTask/></DataMining>"),
            "<DataMining><MiningTask></MiningTask></DataMining>");
}

TEST(Document, IsReadInTheThreadsCodePage) {
  QRVString::setDefaultConverter(819);  // Latin-1
  QRVMiningData data;
  // The ß comes as a byte of the code page and the ü as a character reference, and both must end
  // up as single bytes of that code page. The literals are split because the e would otherwise
  // count as a digit of the hexadecimal escape.
  EXPECT_EQ(data.parseString("<MiningData tableName='Stra\xDF"
                             "e&#252;'/>"),
            0);
  EXPECT_EQ(data.tableName.get(),
            "Stra\xDF"
            "e\xFC");
  // Sets the converter to 0 again, so that later tests do not read their texts as Latin-1.
  QRVString::setDefaultConverter(0);
}

TEST(Document, IsReadFromAFile) {
  const Scratch scratch;
  // XML turns a line break inside an attribute value into a blank, so "a b" is expected; the one
  // between the element's name and its attribute merely separates them.
  std::ofstream(scratch / "a.xml") << "<MiningData\nname='a\nb'/>";
  QRVMiningData data;
  EXPECT_EQ(data.parseFile(scratch / "a.xml"), 0);
  EXPECT_EQ(data.name.get(), "a b");
  // A missing file and a directory both give -2, which sets them apart from the statuses 1 and -1
  // for wrong texts.
  EXPECT_EQ(data.parseFile(scratch / "b.xml"), -2);
  EXPECT_EQ(data.parseFile(scratch.path()), -2);
}

}  // namespace
