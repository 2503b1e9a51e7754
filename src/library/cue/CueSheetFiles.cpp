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
    return path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
}

bool isSameName(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

// Finds the files that a sheet means among those beside it.
class FilesBeside {
public:
    FilesBeside(const QString &sheet, const QList<CueSheetSong> &songs, const QStringList &present)
        : sheet_(fileNameWithNoExtension(sheet)), present_(present) {
        QSet<QString> files;
        for (const auto &song : songs)
            files.insert(fileName(song).toCaseFolded());
        isForOneFile_ = files.size() <= 1;
    }

    // Most sheets are written before their file gets its name and is compressed.
    [[nodiscard]] QString fileOf(const CueSheetSong &song) const {
        const QString name = fileName(song);
        QString file = isForOneFile_ ? called(sheet_ + u'.' + pathExtension(name)) : QString();
        if (file.isEmpty())
            file = called(name);
        if (file.isEmpty() && isForOneFile_)
            file = compressed(sheet_);
        if (file.isEmpty())
            file = compressed(fileNameWithNoExtension(name));
        return file.isEmpty() ? name : file;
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
        for (const QString &file : present_)
            if ((first.isEmpty() || file < first) && fits(file))
                first = file;
        return first;
    }

    const QString sheet_;
    const QStringList &present_;
    bool isForOneFile_ = false;
};

} // namespace

CueSheetFile fileWithCueSheet(const QString &path) {
    const QFileInfo file(path);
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
        const QString path = QFileInfo(sheet).path() + u'/' + beside.fileOf(song);
        if (files.isEmpty() || files.last().path != path)
            files.append({path, {}});
        files.last().songs.append({++number, song});
    }
    return files;
}
