#pragma once

#include <QList>
#include <QUrl>

enum class ThemeList { RecommendedSkins, PopularSkins, Backgrounds };

// A skin or a background that the skin service offers.
struct ThemeOffer {
    QString name; // of its folder or file once it is installed
    QUrl preview;
    QUrl download;
    QString size; // of a skin's archive, as it is shown
};

// The service's lists as they were last fetched.
namespace ThemeLists {

[[nodiscard]] QString cachePath(ThemeList list);
// Those that come with the program stand in for an empty cache. Without a service there are no offers.
[[nodiscard]] QList<ThemeOffer> offers(ThemeList list);

// Whether a name from the service can be that of a folder or file, just as it is.
[[nodiscard]] bool isUsableName(const QString &name);

} // namespace ThemeLists
