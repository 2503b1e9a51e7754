#pragma once

#include <QString>
#include <functional>

// What the online client asks of the account. Set once, when the application starts.
struct OnlineServices {
    // Whether the user has collected the list: its first page is then kept on the disk.
    std::function<bool(int listType, int listId)> hasCollectSongsCollection = [](int, int) { return false; };
    // Empty when nobody is logged in.
    std::function<QString()> accessToken = [] { return QString(); };
};

[[nodiscard]] OnlineServices &onlineServices();
