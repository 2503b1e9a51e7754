#pragma once

#include "library/database/Connections.h"
#include "library/lists/ListManager.h"

namespace library {

// The songs of lists. All songs and the last other list are remembered until the library changes, so that one
// can search in a long one as one types. Those who read a list share its records, and a song keeps its record
// for as long as its row stays the same: a large library is in memory once.
class SongLists {
public:
    explicit SongLists(Connections &connections) : connections_(connections) {}

    // Null when the kind of list has no songs, or the grouping doesn't fit it.
    ListDataPtr contentsOf(const ListTypeNormal &list, GroupBy group, OrderBy order);

private:
    // Sort keys in small letters, one after another in one text: they are only searched.
    struct Key {
        qsizetype start = 0;
        qsizetype size = 0;
    };
    struct Row {
        MediaItemPtr song;
        size_t fingerprint;
        std::array<Key, 2> words; // what typing finds it by: its title and its artist
        QChar section;
    };
    // Its text holds fixed parts only; everything else is bound.
    struct Query {
        QByteArray sql;
        QVariantList values;
        bool operator==(const Query &) const = default;
    };
    struct Search {
        QByteArray text; // in small letters
        QByteArray withoutBlanks;
    };
    struct Songs {
        Query query;
        quint64 version; // of the database
        std::vector<Row> rows = {};
        QByteArray keys = {};

        Key addKey(QByteArrayView key);
        [[nodiscard]] bool contains(Key key, const Search &search) const;
    };
    struct Remembered {
        std::mutex lock; // held while the songs are read, so that two who want them read them once
        std::shared_ptr<const Songs> songs;
    };

    static std::optional<Query> queryOf(const ListTypeNormal &list, GroupBy group, OrderBy order);
    std::shared_ptr<const Songs> current(const Query &query, Remembered &remembered);
    static void read(const Database &database, Songs &songs, const Songs *former);

    Connections &connections_;
    Remembered allSongs_;
    Remembered lastList_;
};

} // namespace library
