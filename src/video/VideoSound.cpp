/*
 * Decodes a film's AAC sound, lays it on a timeline that starts at beginAt(), and derives the
 * clock from how much the output has taken. add() decodes a sample and makes it stereo at the
 * output's rate; append() then trims it or puts silence before it, so that it lands at its time.
 * render() takes from waiting_ on the output's thread and counts in handedOver_, from which time()
 * reckons. Both threads use these two, hence lock_.
 */
#include "video/VideoSound.h"

#include "decoders/aac/AacDecoder.h"
#include "engine/parsers/AacConfig.h"
#include "platform/core/RunLoop.h"

namespace {
constexpr int Channels = 2;
constexpr double LargestSlip = 0.01;     // seconds between a sample's time and its place in the sound
constexpr Milliseconds LongestBlock{16}; // between two of them the clock runs on by itself
} // namespace

std::unique_ptr<VideoSound> VideoSound::create(engine::Bytes config, const AudioOutputFactory &createOutput) {
    std::unique_ptr<VideoSound> made(new VideoSound);
    made->config_.assign(config.begin(), config.end());
    if (RaAudioInfo stream; !config.empty()) {
        aacDecoderGetApi(&made->api_);
        if (!engine::describeAac(config, stream) || !made->newDecoder())
            return nullptr;
        // The larger rate wins: 22050 and 44100 give 44100. A silent film keeps the rate that the
        // class begins with.
        made->rate_ = std::clamp(std::max(stream.iSampleRate, stream.iOutputSampleRate), 8000, 96000);
    }
    made->output_ = createOutput();
    const auto render = [sound = made.get()](std::span<std::int16_t> block) { return sound->render(block); };
    if (made->output_->open({made->rate_, Channels}, render) != RaKErrNone)
        return nullptr;
    made->output_->setVolume(1);
    return made;
}

VideoSound::~VideoSound() {
    setRunning(false);
    // The output must go first: its callback uses lock_ and waiting_, which are declared after
    // output_ and would otherwise be destroyed before it.
    output_.reset();
    if (decoder_)
        api_.Uninit(decoder_);
}

bool VideoSound::newDecoder() {
    if (decoder_)
        api_.Uninit(std::exchange(decoder_, nullptr));
    const CodecBuffer config{config_.data(), static_cast<std::uint32_t>(config_.size())};
    // No decoded sample has rate 0, so the next one that needs resampling sets the resampler up
    // afresh.
    decodedRate_ = 0;
    return !config_.empty() && api_.Init(&decoder_) == 0 &&
           api_.SetParam(decoder_, AacConfigurationParam, &config) == 0;
}

void VideoSound::beginAt(double time) {
    setRunning(false);
    newDecoder();
    begin_ = time_ = time;
    added_ = 0;
    const std::lock_guard guard(lock_);
    waiting_.clear();
    handedOver_ = 0;
}

void VideoSound::setRunning(bool running) {
    if (running == running_)
        return;
    if (!running)
        output_->stop();
    running_ = running && output_->start() == RaKErrNone; // else it is tried again
}

double VideoSound::time() {
    if (!running_)
        return time_;
    const auto latency = output_->latency();
    const std::lock_guard guard(lock_);
    // Before the first frame handedOverAt_ may stem from an earlier beginning. Later the limit
    // makes the clock stand still when no more sound is taken.
    const auto since =
        handedOver_ > 0 ? std::min(RunLoop::now() - handedOverAt_, LongestBlock) : Milliseconds();
    // With begin_ 10, 22050 frames at 44100, 5 ms since and 40 ms latency this gives 10.465. The
    // maximum keeps the clock from going back when the latency grows.
    return time_ =
               std::max(time_, timeOf(handedOver_) + std::chrono::duration<double>(since - latency).count());
}

void VideoSound::add(engine::Bytes sample, double time) {
    if (!decoder_ || sample.empty())
        return;
    std::vector<std::uint8_t> bytes(sample.begin(), sample.end());
    const CodecBuffer input{bytes.data(), static_cast<std::uint32_t>(bytes.size())};
    api_.SetInputData(decoder_, &input);
    std::vector<std::int16_t> decoded(2048 * 8);
    CodecBuffer output{decoded.data(), static_cast<std::uint32_t>(decoded.size() * sizeof(std::int16_t))};
    CodecOutputInfo format{};
    // A sample that fails is dropped without moving added_, so the next append() sees the gap and
    // fills it with silence.
    if (api_.GetOutputData(decoder_, &output, &format) != 0 || format.channels < 1 || format.sampleRate < 1) {
        newDecoder(); // the old one may hold on to the bytes
        return;
    }

    const auto channels = static_cast<std::size_t>(format.channels);
    std::vector<std::int16_t> stereo;
    // One channel is doubled; of more than two, the first two are kept.
    for (std::size_t at = 0; at + channels <= output.length / sizeof(std::int16_t); at += channels)
        stereo.insert(stereo.end(), {decoded[at], decoded[at + (channels > 1)]});
    if (format.sampleRate == rate_)
        return append(stereo, time);
    if (std::exchange(decodedRate_, format.sampleRate) != format.sampleRate)
        resampler_.Setup(decodedRate_, rate_, Channels);
    decoded.clear();
    resampler_.Convert(stereo, decoded);
    append(decoded, time);
}

void VideoSound::append(std::span<const std::int16_t> samples, double time) {
    // With sound until 5.00 at 44100, a sample for 5.05 gets 2205 frames of silence before it, and
    // one for 4.98 loses its first 882. Smaller slips stay until they add up to more than
    // LargestSlip.
    const double early = filledUntil() - time;
    if (early < -LargestSlip) {
        addSilenceUntil(time);
    } else if (early > LargestSlip || (early > 0 && added_ == 0)) {
        // Right after beginAt() even a small overlap is cut. A sample that lies wholly in the past
        // leaves nothing.
        const auto past = static_cast<std::size_t>(std::llround(early * rate_)) * Channels;
        samples = samples.subspan(std::min(past, samples.size()));
    }
    added_ += std::ssize(samples) / Channels;
    const std::lock_guard guard(lock_);
    waiting_.insert(waiting_.end(), samples.begin(), samples.end());
}

void VideoSound::addSilenceUntil(double time) {
    const auto frames = std::max(std::llround((time - filledUntil()) * rate_), 0LL);
    added_ += frames;
    const std::lock_guard guard(lock_);
    waiting_.resize(waiting_.size() + static_cast<std::size_t>(frames) * Channels);
}

std::size_t VideoSound::render(std::span<std::int16_t> block) {
    const std::lock_guard guard(lock_);
    const auto count = std::min(std::ssize(block), std::ssize(waiting_));
    std::fill(std::copy_n(waiting_.begin(), count, block.begin()), block.end(), 0);
    waiting_.erase(waiting_.begin(), waiting_.begin() + count);
    // The zeros that fill up the block don't count, so the clock waits when the queue runs dry.
    handedOver_ += count / Channels;
    if (count > 0)
        handedOverAt_ = RunLoop::now();
    return static_cast<std::size_t>(count);
}
