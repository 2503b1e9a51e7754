#pragma once

#include <QByteArray>
#include <QString>

// The first picture in an audio file's tags; empty when it has none or can't be read.
[[nodiscard]] QByteArray embeddedPicture(const QString &path);

namespace TagLib {
class File;
}
// The same of a file that is open already.
[[nodiscard]] QByteArray embeddedPicture(TagLib::File *file);
