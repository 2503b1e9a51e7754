#pragma once

#include <QByteArray>
#include <QList>

namespace stand_in {

struct ZipEntry {
    QByteArray name;
    QByteArray contents = {};
    quint32 mode = 0100644;
    std::optional<quint32> statedSize = {}; // a lie
};

// A zip archive of whatever it is given, also of what no archiver would write.
[[nodiscard]] QByteArray zip(const QList<ZipEntry> &entries);

} // namespace stand_in
