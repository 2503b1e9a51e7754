/*
 * Asks a Wayland compositor for an activation token over the connection and seat that Qt already
 * has. The request listens to the registry and to a keyboard of its own. When a window gets the
 * keyboard, that event's serial and surface go into the token request, and the answer is put into
 * the environment before the callback runs. If the activation interface isn't offered, the
 * callback runs with the variable left as it was.
 */
#include "platform/ui/window/ActivationToken.h"

#include <QGuiApplication>
#include <qpa/qplatformnativeinterface.h>
#include <string_view>
#include <unistd.h>
#include <wayland-client.h>
#include <xdg-activation-client-header.h>
#include <xdg-activation-private-code.h>

namespace {

template <typename T, auto release>
struct Release {
    void operator()(T *object) const { release(object); }
};
template <typename T, auto release>
using Held = std::unique_ptr<T, Release<T, release>>;

// Nothing checks that T fits the name, as Qt hands out a void pointer.
template <typename T>
T *ofQt(const char *name) {
    return static_cast<T *>(QGuiApplication::platformNativeInterface()->nativeResourceForIntegration(name));
}

} // namespace

// A prefix, because Qt has more than one such platform, like wayland-egl.
bool isOnWayland() {
    return QGuiApplication::platformName().startsWith(u"wayland");
}

class ActivationToken::Request {
public:
    explicit Request(std::function<void()> isOver)
        : isOver_(std::move(isOver)), registry_(wl_display_get_registry(ofQt<wl_display>("wl_display"))) {
        static constexpr wl_registry_listener Offers{
            [](void *self, wl_registry *, uint32_t name, const char *interface, uint32_t) {
                if (std::string_view(interface) == xdg_activation_v1_interface.name)
                    static_cast<Request *>(self)->bind(name);
            },
            [](auto...) {}};
        wl_registry_add_listener(registry_.get(), &Offers, this);
        // The keymap comes as a file descriptor that belongs to the listener, so it is closed at
        // once or it would leak.
        static constexpr wl_keyboard_listener Keys{
            [](void *, wl_keyboard *, uint32_t, int32_t layout, uint32_t) { close(layout); },
            [](void *self, wl_keyboard *, uint32_t serial, wl_surface *surface, wl_array *) {
                static_cast<Request *>(self)->ask(serial, surface);
            },
            [](auto...) {},
            [](auto...) {},
            [](auto...) {},
            [](auto...) {}};
        // Asked for after the registry, so the globals arrive before the keyboard's enter event,
        // and ask() can take an empty activation_ to mean that there is no such interface.
        keyboard_.reset(wl_seat_get_keyboard(seat_));
        wl_keyboard_add_listener(keyboard_.get(), &Keys, this);
    }

private:
    void bind(uint32_t name) {
        activation_.reset(static_cast<xdg_activation_v1 *>(
            wl_registry_bind(registry_.get(), name, &xdg_activation_v1_interface, 1)));
    }
    void ask(uint32_t serial, wl_surface *surface) {
        // The surface is null if it was destroyed while the event was under way. The keyboard is
        // kept, to wait for the next window.
        if (!surface)
            return;
        keyboard_.reset();
        if (!activation_)
            return isOver_();
        static constexpr xdg_activation_token_v1_listener Answer{
            [](void *self, xdg_activation_token_v1 *, const char *token) {
                qputenv(Variable, token);
                static_cast<Request *>(self)->isOver_();
            }};
        token_.reset(xdg_activation_v1_get_activation_token(activation_.get()));
        xdg_activation_token_v1_add_listener(token_.get(), &Answer, this);
        // Serial and surface must be set before the commit, which ends the description of the
        // token.
        xdg_activation_token_v1_set_serial(token_.get(), serial, seat_);
        xdg_activation_token_v1_set_surface(token_.get(), surface);
        xdg_activation_token_v1_commit(token_.get());
    }

    std::function<void()> isOver_;
    // Borrowed from Qt and so not released here, unlike the Held ones.
    wl_seat *seat_ = ofQt<wl_seat>("wl_seat");
    Held<wl_registry, wl_registry_destroy> registry_;
    Held<wl_keyboard, wl_keyboard_release> keyboard_;
    Held<xdg_activation_v1, xdg_activation_v1_destroy> activation_;
    Held<xdg_activation_token_v1, xdg_activation_token_v1_destroy> token_;
};

bool ActivationToken::canBeAskedFor() {
    return ofQt<wl_keyboard>("wl_keyboard");
}

ActivationToken::ActivationToken(std::function<void()> isOver)
    : request_(std::make_unique<Request>(std::move(isOver))) {}

ActivationToken::~ActivationToken() = default;
