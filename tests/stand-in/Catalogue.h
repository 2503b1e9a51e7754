#pragma once

#include <QList>
#include <QVariantMap>

// The stand-in's music. All names are made up.
namespace stand_in {

class Call;

struct Singer {
    int id; // from 101
    QString name;
    int category; // the id of its list of singers
};

struct Album {
    int id; // from 501; also the seed of its cover()
    QString title;
    Singer singer;
    QString published;
    QString language;
    QList<int> songIds;
};

struct Song {
    int id; // from 1001
    QString title;
    Singer singer;
    int albumId;
    QString album;
    int picks;
    bool hasLossless;
    bool hasVideo;
};

// One of the files that every song comes in; each plays some seconds of music.
struct Quality {
    int type;
    int bitrate;
    const char *format;
    const char *sound; // in tests/audio
    int seconds;
};

[[nodiscard]] const QList<Singer> &singers();
[[nodiscard]] const QList<Album> &albums();
[[nodiscard]] const QList<Song> &songs(); // more than a page of 50
[[nodiscard]] const Song *songWithId(int id);
[[nodiscard]] const QList<Quality> &qualities(); // by type, 0 to 5

// Of the file in that quality: "/files/1001/3.mp3". The MP3 files have tags.
[[nodiscard]] QString songPath(const Song &song, int type);
[[nodiscard]] QByteArray songFile(const Song &song, int type);

// As the service's replies have it, with the addresses of its files.
[[nodiscard]] QVariantMap songEntry(const Song &song, const Call &call);
[[nodiscard]] QVariantList songEntries(const QList<Song> &list, const Call &call);

// What is found under a list's id: songs, further lists, singers or videos.
struct List {
    int id;
    QString title;
    int type;
    int style;
    QString details = {};
    QList<int> lists = {};
    QList<Song> songs = {};
};
constexpr int ChartsId = 281;     // its lists begin at 291
constexpr int AllSongsId = 291;   // the chart that has them all
constexpr int SongListsId = 200;  // its lists begin at 301
constexpr int SingerListsId = 46; // its lists begin at 61
constexpr int VideosId = 90;
[[nodiscard]] const QList<List> &lists();
[[nodiscard]] const List *listWithId(int id);
[[nodiscard]] QVariantMap listEntry(const List &list, const Call &call);

// Some songs of the catalogue, always the same for one seed.
[[nodiscard]] QList<Song> selection(int seed, int count);

} // namespace stand_in
