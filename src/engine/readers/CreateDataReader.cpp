#include "engine/readers/CRaFileReader.h"

#include <algorithm>
#include <string_view>

namespace {

// Only letters differ in this bit between upper and lower case.
bool beginsWith(const std::string &source, std::string_view lowerCase) {
    return source.size() >= lowerCase.size() &&
           std::ranges::equal(std::string_view(source).substr(0, lowerCase.size()), lowerCase, {},
                              [](char letter) { return static_cast<char>(letter | 0x20); });
}

} // namespace

RaReaderId ReaderFor(const std::string &source) {
    if (beginsWith(source, "http://") || beginsWith(source, "https://")) {
        return RaReaderId::Http;
    }
    return CRaFileReader::FileExists(source) ? RaReaderId::File : RaReaderId::None;
}

Ref<IRaDataReader> CreateDataReader(RaReaderId kind, RRaMsgQueue &) {
    // No media library and no system decoder on this machine: their songs can't be opened.
    return kind == RaReaderId::File ? Ref<IRaDataReader>(makeRef<CRaFileReader>()) : nullptr;
}
