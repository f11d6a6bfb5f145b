/*
 * Reads the task of a search for association rules into fields, taxonomy paths, name mappings,
 * limits and item constraints, and checks the limits. The group and item fields have to be found
 * first, because the sort order, the name mappings and the taxonomy are all derived from them.
 * Each reading step returns a negative status as soon as something does not fit, and
 * readParameterXML then stops. checkParameters works on the values read before: it refuses limits
 * out of range, but settings that rules cannot use are dropped with a warning.
 */
#include "QRVAssocSeqPatParameters.h"

#include <algorithm>
#include <set>

#include "QRVDMessages.h"
#include "QRVMessages.h"
#include "QRVNumber.h"
#include "QRVSqlName.h"
#include "QRVTaskSources.h"
#include "QRVTrace.h"

QRVAssocSeqPatParameters::QRVAssocSeqPatParameters(short &rc, const QRVString &task,
                                                   QRVHRXDatabaseDescrCS &database)
    : QRVMiningParameters(database) {
  ivKernelKind = QRV_ASSOCIATION_KERNEL;
  ivResultType = QRV_ASSOCIATION_RULES;
  // Called in this constructor's body, where the members have their initial values and virtual
  // calls reach the overrides of this class. From a base constructor neither would hold.
  readTask(rc, "QRVAssocSeqPatParameters", task);
}

short QRVAssocSeqPatParameters::readParameterXML(Task &task) {
  short rc = returned("QRVMiningParameters::readParameterXML", QRVMiningParameters::readParameterXML(task));
  if (rc < 0) return rc;
  if (!task.settings) return qrvRefuse(msg::taskWithoutMiningSettings);
  if (rc = readItemAndGroup(task); rc < 0) return rc;
  // Brings the rows of a transaction together; in any other order its items would be scattered
  // over the cursor.
  ivDataCursor->setOrderByClause("ORDER BY " + asSQLColumn(ivGroupField->getName()));
  // Entered for level 0 before the taxonomy is read, so that a category map with the same mapping
  // finds it listed and does not enter it again.
  if (ivItemField->getNameMapping()) ivItemNameMappings.push_back({ivItemField->getNameMapping(), 0});
  if (rc = readTaxonomy(task.element.all("LogicalDataSpec").front()); rc < 0) return rc;

  const QRVTaskElement rules = task.settings.child("RuleSettings");
  if (!rules) return qrvRefuse(msg::taskWithoutRuleSettings);
  rules.number("maxRuleLength", ivMaxRuleLength);
  rules.number("minConfidence", ivMinConfidence);
  rules.number("minSupport", ivMinSupport);
  if (rc = readItemConstraints(rules.child("ItemConstraints")); rc < 0) return rc;

  ivAssociationResult.setFields(*ivItemField, *ivGroupField);
  ivAssociationResult.setMiningSettings(task.text);
  return 0;
}

// Each role refers to the member it fills, so storing into role->field sets ivGroupField or
// ivItemField, and a member that is no longer null shows a second field of that role. For the
// usages group, item, item the third entry is refused with the names of both item fields.
short QRVAssocSeqPatParameters::readItemAndGroup(const Task &task) {
  struct Role {
    std::string_view word;
    const QRVCategoricalField *&field;
    msg::Number twice, numeric, missing;
  };
  const Role roles[] = {
      {"group", ivGroupField, msg::moreThanOneGroupField, msg::groupFieldNotCategorical, msg::noGroupField},
      {"item", ivItemField, msg::moreThanOneItemField, msg::itemFieldNotCategorical, msg::noItemField}};

  for (const auto &[entry, settings, word] : task.fieldUsages) {
    const QRVString &name = settings.getDisplayName();
    // Must come before the search in roles, which would refuse the word.
    if (word == "system") continue;
    const Role *role = std::ranges::find(roles, word.view(), &Role::word);
    if (role == std::end(roles)) return qrvRefuse(msg::usageTypeNotForRules, {word, name});
    if (role->field) return qrvRefuse(role->twice, {role->field->getDisplayName(), name});
    if (settings.isNumeric()) return qrvRefuse(role->numeric, {name});
    // The cast relies on the test above: a field that is not numeric is taken to be categorical.
    role->field = static_cast<const QRVCategoricalField *>(settings.field);
  }
  // When both are missing, the group field is the one reported.
  for (const Role &role : roles)
    if (!role.field) return qrvRefuse(role.missing);
  return 0;
}

// ---- The taxonomy of the item field -----------------------------------------------------------------------

namespace {

// Empty for none.
QRVString taxonomyNameOf(const QRVString &field, const QRVTaskElement &logicalDataSpec) {
  // The first entry with the name of the field decides. If it names no taxonomy the answer is
  // empty, even if a later entry of the same name has one.
  for (const QRVTaskElement &element : logicalDataSpec.all("MiningField"))
    if (element.name("name") == field)
      return element.child("CategoricalProperties").text("taxonomy").value_or("");
  return {};
}

}  // namespace

// An item field without a taxonomy is fine, but one that names a taxonomy must find it in the
// task. The search ends at the first match, so a nameless taxonomy is refused only when it stands
// before that.
short QRVAssocSeqPatParameters::readTaxonomy(const QRVTaskElement &logicalDataSpec) {
  const QRVString name = taxonomyNameOf(ivItemField->getDisplayName(), logicalDataSpec);
  if (name.isEmpty()) return 0;
  for (const QRVTaskElement &taxonomy : logicalDataSpec.all("Taxonomy")) {
    const std::optional<QRVString> taxonomyName = taxonomy.text("name");
    if (!taxonomyName) return qrvRefuse(msg::taxonomyIncomplete);
    if (*taxonomyName == name) return readTaxonomyPaths(taxonomy, name);
  }
  return qrvRefuse(msg::taskLacksTaxonomyForField, {name, ivItemField->getDisplayName()});
}

short QRVAssocSeqPatParameters::readTaxonomyPaths(const QRVTaskElement &taxonomy, const QRVString &name) {
  for (const QRVTaskElement &categoryMap : taxonomy.all("CategoryMap")) {
    // The number of paths so far is the level of the children: the first map leads from level 0 to
    // 1, the second from 1 to 2. The order of the maps in the task therefore is the order of the
    // levels.
    std::unique_ptr<QRVDTaxonomyPath> path = newTaxonomyPathXML(categoryMap, ivTaxonomyPaths.size());
    if (!path) return QRV_ERROR;
    // Has to precede push_back, or the path would find itself.
    if (findMapping(ivTaxonomyPaths, path->getName()))
      return qrvRefuse(msg::categoryMapDefinedTwice, {path->getName()});
    ivTaxonomyPaths.push_back(std::move(path));
  }
  return taxonomyPresent() ? 0 : qrvRefuse(msg::taxonomyIncomplete, {name});
}

std::unique_ptr<QRVDTaxonomyPath> QRVAssocSeqPatParameters::newTaxonomyPathXML(
    const QRVTaskElement &categoryMap, int32_t position) {
  using Path = std::unique_ptr<QRVDTaxonomyPath>;
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "Entering QRVAssocSeqPatParameters::newTaxonomyPathXML");
  const std::optional<QRVString> name = categoryMap.name("name"), child = categoryMap.name("childCol"),
                                 parent = categoryMap.name("parentCol"), type = categoryMap.text("mapType");
  const std::optional<QRVTableLocator> table = categoryMap.table("tableName");
  // The message reads the name anew, as it may be the very part that is missing.
  if (!name || !table || !child || !parent || !type)
    return taskFailure<Path>(msg::categoryMapIncomplete, {categoryMap.text("name").value_or("")});
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_MOST, "name=" << *name);

  // Child first, parent second: fields[0] and fields[1] below depend on this order.
  auto cursor =
      newTableCursor(ivDatabase, *name, *table, {{*child, QRV_CATEGORICAL}, {*parent, QRV_CATEGORICAL}});
  if (!cursor)
    return taskFailure<Path>(msg::categoryMapTableNotUsable, {*name, table->text(), *child, *parent});
  const std::vector<QRVCategoricalField *> fields = cursor->getCategoricalFields();

  if (const std::optional<QRVString> names = categoryMap.name("nameMapping")) {
    const QRVDNameMapping *mapping = findMapping(ivNameMappings, *names);
    if (!mapping) return taskFailure<Path>(msg::taskLacksNameMappingForCategoryMap, {*names, *name});
    // Each mapping is listed once, with the level that used it first. A new one in the map at
    // position 1 belongs to its parents and is entered for level 2.
    if (std::ranges::count(ivItemNameMappings, mapping, &LevelNames::mapping) == 0) {
      fields[1]->setNameMapping(mapping);
      ivItemNameMappings.push_back({mapping, position + 1});
    }
  }
  // The levels point to fields of the cursor, so the path takes over the cursor along with them. A
  // mapType other than "non-recursive" gives true, whatever the word is.
  std::vector<QRVDTaxonomyPath::Level> levels = {{fields[0], position}, {fields[1], position + 1}};
  return std::make_unique<QRVDTaxonomyPath>(std::move(cursor), std::move(levels), *type != "non-recursive");
}

// ---- Item constraints -------------------------------------------------------------------------------------

short QRVAssocSeqPatParameters::readItemConstraints(const QRVTaskElement &constraints) {
  if (!constraints) return 0;
  const QRVString type = constraints.text("type").value_or("including");
  if (type != "including" && type != "excluding") return qrvRefuse(msg::itemConstraintsNotValid);

  // The vector keeps the order of the task while the set finds repetitions. The blanks go before
  // the comparison: "A", "A  " and "B" become A and B.
  std::vector<QRVString> names;
  std::set<QRVString> known;
  for (const QRVTaskElement &item : constraints.all("Item")) {
    const std::optional<QRVString> text = item.text("name");
    if (!text) return qrvRefuse(msg::itemConstraintsNotValid);
    const QRVString name(qrvRemoveTrailingBlanks(text->view()));  // as the items of the data
    if (known.insert(name).second) names.push_back(name);
  }
  // Constraints that are present must name an item; to have none, a task leaves the element out.
  if (names.empty()) return qrvRefuse(msg::itemConstraintsNotValid);
  ivItemConstraints.emplace(type == "including", names);
  return 0;
}

// ---- Checking ---------------------------------------------------------------------------------------------

short QRVAssocSeqPatParameters::checkParameters() {
  short rc = returned("QRVMiningParameters::checkParameters", QRVMiningParameters::checkParameters());
  if (rc < 0) return rc;
  if (!isPercentage(ivMinSupport))
    return qrvRefuse(msg::minimumSupportPercentNotValid, {qrvRealToStringC(ivMinSupport)});
  if (!isPercentage(ivMinConfidence))
    return qrvRefuse(msg::minimumConfidencePercentNotValid, {qrvRealToStringC(ivMinConfidence)});
  if (ivMaxRuleLength < 0) return qrvRefuse(msg::maximumRuleLengthNegative, {ivMaxRuleLength});
  // Refusals come before the warnings, as they end the check. rc keeps the last warning: if
  // weights and outlier treatments are both dropped, it is that of the outlier treatments.
  if (dropWeights()) rc = qrvWarn(msg::weightsIgnoredByRules);
  if (dropOutlierTreatments()) rc = qrvWarn(msg::outlierTreatmentsIgnoredByRules);
  QRVTRACE(QRV_DATA_ACCESS, QRVTRC_BASIC, "Leaving QRVAssocSeqPatParameters::checkParameters with rc=0");
  return rc;
}
