// The typed readers of attributes and contents: one way for every type, with texts as QRVString and numbers
// straight from the UTF-16 of the document.
#include "QRVDOMDocument.h"
#include "QRVMessages.h"
#include "QRVMsg.h"
#include "QRVNumber.h"
#include "QRVWords.h"

namespace {

constexpr size_t npos = std::u16string_view::npos;

// ---- The value of a text; false when it has none of that type ---------------------------------------------

bool convert(const QRVDOMDocument &document, std::u16string_view text, QRVString &value) {
  value = document.DOMStringToQRVString(text);
  return true;
}

// A number is plain ASCII; every other character makes it invalid.
template <class Number>
bool convert(const QRVDOMDocument &, std::u16string_view text, Number &value) {
  std::string plain(text.size(), '?');
  std::ranges::transform(text, plain.begin(), [](char16_t unit) { return unit < 0x80 ? char(unit) : '?'; });
  int ok;
  if constexpr (std::is_integral_v<Number>) {
    value = qrvStringToInteger(plain, ok);
  } else {
    value = qrvStringToRealC(plain, ok);
  }
  return ok;
}

// ---- Texts in quotes --------------------------------------------------------------------------------------

// A quote behind a backslash is part of a text.
size_t findQuote(std::u16string_view text, size_t from) {
  size_t quote = text.find(u'"', from);
  while (quote != npos && quote > 0 && text[quote - 1] == u'\\') quote = text.find(u'"', quote + 1);
  return quote;
}

// Drops the backslashes before each quote.
DOMString withBareQuotes(std::u16string_view text) {
  DOMString result;
  for (const char16_t unit : text) {
    while (unit == u'"' && result.ends_with(u'\\')) result.pop_back();
    result += unit;
  }
  return result;
}

// ---- The items of an array; false when one of them does not convert ---------------------------------------

template <class Number>
bool addItems(const QRVDOMDocument &document, std::u16string_view content, QRVArray<Number> &array) {
  return qrvForEachWord(content, [&](std::u16string_view word) {
    Number value;
    if (!convert(document, word, value)) return false;
    array.addAsLast(value);
    return true;
  });
}

bool addItems(const QRVDOMDocument &document, std::u16string_view content, QRVArray<QRVString> &array) {
  const auto add = [&](std::u16string_view text) {
    array.addAsLast(document.DOMStringToQRVString(withBareQuotes(text)));
    return true;
  };
  while (!content.empty()) {
    const size_t open = findQuote(content, 0);
    if (open == npos) return qrvForEachWord(content, add);
    const size_t close = findQuote(content, open + 1);
    if (close == npos) {
      QRVMsg::exception(QRV_ERROR, QRV_DATA_ACCESS, msg::xmlLibraryReports,
                        {document.DOMStringToQRVString(content)});
      return false;
    }
    qrvForEachWord(content.substr(0, open), add);
    add(content.substr(open + 1, close - open - 1));
    content = qrvStrip(content.substr(close + 1));
  }
  return true;
}

}  // namespace

QRVString QRVDOMDocument::handleQuoteInString(const QRVString &text) const {
  return DOMStringToQRVString(withBareQuotes(QRVStringToDOMString(text)));
}

template <class T>
short QRVDOMDocument::getAttributeValue(const DOM_Node &node, const QRVString &name, T &value) const {
  const DOM_Attribute *attribute = node.getAttributeNode(QRVStringToDOMString(name));
  if (!attribute) return QRV_ERROR;
  constexpr bool isText = std::is_same_v<T, QRVString>;
  if (attribute->value.empty() && !isText) return QRV_ERROR;
  T read;
  const bool ok = convert(*this, attribute->value, read);
  if (ok || std::is_floating_point_v<T>) value = std::move(read);
  return ok ? 0 : QRV_ERROR;
}

template <class T>
short QRVDOMDocument::getContent(const DOM_Node &node, T &value) const {
  const DOM_Node child = node.isElement() ? node.getFirstChild() : DOM_Node();
  return child && convert(*this, child.getNodeValue(), value) ? 0 : QRV_ERROR;
}

template <class T>
short QRVDOMDocument::getContentArray(const DOM_Node &node, std::unique_ptr<QRVArray<T>> &array,
                                      std::type_identity_t<T> initValue) const {
  if (!node.isElement()) return QRV_ERROR;
  long expected = -1;  // any number of items
  getAttributeValue(node, "n", expected);
  const std::u16string_view content = qrvStrip(node.getFirstChild().getNodeValue());
  if (expected != 0 && content.empty()) return QRV_ERROR;

  const long possible = content.size() / 2 + 1;  // whatever "n" claims
  array = std::make_unique<QRVArray<T>>(std::move(initValue), std::min(expected, possible));
  if (expected == 0) return 0;
  const bool ok = addItems(*this, content, *array);
  if (ok && (expected == -1 || expected == array->numberOfElements())) return 0;
  const bool quoteIsOpen = !ok && std::is_same_v<T, QRVString>;  // nothing else is wrong with a text
  if (!quoteIsOpen) array.reset();
  return QRV_ERROR;
}

#define QRV_READERS(T)                                                                              \
  template short QRVDOMDocument::getAttributeValue(const DOM_Node &, const QRVString &, T &) const; \
  template short QRVDOMDocument::getContent(const DOM_Node &, T &) const;                           \
  template short QRVDOMDocument::getContentArray(const DOM_Node &, std::unique_ptr<QRVArray<T>> &, T) const;
QRV_READERS(QRVString)
QRV_READERS(double)
QRV_READERS(int)
QRV_READERS(long)
