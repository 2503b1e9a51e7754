/*
 * Runs a sound server of the tests' own: a message bus, PipeWire, its session manager and its
 * PulseAudio side, all as child processes that live in a temporary folder. Orders go over one
 * connection. Its lock is held while an order is given, and callbacks store the answer and wake
 * the caller. The speaker makes no sound, but what is sent to it can be recorded from its monitor.
 * The server can be ended and started again while the connection object stays.
 */
#include "SoundServer.h"

#include <QFile>
#include <csignal>
#include <mutex>
#include <stdexcept>
#include <thread>

using namespace std::chrono_literals;

namespace {
// A sink without hardware, held at 44100 Hz so that music of that rate reaches the recorder
// without being resampled.
const char *const Speaker = R"(
context.objects = [ { factory = adapter args = {
    factory.name = support.null-audio-sink
    node.name = speaker
    media.class = Audio/Sink
    audio.position = [ FL FR ]
} } ]
context.properties = { default.clock.rate = 44100 default.clock.allowed-rates = [ 44100 ] }
)";

// What the server says to an order.
template <typename Value>
struct Answer {
    // Give the order and wait under the connection's lock, and keep this object alive until the
    // answer has come, as the callback writes to it.
    PulseServer &server;
    Value value{};
    std::string name = {}; // that is asked for
    bool came = false;

    static void take(pa_context *, Value value, void *self) {
        auto &answer = *static_cast<Answer *>(self);
        answer.value = value;
        answer.came = true;
        answer.server.signal();
    }
    void wait() {
        // A wake-up may be meant for something else, so the flag decides. It is cleared on the way
        // out, which lets one object wait for several answers in turn.
        while (!std::exchange(came, false))
            server.wait();
    }
};

void waitUntil(const std::function<bool()> &itStands) {
    for (int attempt = 0; !itStands(); ++attempt) {
        // 500 attempts 20 ms apart make about ten seconds.
        if (attempt == 500)
            throw std::runtime_error("the sound server doesn't start");
        std::this_thread::sleep_for(20ms);
    }
}
} // namespace

SoundServer::SoundServer() {
    configure("pipewire/pipewire.conf.d", "speaker.conf", Speaker);
    // Without it the session's manager does without the system's login service too.
    configure("wireplumber/bluetooth.lua.d", "80-off.lua", "bluez_monitor.enabled = false\n");
    // The programs started below inherit these, so they find the configuration written above and
    // keep their sockets and state in the same folder.
    for (const char *variable : {"XDG_RUNTIME_DIR", "XDG_CONFIG_HOME", "XDG_STATE_HOME"})
        qputenv(variable, folder_.path().toUtf8());
    // A test that plays to a file may have set it, and would keep the sound from this server.
    qunsetenv("ORVAN_AUDIO");

    run(bus_, "dbus-daemon", {"--session", "--nofork", "--print-address"});
    // The bus prints its address as its first line. It must be known before the other programs
    // start, since they inherit it.
    bus_.waitForReadyRead();
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus_.readLine().trimmed());
    connection = PulseServer::reach();
    start();
}

// The recording is ended while its server still runs, and the bus goes last because the other
// programs use it.
SoundServer::~SoundServer() {
    endRecording();
    end();
    bus_.terminate();
    bus_.waitForFinished();
}

// The others connect to the first program's socket, so that has to exist before they start. The
// PulseAudio side must stay the last one, since hang() stops whichever is at the end.
void SoundServer::start() {
    run(programs_.emplace_back(), "pipewire");
    waitUntil([&] { return QFile::exists(folder_.filePath("pipewire-0")); });
    run(programs_.emplace_back(), "wireplumber");
    run(programs_.emplace_back(), "pipewire-pulse");
    waitUntil([&] {
        // Locked anew for each attempt, so the connection can make progress during the pauses.
        const std::lock_guard guard(*connection);
        return connection->isConnected();
    });
    const std::lock_guard guard(*connection);
    playOn("speaker");
}

void SoundServer::end() {
    // A stopped process would not act on the request to end until it is continued, and the wait
    // below would drag on.
    hang(false);
    // All are asked to end before any is waited for, so they shut down side by side.
    for (QProcess &program : programs_)
        program.terminate();
    for (QProcess &program : programs_)
        program.waitForFinished();
    programs_.clear();
}

void SoundServer::hang(bool hangs) {
    // Stops the PulseAudio side without ending it: its connections stay open but nothing is
    // answered. Without programs there is nothing to stop.
    if (!programs_.empty())
        kill(static_cast<pid_t>(programs_.back().processId()), hangs ? SIGSTOP : SIGCONT);
}

void SoundServer::configure(const QString &folder, const QString &name, const char *text) {
    QDir().mkpath(folder_.filePath(folder));
    QFile file(folder_.filePath(folder) + u'/' + name);
    if (!file.open(QIODevice::WriteOnly) || file.write(text) < 0)
        throw std::runtime_error("no place for the sound server's configuration");
}

void SoundServer::run(QProcess &process, const QString &program, const QStringList &arguments) {
    process.start(program, arguments);
    if (!process.waitForStarted())
        throw std::runtime_error("missing program: " + program.toStdString());
}

// Adds a sink, makes it the default and returns the number that unplug() takes. Blanks separate
// the module's arguments, so a name must not contain any.
std::uint32_t SoundServer::plugIn(const std::string &name, const std::string &properties) {
    const std::string arguments = "sink_name=" + name + " sink_properties=" + properties;
    const std::lock_guard guard(*connection);
    Answer<std::uint32_t> module{*connection};
    PulseServer::order(pa_context_load_module(connection->context(), "module-null-sink", arguments.c_str(),
                                              &module.take, &module));
    module.wait();
    playOn(name);
    return module.value;
}

// Until it takes the choice: a young server can't yet.
void SoundServer::playOn(const std::string &name) {
    // The caller holds the connection's lock. Setting the default brings no answer here, so each
    // attempt asks for the present default and compares the names. There may be none yet, which
    // counts as not chosen.
    Answer<bool> chosen{*connection};
    chosen.name = name;
    waitUntil([&] {
        PulseServer::order(
            pa_context_set_default_sink(connection->context(), name.c_str(), nullptr, nullptr));
        PulseServer::order(pa_context_get_server_info(
            connection->context(),
            [](pa_context *context, const pa_server_info *server, void *self) {
                const char *const device = server->default_sink_name;
                Answer<bool>::take(
                    context, device != nullptr && static_cast<Answer<bool> *>(self)->name == device, self);
            },
            &chosen));
        chosen.wait();
        return chosen.value;
    });
}

void SoundServer::unplug(std::uint32_t number) {
    const std::lock_guard guard(*connection);
    PulseServer::order(pa_context_unload_module(connection->context(), number, nullptr, nullptr));
}

// The server never hears of the end of a stream that was still being made.
void SoundServer::waitFor(pa_stream *stream) {
    // Needs the connection's lock and a stream that has just been connected, as only then is it in
    // the state of being made. Failure ends the wait as well as success.
    pa_stream_set_state_callback(
        stream, [](pa_stream *, void *self) { static_cast<SoundServer *>(self)->connection->signal(); },
        this);
    while (pa_stream_get_state(stream) == PA_STREAM_CREATING)
        connection->wait();
}

void SoundServer::beginCall() {
    const std::lock_guard guard(*connection);
    const pa_sample_spec format{PA_SAMPLE_S16NE, 16000, 1};
    const std::unique_ptr<pa_proplist, decltype(&pa_proplist_free)> properties(pa_proplist_new(),
                                                                               pa_proplist_free);
    // The role marks the stream as a call, which is all that tells it from music.
    pa_proplist_sets(properties.get(), PA_PROP_MEDIA_ROLE, "phone");
    call_ = pa_stream_new_with_proplist(connection->context(), "Call", &format, nullptr, properties.get());
    pa_stream_connect_playback(call_, nullptr, nullptr, PA_STREAM_NOFLAGS, nullptr, nullptr);
    waitFor(call_);
}

void SoundServer::endCall() {
    const std::lock_guard guard(*connection);
    pa_stream_disconnect(call_);
    // The stream is released and forgotten in one step, so no pointer to it is left behind.
    pa_stream_unref(std::exchange(call_, nullptr));
}

std::vector<std::uint32_t> SoundServer::streams() {
    using Numbers = std::vector<std::uint32_t>;
    const std::lock_guard guard(*connection);
    Answer<Numbers> found{*connection};
    PulseServer::order(pa_context_get_sink_input_info_list(
        connection->context(),
        [](pa_context *context, const pa_sink_input_info *stream, int, void *self) {
            auto &numbers = static_cast<Answer<Numbers> *>(self)->value;
            // The callback comes once for each stream and once more without one, at the end or on
            // an error. Only that last time wakes the caller, so an empty list is answered too.
            if (stream == nullptr)
                return Answer<Numbers>::take(context, numbers, self);
            numbers.push_back(stream->index);
        },
        &found));
    found.wait();
    return found.value;
}

int SoundServer::killStreams() {
    // Every playback stream is meant, a call included. The list is complete before the first order
    // to end one, and the result is the number of orders given.
    const auto numbers = streams();
    const std::lock_guard guard(*connection);
    for (const std::uint32_t number : numbers)
        PulseServer::order(pa_context_kill_sink_input(connection->context(), number, nullptr, nullptr));
    return static_cast<int>(numbers.size());
}

void SoundServer::endRecording() {
    const std::lock_guard guard(*connection);
    if (recorder_ == nullptr)
        return;
    pa_stream_set_read_callback(recorder_, nullptr, nullptr); // some sound is still on its way
    pa_stream_disconnect(recorder_);
    pa_stream_unref(std::exchange(recorder_, nullptr));
    recorded_.clear();
}

void SoundServer::record() {
    // Drops an earlier recorder and its samples, so each recording begins empty.
    endRecording();
    const std::lock_guard guard(*connection);
    const pa_sample_spec format{PA_SAMPLE_S16NE, 44100, 2};
    recorder_ = pa_stream_new(connection->context(), "Recorder", &format, nullptr);
    pa_stream_set_read_callback(
        recorder_,
        [](pa_stream *stream, std::size_t, void *self) {
            const void *sound = nullptr;
            std::size_t bytes = 0;
            while (pa_stream_readable_size(stream) > 0 && pa_stream_peek(stream, &sound, &bytes) == 0) {
                auto &samples = static_cast<SoundServer *>(self)->recorded_;
                const auto *const first = static_cast<const std::int16_t *>(sound);
                // A gap in the sound comes without data. It adds no samples, but has to be dropped
                // like any other piece for the reading to go on.
                if (first != nullptr)
                    samples.insert(samples.end(), first, first + bytes / sizeof(std::int16_t));
                pa_stream_drop(stream);
            }
        },
        this);
    constexpr auto ByDefault = static_cast<std::uint32_t>(-1);
    // The last value is the size of a piece: 8192 bytes are 2048 stereo frames, about 46 ms. The
    // server's default could bring the sound much later.
    const pa_buffer_attr soon{ByDefault, ByDefault, ByDefault, ByDefault, 8192};
    // Only the first speaker is heard. What goes to a sink added by plugIn() is not recorded.
    pa_stream_connect_record(recorder_, "speaker.monitor", &soon, PA_STREAM_ADJUST_LATENCY);
    waitFor(recorder_);
}

std::vector<std::int16_t> SoundServer::recorded() const {
    const std::lock_guard guard(*connection);
    // A copy made under the lock, because the callback may go on adding samples from another
    // thread.
    return recorded_;
}
