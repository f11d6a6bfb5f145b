// What the parts of one run with a tree share: a build, a test, or the application of a model. The model, its
// nodes, the readers, the writers and the kernel read and set the members directly; the kernel adds its own
// in TreeGlobal.
#pragma once

#include <iostream>
#include <memory>

#include "QRVDClassificationResult.h"
#include "QRVDTreeMatrix.h"
#include "QRVDUseMode.h"

class QRVDataInput;

// What the parameters of a task tell the model. They own what is pointed to.
struct QRVDTreeParameters {
  QRVDataInput *data = nullptr;
  QRVDataInput *validationData = nullptr;
  std::vector<QRVString> fieldNames = {};  // of the model's fields, the target among them
  QRVString targetFieldName = {};          // its alias, when it has one
  bool testTask = false;
  bool nodeDistributions = true;
  QRVDClassificationResult *result = nullptr;
};

struct QRV_EXPORT QRVDTreeGlobal {
  virtual ~QRVDTreeGlobal() = default;
  // Asked before this many numbers of a model or of a cost matrix are written: a large one takes seconds, in
  // which its run may be cancelled.
  virtual bool goesOnWriting(long /*numbers*/) { return true; }

  // ---- The run --------------------------------------------------------------------------------------------
  QRVDTreeParameters ivParameters;
  QRV_UseMode ivMode = QRV_BUILD_MODE;
  bool ivStandAlone = true;          // no task stands behind it
  bool ivUseValidationData = false;  // in the place of the task's data
  bool ivCollectStatistics = true;   // nodes keep the distributions of the records that are classified
  bool ivAddNewClassLabels = false;  // the tree is a stored one: the data may have classes that it lacks
  int ivPMMLVersion = 0;             // of a model that was read: 1 for 1.1, 2 for 2.0
  QRVString ivWorkingDirectory;      // for temporary files; empty: the system's
  QRVString ivRulesName;             // rules are printed only when it is not empty
  std::ostream *ivOut = &std::cout;  // for printouts that are given no stream

  // ---- The data, which owns its fields --------------------------------------------------------------------
  QRVDataInput *ivDataInput = nullptr;
  std::vector<QRVField *> ivFields;  // one for each feature
  int ivNumberOfFields = 0;          // with the class field, when the records have one
  long ivNumberOfRecords = -1;       // -1: not known

  // ---- The class ------------------------------------------------------------------------------------------
  bool ivHasClassField = false;
  QRVField *ivClassField = nullptr;
  bool ivClassIsCategorical = true, ivClassIsContinuous = false;
  int ivNumberOfClasses = 0;
  // The first classes, this many, had records when the tree grew: only they are predicted.
  int ivClassesOfGrowth = 0;

  // ---- What wrong predictions cost ------------------------------------------------------------------------
  QRVDTreeMatrix ivCostMatrix;        // normalised; decisions go by it
  QRVDTreeMatrix ivGivenCostMatrix;   // as a model stores it
  bool ivCostMatrixGiven = false;     // by the task, a stored model, or the skew of the classes
  bool ivCostMatrixAdjusted = false;  // a build has costs other than 1: its nodes show costs, not counts
  double ivCostRate = 100;            // only handed on to the model

  // ---- How well the records were classified ---------------------------------------------------------------
  std::unique_ptr<QRVDClassificationResult> ivTestResult;  // the confusion counts; null for a numeric class
  double ivErrorRate = 100;                                // percent
  double ivErrorSum = 0, ivSquaredErrorSum = 0;            // of actual minus predicted, for a numeric class
};
