#include "library/cue/CueSheetFiles.h"

#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"

#include <QFileInfo>
#include <algorithm>

namespace {

// Sheets often come from where folders are written otherwise, and a name in any letters is the same.
QString fileOf(const CueSheetSong &song, const QFileInfo &sheet, const QStringList &present) {
    const QString &path = song.filePath;
    const QString name = path.mid(std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1);
    for (const QString &wanted : {sheet.completeBaseName() + u'.' + pathExtension(name), name})
        for (const QString &file : present)
            if (file.compare(wanted, Qt::CaseInsensitive) == 0)
                return file;
    return name;
}

} // namespace

CueSheetFile fileWithCueSheet(const QString &path) {
    const QFileInfo file(path);
    for (const char *extension : {".cue", ".CUE", ".Cue"})
        for (const auto &part :
             filesOfCueSheet(file.path() + u'/' + file.completeBaseName() + QLatin1String(extension)))
            if (part.path == path)
                return part;
    return {path, {}};
}

QList<CueSheetFile> filesOfCueSheet(const QString &sheet) {
    CueSheetParser parser;
    if (!parser.parse(sheet))
        return {};
    const QFileInfo info(sheet);
    const QStringList present = directoryEntries(info.path(), EntryKind::Files);
    QList<CueSheetFile> files;
    for (int number = 0; const CueSheetSong &song : parser.songs()) {
        const QString path = info.path() + u'/' + fileOf(song, info, present);
        if (files.isEmpty() || files.last().path != path)
            files.append({path, {}});
        files.last().songs.append({++number, song});
    }
    return files;
}
