#pragma once

#include "pictures/PictureInfoCacheItem.h"

namespace PictureCloudItemsParser {

// The pictures of a search reply in their order; none when it isn't well-formed XML.
[[nodiscard]] QList<PictureInfoCacheItem> parse(const QByteArray &reply);

} // namespace PictureCloudItemsParser
