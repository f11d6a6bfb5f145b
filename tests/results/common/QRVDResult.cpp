/*
 * Checks what a result does around its model: it takes fields, finds them and changes their usage,
 * and writes the document that encloses the model. A small subclass fills in the hooks for the
 * model and the footer, and the fixture supplies three fields described by ten customers. The
 * result refers to these fields by pointer, so a change made to a field shows in the next document
 * written.
 */
#include "QRVDResult.h"

#include "QRVDTaxonomyPath.h"
#include "QRVMatrix2DataCursor.h"
#include "results/customers.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// A result whose model is its schema.
struct Result : QRVDResult {
  short saveResults(QRVUXMLostream &out) const override { return writeDocument(out, {.withValues = false}); }
  short writeModelElement(QRVUXMLostream &out) const override {
    writeMiningSchema(out);
    return 0;
  }
  short writePMMLFooterExtensions(QRVUXMLostream &out) const override {
    out.startElem("Extension");
    out.endElem("Extension");
    return 0;
  }
};

class ResultTest : public Customers {
protected:
  Result result;
};

// The name COLOR is given twice, to a discrete and to a continuous field. The lookup by name
// returns the discrete one and tells upper from lower case.
TEST_F(ResultTest, FindsItsFieldsAndChangesTheirUsage) {
  QRVNumericField twin("COLOR", QRV_CONTINUOUS);
  twin.setStatistics(hours({1}));
  ASSERT_EQ(result.initialize({{&children}, {&color}}, {{&hour}, {&twin}}), 0);
  EXPECT_EQ(result.findFieldByName("COLOR"), &color);
  EXPECT_EQ(result.findFieldByName("color"), nullptr);
  EXPECT_EQ(result.findFieldByIndicator(QRV_PREDICTED), nullptr);

  // NONE names none of the four fields, so the call is refused, but it is not undone: the
  // continuous COLOR is supplementary afterwards, while the discrete one at index 1 is still
  // active.
  EXPECT_EQ(refusal(result.setSupplementaryFieldNames({"NONE", "COLOR", "CHILDREN"})), 2118);
  EXPECT_EQ(result.findFieldByIndicator(QRV_SUPPLEMENTARY), &twin);
  EXPECT_EQ(result.getDiscreteFields()[1].usage, QRV_ACTIVE);
  EXPECT_EQ(result.setActiveFieldNames({"COLOR"}), 0);
  EXPECT_EQ(result.findFieldByIndicator(QRV_SUPPLEMENTARY), &children);

  EXPECT_EQ(result.updateResultFile("a"), 0);
  EXPECT_EQ(refusal(result.updateResultFile("")), 2024);
  EXPECT_EQ(result.getResultFile(), "a");
}

// Five entries with three nulls leave two fields, and HOUR keeps the usage paired with it. When
// nothing but nulls is given, there is no field left and the call is refused.
TEST_F(ResultTest, DropsTheFieldsThatAreNull) {
  EXPECT_EQ(refusal(result.initialize({{nullptr}}, {{nullptr}, {nullptr}})), 2068);
  ASSERT_EQ(result.initialize({{nullptr}, {&color}, {nullptr}}, {{nullptr}, {&hour, QRV_SUPPLEMENTARY}}), 0);
  EXPECT_EQ(result.getFields().size(), 2u);
  EXPECT_EQ(result.findFieldByIndicator(QRV_SUPPLEMENTARY), &hour);
}

TEST_F(ResultTest, WithoutAModelItsDocumentEndsWithTheDictionary) {
  struct Bare : QRVDResult {
  } bare;
  giveFields(bare);
  EXPECT_THAT(documentOf(bare), testing::EndsWith("</DataDictionary>\n</PMML>\n"));
}

TEST_F(ResultTest, TellsWhereTheTaxonomyOfItsActiveFieldsLies) {
  struct Table : QRVMatrix2DataCursor {
    using QRVMatrix2DataCursor::QRVMatrix2DataCursor;
    QRVString getLocator() const override { return "SHOP.TONES"; }
  };
  short rc;
  const QRVCategoricalField child("TONE"), parent("FAMILY");
  const QRVDTaxonomyPath path(
      std::make_unique<Table>(rc, "", std::vector<QRVString>{"a"}, QRVDMatrix<double>(1, 1)),
      {{&child, 0}, {&parent, 1}}, true);
  giveFields(result);
  // The path stands at index 0, and this number links the taxonomy attribute of COLOR to the
  // Taxonomy element.
  result.setTaxonomyPaths({&path});
  const std::string document = documentOf(result);
  EXPECT_THAT(document, HasSubstr(R"(
  <DataField name="COLOR" displayName="COLOR" optype="categorical" taxonomy="0"/>
  <DataField name="CHILDREN" displayName="CHILDREN" optype="continuous"/>
  <DataField name="HOUR" displayName="HOUR" optype="continuous"/>
  <Taxonomy name="0">
   <ChildParent childField="TONE" parentField="FAMILY" isRecursive="yes">
    <TableLocator>
     <Extension>SHOP.TONES</Extension>)"));
  EXPECT_THAT(document, HasSubstr("</MiningSchema>\n <Extension/>\n</PMML>"));
}

TEST_F(ResultTest, TheSchemaFollowsTheTypeOfTheResult) {
  giveFields(result);
  result.setFieldIndicator("COLOR", QRV_GROUP);
  EXPECT_THAT(documentOf(result), HasSubstr(R"("COLOR" usageType="group")"));
  result.setResultType(QRV_RBF_PREDICTION);
  EXPECT_THAT(documentOf(result), HasSubstr(R"("COLOR" usageType="supplementary")"));
  EXPECT_THAT(documentOf(result), HasSubstr(R"("HOUR" lowValue="6" highValue="18")"));
  // For these types HOUR is written without lowValue and highValue, which the type before still
  // had from the outer histogram limits.
  for (const int neural : {7, 9, 18, 19}) {
    result.setResultType(QRV_ResultType(neural));
    EXPECT_THAT(documentOf(result), HasSubstr(R"("HOUR"/>)"));
  }

  // No message may be pending here, so that 2536 surely comes from the treatment set next. Saving
  // still returns 0, and the attribute is left out.
  EXPECT_EQ(message(), 0);
  hour.setOutlierTreatment(QRV_INCREASING_BUCKET);
  EXPECT_THAT(documentOf(result), Not(HasSubstr("outliers")));
  EXPECT_EQ(message(), 2536);
}

TEST_F(ResultTest, TheSchemaStatesTheLimitsThatDecideWhatIsAnOutlier) {
  giveFields(result);
  hour.setLimits(0, 24);  // the histogram goes from 6 to 18
  // The first element is a typed pair because the braced ones after it give nothing to deduce the
  // list's type from.
  for (const auto &[treatment, words] : {std::pair(QRV_AS_IS, ""),
                                         {QRV_AS_MISSING, R"(outliers="asMissingValues" )"},
                                         {QRV_AS_EXTREME, R"(outliers="asExtremeValues" )"}}) {
    hour.setOutlierTreatment(treatment);
    EXPECT_THAT(documentOf(result),
                HasSubstr(std::string(R"("HOUR" )") + words + R"(lowValue="0" highValue="24")"));
  }
}

}  // namespace
