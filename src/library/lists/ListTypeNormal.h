#pragma once

#include <QString>
#include <memory>
#include <optional>

// What a list stands for. The library picks the songs by it, the screens their look, and the player stores
// its name with the last list played.
enum class ListKind {
    Normal, // the user's own list
    AllSong,
    AllArtist,
    AllAlbum,
    AllGenre,
    Favorite,
    DocumentsFolder,
    WebMusic, // downloads
    RecentAdd,
    RecentPlay,
    UserCreatedFolder,
    Artist,
    Album,
    Genre,
    Folder,
    UserCollected, // belongs to an account
    UserOfflined,  // the stored copy of an online list
    OnlineMusic,
    AudioEffect, // the songs that have an effect of their own
};

// "ListTypeAllSong" and so on; the database and the settings know the kinds by these names.
[[nodiscard]] QString listKindName(ListKind kind);
[[nodiscard]] std::optional<ListKind> listKindByName(const QString &name);

// There is one list of this kind, which the program names in the user's language.
[[nodiscard]] bool isSystemKind(ListKind kind);

// A list as it is passed around. It goes stale when the library changes:
// read it again after its notification.
struct ListTypeNormal {
    ListTypeNormal(int id, const QString &name, int count, int order, ListKind listKind = ListKind::Normal);
    // A list of the system's own, named in the user's language.
    ListTypeNormal(ListKind systemKind, int id, int count, int order);

    ListKind kind;
    int listid; // the row that the list stands for: of the lists, artists, albums, folders...
    int listOrder;
    int itemCount;
    QString listName;
    std::optional<qint64> persistentId; // of the device's playlist that the list mirrors
    bool hasOnlyLocal;                  // leaves online songs out; AllSong and Artist do so from the first
    QString searchText;                 // leaves out what doesn't contain it

    std::optional<qint64> representativeItemPersistentID; // Album: the song whose artwork stands for it
    QString relateArtist;                                 // Album
    int userID = 0;                                       // UserCollected
    int onlineId = 0;                                     // UserOfflined
    int onlinemusicType = 0;                              // UserOfflined, OnlineMusic

    // "12 songs", in the user's language.
    [[nodiscard]] QString description() const;

    // The same row, order and count: nothing to draw anew.
    bool operator==(const ListTypeNormal &other) const noexcept {
        return listid == other.listid && listOrder == other.listOrder && itemCount == other.itemCount;
    }
};

using ListPtr = std::shared_ptr<ListTypeNormal>;

// Of this machine, or of the account.
[[nodiscard]] bool isListOfFavorites(const ListTypeNormal &list);
