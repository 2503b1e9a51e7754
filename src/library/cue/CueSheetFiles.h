#pragma once

#include "library/cue/CueSheetParser.h"

// An audio file with the songs that a cue sheet names in it.
struct CueSheetFile {
    QString path;
    QList<std::pair<int, CueSheetSong>> songs; // with their numbers in the sheet
};

// The files beside the sheet that its songs are in. Where it names only one, that of the sheet's own name is
// meant, even if it is of another kind and the one that is named isn't there. Some may be missing.
[[nodiscard]] QList<CueSheetFile> filesOfCueSheet(const QString &sheet);
// The same where it is known which files are beside it.
[[nodiscard]] QList<CueSheetFile> filesOfCueSheet(const QString &sheet, const QStringList &present);

// The file with what a sheet of its own name has in it, if there is one.
[[nodiscard]] CueSheetFile fileWithCueSheet(const QString &path);
