/*
 * Finds a song's lyric files under names built from its artist and title, and keeps one archive
 * per song identifier with the results of its last search and the choice made among them.
 * localLyricFiles() joins the two: the disk gives the candidates, and the archive's passedOver
 * moves own files to the end. An archive is written whole by cacheCloudItems() and read by
 * itemsfromCloudCache(), so whoever changes one field has to carry over the others that should
 * stay. Without an archive nothing counts as chosen and the lyric is shown.
 */
#include "lyrics/LyricUtils.h"

#include "foundation/files/Directories.h"
#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"
#include "foundation/text/Text.h"
#include "library/records/MediaItem.h"
#include "platform/core/FileNames.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"

#include <QFileInfo>
#include <algorithm>

namespace LyricUtils {

namespace {

constexpr const char *Extensions[] = {".trc", ".lrc"};

QString cleaned(const QString &text, qsizetype length) {
    return truncateByMaxLength(stringWithLegalFilePathFormat(text), length).replace(QChar::Null, u'_');
}

QString titleOf(const MediaItem &song) {
    return cleaned(song.title(), 96);
}

QString artistOf(const MediaItem &song) {
    return cleaned(song.artist(), 66);
}

// Singers who are shown as "Anna/Ben" may be "Anna Ben" in a file's name.
QStringList namesOf(const MediaItem &song) {
    const QString title = titleOf(song), artist = artistOf(song);
    const QString apart = cleaned(QString(song.artist()).replace(u'/', u' '), 66);
    // The order is that of preference. Without a slash in the artist's name the last two repeat
    // the first two; filesIn() drops the repeated paths.
    return {connectString(artist, title), connectString(title, artist), connectString(apart, title),
            connectString(title, apart)};
}

constexpr qint64 MayBeChosen = 1; // older versions didn't tell: before any other choice

qint64 now() {
    return RunLoop::date().toMSecsSinceEpoch();
}

QStringList filesIn(const QString &folder, const QStringList &names) {
    QStringList files;
    // The extension is the outer loop, so a .trc under the last name still comes before an .lrc
    // under the first.
    for (const auto *extension : Extensions)
        for (const auto &name : names)
            if (const QString path = folder + fileNameThatFits(name, extension);
                QFileInfo(path).isFile() && !files.contains(path))
                files += path;
    return files;
}

} // namespace

QString lyricDirectory() {
    return dataFolderPath() + "/lyric/";
}

QString lyricCacheDirectory() {
    return dataFolderPath() + "/Cache/lyric/";
}

void ensureLyricPath() {
    ensureDirectoryExists(lyricDirectory());
    ensureDirectoryExists(lyricCacheDirectory());
}

QStringList ownLyricFiles(const MediaItem &song) {
    QStringList files;
    if (song.isLocalFile()) {
        const QFileInfo file(song.absoluteUrl().toLocalFile());
        const QString folder = file.path() + u'/';
        files = filesIn(folder, {file.completeBaseName()});
        const QString lyric = fileInAnyLetters(folder + file.completeBaseName() + ".lrc");
        if (!lyric.isEmpty() && !files.contains(lyric))
            files += lyric;
    }
    // Both parts are required, because a file named by the title alone could belong to another
    // artist's song.
    if (!titleOf(song).isEmpty() && !artistOf(song).isEmpty())
        files += filesIn(documentsDirectoryPath() + u'/', namesOf(song));
    return files;
}

QStringList downloadedLyricFiles(const MediaItem &song) {
    const QStringList names = namesOf(song);
    return names.first().isEmpty() ? QStringList() : filesIn(lyricDirectory(), names);
}

// With own files a.trc and b.lrc, a.trc passed over, and a download d.lrc, the result is b.lrc,
// d.lrc, a.trc. The partition is stable, so that each group keeps TRC before LRC. passedOver holds
// bare file names, hence the comparison without the folder. The archive is read only if there are
// own files to sort.
QStringList localLyricFiles(const MediaItem &song) {
    QStringList files = ownLyricFiles(song);
    const auto cache = files.isEmpty() ? std::nullopt : itemsfromCloudCache(song.identifier());
    const auto passedOver = std::stable_partition(files.begin(), files.end(), [&](const QString &own) {
        return !cache || !cache->passedOver.contains(QFileInfo(own).fileName());
    });
    const QStringList last(passedOver, files.end());
    files.erase(passedOver, files.end());
    return files + downloadedLyricFiles(song) + last;
}

QString localLyricFilePath(const MediaItem &song) {
    return localLyricFiles(song).value(0);
}

// The index is !trc: true gives 0, which is .trc, and false gives 1, which is .lrc. The order of
// Extensions matters here as well as in the search.
QString downloadedLyricFilePath(const MediaItem &song, bool trc) {
    return lyricDirectory() +
           fileNameThatFits(connectString(artistOf(song), titleOf(song)), Extensions[!trc]);
}

// A song without an archive counts as chosen at 0, so it never replaces anything, and equal times
// change nothing either.
void keepLyric(const MediaItem &before, const MediaItem &after, bool isLent) {
    const auto former = itemsfromCloudCache(before.identifier()).value_or(CloudCache());
    const auto present = itemsfromCloudCache(after.identifier()).value_or(CloudCache());
    if (const auto files = downloadedLyricFiles(before); !isLent && former.chosenAt > present.chosenAt) {
        cacheCloudItems(former, after.identifier());
        // Old downloads of the new name go first, as QFile::copy() doesn't overwrite. A file that
        // both songs share is spared, since it is also the source of the copy; and if the former
        // song has no file, there is nothing to put in their place.
        for (const auto &old : downloadedLyricFiles(after))
            if (!files.isEmpty() && !files.contains(old))
                QFile::remove(old);
    }
    // Where a file is still there under the new name, the copy fails and that file stays. This is
    // what keeps a loan from replacing a lyric.
    for (const bool trc : {true, false})
        QFile::copy(downloadedLyricFilePath(before, trc), downloadedLyricFilePath(after, trc));
}

QString lyricCacheFilePath(const QString &identifier) {
    return lyricCacheDirectory() + identifier + ".lch";
}

bool cacheCloudItems(const CloudCache &cache, const QString &identifier) {
    QVariantList items;
    for (const auto &item : cache.items)
        items += item.archiveFields();
    // The folders may be gone after clearCaches(), so they are ensured before each write.
    ensureLyricPath();
    return KeyedArchive::write(lyricCacheFilePath(identifier),
                               QVariantMap{{"Index", cache.index},
                                           {"PassedOver", cache.passedOver},
                                           {"ChosenAt", cache.chosenAt},
                                           {"Content", items.isEmpty() ? QVariant() : items}});
}

// Two forms are read: a map with all fields, and a bare list of results. toMap() of a list is
// empty, so for that form the fields take their defaults: index 0, nothing passed over, and
// MayBeChosen as the time. That 1 beats the 0 of a lyric found by itself, but loses to any time
// from now().
std::optional<CloudCache> itemsfromCloudCache(const QString &identifier) {
    const auto root = KeyedArchive::read(lyricCacheFilePath(identifier));
    const bool bareList = root.typeId() == QMetaType::QVariantList;
    if (!bareList && root.typeId() != QMetaType::QVariantMap)
        return std::nullopt;
    CloudCache cache{{},
                     root.toMap().value("Index").toInt(),
                     root.toMap().value("PassedOver").toStringList(),
                     root.toMap().value("ChosenAt", MayBeChosen).toLongLong()};
    for (const auto &item : (bareList ? root : root.toMap().value("Content")).toList())
        cache.items += LyricCloudItem::fromArchive(item.toMap());
    // Only the upper end is limited: index 5 with 3 items becomes 3, one past the last item, while
    // NoLyric, -1, passes unchanged.
    cache.index = std::min(cache.index, static_cast<int>(cache.items.size()));
    return cache;
}

bool showLyricForIdentifier(const QString &identifier) {
    const auto cache = itemsfromCloudCache(identifier);
    return !cache || cache->index != CloudCache::NoLyric;
}

// Hiding keeps the results of the search, so they can still be offered later, but drops
// passedOver. Showing removes the whole archive, and with it the NoLyric mark.
void setLyricShow(bool show, const QString &identifier) {
    if (show)
        QFile::remove(lyricCacheFilePath(identifier));
    else if (!cacheCloudItems({itemsfromCloudCache(identifier).value_or(CloudCache()).items,
                               CloudCache::NoLyric,
                               {},
                               now()},
                              identifier))
        tellOfUnsavedChange();
}

// An empty passedOver lets own files come first again in localLyricFiles(). Without results there
// is nothing worth keeping, so the archive is removed; otherwise it is rewritten with index 0,
// which also lifts NoLyric.
void chooseOwnLyric(const QString &identifier) {
    if (const auto items = itemsfromCloudCache(identifier).value_or(CloudCache()).items; items.isEmpty())
        setLyricShow(true, identifier);
    else if (!cacheCloudItems({items, 0, {}, now()}, identifier))
        tellOfUnsavedChange();
}

quint64 totalCacheSize() {
    return directorySizeInBytes(lyricDirectory()) + directorySizeInBytes(lyricCacheDirectory());
}

void clearCaches() {
    // Both paths end in "/", which chopped(1) takes off.
    for (const auto &folder : {lyricDirectory(), lyricCacheDirectory()})
        RaFileManager::removeFold(folder.chopped(1));
}

bool autoDownloadLyric() {
    return AutoDownload.allowsDownload();
}

} // namespace LyricUtils
