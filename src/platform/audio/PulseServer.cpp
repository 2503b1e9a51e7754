#include "platform/audio/PulseServer.h"

#include <QByteArray>
#include <QDebug>
#include <mutex>
#include <sys/time.h>
#include <utility>

std::shared_ptr<PulseServer> PulseServer::reach() {
    const QByteArray choice = qgetenv("ORVAN_AUDIO");
    if (!choice.isEmpty() && choice != "pulse")
        return nullptr;
    static std::mutex lock; // guards the connection
    static std::weak_ptr<PulseServer> shared;
    const std::lock_guard guard(lock);
    if (auto server = shared.lock())
        return server;
    auto server = std::make_shared<PulseServer>();
    {
        const std::lock_guard serverGuard(*server);
        while (server->context_ != nullptr && !server->isConnected())
            server->wait();
        if (!server->isConnected())
            return nullptr;
    }
    shared = server;
    return server;
}

PulseServer::PulseServer() {
    connect();
    pa_threaded_mainloop_start(loop_);
}

PulseServer::~PulseServer() {
    pa_threaded_mainloop_stop(loop_);
    disconnect();
    pa_threaded_mainloop_free(loop_);
}

void PulseServer::connect() {
    context_ = pa_context_new(pa_threaded_mainloop_get_api(loop_), "Orvan");
    pa_context_set_state_callback(
        context_, [](pa_context *, void *self) { static_cast<PulseServer *>(self)->contextChanged(); }, this);
    if (pa_context_connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0)
        disconnect();
}

void PulseServer::disconnect() {
    if (context_ == nullptr)
        return;
    pa_context_set_state_callback(context_, nullptr, nullptr);
    pa_context_disconnect(context_);
    pa_context_unref(context_);
    context_ = nullptr;
}

void PulseServer::contextChanged() {
    switch (pa_context_get_state(context_)) {
    case PA_CONTEXT_READY:
        hasAnswered_ = true;
        for (const auto &[owner, begin] : begin_)
            begin();
        break;
    case PA_CONTEXT_FAILED:
    case PA_CONTEXT_TERMINATED:
        if (std::exchange(hasAnswered_, false))
            qWarning("The sound server has gone. The music goes on when it is back.");
        disconnect();
        tryAgainLater();
        break;
    default:
        break;
    }
    signal();
}

void PulseServer::callAfter(pa_usec_t pause, pa_time_event_cb_t callback) {
    timeval when{};
    pa_timeval_add(pa_gettimeofday(&when), pause);
    auto *const loop = pa_threaded_mainloop_get_api(loop_);
    loop->time_new(loop, &when, callback, this);
}

void PulseServer::tryAgainLater() {
    callAfter(
        PA_USEC_PER_SEC,
        [](pa_mainloop_api *api, pa_time_event *event, const timeval *, void *self) {
            api->time_free(event);
            static_cast<PulseServer *>(self)->connect();
        });
}

void PulseServer::beginAgainSoon(const void *owner) {
    if (!toBeginAgain_.insert(owner).second)
        return;
    callAfter(250 * PA_USEC_PER_MSEC,
              [](pa_mainloop_api *api, pa_time_event *event, const timeval *, void *self) {
                  api->time_free(event);
                  auto &server = *static_cast<PulseServer *>(self);
                  for (const void *waiting : std::exchange(server.toBeginAgain_, {}))
                      if (server.isConnected())
                          server.begin_.at(waiting)();
              });
}
