// A tree for people to read: as a rule for each leaf,
//
//   If ( age: >= 30.5 )
//   and ( car: not in [ sports ] )
//   then low
//
// and the small displays of its parts, for inspection.
#include "QRVDTextStream.h"
#include "QRVDTreeClassifier.h"
#include "QRVMsg.h"

// ---- Rules ------------------------------------------------------------------------------------------------

void QRVDTreeClassifier::printRules(CommandLine arguments, std::ostream &out) const {
  // Nothing is written, not even the header, while new class labels are being added or when no
  // name for the rules is given.
  if (ivGlobal->ivAddNewClassLabels || ivGlobal->ivRulesName.isEmpty()) return;
  printHeader(arguments, out);
  out << "\n        Classification Rules\n        ~~~~~~~~~~~~~~~~~~~~\n\n";
  if (ivRoot) ivRoot->printRules(ivFeatures, out);
}

void QRVDTreeNodeCl::printRules(const QRVDTreeFeatures &features) const {
  printRules(features, *_global->ivOut);
}

void QRVDTreeNodeCl::printRules(const QRVDTreeFeatures &features, std::ostream &out) const {
  const QRVDClassicNumbers classic(out);
  // Each leaf gives a complete rule, with its conditions repeated from the root on.
  qrvForEachNode(*this, [&](const QRVDTreeNodeCl &node) {
    if (!node.isLeaf()) return;
    node.printAncestors(out, true);
    // A tree that is a single leaf has no conditions, so no "If" stands before its prediction.
    out << (node._parent ? "\tthen " : "\tlabel = ");
    node.printPrediction(features, out);
    out << '\n';
  });
}

// Climbs to the root and then prints the collected conditions in reverse. The argument tells
// whether the test of this node itself holds, and matters only if it has one.
void QRVDTreeNodeCl::printAncestors(std::ostream &out, bool taken) const {
  std::vector<std::pair<const QRVDTreeNodeCl *, bool>> path;  // from here up to the root
  for (const QRVDTreeNodeCl *node = this; node; node = node->_parent) {
    if (node->_test) path.emplace_back(node, taken);
    // For the parent in the next round, its test holds exactly if the way comes from its first
    // child. For the second child of A, itself the first child of the root, this gives the root's
    // condition and then the opposite of A's.
    taken = node->isFirstChild();
  }
  for (; !path.empty(); path.pop_back()) {
    const auto [node, holds] = path.back();
    // Only the root has no parent, and its condition is printed first.
    out << (node->_parent ? "\tand " : "\tIf ");
    node->_test->print2(out, holds);
  }
}

void QRVDTreeTestCondition::print2(std::ostream &out, bool taken) const {
  out << "( " << ivFeature->name() << ':';
  if (ftrType() == QRV_FTR_CONTINUOUS) {
    out << (taken ? " < " : " >= ") << ivThreshold;
  } else if (ftrType() == QRV_FTR_CATEGORICAL) {
    out << (taken ? " in " : " not in ") << " [";
    for (const int id : ivSet.ids()) out << ' ' << ivFeature->ivHashTable.textOf(id);
    out << " ]";
  }
  out << " )\n";
}

// ---- Displays ---------------------------------------------------------------------------------------------

void QRVDTreeFeature::print(std::ostream &out) const {
  printNameAndType(out);
  if (hasCategories()) ivHashTable.display(out);
}

void QRVDTreeHashTable::display(std::ostream &out) const {
  out << size() << " items. \n";
  for (int id = 0; id < size(); ++id) out << '(' << textOf(id) << " -> " << id << ")\t";
  out << std::endl;
}

void QRVDTreeSet::print(std::ostream &out) const {
  out << " [";
  for (const int id : ivIds) out << ' ' << id;
  out << " ]";
}

short QRVDTreeSet::read(std::istream &in, int count) {
  // The count falls only after a number has been read and added, so it reaches 0 exactly when all
  // were there. A count of 0 reads nothing and succeeds.
  for (int id; count > 0 && in >> id; --count) addAsLast(id);
  if (count <= 0) return 0;
  // Later reads from the stream then fail as well. The ids that were read before the error stay in
  // the set.
  in.setstate(std::ios::badbit);
  std::cerr << "QRVDTreeSet::read -  read error\n";
  return QRV_ERROR;
}

void QRVDTreeMatrix::print(std::string_view name) const {
  std::cout << "matrix " << name << " size - " << ivRows << " rows, " << ivColumns
            << " columns\n    values:\n";
  for (int row = 0; row < ivRows; ++row) {
    std::cout << "        row " << row + 1 << ' ';
    for (int column = 0; column < ivColumns; ++column)
      std::cout << ' ' << QRVString::fromRealCDecimal(val(row, column), 6);
    std::cout << '\n';
  }
}
