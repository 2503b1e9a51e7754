#include "library/synchronization/SongFiles.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/storage/StorageRoots.h"
#include "library/cue/CueSheetParser.h"
#include "library/database/ListDbOperator.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"

#include <QFileInfo>

const QStringList &audioMediaFileExtension() {
    static const QStringList extensions = {
        QStringLiteral("mp3"), QStringLiteral("m4a"),  QStringLiteral("aac"), QStringLiteral("wma"),
        QStringLiteral("ape"), QStringLiteral("flac"), QStringLiteral("wav"), QStringLiteral("alac")};
    return extensions;
}

bool isSupportedMusicFile(const QString &path) {
    return audioMediaFileExtension().contains(pathExtension(path), Qt::CaseInsensitive);
}

namespace library {

namespace {

// Else it is another name for a file that is in the library by itself, or leads to nothing.
bool leadsOutOfDocuments(const auto &link) {
    const auto documents = QFileInfo(documentsDirectoryPath()).canonicalFilePath();
    const auto target = QFileInfo(link).canonicalFilePath();
    return !target.isEmpty() && !target.startsWith(documents + u'/');
}

QString withoutExtension(const QString &path) {
    return path.left(path.size() - pathExtension(path).size());
}

} // namespace

QDateTime SongFile::lastChange() const {
    constexpr qint64 WithSheet = 1000;
    return QDateTime::fromMSecsSinceEpoch(
        sheet.isEmpty() ? modified : std::max(modified, sheetModified) + WithSheet, Qt::UTC);
}

ListManager::StoredFile SongFile::asStored() const {
    return {size, databaseTime(lastChange())};
}

QList<MediaItemPtr> SongFile::readSongs(const QString &path) {
    static const QString bundle =
        Bundle::information().value(QStringLiteral("CFBundleIdentifier")).toString();
    const auto file = Home::path() + path;
    const auto whole = ConcreteMediaItem::concreteMediaItemWithFilePath(file, bundle, 0,
                                                                        file.startsWith(downloadDirectory()));
    if (!whole)
        return {};

    CueSheetParser parser;
    if (!sheet.isEmpty() && parser.parse(sheet))
        sheetModified = QFileInfo(sheet).lastModified().toMSecsSinceEpoch(); // it may have been converted
    whole->setSize(size);
    whole->setTimeModified(lastChange());
    QList<MediaItemPtr> songs;
    for (int track = 0; const CueSheetSong &song : parser.songs()) {
        ++track;
        if (pathExtension(song.filePath).compare(pathExtension(path), Qt::CaseInsensitive) == 0)
            if (const auto part = whole->concreteMediaItemWithCueSheetSong(song, track))
                songs.append(part);
    }
    return songs.isEmpty() ? QList<MediaItemPtr>{whole} : songs;
}

void addSongFiles(SongFiles &files, const QString &directory, const QSet<FileAttribute> &contents) {
    QHash<QString, const FileAttribute *> sheets;
    for (const auto &entry : contents)
        if (!entry.isDirectory && pathExtension(entry.name).compare(u"cue", Qt::CaseInsensitive) == 0)
            sheets.insert(withoutExtension(entry.name), &entry);

    const auto folder = filePathRelateToApplicationHome(directory) + u'/';
    for (const auto &entry : contents) {
        if (entry.isDirectory || !isSupportedMusicFile(entry.name) ||
            (entry.isLink && !leadsOutOfDocuments(directory + u'/' + entry.name)))
            continue;
        SongFile file = {.size = entry.size, .modified = entry.modified};
        if (!sheets.isEmpty())
            if (const FileAttribute *sheet = sheets.value(withoutExtension(entry.name))) {
                file.sheet = directory + u'/' + sheet->name;
                file.sheetModified = sheet->modified;
            }
        files.insert(folder + entry.name, file);
    }
}

QString downloadDirectory() {
    return documentsDirectoryPath() + QStringLiteral("/Download");
}

} // namespace library
