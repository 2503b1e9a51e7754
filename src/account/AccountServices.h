#pragma once

#include "platform/core/Notice.h"

#include <functional>
#include <optional>

// The outside networks that one can log in through, by their share type.
enum class LogInNetwork { QQ = 1, SinaWeibo = 3 };

// How a network's own authorisation ended.
struct ThirdAuthorization {
    QString app; // "QQ" or "sina"
    QString access_token = QStringLiteral("null");
    QString openid = {};
    QString client_id = {};
    double expires_in = 0;              // seconds
    std::optional<bool> cancelled = {}; // set after each failure: true when the user gave up
};

// What sharing tells the account.
namespace Notices {
inline constexpr Notice<ThirdAuthorization> thirdAuthSucceed{u"thirdAuthSucceed"};
} // namespace Notices

// What the account asks of parts that it doesn't know. Set once, when the application starts. Its questions
// to the user go through PlaybackServices::ask.
struct AccountServices {
    std::function<void()> popLoginController = [] {};

    // The activity overlay over the whole application.
    std::function<void(const QString &text)> showActivity = [](const QString &) {};
    std::function<void()> hideActivity = [] {};

    std::function<bool(LogInNetwork)> canLogInThrough = [](LogInNetwork) { return false; };
    // Ends in the notification thirdAuthSucceed. Without a client of the network it fails at once.
    std::function<void(LogInNetwork)> thirdLoginWithShareType = failAtOnce;

    [[nodiscard]] static QString appOf(LogInNetwork network);

private:
    static void failAtOnce(LogInNetwork network);
};

[[nodiscard]] AccountServices &accountServices();
