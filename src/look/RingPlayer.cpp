/*
 * Plays a small sound file that is read into memory as a whole. play() gives the samples to a
 * render callback, which raises a flag once it has none left. A repeating timer watches that flag
 * and, after a further wait, drops the output. Callback and timer share nothing but the flag.
 */
#include "look/RingPlayer.h"

#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"

#include <QFile>
#include <QtEndian>
#include <algorithm>
#include <atomic>
#include <optional>
#include <vector>

namespace {

// A longer file is cut off here, not refused.
constexpr qint64 LargestFile = 1 << 20;
constexpr Milliseconds TimeToPlayOut(300);

struct Ring {
    AudioFormat format;
    std::vector<std::int16_t> samples;
};

// The 44-byte header, with the samples directly behind it.
std::optional<Ring> readRing(const QString &path) {
    constexpr int HeaderBytes = 44;
    QFile file(path);
    const auto bytes = file.open(QIODevice::ReadOnly) ? file.read(LargestFile) : QByteArray();
    // The size is tested first, so the fixed offsets read below lie within the data. A file that
    // didn't open ends here too, with no bytes.
    if (bytes.size() <= HeaderBytes || bytes.mid(8, 8) != "WAVEfmt " || bytes.mid(36, 4) != "data")
        return std::nullopt;
    const auto word = [&](int at) { return qFromLittleEndian<quint16>(bytes.constData() + at); };
    Ring ring{{.sampleRate = qFromLittleEndian<qint32>(bytes.constData() + 24), .channels = word(22)}, {}};
    const bool isPcm16 = word(20) == 1 && word(34) == 16;
    if (!isPcm16 || ring.format.sampleRate <= 0 || ring.format.channels < 1 || ring.format.channels > 2)
        return std::nullopt;
    // The count comes from the bytes read, and an odd last byte is dropped: 7 bytes make 3
    // samples.
    ring.samples.resize(static_cast<std::size_t>(bytes.size() - HeaderBytes) / sizeof(std::int16_t));
    qFromLittleEndian<std::int16_t>(bytes.constData() + HeaderBytes, std::ssize(ring.samples),
                                    ring.samples.data());
    return ring;
}

} // namespace

RingPlayer::RingPlayer() = default;
RingPlayer::~RingPlayer() = default;

bool RingPlayer::play(const QString &path) {
    auto ring = readRing(path);
    if (!ring)
        return false;
    const auto format = ring->format;
    // Each call has a flag of its own, so the callback of an earlier sound can't end this one.
    const auto ended = std::make_shared<std::atomic<bool>>(false);
    auto render = [ended, samples = std::move(ring->samples),
                   played = std::size_t{0}](std::span<std::int16_t> block) mutable {
        const auto count = std::min(block.size(), samples.size() - played);
        // Silence first, so that a block the samples don't fill has a quiet rest. With 1000
        // samples and blocks of 400 the counts are 400, 400, 200 and 0, and the 0 raises the flag.
        std::ranges::fill(block, 0);
        std::copy_n(samples.data() + played, count, block.begin());
        played += count;
        *ended = count == 0;
        return count;
    };

    if (!output_)
        output_ = CreateSoundOutput();
    closing_ = RunLoop::every(TimeToPlayOut, [this, ended] {
        // The last samples may still be waiting to be heard when the callback runs dry, hence the
        // second wait.
        if (*ended)
            closing_ = RunLoop::after(TimeToPlayOut, [this] { output_.reset(); });
    });
    if (output_->open(format, std::move(render)) == RaKErrNone) {
        output_->setVolume(1);
        if (output_->start() == RaKErrNone)
            return true;
    }
    closing_.cancel();
    output_.reset();
    return false;
}
