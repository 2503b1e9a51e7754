#pragma once

#include <QString>
#include <functional>

// What the foundation asks of parts that it doesn't know. Set once, when the application starts.
struct FoundationServices {
    // The id of the user who is logged in; 0 when nobody is.
    std::function<qint64()> loggedInUser = [] { return 0; };
    // Another number after each log-in and log-out: it tells the replies to an earlier session.
    std::function<int()> session = [] { return 0; };
    // Shows a short text for a moment.
    std::function<void(const QString &)> showToast = [](const QString &) {};
    // Keeps the screen lit although nobody touches it.
    std::function<void(bool)> keepScreenLit = [](bool) {};
    // Plays a short sound beside all else; false when it can't be played.
    std::function<bool(const QString &path)> playSound = [](const QString &) { return false; };
};

[[nodiscard]] FoundationServices &foundationServices();
