/*
 * Checks the text form of arrays: loadNumeric reads the count, the init value and then the
 * elements, while loadBasic expects the init value before the count.
 */
#include "QRVArrayIO.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::ElementsAre;

enum Code { NONE, SOME };
std::istream &operator>>(std::istream &in, Code &code) {
  int number = 0;
  in >> number;
  code = static_cast<Code>(number);
  return in;
}

namespace {

TEST(QRVArrayIO, ReadsTheLineItWrites) {
  // A count of -1 stands alone, with no init value behind it. The line end stays unread in each
  // case.
  for (std::string line : {"3 -1 4 5 6\n", "0 7\n", "-1\n"}) {
    std::istringstream in(line);
    std::ostringstream out;
    QRVArrayIO<long>::saveNumeric(out, QRVArrayIO<long>::loadNumeric(in).get());
    EXPECT_EQ(out.str(), line);
    EXPECT_EQ(in.get(), '\n');
  }
  std::istringstream codes("1 0 1");
  EXPECT_THAT(*QRVArrayIO<Code>::loadNumeric(codes), ElementsAre(SOME));
  // Init value 0.5, count 2, then the two elements; the 9 is left over.
  std::istringstream basic("0.5 2 1 2.5 9");
  auto array = QRVArrayIO<double>::loadBasic(basic);
  EXPECT_THAT(*array, ElementsAre(1, 2.5));
  EXPECT_EQ(array->initValue(), 0.5);
}

TEST(QRVArrayIO, EndsWithTheStreamWhateverCountItPromises) {
  // The count must not be trusted for the allocation: reading stops where the stream ends and
  // keeps the two values found.
  std::istringstream in("4000000000000 0 1 2");
  EXPECT_THAT(*QRVArrayIO<long>::loadNumeric(in), ElementsAre(1, 2));
  EXPECT_TRUE(in.fail());
}

}  // namespace
