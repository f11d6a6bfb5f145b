#include "KernelTrace.h"

#include <cstdarg>
#include <cstdio>

#include "QRVTrace.h"

namespace assoc {

namespace {

[[gnu::format(printf, 1, 0)]] std::string formatList(const char *pattern, va_list values) {
  va_list again;
  va_copy(again, values);
  const int length = std::vsnprintf(nullptr, 0, pattern, again);
  va_end(again);
  std::string text(std::max(length, 0), ' ');
  std::vsnprintf(text.data(), text.size() + 1, pattern, values);
  return text;
}

}  // namespace

std::string format(const char *pattern, ...) {
  va_list values;
  va_start(values, pattern);
  std::string text = formatList(pattern, values);
  va_end(values);
  return text;
}

bool isTracing() {
  return QRVTrace::isEnabled(QRV_KERNEL, QRVTRC_BASIC);
}

void trace(const char *pattern, ...) {
  if (!isTracing()) return;
  va_list values;
  va_start(values, pattern);
  const std::string text = formatList(pattern, values);
  va_end(values);
  QRVTrace::write(text, QRV_KERNEL, QRVTRC_BASIC);
}

}  // namespace assoc
