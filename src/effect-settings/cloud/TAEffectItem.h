#pragma once

#include "effect-settings/cloud/TAEqualizerModel.h"

#include <QDateTime>

class MediaItem;

// A song as the effects know it.
struct EffectSong {
    int localSongId = 0;      // minus its online id, else its row in the library; 0 when it has neither
    int persistentSongId = 0; // its online id, or 0
    QString songName = {};
    QString artistName = {};

    [[nodiscard]] static EffectSong of(const MediaItem &song);
    bool operator==(const EffectSong &) const = default;
};

// A setting of the sound with its song, its author and its popularity: what users share, and bind to a song.
struct TAEffectItem {
    QString storedId = {}; // the service's; see effectId
    TAEqualizerModel audioEffect = {};
    MusicStyle style = 0; // of the preset that it was made with
    EffectSong song = {};
    QString device = {};
    int output = 0; // 1: made on the speaker, 0: on a headset

    qint64 userId = 0;
    QString nickname = {};
    QString pic = {};           // a web address
    QVariantMap expPoints = {}; // the author's experience; "total" are the points
    int pickCount = 0;
    QVariantList peopleWhoPick = {};
    qint64 timestamp = 0;
    QDateTime modificationDate = {}; // when it was received or stored

    // An entry of the service's reply. Its song is the asker's to set.
    [[nodiscard]] static TAEffectItem withDictionary(const ReplyEntry &entry);
    [[nodiscard]] static TAEffectItem withEffectString(const QString &text);
    // The sound as it is now: alone, and as the user's effect for the playing song.
    [[nodiscard]] static TAEffectItem withCurrentPreset();
    [[nodiscard]] static TAEffectItem effectItemFromNowPlayingSongWithCurrentPreset();

    // Without a stored one, a digest of the song's names and the values.
    [[nodiscard]] QString effectId() const;
    [[nodiscard]] bool isMine() const;
    [[nodiscard]] QString effectString() const; // as the song database keeps it
    [[nodiscard]] QMap<QString, QString> dictionaryForEffrectUploading() const;

    [[nodiscard]] QVariantMap archiveFields() const;
    static std::shared_ptr<TAEffectItem> fromArchive(const QVariantMap &fields);
};
