/*
 * Holds one connection to the sound server for all who call reach(), with its callbacks on a loop
 * thread of its own. contextChanged() drives it: once the context is ready, the work given to
 * whenConnected() runs, again after each reconnection; when it fails, the context is dropped and
 * the next attempt is set for later. Alarms run their work on the same thread.
 */
#include "platform/audio/PulseServer.h"

#include <QByteArray>
#include <algorithm>
#include <mutex>
#include <sys/time.h>
#include <utility>

using namespace std::chrono_literals;

namespace {
// Between two attempts to connect: a restarted server is back soon, and a missing one costs little.
constexpr auto ShortestPause = 125ms;
constexpr auto LongestPause = 2000ms;
} // namespace

PulseServer::Alarm::Alarm(PulseServer &server, std::function<void()> work)
    : server_(server), api_(*pa_threaded_mainloop_get_api(server.loop_.get())), work_(std::move(work)) {
    const std::lock_guard guard(server_);
    const auto ring = [](pa_mainloop_api *, pa_time_event *, const timeval *, void *self) {
        static_cast<Alarm *>(self)->work_();
    };
    // Made without a time, so it doesn't ring before set() is called.
    event_ = api_.time_new(&api_, nullptr, ring, this);
}

PulseServer::Alarm::~Alarm() {
    const std::lock_guard guard(server_);
    api_.time_free(event_);
}

// Call it with the server locked. An alarm that is already set is moved, not doubled.
void PulseServer::Alarm::set(std::chrono::milliseconds pause) {
    timeval when{};
    pa_timeval_add(pa_gettimeofday(&when), std::chrono::microseconds(pause).count());
    api_.time_restart(event_, &when);
}

std::shared_ptr<PulseServer> PulseServer::reach() {
    const QByteArray choice = qgetenv("ORVAN_AUDIO");
    if (!choice.isEmpty() && choice != "pulse")
        return nullptr;
    static std::mutex lock; // guards the connection
    // Weak, so that the connection ends with its last user and the next call makes a new one.
    static std::weak_ptr<PulseServer> shared;
    const std::lock_guard guard(lock);
    auto server = shared.lock();
    if (!server)
        shared = server = std::make_shared<PulseServer>();
    return server;
}

PulseServer::PulseServer() {
    connect();
    pa_threaded_mainloop_start(loop_.get());
}

PulseServer::~PulseServer() {
    // First the thread, without holding its lock: afterwards no callback can run while the context
    // is taken down.
    pa_threaded_mainloop_stop(loop_.get());
    disconnect();
}

void PulseServer::whenConnected(const void *owner, std::function<void()> begin) {
    if (isConnected())
        begin();
    begin_[owner] = std::move(begin);
}

void PulseServer::pullOut() const {
    for (const auto &[owner, hold] : hold_)
        hold();
}

void PulseServer::forget(const void *owner) {
    begin_.erase(owner);
    hold_.erase(owner);
}

void PulseServer::connect() {
    context_ = pa_context_new(pa_threaded_mainloop_get_api(loop_.get()), "Orvan");
    pa_context_set_state_callback(
        context_, [](pa_context *, void *self) { static_cast<PulseServer *>(self)->contextChanged(); }, this);
    // On some machines its first client starts the server; it isn't worth a new process each time.
    const auto flags = pause_ > ShortestPause ? PA_CONTEXT_NOAUTOSPAWN : PA_CONTEXT_NOFLAGS;
    // The callback may have heard of the failure already.
    if (pa_context_connect(context_, nullptr, flags, nullptr) < 0 && context_ != nullptr)
        connectAgainLater();
}

void PulseServer::connectAgainLater() {
    disconnect();
    // From zero, where a good connection puts it, the pause goes 125, 250, 500, 1000 and then
    // stays at 2000 ms.
    pause_ = std::clamp(2 * pause_, ShortestPause, LongestPause);
    nextAttempt_.set(pause_);
}

void PulseServer::disconnect() {
    if (context_ == nullptr)
        return;
    // Disconnecting changes the state too: with the callback still set, it would come back through
    // contextChanged() and plan another attempt.
    pa_context_set_state_callback(context_, nullptr, nullptr);
    pa_context_disconnect(context_);
    pa_context_unref(context_);
    context_ = nullptr;
}

void PulseServer::contextChanged() {
    switch (pa_context_get_state(context_)) {
    case PA_CONTEXT_READY:
        pause_ = {};
        for (const auto &[owner, begin] : begin_)
            begin();
        break;
    case PA_CONTEXT_FAILED:
    case PA_CONTEXT_TERMINATED:
        connectAgainLater();
        break;
    default:
        break;
    }
    signal();
}
