/*
 * Turns a decoder of 16-bit frames into a reader of bytes. Open gets a source from the subclass
 * and accepts it only with a rate, one or two channels and, outside the media library, a known
 * length. Read converts byte offsets to frames and seeks only when it has to. CanOpen opens a
 * source in full and drops it again.
 */
#include "engine/readers/CRaPcmReader.h"

#include "engine/readers/CRaFileReader.h"
#include "engine/readers/PcmFile.h"

#include <cstring>
#include <utility>

using namespace engine;

namespace {

std::unique_ptr<PcmSource> openFile(const std::string &path) {
    const auto file = makeRef<CRaFileReader>();
    return CRaFileReader::FileExists(path) && file->Open(path) == RaKErrNone ? openPcmFile(file) : nullptr;
}

std::unique_ptr<PcmSource> openLibraryItem(const std::string &address) {
    const auto open = MediaLibrarySources.get();
    return open ? open(address) : nullptr;
}

} // namespace

RaResult CRaPcmReader::Open(const std::string &address) {
    source_ = sourceAt(address);
    format_ = source_ ? source_->format() : PcmSource::Format();
    // A new source stands at its first frame, so a first read at offset 0 needs no seek.
    nextFrame_ = 0;
    // The library may not know an item's length.
    const bool isEmpty = format_.frames < 1 && ReaderId() != RaReaderId::MediaLibrary;
    if (format_.sampleRate > 0 && format_.channels >= 1 && format_.channels <= 2 && !isEmpty)
        return RaKErrNone;
    Close();
    return RaKErrNotSupported;
}

void CRaPcmReader::Close() {
    source_.reset();
    format_ = {};
}

std::int64_t CRaPcmReader::Read(std::span<std::uint8_t> destination, std::int64_t offset) {
    // Stereo has 4 bytes a frame, so offset 4096 is frame 1024. After Close this is 0, which is
    // why source_ is tested before the division.
    const std::int64_t frameBytes = 2 * format_.channels;
    // The exchange empties nextFrame_ first. If the seek or a read then fails, it stays empty and
    // the next call seeks again.
    if (!source_ || (std::exchange(nextFrame_, std::nullopt) != offset / frameBytes &&
                     !source_->seek(offset / frameBytes)))
        return static_cast<std::int64_t>(RaKErrNotReady);
    const std::int64_t wanted = std::ssize(destination) / frameBytes;
    samples_.resize(static_cast<std::size_t>(wanted * format_.channels));
    std::int64_t frames = 0;
    // A source may give fewer frames than there is room for, so it is asked until the buffer is
    // full or it answers 0.
    for (std::int64_t more = 1; more > 0 && frames < wanted; frames += more) {
        more =
            source_->read(std::span(samples_).subspan(static_cast<std::size_t>(frames * format_.channels)));
        if (more < 0)
            return more;
    }
    nextFrame_ = offset / frameBytes + frames;
    if (frames == 0)
        return static_cast<std::int64_t>(RaKErrEof);
    std::memcpy(destination.data(), samples_.data(), static_cast<std::size_t>(frames * frameBytes));
    return frames * frameBytes;
}

bool CRaExtAudioFileReader::CanOpen(const std::string &path) {
    return openFile(path) != nullptr;
}

std::unique_ptr<PcmSource> CRaExtAudioFileReader::sourceAt(const std::string &path) {
    return openFile(path);
}

bool CRaIPodLibraryFileReader::CanOpen(const std::string &address) {
    return openLibraryItem(address) != nullptr;
}

std::unique_ptr<PcmSource> CRaIPodLibraryFileReader::sourceAt(const std::string &address) {
    return openLibraryItem(address);
}
