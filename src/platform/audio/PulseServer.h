#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <pulse/pulseaudio.h>

// The connection to the machine's sound server. It goes on trying while there is none, so that the sound
// comes as soon as it can. Nobody waits for that, nor for a server that hangs.
//
// Everything that touches the server happens with this object locked; its callbacks run with the lock held,
// on the connection's thread.
class PulseServer {
public:
    // The program's one connection; null when ORVAN_AUDIO wants another output.
    static std::shared_ptr<PulseServer> reach();

    PulseServer();
    ~PulseServer();
    PulseServer(const PulseServer &) = delete;
    PulseServer &operator=(const PulseServer &) = delete;

    void lock() { pa_threaded_mainloop_lock(loop_.get()); }
    void unlock() { pa_threaded_mainloop_unlock(loop_.get()); }
    void wait() { pa_threaded_mainloop_wait(loop_.get()); } // until signal; unlocked meanwhile
    void signal() { pa_threaded_mainloop_signal(loop_.get(), 0); }

    // Locked:
    [[nodiscard]] pa_context *context() const { return context_; }
    [[nodiscard]] bool isConnected() const {
        return context_ != nullptr && pa_context_get_state(context_) == PA_CONTEXT_READY;
    }
    // At once when it is connected, and after each new connection.
    void whenConnected(const void *owner, std::function<void()> begin);
    // When the headphones were pulled out, before the program knows.
    void whenPulledOut(const void *owner, std::function<void()> hold) { hold_[owner] = std::move(hold); }
    void pullOut() const;
    void forget(const void *owner);

    // Nobody waits for its outcome; it is null when the connection has just broken.
    static void order(pa_operation *operation) {
        if (operation != nullptr)
            pa_operation_unref(operation);
    }

    // Calls its work once, at the time that was set last.
    class Alarm {
    public:
        Alarm(PulseServer &server, std::function<void()> work);
        ~Alarm();
        Alarm(const Alarm &) = delete;
        Alarm &operator=(const Alarm &) = delete;

        // Locked:
        void set(std::chrono::milliseconds pause);
        void cancel() { api_.time_restart(event_, nullptr); }

    private:
        PulseServer &server_;
        pa_mainloop_api &api_;
        const std::function<void()> work_;
        pa_time_event *event_ = nullptr;
    };

private:
    struct FreeLoop {
        void operator()(pa_threaded_mainloop *loop) const { pa_threaded_mainloop_free(loop); }
    };

    void connect();
    void connectAgainLater();
    void disconnect();
    void contextChanged();

    const std::unique_ptr<pa_threaded_mainloop, FreeLoop> loop_{pa_threaded_mainloop_new()};
    pa_context *context_ = nullptr;
    std::map<const void *, std::function<void()>> begin_;
    std::map<const void *, std::function<void()>> hold_;
    Alarm nextAttempt_{*this, [this] { connect(); }};
    std::chrono::milliseconds pause_{}; // before it
};
