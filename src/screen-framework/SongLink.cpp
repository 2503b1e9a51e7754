#include "screen-framework/SongLink.h"

#include "library/synchronization/SongFiles.h"
#include "platform/net/WebAddress.h"

namespace {

struct FileName {
    // The last part of a path, without a query.
    explicit FileName(const QString &path) {
        const auto name = path.section(u'?', 0, 0).section(u'/', -1);
        const auto dot = name.lastIndexOf(u'.');
        stem = QUrl::fromPercentEncoding(name.left(dot).toUtf8());
        extension = dot < 0 ? QString() : name.mid(dot + 1).toLower();
    }
    bool isMusic() const { return audioMediaFileExtension().contains(extension); }

    QString stem;
    QString extension;
};

} // namespace

std::optional<SongLink> SongLink::from(const QUrl &url) {
    const FileName file(url.path(QUrl::FullyEncoded));
    if (!isWebAddress(url) || !file.isMusic())
        return std::nullopt;
    const auto address = url.adjusted(QUrl::RemoveFragment).toString(QUrl::FullyEncoded);
    // Sites like to name the song in the last value of the query, as "Singer-Song.mp3".
    const FileName named(address.section(u'=', -1));
    if (!named.isMusic())
        return SongLink{address, file.extension, file.stem, ""};
    const auto pieces = named.stem.split(u'-');
    return pieces.size() == 2 ? SongLink{address, named.extension, pieces[1], pieces[0]}
                              : SongLink{address, named.extension, "", ""};
}
