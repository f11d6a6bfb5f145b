// Tells from the beginning of a text which family of results it holds.
//
//   QRV-RESULT-TYPE 10 ...     by the number of the result type
//   STAT Statistic result,...  the old form of a linear regression
//   <?xml ...                  a document, whatever is in it
#pragma once

#include <iosfwd>
#include <string_view>

#include "QRVResultType.h"
#include "export.h"

class QRV_EXPORT QRVDResTypeCheck {
public:
  enum Family : int {
    NOT_RECOGNISED,
    STATISTICS,
    DEMOGRAPHIC_CLUSTERING,
    NEURAL_CLUSTERING,
    TREE_CLASSIFICATION,
    NEURAL_CLASSIFICATION,
    RBF_PREDICTION,
    NEURAL_PREDICTION,
    LINEAR_REGRESSION,
    ASSOCIATION,
    XML_DOCUMENT,
  };

  explicit QRVDResTypeCheck(std::string_view text) { checkType(text); }
  explicit QRVDResTypeCheck(std::istream &in);  // reads up to 999 characters
  void checkType(std::string_view text);
  Family getFamily() const { return ivFamily; }

  static Family convertV6APItag(QRV_ResultType type);

private:
  Family ivFamily = NOT_RECOGNISED;
};
