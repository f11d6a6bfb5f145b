/*
 * Checks that the section is the text of the CDATA inside its element, without the white space
 * around it.
 */
#include "QRVCheckSection.h"

#include <gtest/gtest.h>

TEST(QRVCheckSection, IsTheTextOfItsCDATA) {
  // An empty element counts the same as a missing one: both give no value.
  const std::pair<std::string, std::optional<QRVString>> cases[] = {
      {"<a><X-QRVCheckSection><![CDATA[1 < 2]]></X-QRVCheckSection></a>", "1 < 2"},
      {"<a><X-QRVCheckSection>\n <![CDATA[sum]]>\n</X-QRVCheckSection></a>", "sum"},
      {"<a><X-QRVCheckSection/></a>", std::nullopt},
      {"<a/>", std::nullopt},
  };
  for (const auto &[bytes, text] : cases) {
    QRVDOMDocument document;
    ASSERT_EQ(QRVDOMDocument::parseDocument({bytes}, {}, document), 0);
    EXPECT_EQ(getnewV6Section(document), text) << bytes;
  }
}
