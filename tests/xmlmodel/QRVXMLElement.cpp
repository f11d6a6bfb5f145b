// Elements as the code uses them: values that are asked, changed and checked, and that refer to each other.
#include <gtest/gtest.h>

#include <sstream>

#include "QRVDataMining.h"

namespace {

// Reading and writing take different paths here. get() on an absent child hands back a blank
// element, so a chain of get() calls can go through several absent levels and end in nullopt, and
// contains() stays false afterwards. open() is the call that brings the child into being.
TEST(Element, ReadsAsBlankWhereSomethingIsAbsent) {
  QRVFieldUsageEntry entry;
  EXPECT_EQ(entry.fieldUsageClus.get().fieldUsageDemClus.get().valueWeighting.get(), std::nullopt);
  EXPECT_FALSE(entry.fieldUsageClus.contains());
  entry.fieldUsageClus.open().fieldUsageDemClus.open().valueWeighting.set(QRVFieldUsageDemClus::COMP_LOG);
  EXPECT_EQ(entry.fieldUsageClus.get().fieldUsageDemClus.get().valueWeighting.getWord(), "compLog");

  QRVDataMining document;
  EXPECT_FALSE(document.miningTask.get(0).taskControl.contains());
  // open() on an empty list leaves it with an element, so front() is valid straight away. The
  // value set is the empty string, which reads back as "" and so counts as given.
  document.miningTask.open().front().taskControl.open().errorTable.set("");
  EXPECT_EQ(document.miningTask.get(0).taskControl.get().errorTable.get(), "");
}

TEST(Element, TakesOnlyTheWordsOfAnAttribute) {
  QRVCMatrix matrix;
  EXPECT_EQ(matrix.kind.get(), QRVCMatrix::ANY);
  EXPECT_EQ(matrix.kind.setWord("diagonal"), 0);
  EXPECT_EQ(matrix.kind.get(), QRVCMatrix::DIAGONAL);
  // Words must match exactly: case, a trailing blank, two words together and an abbreviation are
  // each refused with -2.
  for (const char *word : {"", "Any", "any ", "diagonal any", "diag"})
    EXPECT_EQ(matrix.kind.setWord(word), -2);
  for (long number : {-1, 3}) EXPECT_EQ(matrix.kind.set(number), -2);
  // The refused calls above left the earlier value in place. Only reset() brings back the default,
  // "any".
  EXPECT_EQ(matrix.kind.getWord(), "diagonal");
  matrix.reset();
  EXPECT_EQ(matrix.kind.getWord(), "any");
  EXPECT_EQ(matrix.kind.idOf("symmetric"), QRVCMatrix::SYMMETRIC);
  for (long number : {-1, 3}) EXPECT_EQ(matrix.kind.nameOf(number), "");

  // The numbers are part of the SQL interface.
  QRVColumn column;
  // These two numbers pin the order of the SQL type words. A word inserted before SMALLINT or
  // DECIMAL would shift 6 or 12 and break whoever passes the numbers.
  column.sqlType.setWord("SMALLINT");
  EXPECT_EQ(column.sqlType.get(), 6);
  column.sqlType.setWord("DECIMAL");
  EXPECT_EQ(column.sqlType.get(), 12);
}

TEST(Element, KeepsItsListInOrder) {
  QRVMiningData data;
  for (const char *name : {"p", "q", "r"}) data.column.add().name.set(name);
  // Positions count from 0, so 3 is just past the end of p, q, r and is refused. Removing 1 then
  // closes the gap and leaves p, r.
  EXPECT_EQ(data.column.remove(3), -2);
  EXPECT_EQ(data.column.remove(1), 0);
  // With two elements left, position 2 is refused: set() replaces an existing element and does not
  // append. The next call copies r over p from within the same list, giving r, r.
  EXPECT_EQ(data.column.set(2, {}), -2);
  EXPECT_EQ(data.column.set(0, data.column.get(1)), 0);
  ASSERT_EQ(data.column.get().size(), 2u);
  EXPECT_EQ(data.column.get(0).name.get(), "r");
  EXPECT_EQ(data.column.get(1).name.get(), "r");
  EXPECT_EQ(data.column.get(2).name.get(), std::nullopt);
}

TEST(Element, TakesAWholeListInPlaceOfItsOwn) {
  QRVMiningData data, other;
  for (const char *name : {"p", "q", "r"}) data.column.add().name.set(name);
  other.column.add().alias.set("s");
  // The whole list is replaced, not extended: three columns go and one stays. That column has an
  // alias and no name, and it is found as a referable Column by the alias.
  data.column.set(other.column.get());
  EXPECT_EQ(data.column.get().size(), 1u);
  EXPECT_TRUE(data.hasReferableElement(ID_Column, "s"));
  // A list set to empty counts as absent.
  data.column.set({});
  EXPECT_FALSE(data.column.contains());
}

TEST(Element, IsAValue) {
  QRVDataMining document;
  document.miningSettings.open().clasSettings.open().costRate.set(1);
  QRVDataMining copy = document;
  // The change is made two levels down, so a copy that shared its children with the source would
  // turn the 1 in document into 2. The assignment and reset() below check the same for operator=.
  copy.miningSettings.open().clasSettings.open().costRate.set(2);
  EXPECT_EQ(document.miningSettings.get().clasSettings.get().costRate.get(), 1);
  document = copy;
  copy.reset();
  EXPECT_EQ(document.miningSettings.get().clasSettings.get().costRate.get(), 2);
  EXPECT_FALSE(copy.miningSettings.contains());
}

template <class Element>
bool complies(const std::string &text) {
  Element element;
  // Parsing must succeed even for elements that are incomplete, since completeness is judged
  // separately by compliesToDTD(). EXPECT is used because the ASSERT macros cannot return from a
  // function with a result.
  EXPECT_EQ(element.parseString(text), 0) << text;
  return element.compliesToDTD();
}

TEST(Element, CompliesWhenAllThatIsRequiredIsThere) {
  // An attribute given as an empty string satisfies the requirement; what counts is that it is
  // there.
  EXPECT_TRUE(complies<QRVColumn>("<Column alias='' name=''/>"));
  EXPECT_FALSE(complies<QRVColumn>("<Column name='' sqlType='CHAR'/>"));
  EXPECT_TRUE(complies<QRVMiningData>("<MiningData tableName=''/>"));
  // The same MiningData complied without a child, so the incomplete Column makes its parent fail
  // too.
  EXPECT_FALSE(complies<QRVMiningData>("<MiningData tableName=''><Column/></MiningData>"));
  EXPECT_FALSE(complies<QRVTaxonomy>("<Taxonomy name='t'/>"));
  EXPECT_TRUE(complies<QRVMatCell>("<MatCell col='a' row='b'>c</MatCell>"));
  EXPECT_FALSE(complies<QRVMatCell>("<MatCell col='1' row='1'/>"));
  EXPECT_FALSE(complies<QRVModelLocator>("<ModelLocator name='m' id='' modelCol='' tableName=''/>"));
  EXPECT_TRUE(complies<QRVTaskControl>("<TaskControl/>"));
}

// Which of the children, in any combination, an element complies with. Letters stand for them.
template <class Element>
std::string accepted(const std::string &attributes, const std::string &content,
                     const std::vector<std::string> &children) {
  const std::string tag = Element().getThisElementsName();
  std::string result;
  // Each bit of choice stands for one child, so three children give the numbers 0 to 7. For
  // example 5 is binary 101, which takes the first and third child and is reported as "ac". The
  // results therefore come in the order -, a, b, ab, c, ac, bc, abc, and the expected strings must
  // follow it.
  for (size_t choice = 0; choice < size_t(1) << children.size(); ++choice) {
    std::string text = "<" + tag + " " + attributes + ">" + content, letters = choice ? "" : "-";
    for (size_t i = 0; i < children.size(); ++i) {
      // Children are appended in the order given, so other orders of the same children are not
      // tried.
      if (choice >> i & 1) text += children[i], letters += char('a' + i);
    }
    if (complies<Element>(text + "</" + tag + ">")) result += letters + " ";
  }
  return result;
}

TEST(Element, CompliesWithTheChoiceBetweenItsChildren) {
  const std::string spec = "<LogicalDataSpec><MiningField name='f' type='numerical'/></LogicalDataSpec>";
  const std::string categories = "<MiningCategories>a</MiningCategories>";
  const std::string table =
      "<CategoryTable actualValueCol='' predictedValueCol='' tableName='' weightCol=''/>";
  const std::vector<std::string> functions = {"<RuleSettings/>", "<ClasSettings/>", "<ClusSettings/>"};
  EXPECT_EQ(accepted<QRVMiningField>("name='f' type='numerical'", "",
                                     {"<CategoricalProperties/>", "<NumericalProperties/>"}),
            "- a b ");
  // Either categories and matrix together or the table will do. One of the pair beside the table
  // is accepted, but all three at once are not.
  EXPECT_EQ(accepted<QRVCategoryMatrix>("name='m'", "", {categories, "<Matrix/>", table}), "ab c ac bc ");
  // The specification is fixed content present in every try. The next check drops it, and then no
  // combination complies.
  EXPECT_EQ(accepted<QRVMiningSettings>("", spec, functions), "a b c abc ");
  EXPECT_EQ(accepted<QRVMiningSettings>("", "", functions), "");
  EXPECT_EQ(accepted<QRVDataMining>("", "", {"<MiningData tableName=''/>", spec}), "a b ");
}

TEST(References, MeetAnElementOfTheKindAndTheNameAnywhereInTheDocument) {
  QRVDataMining document;
  EXPECT_FALSE(document.hasDanglingReferences());
  document.miningTask.add().trainData.set("a&b");
  EXPECT_TRUE(document.hasDanglingReferences());
  QRVMiningTask &other = document.miningTask.add();
  // A column of the same name does not resolve the reference, because trainData asks for a
  // MiningData. Naming the MiningData does, although it sits in another task.
  other.miningData.add().column.add().alias.set("a&b");
  EXPECT_TRUE(document.hasDanglingReferences());
  other.miningData.open().front().name.set("a&b");
  EXPECT_FALSE(document.hasDanglingReferences());
  EXPECT_TRUE(document.hasReferableElement(ID_MiningData, "a&b"));
  EXPECT_FALSE(document.hasReferableElement(ID_MiningField, "a&b"));
  // The answer follows the current contents: once the target is gone, the reference dangles again.
  other.miningData.reset();
  EXPECT_TRUE(document.hasDanglingReferences());
}

TEST(References, AreTheOnesOfTheGrammar) {
  QRVDataMining document;
  // Every name is a different letter, so each line of the listing can be traced to one attribute.
  // The CategoryMap is named "no" because it must turn up in neither list, while h turns up in
  // both: a MiningField can be referred to and itself refers to a Column.
  ASSERT_EQ(
      document.parseString("<DataMining><MiningTask trainData='a' validData='b'><MiningData name='c'><Column "
                           "alias='d'/></MiningData><MiningSettings><LogicalDataSpec><NameMapping "
                           "name='e'/><Taxonomy name='f'><CategoryMap name='no' nameMapping='g'/></Taxonomy>"
                           "<MiningField name='h'><CategoricalProperties nameMapping='i' taxonomy='j'/>"
                           "</MiningField></LogicalDataSpec><CategoryMatrix name='k'/><ClasSettings "
                           "costMatrix='l'/><FieldUsageEntry field='m'><FieldUsageClus similarityMatrix='n'/>"
                           "</FieldUsageEntry></MiningSettings></MiningTask></DataMining>"),
      0);
  std::ostringstream out;
  document.listAllReferences(out);
  std::istringstream lines(out.str());
  std::string list;
  // Addresses differ from run to run, so each line is cut before them. Lines without one, such as
  // the headings, stay whole, because find() then gives npos and substr() takes everything.
  for (std::string line; std::getline(lines, line);) list += line.substr(0, line.find(", address=")) + "\n";
  EXPECT_EQ(list,
            "---------- referable elements: ---------\n"
            "(ID=2=Column, name=d) pointing to (ID=Column\n"
            "(ID=3=MiningData, name=c) pointing to (ID=MiningData\n"
            "(ID=5=Taxonomy, name=f) pointing to (ID=Taxonomy\n"
            "(ID=8=MiningField, name=h) pointing to (ID=MiningField\n"
            "(ID=9=NameMapping, name=e) pointing to (ID=NameMapping\n"
            "(ID=15=CategoryMatrix, name=k) pointing to (ID=CategoryMatrix\n"
            "---------- referring elements ----------\n"
            "(ID=2=Column, name=h) generated by (ID=MiningField\n"
            "(ID=3=MiningData, name=a) generated by (ID=MiningTask\n"
            "(ID=3=MiningData, name=b) generated by (ID=MiningTask\n"
            "(ID=5=Taxonomy, name=j) generated by (ID=CategoricalProperties\n"
            "(ID=8=MiningField, name=m) generated by (ID=FieldUsageEntry\n"
            "(ID=9=NameMapping, name=g) generated by (ID=CategoryMap\n"
            "(ID=9=NameMapping, name=i) generated by (ID=CategoricalProperties\n"
            "(ID=15=CategoryMatrix, name=l) generated by (ID=ClasSettings\n"
            "(ID=15=CategoryMatrix, name=n) generated by (ID=FieldUsageClus\n"
            "---------- dangling references: yes ----------\n");
}

TEST(Entities, ReplaceEachCharacterOnce) {
  // The column back is not always equal to text. An entity already in the text is stored
  // unchanged, so "a&lt;b" comes back as "a<b". Real line breaks and tabs become numeric
  // references, while a literal "&#10;" has its ampersand escaped and so comes back as those five
  // characters, not as a line break.
  const struct {
    const char *text, *stored, *back;
  } cases[] = {
      {"", "", ""},
      {"<>&'\"", "&lt;&gt;&amp;&apos;&quot;", "<>&'\""},
      {"a&", "a&amp;", "a&"},
      {"&#39; &LT; &l", "&amp;#39; &amp;LT; &amp;l", "&#39; &LT; &l"},
      {"&#10;&#9;", "&amp;#10;&amp;#9;", "&#10;&#9;"},
      {"&lt;&gt;&amp;&apos;&quot;", "&lt;&gt;&amp;&apos;&quot;", "<>&'\""},
      {"a&lt;b", "a&lt;b", "a<b"},
      {"&amp;lt;", "&amp;lt;", "<"},
      {"&amp;amp;", "&amp;amp;", "&amp;"},
      {"&amp;amp;lt;", "&amp;amp;lt;", "&amp;lt;"},
      {"a -- b\r\n\tc", "a -- b&#13;&#10;&#9;c", "a -- b\r\n\tc"},
      {"Gr\u00f6\u00dfe<\u20ac", "Gr\u00f6\u00dfe&lt;\u20ac", "Gr\u00f6\u00dfe<\u20ac"},
  };
  for (const auto &[text, stored, back] : cases) {
    EXPECT_EQ(QRVXMLElement::convertToESCAPE(text), stored);
    EXPECT_EQ(QRVXMLElement::convertFromESCAPE(stored), back);
  }
}

TEST(Entities, ArePutBetweenTheDoubleQuotesOfADocument) {
  // Text between single quotes or outside the tags keeps its special characters. Numeric
  // references stay if they name a character XML allows; surrogates, numbers out of range and
  // malformed ones get their ampersand escaped. In whereClause, under either kind of quote, a line
  // break becomes &#10;, with \r\n counting as one, because an XML parser would turn a bare one
  // into a space and let an SQL "--" comment run on.
  const struct {
    const char *text, *expected;
    short status;
  } cases[] = {
      {"", "", 0},
      {"<a b='<&>'/>", "<a b='<&>'/>", 0},
      {"<a b=\"x<y & 'z' > &lt;&quot;\" c=\"\">&</a>",
       "<a b=\"x&lt;y &amp; 'z' &gt; &lt;&amp;quot;\" c=\"\">&</a>", 0},
      {"<a b=\"&#10;K&#228;se&#xe4;&#x1F600;&#0038;\"/>", "<a b=\"&#10;K&#228;se&#xe4;&#x1F600;&#0038;\"/>",
       0},
      {"<a b=\"&#8;&#xD800;&#xFFFF;&#x110000;&#99999999999;&#;&#x;&#X41;&#a;&#65\"/>",
       "<a "
       "b=\"&amp;#8;&amp;#xD800;&amp;#xFFFF;&amp;#x110000;&amp;#99999999999;&amp;#;&amp;#x;&amp;#X41;&amp;#a;"
       "&amp;#65\"/>",
       0},
      {"<a whereClause = 'x -- \"y\"\r\nz\r' b=\"\n\" whereClause=\"\n>\" whereClause=\"",
       "<a whereClause = 'x -- \"y\"&#10;z&#10;' b=\"\n\" whereClause=\"&#10;&gt;\" whereClause=\"", -2},
      {"<a b=\"\u00e4<\"", "<a b=\"\u00e4&lt;\"", 0},
      {"<a b=\"<\" c=\"<", "<a b=\"&lt;\" c=\"<", -2},
  };
  for (const auto &[text, expected, status] : cases) {
    // The conversion works in place, so each case needs its own copy.
    QRVString document = text;
    // A double quote left open gives -2, yet the values closed before it are already converted,
    // and the rest stays as it was.
    EXPECT_EQ(QRVXMLElement::escapeAttrValues(document), status) << text;
    EXPECT_EQ(document, expected);
  }
}

}  // namespace
