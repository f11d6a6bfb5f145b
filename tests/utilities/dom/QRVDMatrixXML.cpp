/*
 * Checks the XML form of a matrix in both directions. Saving depends on the storage: defaults as
 * attributes, a diagonal as one Array, single elements as MatCell and a dense matrix as one Array
 * per row. Loading starts from the matrix that is passed in, so whatever the element leaves out
 * keeps its former value. Contradictions in size or content give -2.
 */
#include "QRVDMatrixXML.h"

#include <gtest/gtest.h>

#include <sstream>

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
  // A symmetric matrix stores the lower triangle, so (0, 1) is written as row 1, col 0.
  matrix.setElement(0, 1, 0.5);
  // 0 differs from the diagonal default 1 and therefore needs a cell of its own.
  matrix.setElement(1, 1, 0);
  EXPECT_EQ(textOf(matrix),
            R"(<Matrix kind="symmetric" nbRows="7" nbCols="7" diagDefault="1" offDiagDefault="0">
 <MatCell row="1" col="0">0.5</MatCell>
 <MatCell row="1" col="1">0</MatCell>
</Matrix>
)");

  QRVDSymmMatrix<double> diagonal(7);
  diagonal.setElement(6, 6, 0.25);
  // The whole diagonal is written, so there is no diagDefault.
  EXPECT_EQ(textOf(diagonal), R"(<Matrix kind="diagonal" nbRows="7" nbCols="7" offDiagDefault="0">
 <Array n="7" type="real"> 1 1 1 1 1 1 0.25</Array>
</Matrix>
)");
  // The diagonal is now split into cells: the ones equal to the default vanish, and (6, 6) comes
  // before the new cell.
  diagonal.setElement(3, 2, 0.5);
  EXPECT_EQ(textOf(diagonal),
            R"(<Matrix kind="symmetric" nbRows="7" nbCols="7" diagDefault="1" offDiagDefault="0">
 <MatCell row="6" col="6">0.25</MatCell>
 <MatCell row="3" col="2">0.5</MatCell>
</Matrix>
)");

  QRVDSymmMatrix<double> triangle(2);
  triangle.setElement(1, 0, 0.5);
  // Just the lower triangle: row 0 has one value, row 1 has two. No default is left to tell.
  EXPECT_EQ(textOf(triangle), R"(<Matrix kind="symmetric" nbRows="2" nbCols="2">
 <Array n="1" type="real"> 1</Array>
 <Array n="2" type="real"> 0.5 1</Array>
</Matrix>
)");

  QRVDMatrix<double> any(1, 3);
  EXPECT_EQ(textOf(any), "<Matrix kind=\"any\" nbRows=\"1\" nbCols=\"3\" offDiagDefault=\"0\"/>\n");
  any.setElement(0, 2, 4);
  EXPECT_EQ(textOf(any), R"(<Matrix kind="any" nbRows="1" nbCols="3">
 <Array n="3" type="real"> 0 0 4</Array>
</Matrix>
)");
}

// Loads into the given matrix. The parse is checked separately, so the result returned is that of
// the matrix alone.
short load(QRVDMatrix<double> &matrix, std::string_view text) {
  QRVDOMDocument document;
  EXPECT_EQ(QRVDOMDocument::parseDocument({text}, {}, document), 0) << text;
  return document.getContentMatrix(document.getDOMDocumentElement(), matrix);
}

TEST(QRVDMatrixXML, ReadsEveryFormThatItWrites) {
  for (bool symmetric : {false, true}) {
    for (long values = 0; values < 40; ++values) {
      QRVDMatrix<double> matrix(8, 8);
      ASSERT_EQ(matrix.setShape(8, 8, symmetric), 0);
      matrix.setDiagDefault(0.5);
      matrix.setOffDiagDefault(2);
      // Squares leave 0, 1 or 4 when divided by 8, so the elements gather in three rows and some
      // are overwritten; the growing number leads through several storages.
      for (long i = 0; i < values; ++i) matrix.setElement(i * i % 8, i * 3 % 8, i);
      // The other shape shows that the size comes from the text.
      QRVDMatrix<double> read(1, 2);
      read.setDiagDefault(0.5);
      read.setOffDiagDefault(2);
      const std::string text = textOf(matrix);
      ASSERT_EQ(load(read, text), 0) << text;
      for (long i = 0; i < 64; ++i)
        ASSERT_EQ(read.getElement(i / 8, i % 8), matrix.getElement(i / 8, i % 8)) << text;
      // A diagonal is saved with a kind of its own and comes back as not symmetric.
      EXPECT_EQ(read.isSymmetric(), symmetric && matrix.getState() != QRVMAT_DIAG);
    }
  }
}

TEST(QRVDMatrixXML, KeepsWhatTheElementDoesNotTell) {
  QRVDSymmMatrix<double> matrix(3);
  // Without kind the matrix becomes an ordinary one; without sizes it stays 3 x 3. The empty third
  // Array leaves row 2 at its defaults, so (2, 2) is still 1.
  EXPECT_EQ(load(matrix, "<Matrix><Array n='1'>5</Array><Array n='2'>0 6</Array><Array n='0'/></Matrix>"), 0);
  EXPECT_FALSE(matrix.isSymmetric());
  EXPECT_EQ(matrix.getNbRows(), 3);
  EXPECT_EQ(matrix.getElement(1, 1), 6);
  EXPECT_EQ(matrix.getElement(2, 2), 1);

  QRVDSymmMatrix<double> diagonal(3);
  // The unreadable diagDefault is no error. The third diagonal value is missing in the Array and
  // reads as 0.
  EXPECT_EQ(load(diagonal, "<Matrix kind='diagonal' diagDefault='x'><Array>5 6</Array></Matrix>"), 0);
  EXPECT_EQ(diagonal.getElement(1, 1), 6);
  EXPECT_EQ(diagonal.getElement(2, 2), 0);
}

TEST(QRVDMatrixXML, RefusesWhatContradictsItself) {
  // Each text breaks one rule for the 2 x 2 matrix: unequal sizes for a symmetric one, a negative
  // or huge size, no Array or two for a diagonal, a missing row, a row that is too long, a cell
  // outside or without a column, or a value that is no number.
  for (const char *text : {
           "<Matrix kind='symmetric' nbRows='2' nbCols='3'/>",
           "<Matrix nbRows='-1'/>",
           "<Matrix nbRows='2000000000' nbCols='2000000000'><MatCell row='7' col='7'>1</MatCell></Matrix>",
           "<Matrix kind='diagonal'/>",
           "<Matrix kind='diagonal'><Array>1</Array><Array>1</Array></Matrix>",
           "<Matrix kind='diagonal'><Array>one</Array></Matrix>",
           "<Matrix><Array>1 2</Array></Matrix>",
           "<Matrix><Array>1 2 3</Array><Array>1</Array></Matrix>",
           "<Matrix><MatCell row='2' col='0'>1</MatCell></Matrix>",
           "<Matrix><MatCell row='0' col='-1'>1</MatCell></Matrix>",
           "<Matrix><MatCell row='0'>1</MatCell></Matrix>",
           "<Matrix><MatCell row='0' col='0'>one</MatCell></Matrix>",
       }) {
    QRVDMatrix<double> matrix(2, 2);
    EXPECT_EQ(load(matrix, text), -2) << text;
  }
  QRVDMatrix<long> matrix(2, 2);
  // Empty arguments are refused as well, here with long elements.
  EXPECT_EQ(loadXML(matrix, {}, {}), -2);
}

}  // namespace
