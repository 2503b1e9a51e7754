#pragma once

#include <QList>
#include <QString>

// One song of an audio file that holds several.
struct CueSheetSong {
    QString filePath; // as the sheet names it
    int seconds = 0;  // where it begins
    int duration = 0; // 0: to the end of the file
    QString title;
    QString performer;
    QString songWriter;
    bool isRaw = false; // the file is a disc's, without any format
};

// Reads the songs out of a cue sheet. Lines that make no sense are passed over.
class CueSheetParser {
public:
    // False when the file can't be read. The sheet is never written: its character set is only guessed.
    bool parse(const QString &path);
    [[nodiscard]] const QList<CueSheetSong> &songs() const noexcept { return songs_; }

private:
    void parseLine(QStringView line);
    void beginSong(int index, int seconds);

    QList<CueSheetSong> songs_;
    CueSheetSong next_; // what the lines so far say of it; a song without a title has that of the one before
    bool isIndexDamaged_ = false;
};
