/*
 * Checks the pictures that UIImage::named() draws from a table of recipes, and the icon font that
 * goes with them. Some tests go through the table itself, others read the source code as text with
 * the helpers of Sources.h and try the names found there. Patterns find those names, so lower
 * bounds on the counts make sure that the loops had something to check.
 */
#include "Sources.h"
#include "look/Icons.h"
#include "look/PictureRecipe.h"
#include "platform/core/Bundle.h"
#include "platform/ui/drawing/Text.h"
#include "support/TemporaryHome.h"

#include <QFontDatabase>
#include <QPainter>
#include <gmock/gmock.h>

namespace {

using Pictures::Ground;

class PicturesTest : public testing::Test {
protected:
    TemporaryHome home;
};

// Each side is cut to 64 on its own, so 300 by 44 becomes 64 by 44. The proportions do not matter
// here, as a single pixel that is not fully transparent is enough.
bool showsAnything(const UIImage &picture) {
    const auto pixels = picture.resized(picture.size().boundedTo({64, 64})).pixels();
    for (int y = 0; y < pixels.height(); ++y)
        for (int x = 0; x < pixels.width(); ++x)
            if (qAlpha(pixels.pixel(x, y)) > 0)
                return true;
    return false;
}

TEST_F(PicturesTest, EveryRowDrawsSomethingWithGlyphsAndTextsThatExist) {
    ASSERT_GT(Pictures::names().size(), 390);
    for (const auto &name : Pictures::names())
        EXPECT_TRUE(showsAnything(UIImage::named(name))) << qPrintable(name);

    const auto table = contentOf(Bundle::pathForResource("look/pictures.tsv"));
    for (const auto &glyph : captures(table, R"(\| glyph (\S+))"))
        EXPECT_FALSE(glyphOutline(glyph, 24).isEmpty()) << qPrintable(glyph);
    // A text that equals its key counts as missing.
    for (const auto &key : captures(table, R"((Picture_\w+))"))
        EXPECT_NE(Bundle::text(key), key);
    // Takes the first column of the rows that are no comments. removeDuplicates() returns how many
    // it removed, so 0 means that no name stands twice.
    auto names = captures(table, R"(\n([^#\t\n]+)\t)");
    EXPECT_EQ(names.removeDuplicates(), 0);
}

TEST_F(PicturesTest, WhatTheCodeAsksForIsDrawn) {
    // Names in tables are told by their extension, or by beginning as several pictures do.
    QMap<QString, int> families;
    // "user_logout_button_normal" counts towards the family "user_logout_".
    for (const auto &name : Pictures::names())
        if (name.count(u'_') >= 2)
            ++families[name.section(u'_', 0, 1) + u'_'];
    families.removeIf([](const auto &family) { return family.value() < 4; });
    // A literal that is a family's beginning and nothing more, such as "user_logout_", does not
    // match, because the last character before the closing quote may not be an underscore.
    const auto inTables = R"re("((?:)re" + families.keys().join(u'|') + R"re()\w*[^_"]|\w[\w/-]*\.png)")re";

    int asked = 0;
    const auto sources = sourcesByName();
    for (const auto &file : sources.keys()) {
        const auto code = sources[file];
        auto names = literalsGivenTo("UIImage::named|Pictures::named|imageWithName|listImage", code);
        // In other files a text that looks like a picture's name may be something else.
        if (code.contains("UIImage") || code.contains("ImageView"))
            names += captures(code, inTables);
        for (const auto &name : names)
            EXPECT_FALSE(UIImage::named(name).isNull()) << qPrintable(name + " in " + file);
        for (const auto &glyph : captures(code, R"re(iconImage\(\s*(?:QStringLiteral\()?"(\w+)")re"))
            EXPECT_FALSE(glyphOutline(glyph, 24).isEmpty()) << qPrintable(glyph + " in " + file);
        asked += static_cast<int>(names.size());
    }
    EXPECT_GT(asked, 60);
}

TEST_F(PicturesTest, TheFontOfTheIconsComesWithTheProgram) {
    // Qt numbers application fonts from 0 as they are added, so the icon font has to be registered
    // first.
    EXPECT_EQ(QFontDatabase::applicationFontFamilies(0), QStringList("Material Icons"));
}

TEST_F(PicturesTest, NamesGoWithAnyExtensionAndMistakesGiveNoPicture) {
    // Neither the extension nor the "@2x" is part of the name.
    EXPECT_EQ(UIImage::named("Default-568h@2x.png"), UIImage::named("Default-568h"));
    EXPECT_EQ(UIImage::named("btn_back.png").size(), QSizeF(44, 44));
    EXPECT_TRUE(UIImage::named("no_such_picture").isNull());
    EXPECT_TRUE(glyphOutline("search_no_such", 24).isEmpty());
    for (const auto *recipe :
         {"", "9 9 | disc 9", "9 9 | disc 9 mauve", "9 9 | egg 9 red", "9 9 | picture none 0 0"})
        EXPECT_TRUE(pictureFromRecipe(recipe, Ground::Light).isNull()) << recipe;
}

TEST_F(PicturesTest, LetteringFollowsTheLanguage) {
    Bundle::setLanguage("zh-Hant");
    const auto traditional = UIImage::named("lyric_adjust").pixels();
    Bundle::setLanguage("zh-Hans");
    // The picture is asked for again after the switch, so one kept from the other language would
    // fail here.
    EXPECT_NE(UIImage::named("lyric_adjust").pixels(), traditional);
}

TEST_F(PicturesTest, AStretchedPlateKeepsItsCorners) {
    const auto plate = UIImage::named("user_logout_button_normal");
    const QRect corner(0, 0, 24, 24);
    EXPECT_EQ(plate.resized({300, 44}).pixels().copy(corner), plate.pixels().copy(corner));
}

// For the eye: all pictures with their names, into the folder that ORVAN_PICTURES names.
TEST_F(PicturesTest, ContactSheets) {
    const auto folder = qEnvironmentVariable("ORVAN_PICTURES");
    if (folder.isEmpty())
        GTEST_SKIP();
    constexpr int Columns = 14, Rows = 9;
    constexpr QSizeF Cell(112, 104);
    const auto names = Pictures::names();
    const auto drawSheet = [&](QPainter &painter, qsizetype first, Ground ground) {
        painter.fillRect(painter.window(), QColor(ground == Ground::Dark ? 0x10181e : 0xf6faf6));
        // index counts within the sheet and first within the names. The whole division comes
        // before the multiplication, so index 15 stands in column 1 of row 1, with its corner at
        // 112, 104.
        for (int index = 0; index < Columns * Rows && first + index < names.size(); ++index) {
            const auto picture = Pictures::named(names[first + index], ground);
            const QPointF corner(index % Columns * Cell.width(), index / Columns * Cell.height());
            const auto size = picture.size();
            // The picture gets at most 104 by 84 and is not enlarged. One of 300 by 44 is first
            // bounded to 104 by 44 and then shrinks to about 104 by 15.
            QRectF place({}, size.scaled(size.boundedTo(Cell - QSizeF(8, 20)), Qt::KeepAspectRatio));
            // Moved up by 6 to stay clear of the name: at the full height of 84 it reaches from 4
            // to 88, and the name begins at 90.
            place.moveCenter(corner + QPointF(Cell.width() / 2, Cell.height() / 2 - 6));
            picture.paint(painter, place);
            drawText(painter, names[first + index],
                     {corner + QPointF(2, Cell.height() - 14), QSizeF(108, 14)}, systemFont(9), Qt::gray,
                     Alignment::Center, LineBreak::Middle);
        }
    };
    // Saving a picture does not create its folder.
    QDir().mkpath(folder);
    for (const auto ground : {Ground::Light, Ground::Dark})
        for (const int scale : {1, 2})
            for (qsizetype first = 0; first < names.size(); first += Columns * Rows) {
                const auto sheet = UIImage::draw(
                    {Columns * Cell.width(), Rows * Cell.height()},
                    [&](QPainter &painter) { drawSheet(painter, first, ground); }, scale);
                const auto name = QString("/sheet-%1-%2@%3x.png")
                                      .arg(ground == Ground::Dark ? "dark" : "light")
                                      .arg(first / (Columns * Rows) + 1)
                                      .arg(scale);
                EXPECT_TRUE(sheet.pixels().save(folder + name));
            }
}

} // namespace
