#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

#include <QVariantList>

// Where the user was: which list was playing, which song, and how far into it. It lives in the settings, so
// the next start can go on from there. Main thread.
class LastPlaybackLocation : public RaBaseSingleton<LastPlaybackLocation> {
public:
    static LastPlaybackLocation &sharedLastPlaybackLocation() { return shared(); }

    QString listCategory = listKindName(ListKind::AllSong); // "ListTypeAllSong"
    QString listTitle;
    bool hasOnlyLocal = false; // without the list's online songs
    int songId = 0;            // of an online song its online id
    // Its row, which stays when a download arrives; 0: it has none. Older versions didn't store it.
    std::optional<int> librarySongId;
    QString songTitle;
    QString songArtist;
    int progress = 0; // seconds

    void setList(const ListTypeNormal &list);
    void setSong(const MediaItem &song);
    [[nodiscard]] bool isAt(const MediaItem &song) const;
    [[nodiscard]] bool hadFile() const { return songId == librarySongId; } // the song
    void saveToSettingFile() const;
    bool readFromSettingFile(); // false when no list was ever played

    // An online list as the archive has it.
    struct OnlineRecord {
        QVariantList songs = {};
        QVariant info = {}; // what the service says of the list
        int nextPage = 0;   // that brings further songs; 0: there are none
    };
    // Keeps an online list that is about to be played, since the library doesn't have it. The list that is
    // being played is kept already. It becomes the last list once it is written, unless another one has by
    // then.
    void saveCurrentOnlinePlayList(const OnlineRecord &record, const ListTypeNormal &list,
                                   const ListTypeNormal *playing);
    static OnlineRecord readOnlinePlayList();
    static QString onlinePlayListPath();

private:
    Lifetime keeping_; // an online list that is being written
};
