#pragma once

#include <QList>
#include <QString>
#include <functional>

// The pages of the settings' details.
enum class DetailSettingType {
    OnlineQuality = 0,
    AutoDownloadQuality = 1,
    AutoDownloadPicture = 2,
    AutoDownloadLyric = 3,
    DownloadSong = 4,
    NetworkChangeHint = 5,
    Usage = 6,
};

// A setting with a few values, as it stands now. Reading one that is missing stores its default.
struct SettingChoices {
    struct Option {
        QString title;
        QString detail = {};
    };

    QList<Option> options;
    int checked = -1;
    QString summary; // for the row that leads to its page; empty for a value that has no name
    std::function<void(int option)> choose;

    [[nodiscard]] static SettingChoices of(DetailSettingType page); // the usage page has none
    [[nodiscard]] static const char *titleKey(DetailSettingType page);
};
