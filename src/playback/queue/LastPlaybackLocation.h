#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/lists/ListTypeNormal.h"
#include "platform/core/Deferred.h"

#include <QVariantList>

// Where the user was: which list was playing, which song, and how far into it. It lives in the settings, so
// the next start can go on from there. Main thread.
class LastPlaybackLocation : public RaBaseSingleton<LastPlaybackLocation> {
public:
    static LastPlaybackLocation &sharedLastPlaybackLocation() { return shared(); }

    QString listCategory; // "ListTypeAllSong" and so on: see listKindName
    QString listTitle;
    int songId = 0;   // of an online song its online id
    int progress = 0; // seconds

    void setListCategory(const QString &category, const QString &title);
    void saveToSettingFile() const;
    bool readFromSettingFile(); // false when no list was ever played

    // Keeps an online list that is about to be played, since the library doesn't have it. Its songs and what
    // the service says of it stand in the archive as they are given here. The list that is being played is
    // kept already. It becomes the last list once it is written, unless another one has by then.
    void saveCurrentOnlinePlayList(const QVariantList &songs, const QVariant &listInfo,
                                   const ListTypeNormal &list, const ListTypeNormal *playing);
    static std::pair<QVariantList, QVariant> readOnlinePlayList(); // its songs and its description
    static QString onlinePlayListPath();

private:
    Lifetime keeping_; // an online list that is being written
};

// As lastPlayed, but a list whose song has gone comes all the same, with a null song.
struct LastPlayed;
[[nodiscard]] LastPlayed lastPlayedList();
