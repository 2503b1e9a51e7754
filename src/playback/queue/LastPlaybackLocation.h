#pragma once

#include <QString>

// Where the user was: which list was playing, which song, and how far into it. It lives in the settings, so
// the next start can go on from there. Main thread.
class LastPlaybackLocation {
public:
    static LastPlaybackLocation &sharedLastPlaybackLocation();

    QString listCategory; // "ListTypeAllSong" and so on: see listKindName
    QString listTitle;
    int songId = 0;   // of an online song its online id
    int progress = 0; // seconds

    void setListCategory(const QString &category, const QString &title);
    void saveToSettingFile() const;
    bool readFromSettingFile(); // false when no list was ever played
};
