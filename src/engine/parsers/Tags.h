#pragma once

#include "engine/readers/IRaDataReader.h"

// Tags that stand before and after the sound in the file formats that have no place for them.

// Of the tag that begins at the offset, its header included; 0 when there is none.
[[nodiscard]] std::int64_t ID3v2TagSize(IRaDataReader &reader, std::int64_t offset);
[[nodiscard]] std::int64_t ID3v1TagSize(IRaDataReader &reader);
[[nodiscard]] std::int64_t APETagSize(IRaDataReader &reader);

namespace engine {
// Behind all ID3v2 tags at the beginning of the source, and before the tags at its end.
[[nodiscard]] std::int64_t endOfLeadingTags(IRaDataReader &reader);
[[nodiscard]] std::int64_t startOfTrailingTags(IRaDataReader &reader);
} // namespace engine
