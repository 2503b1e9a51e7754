#include "platform/audio/PulseOutput.h"

#include "platform/audio/AudioSession.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Warning.h"

#include <algorithm>
#include <mutex>
#include <string_view>

using namespace std::chrono_literals;

namespace {
constexpr std::size_t LargestBlock = 256; // frames: how long a change of the volume takes
constexpr std::size_t FrameSize = 2 * sizeof(std::int16_t);
// What the server keeps ahead of sound that can't be taken back: so late a pause is heard.
constexpr auto BufferedAhead = 60ms;
// Of other sound it keeps more: on a busy machine this thread may wait a second for its turn. After a change
// it begins with less, since the next one may follow soon.
constexpr auto ShortLead = 200ms;
constexpr auto LongLead = 1500ms;
// The server takes so much at a time, and may have done it once more when it hears of a change.
constexpr auto Turn = 25ms;
constexpr auto Reach = 2 * Turn;
// What it said of the sound it has may be so old: on a busy machine it plays more slowly than time passes.
constexpr auto LongestGuess = 100ms;

constexpr auto Patience = 2s; // with a server that doesn't take the sound
// It may have asked for some while this program stood still, which is read only now.
constexpr auto SecondChance = 250ms;
constexpr auto PauseBeforeNextStream = 250ms;
// So long the player has to stop the music when the headphones were pulled out.
constexpr auto TimeToDecide = 500ms;

// The server asks music to make way for a call, and to come back after it.
void tellInterruption(std::string_view event) {
    const bool begins = event == PA_STREAM_EVENT_REQUEST_CORK;
    if (begins || event == PA_STREAM_EVENT_REQUEST_UNCORK)
        RunLoop::onMain(
            {Unowned, [begins] { AudioSession::sharedInstance().reportInterruption({.begins = begins}); }});
}

// A stream that the server is still making can't be disconnected yet, and would stay for ever.
void disconnectWhenReady(pa_stream *stream, void *) {
    if (pa_stream_get_state(stream) == PA_STREAM_READY)
        pa_stream_disconnect(stream);
}
} // namespace

PulseOutput::PulseOutput(std::shared_ptr<PulseServer> server)
    : server_(std::move(server)), block_(LargestBlock * 2), latency_(BufferedAhead) {
    const std::lock_guard guard(*server_);
    server_->whenConnected(
        this, [this] { ensureStream(); }); // most songs will fit it
    server_->whenPulledOut(this, [this] { hold(); });
}

PulseOutput::~PulseOutput() {
    stop();
    const std::lock_guard guard(*server_);
    server_->forget(this);
    nextStream_.cancel();
    closeStream();
}

RaResult PulseOutput::open(AudioFormat format, RenderCallback render) {
    stop();
    const std::lock_guard guard(*server_);
    const bool fits = format.sampleRate == format_.sampleRate;
    format_ = format;
    render_ = std::move(render);
    if (!fits)
        connectStream();
    stereo_.resize(2 * static_cast<std::size_t>(framesIn(ShortLead + Turn)));
    sound_.keep(static_cast<std::size_t>(framesIn(takeBack_ ? LongLead : BufferedAhead)));
    return RaKErrNone;
}

void PulseOutput::setTakeBack(TakeBackCallback takeBack) {
    const std::lock_guard guard(*server_);
    takeBack_ = std::move(takeBack);
    if (stream_ != nullptr) // it was made for little sound
        connectStream();
}

RaResult PulseOutput::start() {
    const std::lock_guard guard(*server_);
    ensureStream();
    running_ = true;
    waitForServer();
    if (isReady()) // else it begins when it is
        beginToPlay();
    return RaKErrNone;
}

void PulseOutput::beginToPlay() {
    if (std::exchange(isUnheard_, false))
        unheard_.stop();
    beginAfter(0);
    PulseServer::order(pa_stream_cork(stream_, 0, nullptr, nullptr));
}

// Begins anew after so much silence and a turn more, of which some servers pass over the first part. Nothing
// lies before it that could be renewed.
void PulseOutput::beginAfter(std::int64_t silence) {
    std::ranges::fill(stereo_, std::int16_t{0});
    for (std::int64_t left = silence + framesIn(Turn); left > 0;) {
        const auto count = std::min(left, std::ssize(stereo_) / 2);
        pa_stream_write(stream_, stereo_.data(), static_cast<std::size_t>(count) * FrameSize, nullptr, 0,
                        PA_SEEK_RELATIVE);
        left -= count;
    }
    renewal_ = false;
    heldUntil_ = {};
    volume_.beginSilent();
    lead_ = ShortLead;
    emptyAt_ = std::chrono::steady_clock::now() + Turn;
    if (takeBack_)
        fillUp(0);
    else
        handOver(static_cast<std::int64_t>(pa_stream_writable_size(stream_) / FrameSize), 0);
}

void PulseOutput::stop() {
    const std::lock_guard guard(*server_);
    if (!std::exchange(running_, false))
        return;
    patience_.cancel();
    unheard_.stop();
    isUnheard_ = false;
    if (isReady()) {
        PulseServer::order(pa_stream_cork(stream_, 1, nullptr, nullptr));
        PulseServer::order(pa_stream_flush(stream_, nullptr, nullptr));
    }
}

void PulseOutput::ensureStream() {
    if (stream_ == nullptr || pa_stream_get_context(stream_) != server_->context())
        connectStream();
}

void PulseOutput::connectStream() {
    closeStream();
    if (!server_->isConnected() || format_.channels == 0)
        return;
    const pa_sample_spec samples{PA_SAMPLE_S16NE, static_cast<std::uint32_t>(format_.sampleRate), 2};
    pa_proplist *const properties = pa_proplist_new();
    pa_proplist_sets(properties, PA_PROP_MEDIA_ROLE, "music");
    stream_ = pa_stream_new_with_proplist(server_->context(), "Music", &samples, nullptr, properties);
    pa_proplist_free(properties);
    if (stream_ == nullptr)
        return;
    pa_stream_set_state_callback(
        stream_, [](pa_stream *, void *self) { static_cast<PulseOutput *>(self)->streamChanged(); }, this);
    pa_stream_set_write_callback(
        stream_,
        [](pa_stream *, std::size_t bytes, void *self) { static_cast<PulseOutput *>(self)->write(bytes); },
        this);

    pa_stream_set_latency_update_callback(
        stream_, [](pa_stream *, void *self) { static_cast<PulseOutput *>(self)->measured(); }, this);
    pa_stream_set_event_callback(
        stream_, [](pa_stream *, const char *name, pa_proplist *, void *) { tellInterruption(name); },
        nullptr);

    const auto bytesIn = [&](std::chrono::microseconds time) {
        return static_cast<std::uint32_t>(pa_usec_to_bytes(time.count(), &samples));
    };
    const auto byDefault = static_cast<std::uint32_t>(-1);
    const pa_buffer_attr sizes{byDefault, bytesIn(takeBack_ ? LongLead : BufferedAhead), 0,
                               bytesIn(takeBack_ ? Turn : BufferedAhead / 4), byDefault};
    // The device behind the server shall have little, since that can't always be taken back.
    const auto flags =
        static_cast<pa_stream_flags_t>(PA_STREAM_START_CORKED | PA_STREAM_AUTO_TIMING_UPDATE |
                                       (takeBack_ ? PA_STREAM_EARLY_REQUESTS : PA_STREAM_ADJUST_LATENCY));
    if (pa_stream_connect_playback(stream_, nullptr, &sizes, flags, nullptr, nullptr) < 0)
        closeStream();
}

void PulseOutput::closeStream() {
    if (stream_ == nullptr)
        return;
    pa_stream_set_write_callback(stream_, nullptr, nullptr);
    pa_stream_set_latency_update_callback(stream_, nullptr, nullptr);
    pa_stream_set_state_callback(stream_, disconnectWhenReady, nullptr);
    disconnectWhenReady(stream_, nullptr);
    pa_stream_unref(stream_);
    stream_ = nullptr;
}

bool PulseOutput::isReady() const {
    return stream_ != nullptr && pa_stream_get_state(stream_) == PA_STREAM_READY;
}

void PulseOutput::streamChanged() {
    const auto state = pa_stream_get_state(stream_);
    if (state == PA_STREAM_FAILED || state == PA_STREAM_TERMINATED) {
        closeStream();
        // The server may end a stream and keep the connection: its device has gone, or somebody killed it.
        if (running_)
            nextStream_.set(PauseBeforeNextStream);
    } else if (state == PA_STREAM_READY && running_) {
        beginToPlay();
    }
}

void PulseOutput::waitForServer() {
    patience_.set(Patience);
    hadSecondChance_ = false;
}

void PulseOutput::losePatience() {
    if (std::exchange(hadSecondChance_, true))
        playUnheard();
    else
        patience_.set(SecondChance);
}

void PulseOutput::playUnheard() {
    warn("The sound server doesn't answer: songs play silently until it does.");
    RunLoop::onMain({[] { AudioSession::sharedInstance().reportUnheardSound(); }});
    latency_ = 0ms;
    isUnheard_ = unheard_.open(format_, [this](auto block) { return render_(block); }) == RaKErrNone &&
                 unheard_.start() == RaKErrNone;
}

void PulseOutput::write(std::size_t bytes) {
    if (!running_)
        return;
    // What it still has is long over, and some servers ask for nothing more until they have been given all
    // that they asked for meanwhile.
    if (isUnheard_)
        return connectStream();
    waitForServer();
    if (isHeld())
        return;
    const bool seemsEmpty = framesAhead() < 0;
    if (!takeBack_)
        handOver(static_cast<std::int64_t>(bytes / FrameSize), 0);
    else if (!seemsEmpty)
        fillUp(0);
    if (renewal_ || seemsEmpty || std::chrono::steady_clock::now() - measuredAt_ > LongestGuess)
        PulseServer::order(pa_stream_update_timing_info(stream_, nullptr, nullptr));
}

// Hands over what the server lacks, the first of it in place of the last frames that it has.
void PulseOutput::fillUp(std::int64_t takenBack) {
    // A device that is slow itself, as a wireless one, needs less.
    const auto longest = LongLead - std::chrono::duration_cast<std::chrono::milliseconds>(delay_);
    lead_ = std::min<std::chrono::milliseconds>(lead_ + Turn,
                                                std::max<std::chrono::milliseconds>(longest, ShortLead));
    handOver(framesIn(lead_) - framesAhead() + takenBack, takenBack);
}

void PulseOutput::measured() {
    const pa_timing_info *const timing = pa_stream_get_timing_info(stream_);
    if (!running_ || isUnheard_ || isHeld() || timing == nullptr || timing->write_index_corrupt != 0 ||
        timing->read_index_corrupt != 0)
        return;
    const auto frames = (timing->write_index - timing->read_index) / static_cast<std::int64_t>(FrameSize);
    if (timing->playing == 0 && frames > 0)
        return;
    const bool seemedEmpty = framesAhead() < 0;
    const std::chrono::microseconds age(pa_timeval_age(&timing->timestamp));
    const auto heardAt = emptyAt_ + delay_;
    measuredAt_ = std::chrono::steady_clock::now();
    emptyAt_ = measuredAt_ - age + timeOf(frames);
    delay_ = std::chrono::microseconds(timing->sink_usec);
    // It takes the sound piece by piece, but what is heard goes on evenly.
    if (const auto error = emptyAt_ + delay_ - heardAt; std::chrono::abs(error) < Turn)
        delay_ -= error - error / 8;
    if (!takeBack_)
        return;
    if (framesAhead() <= 0)
        catchUp();
    else if (renewal_.exchange(false))
        replaceAhead();
    else if (seemedEmpty)
        fillUp(0);
}

void PulseOutput::replaceAhead() {
    const auto takenBack = std::min(framesAhead() - framesIn(Reach), framesIn(LongLead));
    if (takenBack < framesIn(Turn)) // it is heard soon, and is too short to fade over
        return;
    sound_.takeBack(static_cast<std::size_t>(takenBack));
    volume_.jump();
    takeBack_(static_cast<std::size_t>(takenBack));
    lead_ = ShortLead;
    fillUp(takenBack);
}

// The program stood still for longer than its sound lasted. The server went on, and counts on getting all
// that it asked for meanwhile.
void PulseOutput::catchUp() {
    const std::int64_t missed = -framesAhead();
    if (missed > framesIn(LongLead))
        return connectStream();
    beginAfter(missed);
}

// The headphones were pulled out, and what waits to be heard would sound aloud.
void PulseOutput::hold() {
    if (!running_ || isUnheard_ || !takeBack_ || !isReady())
        return;
    PulseServer::order(pa_stream_flush(stream_, nullptr, nullptr));
    renewal_ = false;
    takeBack_(static_cast<std::size_t>(std::clamp<std::int64_t>(framesAhead(), 0, framesIn(LongLead))));
    emptyAt_ = std::chrono::steady_clock::now();
    heldUntil_ = emptyAt_ + TimeToDecide;
}

bool PulseOutput::isHeld() const {
    return !renewal_ && std::chrono::steady_clock::now() < heldUntil_;
}

std::int64_t PulseOutput::framesAhead() const {
    return framesIn(emptyAt_ - std::chrono::steady_clock::now());
}

void PulseOutput::handOver(std::int64_t frames, std::int64_t takenBack) {
    const auto most = static_cast<std::int64_t>(stereo_.size() / 2);
    const auto stereo =
        std::span(stereo_).first(2 * static_cast<std::size_t>(std::clamp<std::int64_t>(frames, 0, most)));
    emptyAt_ -= timeOf(takenBack);
    for (auto rest = stereo; !rest.empty();) {
        const auto next = rest.first(std::min(rest.size(), 2 * LargestBlock));
        const auto count = next.size() / 2;
        const auto block = std::span(block_).first(count * static_cast<std::size_t>(format_.channels));
        const auto untilHeard = emptyAt_ - std::chrono::steady_clock::now() + delay_;
        latency_ = std::max<std::chrono::milliseconds>(
            std::chrono::ceil<std::chrono::milliseconds>(untilHeard), 0ms);
        render_(block);
        volume_.apply(block, format_.channels, next.data());
        emptyAt_ += timeOf(static_cast<std::int64_t>(count));
        rest = rest.subspan(next.size());
    }
    sound_.add(stereo);
    if (!stereo.empty())
        pa_stream_write(stream_, stereo.data(), stereo.size_bytes(), nullptr,
                        -takenBack * static_cast<std::int64_t>(FrameSize), PA_SEEK_RELATIVE);
}

std::int64_t PulseOutput::framesIn(std::chrono::nanoseconds time) const {
    return time * format_.sampleRate / 1s;
}

std::chrono::nanoseconds PulseOutput::timeOf(std::int64_t frames) const {
    return std::chrono::nanoseconds(1s) * frames / format_.sampleRate;
}
