#pragma once

#include "library/database/Database.h"
#include "library/records/MediaItem.h"

#include <QMap>
#include <map>
#include <set>

namespace library {

// Copies what can still be read of one table of a damaged song database. The new database may have other
// columns.
class TableRescue {
public:
    TableRescue(const Database &damaged, Database &database, const QByteArray &table);

    int run(); // answers the number of rows

private:
    using Row = QMap<QByteArray, QVariant>;

    [[nodiscard]] std::set<qint64> rows();
    void copyRows();
    void collectPieces(QByteArray index);
    void complete(Row &row) const;
    [[nodiscard]] LocationType typeOfSong(Row &row) const;
    [[nodiscard]] Statement insertion(const QByteArrayList &columns) const;

    const Database &damaged_;
    Database &database_;
    const QByteArray table_;
    QByteArrayList columns_;       // of both
    QByteArray id_;                // the column that numbers the rows, if there is one
    Row least_;                    // what a row has in any case
    std::set<qint64> rescued_;     // rows, by their numbers
    std::map<qint64, Row> pieces_; // of others
    int count_ = 0;
};

} // namespace library
