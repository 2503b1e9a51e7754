/*
 * Plays an MP4 film while it is still being downloaded. load opens the file and readBoxes walks
 * its boxes, going on whenever more bytes come, until the "moov" box is there; setItem then
 * readies the film at its beginning. While it plays, a timer calls advance, which finds how far
 * both tracks are loaded, feeds the sound, shows the picture that is due and starts the next
 * decoding. The time of the sound is the clock for the pictures. Later calls are bound to item_ or
 * decoderLife_, which are replaced to make them lapse.
 */
#include "video/Mp4Backend.h"

#include "engine/parsers/AacConfig.h"
#include "engine/parsers/Bytes.h"
#include "video/VideoFile.h"
#include "video/VideoSound.h"

namespace {
constexpr Milliseconds Tick{8};
constexpr std::size_t PicturesAhead = 5;
constexpr std::size_t MostSamplesWithoutPicture = 100; // at the beginning
constexpr qint64 MostMovieBytes = 64 * 1024 * 1024;

// Seconds
constexpr double SoundAhead = 0.5;
constexpr double LeastLoadedAhead = 0.15;
constexpr double MostLateness = 0.25; // of a machine that is too slow; then it skips to a key picture
} // namespace

Mp4Backend::Mp4Backend(AudioOutputFactory createOutput) : createOutput_(std::move(createOutput)) {}

Mp4Backend::~Mp4Backend() = default;

void Mp4Backend::load(const QUrl &url, std::function<void(const Asset &)> loaded) {
    // The old VideoFile has to go before the new one is made, since its destructor deletes the
    // folder that both use.
    close();
    loaded_ = std::move(loaded);
    // In a turn of their own, since either may end the file.
    const auto grown = [this] { RunLoop::onMain({item_, [this] { loaded_ ? readBoxes() : advance(); }}); };
    const auto failed = [this](const QString &reason) {
        RunLoop::onMain({item_, [this, reason] { fail({QStringLiteral("Network"), 0, reason}); }});
    };
    file_ =
        std::make_unique<VideoFile>(url, Deferred<>{item_, grown}, Deferred<const QString &>{item_, failed});
    file_->want(0);
}

// The lifetimes are replaced first, which drops the calls still queued for this film. isDecoding_
// may stay true here; restartPicturesAt clears it before another film is decoded.
void Mp4Backend::close() {
    item_ = {};
    decoderLife_ = {};
    ticks_.cancel();
    loaded_ = nullptr;
    sound_.reset();
    decoder_.reset();
    file_.reset();
    pictures_.clear();
    movie_ = {};
    nextBox_ = 0;
    rate_ = 0;
    hasItem_ = hasDecodedAny_ = false;
}

// The "moov" box stands before the samples or behind them.
void Mp4Backend::readBoxes() {
    constexpr qint64 LongHeader = 16;
    // nextBox_ stands at the beginning of a box, so each call goes on where the last one stopped.
    while (file_->size()) {
        const qint64 left = *file_->size() - nextBox_;
        if (left < LongHeader)
            return endLoading({.playable = false});
        const auto header = file_->read(nextBox_, LongHeader);
        if (header.empty())
            break;
        const bool isLong = engine::bigEndian32(header.data()) == 1;
        const qint64 headerSize = isLong ? LongHeader : 8;
        const auto size = static_cast<qint64>(isLong ? engine::bigEndian64(&header[8])
                                                     : engine::bigEndian32(header.data()));
        const bool isMovie = engine::beginsWith(std::span(header).subspan(4), "moov");
        // A size below the header's, such as 0, would keep the loop from moving on properly. The
        // same test catches a 64-bit size that turns negative.
        if (size < headerSize || size > left || (isMovie && size > MostMovieBytes))
            return endLoading({.playable = false});
        if (isMovie && file_->has(nextBox_, size))
            return openMovie(nextBox_ + headerSize, size - headerSize);
        if (isMovie)
            break;
        // The content is passed over unread: after an "ftyp" of 32 bytes and an "mdat" of
        // 50,000,000, nextBox_ is 50,000,032 and the download can jump there.
        nextBox_ += size;
    }
    file_->want(nextBox_);
}

void Mp4Backend::openMovie(qint64 position, qint64 size) {
    auto movie = Mp4Movie::read(file_->read(position, size), *file_->size());
    // This decoder only proves that the configuration is usable; restartPicturesAt makes the one
    // that plays.
    if (movie && H264Decoder::create(movie->pictures.config))
        sound_ = VideoSound::create(movie->sound.config, createOutput_);
    if (sound_)
        movie_ = std::move(*movie);
    endLoading({.playable = sound_ != nullptr});
}

void Mp4Backend::endLoading(const Asset &asset) {
    // Taken out first, because close clears loaded_. Once it is null, growth of the file leads to
    // advance instead of readBoxes.
    const auto loaded = std::exchange(loaded_, nullptr);
    if (!asset.playable)
        close();
    loaded(asset);
}

void Mp4Backend::fail(const VideoError &error) {
    if (loaded_)
        return endLoading({.error = error});
    close();
    events_.itemStatusChanged(ItemStatus::Failed, error);
}

void Mp4Backend::setItem(const QUrl &url) {
    if (url.isEmpty() || !sound_)
        return close();
    hasItem_ = true;
    file_->bePatient();
    seek(0);
    events_.itemChanged(true);
    RunLoop::onMain({item_, [this] { events_.itemStatusChanged(ItemStatus::Ready, {}); }});
}

void Mp4Backend::setRate(double rate) {
    if (!hasItem_ || rate == rate_)
        return;
    isStarved_ = false;
    if (rate == 0) {
        ticks_.cancel();
        sound_->setRunning(false);
    } else {
        ticks_ = RunLoop::every(
            Tick, [this] { advance(); });
    }
    // The arguments are worked out before the call, so a listener that asks for rate() gets the
    // new value.
    events_.rateChanged(rate, std::exchange(rate_, rate));
}

void Mp4Backend::seek(double seconds) {
    if (!hasItem_)
        return;
    seekedTo_ = std::clamp(seconds, 0.0, duration());
    sound_->beginAt(seekedTo_);
    const auto sample = movie_.sound.keySampleAt(seekedTo_);
    // An AAC frame needs the one before it to sound right, so decoding begins some frames early,
    // but not before sample 0.
    const auto warmUp = sample - std::min<std::size_t>(sample, engine::AacWarmUpFrames);
    soundPlace_ = {warmUp, warmUp};
    restartPicturesAt(seekedTo_);
    awaitsPicture_ = true;
    loadedUntil_ = -1;
    RunLoop::onMain({item_, [this] { advance(); }});
}

void Mp4Backend::restartPicturesAt(double time) {
    const auto &track = movie_.pictures;
    const auto key = track.keySampleAt(time);
    picturePlace_ = {key, key};
    pictures_.clear();
    // A decoding that still runs answers to the old lifetime, so its pictures are dropped. Its job
    // keeps the old decoder alive until it is done.
    decoderLife_ = {};
    isDecoding_ = false;
    decoder_ = H264Decoder::create(track.config, track.look);

    // Samples are in decoding order, so all of them are searched: with pictures at 1.00, 1.04 and
    // 1.08, a seek to 1.05 gives 1.04.
    double current = track.samples[key].time; // the picture that stands at that time
    for (const auto &sample : track.samples)
        if (sample.time <= time)
            current = std::max(current, sample.time);
    if (decoder_)
        decoder_->setFirstShown(current);
}

double Mp4Backend::currentTime() const {
    return hasItem_ ? std::min(sound_->time(), duration()) : 0;
}

void Mp4Backend::advance() {
    if (!hasItem_)
        return;
    const double now = currentTime();
    // Comes before the two decoding steps, which go no further than the places it moves on.
    const double loaded = followLoading();
    decodeSound(now + SoundAhead);
    showPictureOf(now);
    decodePicture();

    // At 10 seconds, a film loaded up to 10.1 starves and one loaded up to 10.2 doesn't.
    const bool starves = loaded < duration() && loaded < now + LeastLoadedAhead;
    sound_->setRunning(rate_ == 1 && !starves && !awaitsPicture_);

    // Who hears of these may pause, seek or close the video.
    const Owner item = item_;
    const bool tellsHunger = rate_ == 1 && !std::exchange(isStarved_, starves) && starves;
    if (tellsHunger)
        events_.bufferEmpty();
    if (!item.expired() && std::exchange(loadedUntil_, loaded) != loaded)
        events_.loadedRangesChanged({{seekedTo_, std::max(loaded - seekedTo_, 0.0)}});
    if (item.expired() || rate_ == 0 || now < duration())
        return;
    // Pausing first means that playedToEnd is heard at rate 0. The pause is itself an event, hence
    // the second check of the item.
    pause();
    if (!item.expired())
        events_.playedToEnd();
}

// The time up to which both tracks are here. The file is told what comes next.
double Mp4Backend::followLoading() {
    double until = duration();
    qint64 wanted = *file_->size();
    const auto follow = [&](const Mp4Movie::Track &track, Place &place) {
        for (; place.loaded < track.samples.size(); ++place.loaded) {
            const auto &sample = track.samples[place.loaded];
            // A sample that reaches past the end of the file counts as loaded, or the film would
            // wait for it for ever.
            if (!file_->has(sample.position, sample.size) &&
                sample.position + sample.size <= *file_->size()) {
                until = std::min(until, sample.time);
                wanted = std::min<qint64>(wanted, sample.position);
                return;
            }
        }
    };
    follow(movie_.pictures, picturePlace_);
    follow(movie_.sound, soundPlace_);
    file_->want(wanted);
    return until;
}

void Mp4Backend::decodeSound(double until) {
    const auto &samples = movie_.sound.samples;
    auto &next = soundPlace_.decoded;
    for (; next < soundPlace_.loaded && samples[next].time < until; ++next)
        sound_->add(file_->read(samples[next].position, samples[next].size), samples[next].time);
    // Before the track, after it, and where it is damaged.
    if (next == samples.size() || samples[next].time > until)
        sound_->addSilenceUntil(until - SoundAhead / 2);
}

void Mp4Backend::decodePicture() {
    auto &next = picturePlace_.decoded;
    const auto &samples = movie_.pictures.samples;
    // Being late isn't enough: a key picture must lie between the next sample and now, or a
    // restart would only repeat work. After a seek the samples before the wanted time are late by
    // nature, so awaitsPicture_ rules the skip out.
    if (const double now = currentTime(); next < samples.size() && samples[next].time < now - MostLateness &&
                                          !awaitsPicture_ && movie_.pictures.keySampleAt(now) > next)
        restartPicturesAt(now);
    if (isDecoding_ || !decoder_ || pictures_.size() >= PicturesAhead || next >= picturePlace_.loaded)
        return;
    const auto &sample = samples[next++];
    isDecoding_ = true;
    // The bytes are read here, and the job holds only copies and the decoder, so it doesn't touch
    // the file from the background. next has already moved on, so nextTime concerns the samples
    // still to come.
    decoding_.async(
        [decoder = decoder_, bytes = file_->read(sample.position, sample.size), time = sample.time,
         nextTime = movie_.pictures.nextTimeFrom(next)] { return decoder->decode(bytes, time, nextTime); },
        {decoderLife_, [this](const std::vector<VideoPicture> &decoded) { takePictures(decoded); }});
}

void Mp4Backend::takePictures(const std::vector<VideoPicture> &decoded) {
    isDecoding_ = false;
    hasDecodedAny_ |= !decoded.empty();
    const auto count = movie_.pictures.samples.size();
    if (!hasDecodedAny_ && picturePlace_.decoded >= std::min(count, MostSamplesWithoutPicture))
        return fail(VideoError::notPlayable());
    for (const auto &picture : decoded)
        if (!picture.pixels.isNull())
            pictures_.push_back(picture);
    if (pictures_.empty() && picturePlace_.decoded == count)
        awaitsPicture_ = false; // none will come
    advance();
}

void Mp4Backend::showPictureOf(double time) {
    QImage due;
    // The first picture after a seek is shown whatever its time. Of several that are due only the
    // last is kept: at 1.05, with 1.00, 1.04 and 1.08 waiting, 1.04 is shown and 1.08 stays.
    while (!pictures_.empty() && (std::exchange(awaitsPicture_, false) || pictures_.front().time <= time)) {
        due = std::move(pictures_.front().pixels);
        pictures_.pop_front();
    }
    if (!due.isNull())
        events_.pictureChanged(due);
}
