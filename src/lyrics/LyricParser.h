#pragma once

#include "lyrics/LyricItem.h"
#include "platform/core/TextEncoding.h"

#include <QMap>

// The LRC format, "[01:02.50]text", and TRC, whose words carry their durations: "[01:02.50]<300>te<200>xt".
// Nothing in a text stops the parser.
namespace LyricParser {

// Some four days. Times and offsets are clamped to it, so that no sum of them overflows.
inline constexpr int LongestTime = 350'000'000;
inline constexpr qint64 LargestFile = 1024 * 1024; // bytes

// A lyric's text; null when the bytes are none.
[[nodiscard]] inline QString decode(const QByteArray &bytes) {
    return plainText(bytes, u'[');
}

struct Contents {
    QList<LyricItem> items;      // sorted by time; only lines with words have a duration yet
    QMap<QString, QString> info; // the tags that aren't times: "ti", "ar" and so on
    int offset = 0;
};
[[nodiscard]] Contents parse(const QString &text, bool trc);

// The text with this offset in its tag, and all else as it was.
[[nodiscard]] QString withOffset(QString text, int offset);

} // namespace LyricParser
