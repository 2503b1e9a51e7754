/*
 * Follows lyrics from their bytes to the rows on the screen: tags and times, encodings, saving an
 * offset to the file, and breaking lines to a width. lyricOf() parses a text and listed() writes
 * rows as one string, so that many cases are a pair of strings. The LyricFile tests work on real
 * files, because saving looks at the file again. Where widths count, EvenLetters has to live as
 * long as the test measures.
 */
#include "lyrics/LyricFormattedData.h"
#include "lyrics/MtvLyricFormattedData.h"
#include "platform/core/KeyedArchive.h"
#include "support/EvenLetters.h"
#include "support/FullDisk.h"
#include "support/SongWithCover.h"

#include <QStringEncoder>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

LyricDataPtr lyricOf(const QString &text, bool trc = false, int duration = 100'000) {
    const auto lyric = std::make_shared<LyricData>();
    lyric->parseText(text, trc, duration);
    return lyric;
}

// "1000 first|2000 second"
template <class Rows>
QString listed(const Rows &rows) {
    QStringList all;
    for (int row = 0; row < rows.count(); ++row)
        all += QString::number(rows.getItemByRow(row)->timestamp) + u' ' + rows.getItemByRow(row)->text;
    return all.join(u'|');
}

TEST(LyricFormat, ReadsTagsAsTheyAreFoundInTheWild) {
    // Lines come out in order of time, and one with two tags comes out twice. In "1:02:03" the
    // last part is a fraction: 60'000 + 2000 + 30 = 62'030. ".1234" counts as 1234 milliseconds,
    // two minus signs cancel out, and a number too large is capped.
    const std::pair<const char *, const char *> cases[] = {
        {"[00:01.5]a[00:01.50]b[00:01.500]c", "1500 a|1500 b|1500 c"},
        {"[00:01]a\n[1:02:03]b\n[00:01.1234]c", "1000 a|2234 c|62030 b"},
        {"[-00:01.00]a\n[00:-02.00]b\n[-00:-03.00]c", "-2000 b|-1000 a|3000 c"},
        {"[00:30.00][00:12.00]Hello\n[00:20.00]x", "12000 Hello|20000 x|30000 Hello"},
        {"[00:01]a\r\n[00:02]b\r[00:03]c\n[00:04]d\u2028e", "1000 a|2000 b|3000 c|4000 d"},
        {"[00:01]\n[00:02]a\nuntimed\n[00:03]", "1000 |2000 a|3000 "},
        {"[Chorus]\n[01:20.00]a\n[Verse 2]\n[x1:02]b", "2000 b|80000 a"},
        {"[open\n[01:20.00]a", "80000 a"},
        {"[id:$00000000]\n[length: 03:20]\n[re:x - y]\n[t_time:(03:20)]\n[00:01]<5>a", "1000 <5>a"},
        {"[99999999999999999999:00]far", "350000000 far"},
        {"Only words\nand more words", ""},
        {"<html><body>[404] Not found</body></html>", ""},
    };
    for (const auto &[text, lines] : cases)
        EXPECT_EQ(listed(*lyricOf(text)), QString(lines)) << text;
}

TEST(LyricFormat, KnowsItsTagsDurationsAndCurrentRow) {
    const auto lyric = lyricOf("[ti:Song][AR:no][al:][offset:+500]\n[00:10]a\n[00:12]b", false, 20'000);
    EXPECT_EQ(lyric->ti, "Song");
    // A tag in capitals is not read and leaves a null string, while an empty tag leaves one that
    // is empty but not null.
    EXPECT_TRUE(lyric->ar.isNull());
    EXPECT_TRUE(lyric->al.isEmpty() && !lyric->al.isNull());
    EXPECT_EQ(lyric->getInfoByRow(1), (LyricRowInfo{"b", 12'000, 20'000}));
    // The last line lasts until the end of the song. Here nothing would be left, so it gets 1000.
    EXPECT_EQ(lyricOf("[00:12]b", false, 12'000)->items()[0].duration, 1000);
    // The offset makes rows come earlier: 12'000 - 500 = 11'500. A time before the first line
    // still gives row 0.
    for (const auto &[time, row] : {std::pair{0, 0}, {11'499, 0}, {11'500, 1}, {99'000, 1}})
        EXPECT_EQ(lyric->getRowByTimestamp(time), row) << time;
    EXPECT_EQ(lyricOf("")->getRowByTimestamp(0), -1);
}

TEST(LyricFormat, WordsCarryTheirTimes) {
    // The text before the first mark and the last mark without a text are dropped, and -200 is
    // read as 200. That leaves 300 + 0 + 200 = 500.
    const auto lyric = lyricOf("[00:01.00]lost<300>Hel<0><-200>lo<50>", true);
    const auto line = lyric->items().at(0);
    EXPECT_EQ(line.originalText(), "<300>Hel<0><200>lo");
    EXPECT_EQ(line.duration, 500);
    // After 400 the first word is over and 100 of the 200 for "lo" have passed: 3 letters done, 2
    // in the current word, half of it sung. At 10 a letter this makes the width of 40 below.
    EXPECT_EQ(line.getSeperateInfoWithElapsedTime(400), (WordProgress{3, 2, 0.5}));
    EXPECT_EQ(line.getSeperateInfoWithElapsedTime(501), (WordProgress{5, 0, 0}));
    const EvenLetters letters;
    EXPECT_EQ(line.getSeperateWidthByElapseTime(400, {}), 40);
    EXPECT_EQ(lyricOf("[00:01]<0>a<10>b", true)->items()[0].getSeperateWidthByElapseTime(0, {}), 0);

    const auto copy =
        KeyedArchive::fromBytes(KeyedArchive::toBytes(QVariant::fromValue(lyric))).value<LyricDataPtr>();
    ASSERT_TRUE(copy);
    // Each word is described by its letters and its duration, so "Hel" is <3,300>.
    EXPECT_EQ(copy->description(), "LyricData : Count = 1\n0 1000 Hello <3,300> <0,0> <2,200>\n");
}

class LyricFile : public testing::Test {
protected:
    bool parse(const QByteArray &bytes, const QString &name = "a.lrc") {
        writeFile(path = folder.filePath(name), bytes);
        return lyric.parse(path, 100'000);
    }

    QTemporaryDir folder;
    QString path;
    LyricData lyric;
};

TEST_F(LyricFile, IsReadInEachEncodingAndLeftAsItIs) {
    const QString text = "[00:01]晚风";
    const auto marked = [&](QStringConverter::Encoding encoding) {
        return QByteArray(QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(text));
    };
    // The last bytes have no mark and are not valid UTF-8, yet must give the same text.
    for (const auto &bytes :
         {text.toUtf8(), marked(QStringConverter::Utf8), marked(QStringConverter::Utf16LE),
          marked(QStringConverter::Utf16BE), QByteArray("[00:01]\xCD\xED\xB7\xE7")}) {
        EXPECT_TRUE(parse(bytes));
        EXPECT_EQ(listed(lyric), "1000 晚风") << bytes.toHex().constData();
        EXPECT_EQ(contentsOf(path), bytes);
    }
    // The length is given because the text would otherwise end at the zero byte.
    EXPECT_FALSE(parse(QByteArray("[00:01]\0\1", 9)));
    // A failed parse must not leave the lines of the file before it.
    EXPECT_EQ(lyric.count(), 0);
    EXPECT_FALSE(lyric.parse(folder.filePath("missing.lrc"), 0));
    EXPECT_TRUE(parse("[00:01]<5>a", "a.TRC") && !lyric.trc());
}

TEST_F(LyricFile, SavingAnOffsetChangesItsTagAlone) {
    // A new tag goes in front of the first timed line, an existing one is rewritten, and one that
    // comes to 0 is removed. With two tags the last one counts. It stays as 0, or the first would
    // take effect. A changed file is saved as UTF-8, and one without timed lines stays as it is.
    const struct {
        const char *before;
        int delta;
        const char *after;
    } cases[] = {
        {"[ti:T]\r\n[re:x]\r\n[00:09][-00:01.5]a\r\nits translation\r\n", 500,
         "[ti:T]\r\n[re:x]\r\n[offset:500]\r\n[00:09][-00:01.5]a\r\nits translation\r\n"},
        {"[offset:+300]\n[00:01]<5>a\n[00:02]no marks", -500, "[offset:-200]\n[00:01]<5>a\n[00:02]no marks"},
        {"[offset:500]\n[00:01]a", -500, "[00:01]a"},
        {"[offset:1]\n[offset:500]\n[00:01]a", -500, "[offset:1]\n[offset:0]\n[00:01]a"},
        {"[00:01]\xCD\xED", 500, "[offset:500]\n[00:01]晚"},
        {"Only words", 500, "Only words"},
    };
    for (const auto &one : cases)
        for (const char *name : {"a.lrc", "a.trc"}) {
            parse(one.before, name);
            lyric.changeTimeOffset(one.delta);
            EXPECT_TRUE(lyric.finishChangeTimeOffset());
            EXPECT_EQ(contentsOf(path), QByteArray(one.after));
        }
}

TEST_F(LyricFile, AFailedSaveIsTriedAgainAndNeverOverwritesAnotherLyric) {
    parse("[offset:100]\n[00:01]old");
    lyric.changeTimeOffset(500);
    // The change counts from the saved offset and not from the last change, so this returns to
    // 100.
    lyric.changeTimeOffset(0);
    EXPECT_EQ(lyric.timeOffset(), 100);

    lyric.changeTimeOffset(500);
    QFile::remove(path);
    EXPECT_FALSE(lyric.finishChangeTimeOffset());
    writeFile(path, "[00:01]new");
    // The file now holds another lyric, so nothing may be written to it.
    EXPECT_FALSE(lyric.finishChangeTimeOffset());
    EXPECT_EQ(contentsOf(path), "[00:01]new");
    // The lyric's own line is back, though without its offset tag, and that is enough to be
    // recognised.
    writeFile(path, "[00:01]old");
    {
        // The braces end the full disk before the next try. The change of 500 outlives the failed
        // saves, so 100 + 500 = 600 is written at last.
        const FullDisk disk;
        EXPECT_FALSE(lyric.finishChangeTimeOffset());
    }
    EXPECT_EQ(contentsOf(path), "[00:01]old");
    EXPECT_TRUE(lyric.finishChangeTimeOffset());
    EXPECT_EQ(contentsOf(path), "[offset:600]\n[00:01]old");
}

TEST(LyricRows, LinesAreBrokenAndShareTheirTime) {
    const EvenLetters letters;
    // Rows are evened out and not simply filled: "aaa bb cc" would fit in 10 letters, but the
    // break comes after "bb". The time is shared by letters without the space at the break, 6 of
    // 13 giving 4615. Further breaks share what is left: of 25 letters the first 10 take 4000, and
    // the next 8 of 15 take 3200 of the remaining 6000. A moon is two QChars and is not cut, even
    // where it is too wide.
    const struct {
        const char *line; // from 0 to 10 seconds
        int letters;
        const char *rows;
    } cases[] = {
        {"fits in", 7, "0 fits in"},
        {"aaa bb cc dddd", 10, "0 aaa bb|4615 cc dddd"},
        {"aaaa bbbb cccc dddd eee ff gg", 10, "0 aaaa bbbb|3214 cccc dddd|6606 eee ff gg"},
        {"一二三四五六七八九十甲乙", 10, "0 一二三四五六|5000 七八九十甲乙"},
        {"abcdefghijklmnopqrstuvwxy", 10, "0 abcdefghij|4000 klmnopqr|7200 stuvwxy"},
        {"abcde,fghijkl", 10, "0 abcde,|4615 fghijkl"},
        {"一二三四五六七八，九十甲乙丙丁", 10, "0 一二三四五六七八，|6000 九十甲乙丙丁"},
        {"一二三四五六七八九十，甲乙丙", 10, "0 一二三四五六七|5000 八九十，甲乙丙"},
        {"ab", 1, "0 a|5000 b"},
        {"🌙🌙🌙", 3, "0 🌙|3333 🌙|6666 🌙"},
        {"🌙🌙", 1, "0 🌙|5000 🌙"},
    };
    LyricFormattedData rows;
    for (const auto &one : cases) {
        rows.formatLyric(lyricOf(QString("[00:00]") + one.line, false, 10'000), one.letters * 10, {});
        EXPECT_EQ(listed(rows), QString(one.rows));
    }
    // A width of 9 is less than one letter, and gives no rows.
    rows.formatLyric(lyricOf("[00:00]a"), 9, {});
    EXPECT_EQ(rows.count(), 0);
}

TEST(LyricRows, RowsWithWordsTakeTheirTimesFromThem) {
    const EvenLetters letters;
    LyricFormattedData rows;
    rows.formatLyric(
        lyricOf("[00:01]<100>aa <900>bbb <200>cc <300>ddd\n[00:05]<600>一二三四五六七八九十甲乙", true), 80,
        {});
    // The second row starts when the words before it are over, at 1000 + 100 + 900. The last line
    // is a single word of 600, so its two halves get 300 each.
    EXPECT_EQ(listed(rows), "1000 aa bbb|2000 cc ddd|5000 一二三四五六|5300 七八九十甲乙");
    EXPECT_EQ(rows.getSeperateWidthByRow(1, 200, {}), 30);
    EXPECT_EQ(rows.getSeperateWidthByRow(3, 150, {}), 30);
    EXPECT_EQ(rows.getUnformattedRowByFormattedRow(3), 1);

    // A space that is a word of its own leaves the next row its time alone.
    rows.formatLyric(lyricOf("[00:01]<100>aa<100> <900>bbb<50> <200>cc<100> <300>ddd", true), 80, {});
    EXPECT_EQ(listed(rows), "1000 aa bbb|2100 cc ddd");
    // The 50 of the space before "cc" belong to this row but add no width, so "cc" is complete at
    // 50 + 200 = 250.
    EXPECT_EQ(rows.getSeperateWidthByRow(1, 50, {}), 0);
    EXPECT_EQ(rows.getSeperateWidthByRow(1, 250, {}), 20);
}

TEST(LyricRows, ATextAndItsTranslationAreOneLineAndTakeTurns) {
    const auto lyric = lyricOf("[00:10]Thaw\n[00:10]解冻\n[00:20]c", false, 30'000);
    LyricFormattedData rows;
    rows.formatLyric(lyric, 300, systemFont(12));
    // Two lines with the same time halve the 10 seconds until the next one.
    EXPECT_EQ(listed(rows), "10000 Thaw|15000 解冻|20000 c");
    EXPECT_EQ(rows.getUnformattedRowByFormattedRow(1), 0);
    // The translation still counts as a row of the lyric, so "c" is number 2 there.
    EXPECT_EQ(rows.getUnformattedRowByFormattedRow(2), 2);
    MtvLyricFormattedData mtv;
    mtv.formatLyric(lyric);
    EXPECT_EQ(listed(mtv), "10000 Thaw|15000 解冻|20000 c");
}

TEST(LyricRows, FollowTheOffset) {
    const auto lyric = lyricOf("[00:00]a\n[00:10]b", false, 30'000);
    LyricFormattedData rows;
    rows.formatLyric(lyric, 300, systemFont(12));
    // Set after formatting: the rows must follow without being formatted again.
    lyric->setTimeOffset(500);
    EXPECT_EQ(rows.setHighlightByTime(9499), 0);
    EXPECT_EQ(rows.setHighlightByTime(9500), 1);
    EXPECT_EQ(rows.getInfoByRow(1), (LyricRowInfo{"b", 9500, 30'000}));
    lyric->setTimeOffset(-2000);
    // The first line now starts at 2000. Row -1 stands for the time before it.
    EXPECT_EQ(rows.setHighlightByTime(1999), -1);
    EXPECT_EQ(rows.getInfoByRow(-1), (LyricRowInfo{{}, 0, 2000}));
}

TEST(LyricRows, OnlyLongSilencesBecomeRowsOfTheMtvMode) {
    MtvLyricFormattedData rows;
    rows.formatLyric(lyricOf("[00:00]a\n[00:02]\n[00:06]\n[00:10]b\n[00:11]\n[00:16]c\n[00:40]"));
    // The empty lines at 2000 and 6000 become one row of 8 seconds. The one at 11'000 lasts only 5
    // and is dropped.
    EXPECT_EQ(listed(rows), "0 a|2000 |10000 b|16000 c|40000 ");
    EXPECT_EQ(rows.getInfoByRow(1), (LyricRowInfo{"", 2000, 10'000}));
    rows.formatLyric(lyricOf("[00:00]<2000>a\n[00:10]<2000>b\n[00:19]<1>c", true));
    // With word times the silence begins where the words end: 8 seconds after "a" give a row, 7
    // after "b" do not.
    EXPECT_EQ(listed(rows), "0 a|2000 |10000 b|19000 c");
    EXPECT_EQ(rows.getItemByRow(1)->type, LyricItem::Type::Gap);
    // The added row moves "b" to row 2, where 500 of 2000 is a quarter of its one letter.
    EXPECT_EQ(rows.getSeperateInfoOfRow(2, 500), (WordProgress{0, 1, 0.25}));
}

} // namespace
