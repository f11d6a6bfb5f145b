#include "QRVBareTree.h"

#include <algorithm>
#include <utility>

#include "QRVDResult.h"

namespace {

constexpr std::string_view Begin = "<Extension", End = "</Extension";
constexpr std::string_view BeginOfPrunedNodes = "<Extension name=\"prunedNodes\"";

// How the Extensions begin that are left out. The first is the longest.
constexpr std::string_view LeftOut[] = {"<Extension name=\"prunedNodes\">", "<Extension><Partition",
                                        "<Extension><TreeModel"};
constexpr size_t LongestBegin = LeftOut[0].size();

constexpr char16_t bigEndian(char unit) {
  return static_cast<char16_t>(unit << 8);
}

bool startsWith(std::u16string_view text, std::string_view ascii) {
  return text.size() >= ascii.size() &&
         std::ranges::equal(text.substr(0, ascii.size()), ascii, {}, {}, bigEndian);
}

// Whether this system wrote the document, as PMML 2.0. Any other document is left whole: its pruned nodes may hold
// classes and categories that stand nowhere else.
bool isOwn(std::u16string_view document) {
  constexpr std::string_view root = "<PMML version=\"2.0\"><Header copyright=\"";
  constexpr std::string_view copyright = QRVDResult::cvCopyright.substr(0, QRVDResult::cvCopyright.find('.'));
  if (startsWith(document, "<?xml"))
    document.remove_prefix(std::min(document.find(bigEndian('>')) + 1, document.size()));
  return startsWith(document, root) && startsWith(document.substr(root.size()), copyright);
}

}  // namespace

bool QRVBareTree::take(std::u16string_view piece) {
  const bool isFirst = ivDocument.empty();
  if (isFirst && !isOwn(piece)) return false;
  ivWaiting += piece;
  const std::u16string_view text = ivWaiting;
  size_t kept = 0;              // up to here the text has been taken or left out
  size_t at = isFirst ? 1 : 0;  // up to here it has been searched; isOwn has looked at the XML declaration
  for (;; ++at) {
    at = std::min(text.find(bigEndian('<'), at), text.size());
    if (text.size() - at < LongestBegin) break;
    const std::u16string_view tag = text.substr(at);
    // A comment may hold what only looks like tags.
    if (tag[1] == bigEndian('!') || tag[1] == bigEndian('?')) return false;
    if (ivDepth == 0) {
      if (std::ranges::none_of(LeftOut, [tag](std::string_view begin) { return startsWith(tag, begin); }))
        continue;
      ivDocument += text.substr(kept, at - kept);
      ivDepth = 1;
    } else if (startsWith(tag, End)) {
      if (tag[End.size()] != bigEndian('>')) return false;
      if (--ivDepth == 0) kept = at + End.size() + 1;
    } else if (startsWith(tag, Begin)) {
      const bool hasPrunedNodes = startsWith(tag, BeginOfPrunedNodes);
      const char16_t next = tag[hasPrunedNodes ? BeginOfPrunedNodes.size() : Begin.size()];
      if (next == bigEndian('>'))
        ++ivDepth;
      else if (next != bigEndian('/'))
        return false;
    }
  }
  if (ivDepth == 0) ivDocument += text.substr(kept, at - kept);
  ivWaiting.erase(0, at);
  return true;
}

std::u16string QRVBareTree::finish() {
  if (ivDepth > 0) return {};
  return std::move(ivDocument) + ivWaiting;
}
