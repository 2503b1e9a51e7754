#include "engine/readers/CRaFileReader.h"

Ref<IRaDataReader> CreateDataReader(RaReaderId kind, RRaMsgQueue &) {
    // No media library and no system decoder on this machine: their songs can't be opened.
    return kind == RaReaderId::File ? Ref<IRaDataReader>(makeRef<CRaFileReader>()) : nullptr;
}
