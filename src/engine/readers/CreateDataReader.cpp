#include "engine/core/AsciiText.h"
#include "engine/readers/CRaFileReader.h"
#include "engine/readers/CRaHttpReader.h"

RaReaderId ReaderFor(const std::string &source) {
    const auto scheme = std::string_view(source).substr(0, source.find(':'));
    if (source.find("://") == scheme.size() &&
        (engine::equalsIgnoringCase(scheme, "http") || engine::equalsIgnoringCase(scheme, "https")))
        return RaReaderId::Http;
    return CRaFileReader::FileExists(source) ? RaReaderId::File : RaReaderId::None;
}

Ref<IRaDataReader> CreateDataReader(RaReaderId kind, RRaMsgQueue &playerEvents) {
    switch (kind) {
    case RaReaderId::File:
        return makeRef<CRaFileReader>();
    case RaReaderId::Http:
        return makeRef<CRaHttpReader>(playerEvents);
    default:
        return nullptr; // no media library and no system decoder on this machine
    }
}
