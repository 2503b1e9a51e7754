#pragma once

#include <QByteArray>
#include <QImage>

namespace stand_in {

// An MP4 file with H.264 and AAC. Its pictures repeat every two seconds and carry their number; its sound is
// a short song, over and over.
struct MusicVideo {
    static constexpr int PicturesASecond = 30;
    static constexpr int PicturesInLoop = 2 * PicturesASecond;
    static constexpr int SampleRate = 44100;
    static constexpr const char *Song = "m4a-lc-160.m4a";

    int seconds = 6;
    QSize size{160, 90};
    bool hasSound = true;
    bool beginsWithMovieBox = true;
    double picturesDelay = 0; // seconds, by the edit list

    [[nodiscard]] QByteArray file() const;
    [[nodiscard]] static int numberOn(const QImage &picture);
};

} // namespace stand_in
