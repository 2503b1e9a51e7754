#pragma once

#include "support/Bytes.h"

#include <vector>

// The first track of an .m4a file. It points into the given bytes and takes damaged files too: what can't be
// found stays empty.
struct M4aFile {
    Bytes config; // ALAC's cookie or AAC's AudioSpecificConfig
    std::vector<Bytes> packets;

    explicit M4aFile(Bytes file);
};
