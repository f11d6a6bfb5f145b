/*
 * Checks the exact XML text for each way in which a matrix keeps its elements. textOf() saves into
 * a string and flushes, since the writer holds back the end of the last tag.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "QRVDMatrixXML.h"

namespace {

std::string textOf(const QRVDMatrix<double> &matrix) {
  std::ostringstream out;
  QRVUXMLostream xml(out);
  saveXML(matrix, xml);
  xml.flushPendingStuff();
  return out.str();
}

TEST(QRVDMatrixXML, WritesWhatTheMatrixStores) {
  QRVDSymmMatrix<double> matrix(7);
  EXPECT_EQ(textOf(matrix),
            R"(<Matrix kind="symmetric" nbRows="7" nbCols="7" diagDefault="1" offDiagDefault="0"/>
)");
  // Set above the diagonal, written below it.
  matrix.setElement(0, 1, 0.5);
  // Written although it is 0, because the default on the diagonal is 1.
  matrix.setElement(1, 1, 0);
  EXPECT_EQ(textOf(matrix),
            R"(<Matrix kind="symmetric" nbRows="7" nbCols="7" diagDefault="1" offDiagDefault="0">
 <MatCell row="1" col="0">0.5</MatCell>
 <MatCell row="1" col="1">0</MatCell>
</Matrix>
)");

  QRVDSymmMatrix<double> diagonal(7);
  // One changed place makes all seven diagonal values appear.
  diagonal.setElement(6, 6, 0.25);
  EXPECT_EQ(textOf(diagonal), R"(<Matrix kind="diagonal" nbRows="7" nbCols="7" offDiagDefault="0">
 <Array n="7" type="real"> 1 1 1 1 1 1 0.25</Array>
</Matrix>
)");
  // One cell off the diagonal turns the Array into cells, and the six ones are covered by
  // diagDefault again.
  diagonal.setElement(3, 2, 0.5);
  EXPECT_EQ(textOf(diagonal),
            R"(<Matrix kind="symmetric" nbRows="7" nbCols="7" diagDefault="1" offDiagDefault="0">
 <MatCell row="6" col="6">0.25</MatCell>
 <MatCell row="3" col="2">0.5</MatCell>
</Matrix>
)");

  // With order 2 one such element already gives full rows, cut off at the diagonal.
  QRVDSymmMatrix<double> triangle(2);
  triangle.setElement(1, 0, 0.5);
  EXPECT_EQ(textOf(triangle), R"(<Matrix kind="symmetric" nbRows="2" nbCols="2">
 <Array n="1" type="real"> 1</Array>
 <Array n="2" type="real"> 0.5 1</Array>
</Matrix>
)");

  QRVDMatrix<double> any(1, 3);
  // A matrix that is not square has no diagDefault.
  EXPECT_EQ(textOf(any), "<Matrix kind=\"any\" nbRows=\"1\" nbCols=\"3\" offDiagDefault=\"0\"/>\n");
  // Now the zeros are written out too, and offDiagDefault is dropped.
  any.setElement(0, 2, 4);
  EXPECT_EQ(textOf(any), R"(<Matrix kind="any" nbRows="1" nbCols="3">
 <Array n="3" type="real"> 0 0 4</Array>
</Matrix>
)");
}

}  // namespace
