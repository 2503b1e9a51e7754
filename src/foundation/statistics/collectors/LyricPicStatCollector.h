#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

// Searches and downloads of lyrics and artist pictures.
namespace LyricPicStatCollector {

inline void doSomething(const QString &type, bool succeed, const QString &origin, int lrcPicId,
                        const QString &artist, const QString &title) {
    SingleStatCollector::collect(
        "lyric_pic", type, origin,
        {.optValue = succeed ? 1 : 2, .optValue2 = lrcPicId, .message = artist, .message2 = title});
}

inline void searchLyricSucceed(bool succeed, const QString &artist, const QString &title) {
    doSomething("search", succeed, "lyric", 0, artist, title);
}
inline void downloadLyricSucceed(bool succeed, const QString &artist, const QString &title, int lyricId) {
    doSomething("download", succeed, "lyric", lyricId, artist, title);
}
inline void searchPictureSucceed(bool succeed, const QString &artist) {
    doSomething("search", succeed, "picture", 0, artist, {});
}
inline void downloadPictureSucceed(bool succeed, const QString &artist, int picId) {
    doSomething("download", succeed, "picture", picId, artist, {});
}

} // namespace LyricPicStatCollector
