#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <pulse/pulseaudio.h>
#include <set>

// The connection to the machine's sound server. When the server is restarted, it connects again, so that the
// music goes on.
//
// Everything that touches the server happens with this object locked; its callbacks run with the lock held,
// on the connection's thread.
class PulseServer {
public:
    // The program's one connection; null when no server answers, or ORVAN_AUDIO wants another output.
    static std::shared_ptr<PulseServer> reach();

    PulseServer();
    ~PulseServer();
    PulseServer(const PulseServer &) = delete;
    PulseServer &operator=(const PulseServer &) = delete;

    void lock() { pa_threaded_mainloop_lock(loop_); }
    void unlock() { pa_threaded_mainloop_unlock(loop_); }
    void wait() { pa_threaded_mainloop_wait(loop_); } // until signal; unlocked meanwhile
    void signal() { pa_threaded_mainloop_signal(loop_, 0); }

    // Locked:
    [[nodiscard]] pa_context *context() const { return context_; }
    [[nodiscard]] bool isConnected() const {
        return context_ != nullptr && pa_context_get_state(context_) == PA_CONTEXT_READY;
    }
    // Called after each new connection.
    void whenReconnected(const void *owner, std::function<void()> begin) { begin_[owner] = std::move(begin); }
    void forget(const void *owner) {
        begin_.erase(owner);
        toBeginAgain_.erase(owner);
    }

    // Calls the owner's function once more after a pause, if the connection stands then.
    void beginAgainSoon(const void *owner);

    // Nobody waits for its outcome; it is null when the connection has just broken.
    static void order(pa_operation *operation) {
        if (operation != nullptr)
            pa_operation_unref(operation);
    }

private:
    void connect();
    void disconnect();
    void contextChanged();
    void callAfter(pa_usec_t pause, pa_time_event_cb_t callback);
    void tryAgainLater();

    pa_threaded_mainloop *const loop_ = pa_threaded_mainloop_new();
    pa_context *context_ = nullptr;
    std::map<const void *, std::function<void()>> begin_;
    std::set<const void *> toBeginAgain_;
    bool hasAnswered_ = false; // since it was last gone
};
