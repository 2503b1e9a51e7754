#pragma once

#include "library/cue/CueSheetParser.h"
#include "library/records/ConcreteMediaItem.h"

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

// The songs that the whole file is divided into. Empty without any, and where the sheet isn't that of the
// file: an album that was cut into its songs often leaves it behind, beside one with the album's name.
[[nodiscard]] QList<MediaItemPtr> songsInFile(const ConcreteMediaItem &whole, const CueSheetFile &file);
