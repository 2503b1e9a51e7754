#pragma once

#include "library/cue/CueSheetParser.h"

// An audio file with the songs that a cue sheet names in it.
struct CueSheetFile {
    QString path;
    QList<std::pair<int, CueSheetSong>> songs; // with their numbers in the sheet
};

// The files beside the sheet that its songs are in. One that has the sheet's own name counts first, whatever
// the sheet calls it. Some may be missing.
[[nodiscard]] QList<CueSheetFile> filesOfCueSheet(const QString &sheet);

// The file with what a sheet of its own name has in it, if there is one.
[[nodiscard]] CueSheetFile fileWithCueSheet(const QString &path);
