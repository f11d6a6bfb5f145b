// The table function that classifies rows with a tree, the system's own or another maker's. The server opens
// it with the PMML document, fetches once for each row, and closes it:
//
//   QRVTreeClassApply_ScratchPad *pad;
//   if (qrvTreeClassApply_openL({pmml}, nullptr, &pad) < 0) ...
//   QRVModelPredictedClass *result;
//   if (qrvTreeClassApply_fetch(pad, "<column name=\"AGE\">31</column>", &result) == 0) use(*result);
//   qrvTreeClassApply_close(pad);
//
// Each entry returns 0, or a negative status whose message it has raised through the messaging that the
// caller has set up for the thread: QRV_SEVERE for a lack of memory, which the caller's new-handler raises. No
// exception leaves them. A scratchpad belongs to one thread at a time.
#pragma once

#include "QRVDMemData.h"
#include "export.h"

struct QRVLangContext;
struct QRVTreeClassApply_ScratchPad;

// What a fetch hands out. It belongs to the scratchpad, and holds until the next fetch.
struct QRVModelPredictedClass {
  const char *predictedClass = nullptr;  // null after a failure, and from a tree that predicts numbers
  long classFlag = 1;
  double confidence = -1;  // from 0 to 1 when there is a class
  // 0: the confidence says nothing, since the record's node has no counts, or some node has no distribution at all.
  int distributionFlag = 1;
};

extern "C" {
// The document need not outlive the call. Without a context it tells its own encoding, and texts are in the
// code page of the thread. The scratchpad is set only on success; the other entries need one that is.
QRV_EXPORT int qrvTreeClassApply_openL(QRVDMemData pmml, const QRVLangContext *context,
                                       QRVTreeClassApply_ScratchPad **scratchpad);
// The record is a text as QRVRecordText.h tells. The result is set also after a failure.
QRV_EXPORT int qrvTreeClassApply_fetch(QRVTreeClassApply_ScratchPad *scratchpad, const char *record,
                                       QRVModelPredictedClass **result);
// What is wrong with a record is raised for the first one only: this makes the next one the first again.
QRV_EXPORT int qrvTreeClassApply_reset(QRVTreeClassApply_ScratchPad *scratchpad);
QRV_EXPORT int qrvTreeClassApply_close(QRVTreeClassApply_ScratchPad *scratchpad);
}
