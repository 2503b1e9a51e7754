#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"
#include "engine/core/MediaTime.h"
#include "engine/readers/IRaDataReader.h"

namespace engine {

// What playing needs of the objects at the beginning of an ASF file. Of several audio streams, the first.
struct AsfHeader {
    [[nodiscard]] RaResult read(IRaDataReader &reader);

    AsfAudioStreamRecord stream;
    MediaTime duration{0};
    std::int64_t dataBegin = 0; // of the packets
    std::int64_t dataEnd = 0;
};

} // namespace engine
