#include "library/synchronization/SongFiles.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/storage/StorageRoots.h"
#include "library/cue/CueSheetFiles.h"
#include "library/database/ListDbOperator.h"
#include "platform/core/Bundle.h"
#include "platform/core/FileNames.h"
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
bool leadsToAnotherSong(const QString &link) {
    const auto documents = QFileInfo(documentsDirectoryPath()).canonicalFilePath() + u'/';
    const auto target = QFileInfo(link).canonicalFilePath();
    if (!target.startsWith(documents))
        return !target.isEmpty();
    return !isSupportedMusicFile(target) ||
           std::ranges::any_of(target.mid(documents.size()).split(u'/'), isHiddenName);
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
    if (QFileInfo(file).fileName().startsWith(u"-1_")) // from elsewhere
        return true;
    const auto [title, id] = ConcreteMediaItem::titleAndPersistentIdFromFilePath(file);
    return id >= SmallestId && !isDay(id) &&
           std::ranges::any_of(title, [](QChar character) { return character.isLetter(); });
}

QString withoutExtension(const QString &name) {
    return name.left(name.size() - pathExtension(name).size());
}

bool isSheet(const QString &name) {
    return pathExtension(name).compare(u"cue", Qt::CaseInsensitive) == 0;
}

// The cue sheets of a folder, each of which divides the file of its own name.
class CueSheets {
public:
    CueSheets(const QString &directory, const QSet<FileAttribute> &contents) : directory_(directory) {
        for (const auto &entry : contents)
            if (!entry.isDirectory && isSheet(entry.name)) {
                const QString name = withoutExtension(entry.name);
                sheets_.insert(name, &entry);
                if (!sheets_.contains(name.toCaseFolded()))
                    sheets_.insert(name.toCaseFolded(), &entry);
            }
        if (sheets_.isEmpty())
            return;
        for (const auto &entry : contents) {
            files_.append(entry.name);
            songFiles_[withoutExtension(entry.name).toCaseFolded()] += isSupportedMusicFile(entry.name);
        }
    }

    // Null when there is none for the file.
    [[nodiscard]] const FileAttribute *of(const QString &file) const {
        if (sheets_.isEmpty() || isSheet(file))
            return nullptr;
        const QString name = withoutExtension(file);
        const FileAttribute *sheet = sheets_.value(name, sheets_.value(name.toCaseFolded()));
        // It may name a file of any kind. Only where there is a choice does it have to be read.
        const bool isAlone = isSupportedMusicFile(file) && songFiles_.value(name.toCaseFolded()) == 1;
        return sheet && (isAlone || hasSongsIn(file, *sheet)) ? sheet : nullptr;
    }

private:
    [[nodiscard]] bool hasSongsIn(const QString &file, const FileAttribute &sheet) const {
        const auto parts = filesOfCueSheet(directory_ + u'/' + sheet.name, files_);
        return std::ranges::any_of(parts,
                                   [&](const auto &part) { return part.path == directory_ + u'/' + file; });
    }

    const QString directory_;
    QHash<QString, const FileAttribute *> sheets_; // by their names without an extension
    QStringList files_;
    QHash<QString, int> songFiles_; // how many have one such name
};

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

    whole->setSize(size);
    whole->setTimeModified(lastChange());
    whole->setFileChanged(changed);
    whole->setFileNode(node);
    QList<MediaItemPtr> songs;
    for (const auto &part : sheet.isEmpty() ? QList<CueSheetFile>() : filesOfCueSheet(sheet))
        if (part.path == file)
            songs += songsInFile(*whole, part);
    return songs.isEmpty() ? QList<MediaItemPtr>{whole} : songs;
}

void addSongFiles(SongFiles &files, const QString &directory, const QSet<FileAttribute> &contents) {
    const CueSheets sheets(directory, contents);
    const auto folder = filePathRelateToApplicationHome(directory) + u'/';
    for (const auto &entry : contents) {
        if (entry.isDirectory || (entry.isLink && !leadsToAnotherSong(directory + u'/' + entry.name)))
            continue;
        SongFile file = {
            .size = entry.size, .modified = entry.modified, .changed = entry.changed, .node = entry.node};
        if (const FileAttribute *sheet = sheets.of(entry.name)) {
            file.sheet = directory + u'/' + sheet->name;
            file.sheetModified = sheet->modified;
            file.changed = std::max(file.changed, sheet->changed);
        }
        if (isSupportedMusicFile(entry.name) || !file.sheet.isEmpty())
            files.insert(folder + entry.name, file);
    }
}

QString downloadDirectory() {
    return documentsDirectoryPath() + QStringLiteral("/Download");
}

} // namespace library
