#pragma once

#include "engine/core/RaResult.h"
#include "engine/parsers/Mp4Boxes.h"

#include <functional>

namespace engine {

// Tells where each frame of an MP4 track lies, in order. The boxes that say so stand in any order. What lies
// beyond the end of the file is left out.
RaResult readMp4SampleTable(Bytes boxes, std::int64_t fileSize,
                            const std::function<void(std::int64_t position, std::uint32_t size)> &found);

} // namespace engine
