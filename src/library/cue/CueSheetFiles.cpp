/*
 * Connects cue sheets with the audio files beside them. filesOfCueSheet() parses a sheet, lets
 * FilesBeside choose a file for each song and groups the songs by file. fileWithCueSheet() goes
 * the other way, from an audio file to the sheet of its name. songsInFile() then divides the file
 * into songs, unless isSingleSong() finds that it holds just one of them.
 */
#include "library/cue/CueSheetFiles.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"
#include "foundation/text/Text.h"
#include "library/synchronization/SongFiles.h"

#include <QFileInfo>
#include <QSet>
#include <algorithm>

namespace {

// Sheets often come from where folders are written otherwise.
QString fileName(const CueSheetSong &song) {
    const QString &path = song.filePath;
    // Accepts both kinds of slash. Without either, both searches give -1, and adding 1 keeps the
    // whole name.
    return path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
}

bool isSameName(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

// Finds the files that a sheet means among those beside it.
class FilesBeside {
public:
    // The list of files is held by reference and must outlive this object.
    FilesBeside(const QString &sheet, const QList<CueSheetSong> &songs, const QStringList &present)
        : sheet_(fileNameWithNoExtension(sheet)), present_(present) {
        QSet<QString> files;
        // Case is folded, so "CD.wav" and "cd.WAV" count as one file.
        for (const auto &song : songs)
            files.insert(fileName(song).toCaseFolded());
        isForOneFile_ = files.size() <= 1;
    }

    // Most sheets are written before their file gets its name and is compressed. A raw disc that never was
    // has no file with songs.
    [[nodiscard]] QString fileOf(const CueSheetSong &song) const {
        const QString name = fileName(song);
        // Goes from the likeliest file to the least. If album.cue names "CD1.wav" and only
        // album.flac is there, "album.wav" and "CD1.wav" both fail, and the search for any music
        // file called "album" finds it.
        QString file = isForOneFile_ && !song.isRaw ? called(sheet_ + u'.' + pathExtension(name)) : QString();
        if (file.isEmpty() && !song.isRaw)
            file = called(name);
        if (file.isEmpty() && isForOneFile_)
            file = compressed(sheet_);
        if (file.isEmpty())
            file = compressed(fileNameWithNoExtension(name));
        // A missing file keeps its name from the sheet, so that its songs are still listed. A raw
        // one gives an empty name, which the caller skips.
        return file.isEmpty() && !song.isRaw ? name : file;
    }

private:
    [[nodiscard]] QString called(const QString &name) const {
        return firstThat([&](const QString &file) { return isSameName(file, name); });
    }
    [[nodiscard]] QString compressed(const QString &name) const {
        return firstThat([&](const QString &file) {
            return isSupportedMusicFile(file) && isSameName(fileNameWithNoExtension(file), name);
        });
    }
    // By its name, whatever order the disk has.
    [[nodiscard]] QString firstThat(const auto &fits) const {
        QString first;
        // The names are compared first, so fits() runs only for a file that would replace the one
        // found.
        for (const QString &file : present_)
            if ((first.isEmpty() || file < first) && fits(file))
                first = file;
        return first;
    }

    const QString sheet_;
    const QStringList &present_;
    bool isForOneFile_ = false;
};

// Perhaps one with a number before its title.
bool isCalled(const QString &file, const QString &title) {
    // Every name ends with an empty title, so that is ruled out first. "03 - Rain.flac" fits the
    // title "Rain".
    return !title.isEmpty() && isSupportedMusicFile(file) &&
           fileNameWithNoExtension(file).endsWith(title, Qt::CaseInsensitive);
}

// Whether all other songs of the sheet have files of their own.
bool isOneOfManyFiles(const CueSheetFile &file, const CueSheetSong &own) {
    const QFileInfo info(file.path);
    QStringList others = directoryEntries(info.path(), EntryKind::Files);
    others.removeOne(info.fileName());
    return std::ranges::all_of(file.songs, [&](const auto &part) {
        const QString &title = part.second.title;
        const bool hasFile =
            std::ranges::any_of(others, [&](const QString &other) { return isCalled(other, title); });
        // Holds when each other song has a file and this one has none besides the file itself. The
        // song is recognised by its address, so it must be a reference into file.songs and not a
        // copy.
        return hasFile != (&part.second == &own);
    });
}

bool isSingleSong(const ConcreteMediaItem &whole, const CueSheetFile &file) {
    if (file.songs.size() < 2)
        return false;
    constexpr int Rounding = 1;
    const int length = whole.duration();
    // Counts the songs that start before the file ends. With starts at 0, 200 and 420 and a length
    // of 210, two of three have begun: the file is too short for the album and has room for one
    // song.
    const auto begun = std::ranges::count_if(
        file.songs, [&](const auto &part) { return part.second.seconds + Rounding < length; });
    // An unknown length of 0 never counts as too short.
    const bool isTooShort = length > 0 && begun < file.songs.size();
    const bool hasRoomForOne = isTooShort && begun <= 2; // else it is an album that breaks off
    const auto own = std::ranges::find_if(
        file.songs, [&](const auto &part) { return isSameName(part.second.title, whole.title()); });
    if (own == file.songs.end())
        return hasRoomForOne;

    const auto &[number, song] = *own;
    const bool isLast = song.duration == 0; // in an album it has what is left
    // For a last song cut out of its album this can be negative: 240 seconds less a start at 3000
    // gives -2760. The length test would then fail, which is why the last song is decided before
    // it.
    const int ownLength = isLast ? length - song.seconds : song.duration;
    const bool isAsLong = length <= 2 * ownLength;                   // as another recording of it may be
    const bool hasItsNumber = number == whole.track() && number > 1; // a whole album may be the first
    if (isLast && (hasRoomForOne || hasItsNumber))
        return true;
    return isAsLong && (isTooShort || hasItsNumber || isOneOfManyFiles(file, song));
}

} // namespace

QList<MediaItemPtr> songsInFile(const ConcreteMediaItem &whole, const CueSheetFile &file) {
    QList<MediaItemPtr> songs;
    // A file that is a single song gives an empty list, the same as one without a sheet.
    if (!isSingleSong(whole, file))
        for (const auto &[number, song] : file.songs)
            if (const auto part = whole.concreteMediaItemWithCueSheetSong(song, number))
                songs.append(part);
    return songs;
}

CueSheetFile fileWithCueSheet(const QString &path) {
    const QFileInfo file(path);
    // Only the last extension is replaced: "01.Rain.flac" looks for "01.Rain.cue".
    const QString sheet = fileInAnyLetters(file.path() + u'/' + file.completeBaseName() + ".cue");
    for (const auto &part : sheet.isEmpty() ? QList<CueSheetFile>() : filesOfCueSheet(sheet))
        if (part.path == path)
            return part;
    return {path, {}};
}

QList<CueSheetFile> filesOfCueSheet(const QString &sheet) {
    return filesOfCueSheet(sheet, directoryEntries(QFileInfo(sheet).path(), EntryKind::Files));
}

QList<CueSheetFile> filesOfCueSheet(const QString &sheet, const QStringList &present) {
    CueSheetParser parser;
    if (!parser.parse(sheet))
        return {};
    const FilesBeside beside(sheet, parser.songs(), present);
    QList<CueSheetFile> files;
    for (int number = 0; const CueSheetSong &song : parser.songs()) {
        // Counted before a song can be skipped, so the others keep their place in the sheet: after
        // a raw first song, the next is still number 2.
        ++number;
        const QString file = beside.fileOf(song);
        if (file.isEmpty())
            continue;
        const QString path = QFileInfo(sheet).path() + u'/' + file;
        // Only songs that follow one another in the same file share an entry.
        if (files.isEmpty() || files.last().path != path)
            files.append({path, {}});
        files.last().songs.append({number, song});
    }
    return files;
}
