#include "library/tags/MeasuredSound.h"

#include "engine/core/RRaMsgQueue.h"
#include "engine/parsers/AdtsHeader.h"
#include "engine/parsers/CRaMediaInfoProxy.h"
#include "engine/parsers/Tags.h"

#include <QFile>

namespace library {

namespace {

struct Nobody final : IRaFrameIndexBuildingObserver {
    void OnFrameIndexDone() override {}
};

// The player makes two channels of any AAC sound.
int channelsOf(CRaMediaInfoProxy &song) {
    const RaAudioInfo &sound = song.MediaInfo().streams.front();
    RaFrameInfo first;
    std::array<std::uint8_t, engine::AdtsHeader::Bytes> bytes{};
    if (sound.iFourCC != RaFormatId::Aac || song.GetFrameInfo(0, first) != RaKErrNone ||
        song.Reader()->Read(bytes, first.position) != std::ssize(bytes))
        return sound.iChannels;
    const auto header = engine::AdtsHeader::decode(bytes);
    return header && header->channelConfiguration == 1 ? 1 : sound.iChannels;
}

} // namespace

SoundProperties measuredSound(const QString &path) {
    Nobody observer;
    RRaMsgQueue events;
    CRaMediaInfoProxy song(observer, events);
    if (song.Open(QFile::encodeName(path).toStdString(), nullptr) != RaKErrNone ||
        song.Parse() != RaKErrNone || song.MediaInfo().streams.empty())
        return {};
    if (!song.IsDurationSure()) { // looking for a frame beyond the end counts them all
        constexpr std::int64_t Beyond = std::int64_t{1} << 40;
        RaFrameInfo none;
        (void)song.GetFrameInfo(Beyond, none);
    }
    IRaDataReader &reader = *song.Reader();
    const std::int64_t bytes = engine::startOfTrailingTags(reader) - engine::endOfLeadingTags(reader);
    const std::int64_t milliseconds = engine::toMilliseconds(song.MediaDuration());
    if (milliseconds <= 0)
        return {};
    return {static_cast<int>(milliseconds / 1000), static_cast<int>(bytes * 8 / milliseconds),
            song.MediaInfo().streams.front().iSampleRate, channelsOf(song)};
}

} // namespace library
