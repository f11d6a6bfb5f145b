// Collects the document of a stored tree without what no record needs to find its class:
//
//   <Node score="lo" x-prunedByAlgorithm="yes"> ... <Extension name="prunedNodes"><Node>...</Extension></Node>
//   <Node score="hi"><Extension><Partition>...</Extension> ...     the distributions of a node
//   <Extension><TreeModel x-type="validation">...</Extension>      the same tree with the validation data
//
// In a tree of many fields, or one that has grown from noisy data, that is nearly all. So whoever only classifies
// records need not parse it.
//
// This goes by the tags as the system writes them. Any other document has to be read whole.
#pragma once

#include <string>
#include <string_view>

#include "export.h"

class QRV_EXPORT QRVBareTree {
public:
  // The next piece, in big-endian units. False for a document that is not written so.
  bool take(std::u16string_view piece);
  // After the last piece. Empty when the document has ended too soon.
  std::u16string finish();

private:
  std::u16string ivDocument;
  std::u16string ivWaiting;  // the end of the last piece: it may have divided a tag
  size_t ivDepth = 0;        // of the open Extensions, from one that is left out on
};
