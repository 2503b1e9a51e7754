/*
 * Pins down the text helpers by example: sort keys for names, escaping for URLs and file names,
 * song numbers in file names, Base64 line breaks, and the display of lengths and times.
 */
#include "foundation/text/Text.h"
#include "foundation/text/Dates.h"
#include "foundation/text/SortKey.h"

#include "platform/core/Bundle.h"

#include <gtest/gtest.h>

namespace {

struct Reading {
    const char *text;
    const char *key;
};

TEST(SortKey, FindsANameByInitialsReadingAndItself) {
    // A key is the initials, the reading and the untouched name, joined by spaces. The spaces
    // around " Air " survive in the last part only, which gives the double space in "A Air  Air ".
    const Reading readings[] = {
        {"", ""},
        {"Hello World", "HW Hello World Hello World"},
        {"周杰伦", "zjl zhou jie lun 周杰伦"},
        {"Café del Mar", "CdM Cafe del Mar Café del Mar"},
        {" Air ", "A Air  Air "},
        {"Кино", "K Kino Кино"},
    };
    for (const auto &[text, key] : readings)
        EXPECT_EQ(transformToPinchedPinyin(QString::fromUtf8(text)).toStdString(), key);
}

TEST(Text, KeepsForeignCharactersOutOfUrlsAndFileNames) {
    EXPECT_EQ(stringWithUrlFormat("a/b c&d=100%+~é"), "a%2Fb%20c%26d%3D100%25%2B~%C3%A9");
    EXPECT_EQ(stringWithLegalFilePathFormat("a/b:c\"d"), "a_b_c_d");
    EXPECT_EQ(stringWithMD5Encryption("abc0").size(), 32);
    EXPECT_EQ(stringWithMD5Encryption("abc"), "900150983CD24FB0D6963F7D28E17F72");
    EXPECT_TRUE(stringWithMD5Encryption({}).isNull());
}

TEST(Text, ReadsTheOnlineSongOutOfAFileName) {
    EXPECT_EQ(onlineSongIdBeginOfFileName("123_song.mp3"), 123);
    EXPECT_EQ(onlineSongIdBeginOfFileName("song.mp3"), 0);
    EXPECT_EQ(onlineSongIdBeginOfFileName("-5_x"), 0);
    // A number too large for an int gives 0, as do a missing and a negative one.
    EXPECT_EQ(onlineSongIdBeginOfFileName("99999999999_x"), 0);
    EXPECT_EQ(fileNameWithNoExtension("/a.b/c.d.mp3"), "c.d");
}

TEST(Text, BreaksBase64OnlyBetweenGroups) {
    EXPECT_EQ(base64EncodedString("ab"), "YWI=");
    // 48 bytes make exactly 64 characters, one full line, and even the last line gets its break.
    EXPECT_EQ(base64EncodedString(QByteArray(48, 'x'), 64),
              QString::fromLatin1(QByteArray(48, 'x').toBase64()) + u'\n');
    // A length of 3 would split a group of four characters, so the break moves to 4.
    EXPECT_EQ(base64EncodedString("abcdef", 3), "YWJj\nZGVm\n");
}

TEST(Dates, ShowsLengthsAndTimesAgo) {
    EXPECT_EQ(FormatOutputTime::formatDisplayString(59.9), "00:59");
    // Hours appear only beyond 3600 seconds; a full hour is still 60 minutes.
    EXPECT_EQ(FormatOutputTime::formatDisplayString(3600), "60:00");
    EXPECT_EQ(FormatOutputTime::formatDisplayString(3660), "01:01:00");

    const QDateTime now(QDate(2026, 3, 1), QTime(12, 30));
    const auto ago = [&](const QDateTime &time) {
        return FormatOutputTime::readableTimeDisplay(time.toSecsSinceEpoch(), now);
    };
    // The clock hours are subtracted, 12 - 9, although only 2 hours and 31 minutes have passed.
    EXPECT_EQ(ago(QDateTime(QDate(2026, 3, 1), QTime(9, 59))), "3" + Bundle::text("hourUnit"));
    EXPECT_EQ(ago(QDateTime(QDate(2026, 3, 1), QTime(12, 25))), "5" + Bundle::text("minuteUnit"));
    EXPECT_EQ(ago(now.addSecs(10)), Bundle::text("justNow"));
    EXPECT_NE(ago(QDateTime(QDate(2026, 2, 28), QTime(12, 0))), Bundle::text("yesterday"));
    EXPECT_EQ(FormatOutputTime::readableTimeDisplay(0, now), Bundle::text("unkown time"));
}

} // namespace
