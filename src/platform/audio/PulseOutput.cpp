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
// What the server keeps ahead. The player's position, its fades and the lyrics count what was handed over, so
// this is how far they are ahead of the ear.
constexpr auto BufferedAhead = 60ms;

constexpr auto Patience = 2s; // with a server that doesn't take the sound
constexpr auto PauseBeforeNextStream = 250ms;

// The server asks music to make way for a call, and to come back after it.
void tellInterruption(std::string_view event) {
    const bool begins = event == PA_STREAM_EVENT_REQUEST_CORK;
    if (begins || event == PA_STREAM_EVENT_REQUEST_UNCORK)
        RunLoop::onMain({Unowned, [begins] {
                             AudioSession::sharedInstance().reportInterruption(
                                 {.begins = begins, .shouldResume = !begins});
                         }});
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
    server_->whenConnected(this, [this] { ensureStream(); }); // most songs will fit it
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
    return RaKErrNone;
}

RaResult PulseOutput::start() {
    const std::lock_guard guard(*server_);
    ensureStream();
    running_ = true;
    patience_.set(Patience);
    volume_.beginSilent();
    if (isReady()) { // else it begins when it is
        write(pa_stream_writable_size(stream_));
        PulseServer::order(pa_stream_cork(stream_, 0, nullptr, nullptr));
    }
    return RaKErrNone;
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

    pa_stream_set_event_callback(
        stream_, [](pa_stream *, const char *name, pa_proplist *, void *) { tellInterruption(name); },
        nullptr);

    const auto ahead = static_cast<std::uint32_t>(
        pa_usec_to_bytes(std::chrono::microseconds(BufferedAhead).count(), &samples));
    const auto byDefault = static_cast<std::uint32_t>(-1);
    const pa_buffer_attr sizes{byDefault, ahead, 0, ahead / 4, byDefault};
    const auto flags =
        static_cast<pa_stream_flags_t>(PA_STREAM_START_CORKED | PA_STREAM_ADJUST_LATENCY |
                                       PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_INTERPOLATE_TIMING);
    if (pa_stream_connect_playback(stream_, nullptr, &sizes, flags, nullptr, nullptr) < 0)
        closeStream();
}

void PulseOutput::closeStream() {
    if (stream_ == nullptr)
        return;
    pa_stream_set_write_callback(stream_, nullptr, nullptr);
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
        PulseServer::order(pa_stream_cork(stream_, 0, nullptr, nullptr));
    }
}

void PulseOutput::playUnheard() {
    warn("The sound server doesn't answer: songs play silently until it does.");
    RunLoop::onMain({[] { AudioSession::sharedInstance().reportUnheardSound(); }});
    isUnheard_ = unheard_.open(format_, [this](auto block) { return render_(block); }) == RaKErrNone &&
                 unheard_.start() == RaKErrNone;
}

void PulseOutput::write(std::size_t bytes) {
    if (!running_)
        return;
    patience_.set(Patience);
    if (std::exchange(isUnheard_, false)) {
        unheard_.stop();
        volume_.beginSilent();
    }
    while (bytes >= FrameSize) {
        void *place = nullptr;
        std::size_t room = bytes;
        if (pa_stream_begin_write(stream_, &place, &room) < 0 || room < FrameSize)
            return;
        const std::size_t frames = std::min(room / FrameSize, LargestBlock);
        const auto block = std::span(block_).first(frames * static_cast<std::size_t>(format_.channels));
        render_(block);
        volume_.apply(block, format_.channels, static_cast<std::int16_t *>(place));
        pa_stream_write(stream_, place, frames * FrameSize, nullptr, 0, PA_SEEK_RELATIVE);
        bytes -= frames * FrameSize;
    }
    measureLatency();
}

void PulseOutput::measureLatency() {
    pa_usec_t time = 0;
    int negative = 0;
    if (pa_stream_get_latency(stream_, &time, &negative) == 0 && negative == 0) {
        // The server's figures come late. It isn't less than what was just filled up.
        const auto measured = std::chrono::ceil<std::chrono::milliseconds>(std::chrono::microseconds(time));
        latency_ = std::max<std::chrono::milliseconds>(measured, BufferedAhead);
    }
}
