#pragma once

#include <functional>
#include <memory>

bool isOnWayland();

// That with which a Wayland compositor lets a window come to the front. It gives one to the program that has
// the keyboard, so it is asked for as soon as any window here has that. Qt would ask in the name of the last
// click or key, however long ago.
class ActivationToken {
public:
    // The variable in which programs hand one on, and where Qt looks for it.
    static constexpr char Variable[] = "XDG_ACTIVATION_TOKEN";

    // Compositors end a program that listens to a keyboard where there is none.
    static bool canBeAskedFor();
    // Older compositors give none, and then it is over without.
    explicit ActivationToken(std::function<void()> isOver);
    ~ActivationToken();

private:
    class Request;
    std::unique_ptr<Request> request_;
};
