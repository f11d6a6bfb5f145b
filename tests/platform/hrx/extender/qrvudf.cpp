#include <cstdint>
#include <cstring>
#include <string>

#include "clob.h"

namespace {

// Gives a text back, or a warning where it does not fit.
void answer(const std::string &text, Clob *result, short *null1, short *null2, char *sqlState,
            char *message) {
  *null1 = *null2 = -1;
  if (text.size() > result->length) {
    std::strcpy(sqlState, "38M01");
    std::strcpy(message, "no room");
    return;
  }
  std::memcpy(result->data, text.data(), text.size());
  result->length = text.size();
  *null1 = *null2 = 0;
}

}  // namespace

#define METHOD extern "C" __attribute__((visibility("default"))) void

METHOD udf_tell(Clob *self, Clob *other, char *name, int32_t *number, double *factor, Clob *result,
                short *self1, short *self2, short *other1, short *other2, short *nameNull, short *numberNull,
                short *factorNull, short *null1, short *null2, char *sqlState, char *function, char *,
                char *message, void *) {
  std::string text = textOf(self) + ' ' + textOf(other) + ' ' + name + ' ' + std::to_string(*number) + ' ' +
                     std::to_string(*factor) + " nulls";
  for (short *indicator : {self1, self2, other1, other2, nameNull, numberNull, factorNull}) {
    text += ' ' + std::to_string(*indicator);
  }
  answer(text + ' ' + function, result, null1, null2, sqlState, message);
}

METHOD udf_repeat(Clob *self, int32_t *times, Clob *result, short *, short *, short *, short *null1,
                  short *null2, char *sqlState, char *, char *, char *message, void *) {
  std::string text;
  for (int i = 0; i < *times; ++i) text += textOf(self);
  answer(text, result, null1, null2, sqlState, message);
}

METHOD udf_half(Clob *, double *number, double *result, short *, short *, short *numberNull, short *null,
                char *, char *, char *, char *, void *) {
  *result = *number / 2;
  *null = *numberNull;
}

METHOD udf_length(Clob *self, int16_t *result, short *, short *, short *null, char *, char *, char *, char *,
                  void *) {
  *result = self->length;
  *null = 0;
}

METHOD udf_end(Clob *, char *wanted, char *result, short *, short *, short *, short *null, char *sqlState,
               char *, char *, char *message, void *) {
  std::strcpy(result, "done");
  *null = 0;
  std::strcpy(sqlState, wanted);
  std::strcpy(message, "as asked");
}
