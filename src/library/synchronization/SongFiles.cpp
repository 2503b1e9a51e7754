#include "library/synchronization/SongFiles.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/storage/StorageRoots.h"
#include "library/cue/CueSheetFiles.h"
#include "library/database/ListDbOperator.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"

#include <QFileInfo>
#include <QTimeZone>
#include <algorithm>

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

// "20230514", as recorders name their files.
bool isDay(qint64 number) {
    const auto day = QDate::fromString(QString::number(number), QStringLiteral("yyyyMMdd"));
    return day.year() >= 1970 && day.year() < 2100; // an invalid one has the year 0
}

// Downloads lie directly in their folder and begin with their online id. The user's own files may lie there
// too: a track number, a year or the day of a recording is no id, and no song is called by its time of day.
bool isNamedLikeADownload(const QString &file) {
    constexpr qint64 SmallestId = 10'000;
    if (QFileInfo(file).path() != downloadDirectory())
        return false;
    const auto [title, id] = ConcreteMediaItem::titleAndPersistentIdFromFilePath(file);
    return id >= SmallestId && !isDay(id) &&
           std::ranges::any_of(title, [](QChar character) { return character.isLetter(); });
}

bool isInFile(const CueSheetSong &song, const QString &path) {
    return pathExtension(song.filePath).compare(pathExtension(path), Qt::CaseInsensitive) == 0;
}

bool hasSongsInFile(const QString &sheet, const QString &path) {
    CueSheetParser parser;
    return parser.parse(sheet) && std::any_of(parser.songs().begin(), parser.songs().end(),
                                              [&](const auto &song) { return isInFile(song, path); });
}

QString withoutExtension(const QString &path) {
    return path.left(path.size() - pathExtension(path).size());
}

} // namespace

QDateTime SongFile::lastChange() const {
    constexpr qint64 WithSheet = 1000;
    return QDateTime::fromMSecsSinceEpoch(
        sheet.isEmpty() ? modified : std::max(modified, sheetModified) + WithSheet, QTimeZone::utc());
}

StoredFile SongFile::asStored() const {
    return {size, databaseTime(lastChange()), changed};
}

QList<MediaItemPtr> SongFile::readSongs(const QString &path) const {
    static const QString bundle =
        Bundle::information().value(QStringLiteral("CFBundleIdentifier")).toString();
    const auto file = Home::path() + path;
    const auto whole =
        ConcreteMediaItem::concreteMediaItemWithFilePath(file, bundle, 0, isNamedLikeADownload(file));
    if (!whole)
        return {};

    CueSheetParser parser;
    if (!sheet.isEmpty())
        parser.parse(sheet);
    whole->setSize(size);
    whole->setTimeModified(lastChange());
    whole->setFileChanged(changed);
    whole->setFileNode(node);
    QList<MediaItemPtr> songs;
    for (int track = 0; const CueSheetSong &song : parser.songs()) {
        ++track;
        if (isInFile(song, path))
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
        if (entry.isDirectory || (entry.isLink && !leadsOutOfDocuments(directory + u'/' + entry.name)))
            continue;
        SongFile file = {
            .size = entry.size, .modified = entry.modified, .changed = entry.changed, .node = entry.node};
        if (!sheets.isEmpty())
            if (const FileAttribute *sheet = sheets.value(withoutExtension(entry.name))) {
                file.sheet = directory + u'/' + sheet->name;
                file.sheetModified = sheet->modified;
                file.changed = std::max(file.changed, sheet->changed);
            }
        // A sheet may name a file of any kind.
        if (isSupportedMusicFile(entry.name) ||
            (!file.sheet.isEmpty() && hasSongsInFile(file.sheet, entry.name)))
            files.insert(folder + entry.name, file);
    }
}

bool hasCueSheet(const QString &path) {
    return !fileWithCueSheet(path).songs.isEmpty();
}

QString downloadDirectory() {
    return documentsDirectoryPath() + QStringLiteral("/Download");
}

} // namespace library
