/*
 * Decides whether an address leads to a music file, by the extension alone, and reads title and
 * artist from the file name. Both from() functions cut the name up with FileName and split it with
 * named(); they differ in where the name comes from.
 */
#include "screen-framework/SongLink.h"

#include "library/synchronization/SongFiles.h"
#include "platform/net/WebAddress.h"

namespace {

struct FileName {
    // The last part of a path, without a query.
    explicit FileName(const QString &path) {
        // The cuts come before the decoding, so an encoded slash stays within the name.
        const auto name = path.section(u'?', 0, 0).section(u'/', -1);
        const auto dot = name.lastIndexOf(u'.');
        stem = QUrl::fromPercentEncoding(name.left(dot).toUtf8());
        extension = dot < 0 ? QString() : name.mid(dot + 1).toLower();
    }
    bool isMusic() const { return audioMediaFileExtension().contains(extension); }

    QString stem;
    QString extension;
};

SongLink named(const QString &address, const FileName &file) {
    // "Singer-Song" gives both parts, but "A-B-C" has three pieces and gives neither.
    const auto pieces = file.stem.split(u'-');
    return pieces.size() == 2 ? SongLink{address, file.extension, pieces[1], pieces[0]}
                              : SongLink{address, file.extension, "", ""};
}

} // namespace

std::optional<SongLink> SongLink::from(const QUrl &url) {
    const FileName file(url.path(QUrl::FullyEncoded));
    if (!isWebAddress(url) || !file.isMusic())
        return std::nullopt;
    const auto address = url.adjusted(QUrl::RemoveFragment).toString(QUrl::FullyEncoded);
    // Sites like to name the song in the last value of the query, as "Singer-Song.mp3".
    const FileName last(address.section(u'=', -1));
    if (!last.isMusic())
        return SongLink{address, file.extension, file.stem, ""};
    return named(address, last);
}

std::optional<SongLink> SongLink::from(const QUrl &url, const QString &fileName) {
    const FileName file(fileName);
    if (!file.isMusic())
        return std::nullopt;
    auto song = named(url.toString(QUrl::FullyEncoded), file);
    // So "A-B-C.mp3" gets the title "A-B-C" and no artist.
    if (song.title.isEmpty())
        song.title = file.stem;
    return song;
}
