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
    struct Row {
        MediaItemPtr song; // never handed out: whoever reads the list gets records of his own
        QString titleKey;  // both in small letters
        QString artistKey;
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
        QString file;
        quint64 change;
        std::vector<Row> rows;
    };

    static std::optional<Query> queryOf(const ListTypeNormal &list, GroupBy group, OrderBy order);
    std::shared_ptr<const Songs> read(const Query &query);

    Connections &connections_;
    std::mutex lock_; // guards last_
    std::shared_ptr<const Songs> last_;
};

} // namespace library
