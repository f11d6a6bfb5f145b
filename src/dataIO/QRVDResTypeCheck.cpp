/*
 * Compares the beginning of a text, after any white space, with the known headers. When it is a
 * result type, the number behind the keyword is mapped to a family by convertV6APItag.
 */
#include "QRVDResTypeCheck.h"

#include <istream>

#include "QRVNumber.h"

namespace {

constexpr std::string_view cvTypeKeyword = "QRV-RESULT-TYPE";
constexpr std::string_view cvRegressionHeader = "STAT Statistic result,string,STAT Linear regression result";

}  // namespace

QRVDResTypeCheck::QRVDResTypeCheck(std::istream &in) {
  char beginning[1000] = "";
  // With '\0' as the delimiter, line ends do not stop the reading. An empty stream leaves the text
  // empty, which is not recognised. What was read is gone from the stream, so a caller who wants
  // the whole result has to go back.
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

// The first test that holds decides, so a type that is both a neural prediction and a prediction
// counts as neural.
QRVDResTypeCheck::Family QRVDResTypeCheck::convertV6APItag(QRV_ResultType type) {
  if (qrvIsAssociation(type)) return ASSOCIATION;
  if (qrvIsTree(type)) return TREE_CLASSIFICATION;
  if (qrvIsNeuralClassification(type)) return NEURAL_CLASSIFICATION;
  if (qrvIsDemographic(type)) return DEMOGRAPHIC_CLUSTERING;
  if (qrvIsNeuralClustering(type)) return NEURAL_CLUSTERING;
  if (qrvIsNeuralPrediction(type)) return NEURAL_PREDICTION;
  if (qrvIsPrediction(type)) return RBF_PREDICTION;
  if (type == QRV_LINEAR_REGRESSION) return LINEAR_REGRESSION;
  // The other numbers that stand in text result files are those of statistics.
  return type > QRV_NO_RESULT && type <= QRV_QUANTILE_STATISTICS_VARIANT ? STATISTICS : NOT_RECOGNISED;
}
