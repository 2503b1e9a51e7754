#pragma once

#include <QStringList>

// Notes which songs and folders of the user the main thread looks at while it lives. Their disk may be
// asleep, and the window would freeze until it answers.
class MusicFolderWatch {
public:
    MusicFolderWatch();
    ~MusicFolderWatch();
    MusicFolderWatch(const MusicFolderWatch &) = delete;
    MusicFolderWatch &operator=(const MusicFolderWatch &) = delete;

    [[nodiscard]] static QStringList looks();
};
