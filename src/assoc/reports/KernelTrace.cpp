/*
 * Builds text from printf patterns and writes it to the trace. Both variadic functions share
 * formatList, which fixes the number format while it works; trace returns before any formatting
 * when tracing is off.
 */
#include "KernelTrace.h"

#include <locale.h>

#include <cstdarg>
#include <cstdio>

#include "QRVTrace.h"

namespace assoc {

namespace {

// For as long as this lives, the C library writes this thread's numbers alike in every host.
class PlainNumbers {
public:
  // Switches only the calling thread and keeps its former locale for the destructor to restore.
  PlainNumbers() : ivFormer(uselocale(plain())) {}
  PlainNumbers(const PlainNumbers &) = delete;
  ~PlainNumbers() { uselocale(ivFormer); }

private:
  static locale_t plain() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
  }
  const locale_t ivFormer;
};

[[gnu::format(printf, 1, 0)]] std::string formatList(const char *pattern, va_list values) {
  const PlainNumbers numbers;
  va_list again;
  // The first vsnprintf, which only measures, uses up its list, so the second needs one of its
  // own.
  va_copy(again, values);
  const int length = std::vsnprintf(nullptr, 0, pattern, again);
  va_end(again);
  // A failed measurement is negative and gives an empty text.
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
