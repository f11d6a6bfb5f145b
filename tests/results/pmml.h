// Documents that stand in a test.
#pragma once

#include <gtest/gtest.h>

#include "QRVDOMDocument.h"

inline QRVDOMDocument parsed(std::string_view text) {
  QRVDOMDocument document;
  EXPECT_EQ(QRVDOMDocument::parseDocument({text}, {}, document), 0) << text;
  return document;
}

// The text with another piece in the place of the first such one.
inline std::string replaced(std::string text, std::string_view piece, std::string_view other) {
  const size_t at = text.find(piece);
  EXPECT_NE(at, text.npos) << piece;
  return at == text.npos ? text : text.replace(at, piece.size(), other);
}
