/*
 * Turns list ids into the text they are looked up by and the dictionaries they are stored as, and
 * reads those back.
 */
#include "account/favourites/ListId.h"

#include "foundation/network/ReplyEntry.h"

QString ListId::text() const {
    return QStringLiteral("%1-%2").arg(type).arg(id);
}

QVariantList ListId::toList(const QList<ListId> &ids) {
    QVariantList list;
    for (const auto &[type, id] : ids)
        list.append(QVariantMap{{"type", type}, {"id", id}});
    return list;
}

QList<ListId> ListId::fromList(const QVariant &list) {
    QList<ListId> ids;
    // Entries without an id are left out, so the result may be shorter.
    for (const ReplyEntry &entry : ReplyEntry::entriesOf(list))
        if (entry.has("id"))
            ids.append({entry.integer("type"), entry.integer("id")});
    return ids;
}
