// What can be told of a model without reading it whole: its kind, its name, its fields and its key figures.
//
// One pass over the PMML finds all of it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "QRVField.h"
#include "QRVResultType.h"

struct QRVDataField {
  QRVString ivName;
  std::optional<QRVString> ivDisplayName;
  QRV_FieldType ivType = QRV_FROM_COLUMN;
  QRV_FieldUsage ivUsage = QRV_ACTIVE;
};

struct QRVHMDLTransferStruct {
  QRV_ResultType ivModelType = QRV_NO_RESULT;
  std::optional<QRVString> ivModelName;
  std::optional<double> ivPMMLVersion;
  std::vector<QRVDataField> ivDataFields;
  std::optional<QRVString> ivTargetField;
  std::optional<QRVString> ivTask;  // the text of the task that built the model

  std::optional<int32_t> ivNumberOfClusters;
  std::vector<std::optional<QRVString>> ivClusterNames;
  std::optional<QRVString> ivClusteringModelType;  // "distributionBased" or "centerBased"

  std::optional<int32_t> ivNumberOfAssocRules;

  std::optional<double> ivCostRate;
  std::optional<double> ivErrorRate;       // that a result has given; a document has the confusion matrix
  std::vector<int32_t> ivConfusionMatrix;  // row after row
  std::optional<int32_t> ivConfusionMatrixSize;  // rows, and columns

  // Of the pass: 0, or -2 when the document is broken or something in it cannot be read. That has been
  // raised; what could be read is here all the same.
  short ivRC = 0;
  std::u16string ivEncoding;  // that the document declares; empty when it declares none
};

// An encoding holds whatever the document declares; without one the document decides. The texts that are
// found are in the code page.
QRV_EXPORT QRVHMDLTransferStruct parsePMML(std::string_view pmml, const std::u16string &encoding = {},
                                           UConverter &codePage = QRVString::getDefaultConverter());
