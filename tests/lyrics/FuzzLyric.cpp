/*
 * Runs arbitrary bytes through decoding, parsing and the formatting of rows, as a libFuzzer
 * target. Most results are thrown away, since reaching the end is the test. One property is
 * checked: a new offset leaves the parsed items alone.
 */
#include "lyrics/LyricCloudItem.h"
#include "lyrics/LyricFormattedData.h"
#include "lyrics/LyricParser.h"
#include "lyrics/MtvLyricFormattedData.h"
#include "support/EvenLetters.h"
#include "support/Fuzz.h"

const char *const FuzzSamples = "lyric";

// A lyric from its bytes to its rows. A new offset must change nothing else.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    const EvenLetters letters;
    const QByteArray bytes(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));
    const auto text = LyricParser::decode(bytes);
    const QFont font;
    for (const bool trc : {false, true}) {
        const auto lyric = std::make_shared<LyricData>();
        lyric->parseText(text, trc, 60'000);
        LyricFormattedData rows;
        rows.formatLyric(lyric, 75, font);
        MtvLyricFormattedData mtv;
        mtv.formatLyric(lyric);
        // Starts one row before the first and ends one after the last, to try the edges too.
        for (int row = -1; row <= rows.count(); ++row)
            if (const auto info = rows.getInfoByRow(row))
                (void)rows.getSeperateWidthByRow(row, info->duration() / 2, font);
        (void)mtv.getInfoByRow(mtv.getRowByTimestamp(15'000));

        const auto shifted = LyricParser::parse(LyricParser::withOffset(text, 1500), trc);
        // Items are compared without the offset, which is kept beside them. Texts without timed
        // lines are not held to this.
        if (lyric->count() > 0 &&
            (shifted.offset != 1500 || shifted.items != LyricParser::parse(text, trc).items))
            std::abort();
    }
    (void)LyricCloudItem::parse(bytes);
    return 0;
}
