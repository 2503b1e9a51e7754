#pragma once

#include <QHash>
#include <QVariant>

// What tells an online list from all others.
struct ListId {
    int type = 0;
    int id = 0;

    bool operator==(const ListId &) const = default;
    [[nodiscard]] QString text() const; // "type-id", the list's identifier

    // As they are sent and stored: dictionaries of "type" and "id".
    [[nodiscard]] static QVariantList toList(const QList<ListId> &ids);
    [[nodiscard]] static QList<ListId> fromList(const QVariant &list);
};

[[nodiscard]] inline size_t qHash(const ListId &list, size_t seed = 0) noexcept {
    return qHashMulti(seed, list.type, list.id);
}
