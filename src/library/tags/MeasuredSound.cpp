/*
 * Measures a file's sound with the player's own parser. SongFile opens and parses the file; when
 * that fails, both functions return zeros. measuredSound reads through the frames only if the
 * duration isn't sure yet, while soundLength always does and adds up their lengths for isWhole to
 * judge.
 */
#include "library/tags/MeasuredSound.h"

#include "engine/core/RRaMsgQueue.h"
#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/CRaMediaInfoProxy.h"
#include "engine/parsers/Tags.h"

#include <QFile>

namespace library {

namespace {

// A file as the player opens it.
class SongFile final : private IRaFrameIndexBuildingObserver, private IRaHttpConnectionObserver {
public:
    // Each step runs only if the one before succeeded. True also promises at least one stream, on
    // which the calls of streams.front() rely.
    explicit SongFile(const QString &path)
        : isSong_(song_.Open(QFile::encodeName(path).toStdString(), this) == RaKErrNone &&
                  song_.Parse() == RaKErrNone && !song_.MediaInfo().streams.empty()) {}

    explicit operator bool() const { return isSong_; }
    CRaMediaInfoProxy *operator->() { return &song_; }
    CRaMediaInfoProxy &operator*() { return song_; }

    // Looking for a frame beyond the end finds them all.
    void readThrough() {
        constexpr std::int64_t Beyond = std::int64_t{1} << 40;
        RaFrameInfo none;
        (void)song_.GetFrameInfo(Beyond, none);
    }

private:
    void OnFrameIndexDone() override {}
    void OnDnsResolved() override {}
    void OnConnected() override {}
    void OnResponseReceived() override {}
    void OnBufferingStart() override {}
    void OnServerMissed() override {}

    // The order matters: song_ is built with events_, and the initialiser of isSong_ already opens
    // song_.
    RRaMsgQueue events_;
    CRaMediaInfoProxy song_{*this, events_};
    const bool isSong_;
};

// The player makes two channels of any AAC sound.
int channelsOf(CRaMediaInfoProxy &song) {
    const RaAudioInfo &sound = song.MediaInfo().streams.front();
    RaFrameInfo first;
    std::array<std::uint8_t, engine::AdtsHeader::Bytes> bytes{};
    // Without a complete ADTS header at the first frame the parser's count stands; only channel
    // configuration 1 changes it, to mono.
    if (sound.iFourCC != RaFormatId::Aac || song.GetFrameInfo(0, first) != RaKErrNone ||
        song.Reader()->Read(bytes, first.position) != std::ssize(bytes))
        return sound.iChannels;
    const auto header = engine::AdtsHeader::decode(bytes);
    return header && header->channelConfiguration == 1 ? 1 : sound.iChannels;
}

} // namespace

SoundProperties measuredSound(const QString &path) {
    SongFile song(path);
    if (!song)
        return {};
    if (!song->IsDurationSure())
        song.readThrough();
    IRaDataReader &reader = *song->Reader();
    // Tags are left out, so a large picture doesn't raise the bitrate. Bits per millisecond are
    // kbit/s: 4,800,000 bytes in 200,000 ms make 192.
    const std::int64_t bytes = engine::startOfTrailingTags(reader) - engine::endOfLeadingTags(reader);
    const std::int64_t milliseconds = engine::toMilliseconds(song->MediaDuration());
    if (milliseconds <= 0)
        return {};
    return {milliseconds, static_cast<int>(bytes * 8 / milliseconds),
            song->MediaInfo().streams.front().iSampleRate, channelsOf(*song)};
}

SoundLength soundLength(const QString &path) {
    SongFile song(path);
    if (!song)
        return {};
    song.readThrough();
    engine::MediaTime there{0};
    RaFrameInfo frame;
    for (std::int64_t number = 0; song->GetFrameInfo(number, frame) == RaKErrNone; ++number)
        there += frame.end - frame.start;
    there += frame.end - frame.start; // the last one
    return {Milliseconds(engine::toMilliseconds(there)),
            Milliseconds(engine::toMilliseconds(song->StatedDuration()))};
}

// With no stated length, a listed 200 s asks for 199,000 ms, which 198,900 ms just meets with the
// 100 allowed. If the list says 0 too, the limit is negative and any sound will do. Without any
// sound even cameTwice doesn't help.
bool SoundLength::isWhole(std::chrono::seconds listed, bool cameTwice) const {
    constexpr Milliseconds None{}, SomeFrames(100), Rounding(1000); // lists have whole seconds
    const Milliseconds length = stated > None ? stated : listed - Rounding;
    return there > None && (cameTwice || there + SomeFrames >= length);
}

} // namespace library
