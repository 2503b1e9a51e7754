#pragma once

#include "library/database/Connections.h"
#include "library/lists/ListManager.h"

namespace library {

// The songs of lists. The last list read is remembered until the library changes, so that one can search in a
// long one as one types.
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
        MediaItemPtr song; // never handed out: whoever reads the list gets records of his own
        Key title;
        Key artist;
        QChar section;
    };
    // Its text holds fixed parts only; everything else is bound.
    struct Query {
        QByteArray sql;
        QVariantList values;
        bool operator==(const Query &) const = default;
    };
    struct Songs {
        Query query;
        quint64 version; // of the database
        std::vector<Row> rows = {};
        QByteArray keys = {};

        Key addKey(QByteArrayView key);
        [[nodiscard]] bool contains(Key key, const QByteArray &text) const;
    };

    static std::optional<Query> queryOf(const ListTypeNormal &list, GroupBy group, OrderBy order);
    std::shared_ptr<const Songs> read(const Query &query);

    Connections &connections_;
    std::mutex lock_; // guards last_
    std::shared_ptr<const Songs> last_;
};

} // namespace library
