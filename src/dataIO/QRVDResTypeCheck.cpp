#include "QRVDResTypeCheck.h"

#include <istream>

#include "QRVNumber.h"

namespace {

constexpr std::string_view cvTypeKeyword = "QRV-RESULT-TYPE";
constexpr std::string_view cvRegressionHeader = "STAT Statistic result,string,STAT Linear regression result";

}  // namespace

QRVDResTypeCheck::QRVDResTypeCheck(std::istream &in) {
  char beginning[1000] = "";
  in.get(beginning, sizeof beginning, '\0');
  checkType(beginning);
}

void QRVDResTypeCheck::checkType(std::string_view text) {
  text = qrvSkipWhiteSpace(text);
  if (text.starts_with(cvRegressionHeader)) {
    ivFamily = LINEAR_REGRESSION;
  } else if (text.starts_with(cvTypeKeyword)) {
    int isAll;
    const int32_t type = qrvStringToInteger(text.substr(cvTypeKeyword.size()), isAll);
    ivFamily = convertV6APItag(static_cast<QRV_ResultType>(type));
  } else {
    ivFamily = text.starts_with("<?xml") ? XML_DOCUMENT : NOT_RECOGNISED;
  }
}

QRVDResTypeCheck::Family QRVDResTypeCheck::convertV6APItag(QRV_ResultType type) {
  constexpr struct {
    int32_t first, last;
    Family family;
  } families[] = {
      {1, 1, ASSOCIATION},
      {2, 3, STATISTICS},
      {4, 6, TREE_CLASSIFICATION},
      {7, 9, NEURAL_CLASSIFICATION},
      {10, 12, DEMOGRAPHIC_CLUSTERING},
      {13, 15, NEURAL_CLUSTERING},
      {16, 17, RBF_PREDICTION},
      {18, 19, NEURAL_PREDICTION},
      {20, 23, STATISTICS},
      {24, 24, LINEAR_REGRESSION},
      {25, 29, STATISTICS},
  };
  for (const auto &[first, last, family] : families)
    if (first <= type && type <= last) return family;
  return NOT_RECOGNISED;
}
