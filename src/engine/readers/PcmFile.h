#pragma once

#include "engine/readers/IRaDataReader.h"
#include "engine/readers/PcmSource.h"

namespace engine {

// The uncompressed sound in an AIFF, AIFF-C or CAF file that is open. Null for anything else.
[[nodiscard]] std::unique_ptr<PcmSource> openPcmFile(Ref<IRaDataReader> file);

} // namespace engine
