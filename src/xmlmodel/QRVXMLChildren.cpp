// The lists of children, for every element that is a child.
#include "QRVDataMining.h"

// The members stand in this source file instead of the header, so other files get them only
// through the instantiations at the end.
template <class Element>
QRVXMLChildrenOf<Element>::~QRVXMLChildrenOf() = default;
template <class Element>
QRVXMLChildrenOf<Element>::QRVXMLChildrenOf(const QRVXMLChildrenOf &) = default;
template <class Element>
QRVXMLChildrenOf<Element>::QRVXMLChildrenOf(QRVXMLChildrenOf &&) noexcept = default;
template <class Element>
QRVXMLChildrenOf<Element> &QRVXMLChildrenOf<Element>::operator=(const QRVXMLChildrenOf &) = default;
template <class Element>
QRVXMLChildrenOf<Element> &QRVXMLChildrenOf<Element>::operator=(QRVXMLChildrenOf &&) noexcept = default;

// Destroys the elements, so a reference that start() or at() gave earlier must not be used
// afterwards.
template <class Element>
void QRVXMLChildrenOf<Element>::reset() {
  ivChildren.clear();
}

// The bound for at(): compliesToDTD() and buildXML() loop with an index below it.
template <class Element>
size_t QRVXMLChildrenOf<Element>::count() const {
  return ivChildren.size();
}

// Adds no range check; the index must be less than count(). The result is the base type, so that
// an element can walk its lists without knowing what they hold.
template <class Element>
const QRVXMLElement &QRVXMLChildrenOf<Element>::at(size_t index) const {
  return ivChildren[index];
}

// Gives the element to fill next. A list appends a new one; a single child that is there already
// is handed out again with its old values, so it never becomes two.
template <class Element>
Element &QRVXMLChildrenOf<Element>::start() {
  return ivSingle && contains() ? ivChildren.front() : ivChildren.emplace_back();
}

// An element type used in a Child or List needs its line here, or the program does not link. These
// lines must follow the definitions above, since only members defined by then are instantiated.
// QRVDataMining has none because it is no element's child.
template class QRVXMLChildrenOf<QRVColumn>;
template class QRVXMLChildrenOf<QRVMiningData>;
template class QRVXMLChildrenOf<QRVNameMapping>;
template class QRVXMLChildrenOf<QRVCategoryMap>;
template class QRVXMLChildrenOf<QRVTaxonomy>;
template class QRVXMLChildrenOf<QRVCategoricalProperties>;
template class QRVXMLChildrenOf<QRVNumericalProperties>;
template class QRVXMLChildrenOf<QRVMiningField>;
template class QRVXMLChildrenOf<QRVLogicalDataSpec>;
template class QRVXMLChildrenOf<QRVMiningCategories>;
template class QRVXMLChildrenOf<QRVMatCell>;
template class QRVXMLChildrenOf<QRVCMatrix>;
template class QRVXMLChildrenOf<QRVCategoryTable>;
template class QRVXMLChildrenOf<QRVCategoryMatrix>;
template class QRVXMLChildrenOf<QRVItem>;
template class QRVXMLChildrenOf<QRVItemConstraints>;
template class QRVXMLChildrenOf<QRVRuleSettings>;
template class QRVXMLChildrenOf<QRVTreeClasSettings>;
template class QRVXMLChildrenOf<QRVClasSettings>;
template class QRVXMLChildrenOf<QRVDemClusSettings>;
template class QRVXMLChildrenOf<QRVClusSettings>;
template class QRVXMLChildrenOf<QRVFieldUsageDemClus>;
template class QRVXMLChildrenOf<QRVFieldUsageClus>;
template class QRVXMLChildrenOf<QRVFieldUsageEntry>;
template class QRVXMLChildrenOf<QRVMiningSettings>;
template class QRVXMLChildrenOf<QRVTaskControl>;
template class QRVXMLChildrenOf<QRVModelLocator>;
template class QRVXMLChildrenOf<QRVMiningTask>;
template class QRVXMLChildrenOf<QRVClasTestTask>;
