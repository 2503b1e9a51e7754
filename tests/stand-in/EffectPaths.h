#pragma once

#include <QMap>
#include <QSet>
#include <QVariantMap>

namespace stand_in {

// What the cloud-effect service remembers: service.state<CloudEffects>(). A song goes by its online id, else
// by "title|singer". Those of the catalogue begin with some effects; the first has more than a page of 20.
struct CloudEffects {
    CloudEffects();

    QMap<QString, QList<QVariantMap>> ofSong; // the most liked first
    QMap<qint64, QSet<QString>> liked;        // ids of effects, by user
    QMap<qint64, QStringList> bound;
    QMap<qint64, int> points;
    QSet<qint64> mayNotShare;
};

} // namespace stand_in
