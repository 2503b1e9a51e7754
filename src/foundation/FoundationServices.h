#pragma once

#include <QString>
#include <functional>

// What the foundation asks of parts that it doesn't know. Set once, when the application starts.
struct FoundationServices {
    // The id of the user who is logged in; 0 when nobody is.
    std::function<qint64()> loggedInUser = [] { return 0; };
    // Shows a short text for a moment.
    std::function<void(const QString &)> showToast = [](const QString &) {};
};

[[nodiscard]] FoundationServices &foundationServices();
