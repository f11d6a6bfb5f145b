// The check section of a result document: <X-QRVCheckSection><![CDATA[text]]></X-QRVCheckSection>
#pragma once

#include <optional>

#include "QRVDOMDocument.h"

// The text of the first one; white space may stand before it. Nothing when the document has no such text.
QRV_EXPORT std::optional<QRVString> getnewV6Section(const QRVDOMDocument &document);
