/*
 * Chooses the kind of reader for an address and makes readers by kind. ReaderFor goes from the
 * cheapest test to the more costly ones and, apart from http, really probes the source.
 */
#include "engine/core/AsciiText.h"
#include "engine/readers/CRaFileReader.h"
#include "engine/readers/CRaHttpReader.h"
#include "engine/readers/CRaPcmReader.h"

namespace {

// The commonest files aren't even shown to the system reader.
bool isLeftToOwnParsers(const std::string &path) {
    constexpr std::string_view Extensions[] = {"AAC", "M4A", "WAV", "MP3"};
    return std::ranges::any_of(Extensions, [extension = engine::extensionOf(path)](std::string_view own) {
        return engine::equalsIgnoringCase(extension, own);
    });
}

} // namespace

RaReaderId ReaderFor(const std::string &source, bool withSystemReader) {
    const auto scheme = std::string_view(source).substr(0, source.find(':'));
    if (source.find("://") == scheme.size() &&
        (engine::equalsIgnoringCase(scheme, "http") || engine::equalsIgnoringCase(scheme, "https")))
        return RaReaderId::Http;
    // Must come before the test for a plain file, which would claim every file that exists.
    if (withSystemReader && !isLeftToOwnParsers(source) && CRaExtAudioFileReader::CanOpen(source))
        return RaReaderId::SystemAudioFile;
    if (CRaFileReader::FileExists(source))
        return RaReaderId::File;
    return CRaIPodLibraryFileReader::CanOpen(source) ? RaReaderId::MediaLibrary : RaReaderId::None;
}

Ref<IRaDataReader> CreateDataReader(RaReaderId kind, RRaMsgQueue &playerEvents) {
    switch (kind) {
    case RaReaderId::File:
        return makeRef<CRaFileReader>();
    case RaReaderId::Http:
        return makeRef<CRaHttpReader>(playerEvents);
    case RaReaderId::MediaLibrary:
        return makeRef<CRaIPodLibraryFileReader>();
    case RaReaderId::SystemAudioFile:
        return makeRef<CRaExtAudioFileReader>();
    default:
        return nullptr;
    }
}
