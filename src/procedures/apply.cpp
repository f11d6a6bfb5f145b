// The table function qrvTreeClassApply, as the server calls it: it gives the entries of the tree engine what they
// expect of their caller. That is the document of a model that is named as the procedures name one, and messaging,
// whose messages become SQLSTATE and text.
//
// The server opens the function once for a statement and a model, fetches once for each row and closes it. It
// passes the same arguments each time, but for the record, and keeps the scratchpad in between. Other routines may
// run between two steps, and each step may come on another thread.
#include <algorithm>
#include <cstring>

#include "QRVDOMDocument.h"
#include "QRVMessages.h"
#include "QRVMessagingTurn.h"
#include "QRVTaskProcedure.h"
#include "qrvTreeClassApply.h"

namespace {

enum Step : int32_t { OPEN, FETCH, CLOSE };
// The null indicators. Those before RECORD are of the model's row.
enum Indicator { RECORD = 4, PREDICTED, CONFIDENCE };
constexpr size_t classRoom = 32673;  // bytes, as the server declares it; a NUL ends the text

// The entries of the engine let no exception out. What they tell as a lack of memory becomes one again.
int checked(int status) {
  if (status == QRV_SEVERE) throw QRVMemoryException();
  return status;
}

// One model, open for one statement.
class Scan {
public:
  Scan() = default;
  Scan(const Scan &) = delete;
  Scan &operator=(const Scan &) = delete;
  ~Scan() {
    if (ivPad) qrvTreeClassApply_close(ivPad);
    qrvCleanUp([this] {
      const QRVMessagingTurn turn(messaging);
      ivError.reset();  // ends the messaging object of the thread
    });
  }

  // The messaging object of this scan, between the steps. During a step the thread has it, through a
  // QRVMessagingTurn.
  std::unique_ptr<QRVMsg> messaging;

  // The first operation; open is the next. Both are false when they fail, which has been raised.
  bool start(const char *name, const QRVString &codePage) {
    short status = 0;
    ivError.emplace(status, QRV_CALL_SQL, name, QRVString::getDefaultLocale(), codePage, QRVCallId());
    if (status >= 0) status = ivError->init();
    // Nearly every record has columns that the tree does not ask for: only the error log tells.
    QRVMsg::getInstance()->ikeepFromCaller(msg::unknownColumnOfRecord);
    return status >= 0;
  }

  bool open(const QRVLobLocator &row) {
    QRVHRXDatabaseDescrCS database(QRVHRXDatabaseDescrCS::ofCaller);
    const QRVDatabaseUse use(database);
    const std::unique_ptr<QRVHeadedModel> model = use ? QRVHeadedModel::fromDb(database, row) : nullptr;
    const std::optional<std::string_view> pmml = model ? model->getPMMLOfBareTree() : std::nullopt;
    const QRVLangContext context = {.converter = ivError->getConverter(), .isUTF16BE = true};
    return pmml && checked(qrvTreeClassApply_openL({*pmml}, &context, &ivPad)) >= 0;
  }

  void resume() const { ivError->resumeCodePage(); }

  // Null when it fails, which has been raised.
  const QRVModelPredictedClass *classify(const char *record) {
    QRVModelPredictedClass *result = nullptr;
    const bool isFirst = std::exchange(ivIsAtFirstRecord, false);
    if (checked(qrvTreeClassApply_fetch(ivPad, record, &result)) >= 0) return result;
    if (!isFirst) {  // only for a first record the error log learns what is wrong with it
      qrvTreeClassApply_reset(ivPad);
      checked(qrvTreeClassApply_fetch(ivPad, record, &result));
    }
    return nullptr;
  }

  // The engine raises an error for a predicate that it cannot evaluate, takes it for true, and gives a class
  // all the same. The first such row of a statement warns of that.
  void warnOfGuess(const QRVStpAnswer &answer);

private:
  std::optional<QRVDMError> ivError;  // it owns the converter of the model's texts
  QRVTreeClassApply_ScratchPad *ivPad = nullptr;
  bool ivIsAtFirstRecord = true, ivHasWarnedOfGuess = false;
};

// Hands the message of a step to the server: the error of one that failed, the warning of any other.
void tell(const QRVStpAnswer &answer, bool succeeded) {
  QRVMsg &messaging = *QRVMsg::getInstance();
  const QRVMessage &message = messaging.currentError();
  if (succeeded ? message.severity > 0 : message.severity < 0) {
    answer.set(message);
  } else if (!succeeded) {
    answer.set(QRVMessage());  // a failure without a message, since a mere warning would pass for a success
  }
  if (message.number != 0) messaging.iresetMessage();
}

void Scan::warnOfGuess(const QRVStpAnswer &answer) {
  const QRVMessage &message = QRVMsg::getInstance()->currentError();
  if (message.severity >= 0 || std::exchange(ivHasWarnedOfGuess, true)) return;
  answer.set(QRVMessage{QRV_WARNING, message.number, message.text});
}

// Raises an error, with which the step has failed.
bool fail(msg::Number number, const QRVInserts &inserts = {}) {
  QRVMsg::exception(QRV_ERROR, QRV_MODELING, number, inserts);
  return false;
}

bool fetch(Scan &scan, const char *record, char *predicted, double &confidence, short *nulls) {
  nulls[PREDICTED] = nulls[CONFIDENCE] = -1;
  if (nulls[RECORD] < 0) return fail(msg::requiredArgumentNull);
  const QRVModelPredictedClass *result = scan.classify(record);
  if (!result) return false;
  if (!result->predictedClass) return true;

  const size_t length = std::strlen(result->predictedClass);
  if (length >= classRoom) return fail(msg::textResultTooLong, {length, classRoom});
  std::memcpy(predicted, result->predictedClass, length + 1);
  nulls[PREDICTED] = 0;
  if (result->distributionFlag) {  // without counts the engine is certain of everything
    confidence = result->confidence;
    nulls[CONFIDENCE] = 0;
  }
  return true;
}

}  // namespace

extern "C" QRV_EXPORT void qrvTreeClassApply(QRV_ROW(model), const char *record, char *predicted,
                                             double *confidence, short *nulls, QRV_SERVER_BLOCK,
                                             void **scratchpad, const int32_t *step) {
  const QRVNewHandler newHandler;
  const QRVStpAnswer answer = {sqlState, diagText};
  try {
    if (*step == OPEN) {
      qrvStartLibraries();
      auto scan = std::make_unique<Scan>();
      const QRVMessagingTurn turn(scan->messaging);
      const bool isNamed = std::all_of(nulls, nulls + RECORD, [](short indicator) { return indicator >= 0; });
      const bool isOpen = scan->start(__func__, qrvCodePageOf(databaseInformation)) &&
                          (isNamed ? scan->open({QRV_ROW_VALUES(model)}) : fail(msg::requiredArgumentNull));
      tell(answer, isOpen);
      if (isOpen) *scratchpad = scan.release();
    } else if (*step == FETCH && !*scratchpad) {
      answer.set(QRV_ERROR_SQLSTATE, "The table function has not been opened.");
    } else if (*step == FETCH) {
      Scan &scan = *static_cast<Scan *>(*scratchpad);
      const QRVMessagingTurn turn(scan.messaging);
      scan.resume();
      const bool isClassified = fetch(scan, record, predicted, *confidence, nulls);
      if (isClassified) scan.warnOfGuess(answer);
      tell(answer, isClassified);
    } else {
      delete static_cast<Scan *>(std::exchange(*scratchpad, nullptr));
    }
  } catch (const std::bad_alloc &) {
    answer.setOutOfMemory();
  } catch (const std::exception &exception) {
    answer.set(QRV_ERROR_SQLSTATE, exception.what());
  } catch (...) {
    answer.set(QRV_ERROR_SQLSTATE, "The table function ended with an unknown exception.");
  }
}
