/*
 * Checks the two skins that come with the player: that their colours stand out, that their files
 * and pictures load, and that their controls keep clear of each other. Colours are compared
 * through contrast(), with inkOf() picking an icon's colour from its pixels; layouts go through
 * controlsOf(), which brings the controls of a page into one map. The tests on layouts and
 * pictures repeat for three screen sizes, and startOn() must come before a panel is parsed, since
 * the parser is given only the skin's path.
 */
#include "themes/SkinFixture.h"

#include "themes/MusicPlayerThemePanel.h"
#include "themes/SkinColors.h"
#include "themes/ThemeDescription.h"
#include "themes/ThemeValidation.h"

#include <cmath>

namespace {

using BuiltInSkinsTest = SkinFixture;

// Compared as a whole with the keys of the permanent skins, so a new skin has to be added here
// too, in the same order.
const QStringList Skins = {"Day", "Night"};

// The contrast ratio of the web's accessibility guidelines: 4.5 suffices for small text, 3 for icons.
double contrast(const QColor &one, const QColor &other) {
    // Undoes the sRGB curve and weighs the parts by how bright they look. The weights add up to 1,
    // so black gives 0 and white 1, and their contrast is 1.05 / 0.05 = 21, the highest there is.
    const auto luminance = [](const QColor &color) {
        const auto linear = [](double part) {
            return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) +
               0.0722 * linear(color.blueF());
    };
    // The braces matter: with a list std::minmax returns values, while with two arguments it would
    // return references to temporaries. Sorting makes the order of the colours irrelevant and the
    // ratio at least 1. The grey #767676 on white gives 1.05 / 0.231, about 4.54, and just passes
    // for small text.
    const auto [dark, light] = std::minmax({luminance(one), luminance(other)});
    return (light + 0.05) / (dark + 0.05);
}

// The first fully opaque pixel, row by row. Half-transparent ones at smoothed edges are passed
// over, as their colour alone doesn't tell what is seen. An icon without an opaque pixel gives an
// invalid colour.
QColor inkOf(const UIImage &icon) {
    const auto pixels = icon.pixels();
    for (int y = 0; y < pixels.height(); ++y)
        for (int x = 0; x < pixels.width(); ++x)
            if (qAlpha(pixels.pixel(x, y)) == 255)
                return pixels.pixelColor(x, y);
    return {};
}

// Keeps only the SkinControl part of each element, which holds the frames. Of two controls with
// the same id the later one stays. The page's icons are left out, so they aren't held to the rules
// on overlapping.
QMap<QString, SkinControl> controlsOf(const PlayerPanelPage &page) {
    QMap<QString, SkinControl> controls;
    const auto add = [&](const auto &byId) {
        for (const auto &id : byId.keys())
            controls[id] = byId[id];
    };
    add(page.covers);
    add(page.texts);
    add(page.buttons);
    if (page.gauge)
        controls["Guage"] = *page.gauge;
    if (page.lyric)
        controls["LyricShow"] = *page.lyric;
    return controls;
}

TEST_F(BuiltInSkinsTest, TextAndIconsCanBeReadOnEveryGround) {
    ASSERT_EQ(ThemeUtil::permanentSkinFoldersAndNames().keys(), Skins);
    for (const auto &skin : Skins) {
        SCOPED_TRACE(qPrintable(skin));
        const ThemeDescription theme(skin, SkinType::BuiltIn);
        const auto colors = SkinColors::of(theme);
        EXPECT_EQ(colors.isDark, skin == u"Night");
        for (const auto &ink : {colors.text, colors.secondaryText, colors.accent, colors.warning}) {
            for (const auto &ground : {colors.ground, colors.raisedGround})
                EXPECT_GE(contrast(ink, ground), 4.5) << qPrintable(ink.name());
            for (const auto &ground : {colors.controlGround, colors.selectedGround})
                EXPECT_GE(contrast(ink, ground), 3.8) << qPrintable(ink.name());
        }
        EXPECT_GE(contrast(colors.onAccent, colors.accent), 4.5);

        // Each bar with one of its own pictures, whose ink is measured against that bar's ground.
        const std::pair<const ListThemePanel *, UIImage> bars[] = {
            {&theme.topBarPanel(), theme.topBarPanel().backImage()},
            {&theme.subBarPanel(), theme.subBarPanel().indicatorImage()},
            {&theme.playBarPanel(), theme.playBarPanel().playNextImage()},
            {theme.masterPanel(), theme.masterPanel()->searchNormalImage()}};
        for (const auto &[bar, icon] : bars) {
            const auto ground = bar->backgroundColor().normalColor;
            EXPECT_GE(contrast(bar->titleTextColor().normalColor, ground), 4.5);
            EXPECT_GE(contrast(inkOf(icon), ground), 3);
            const auto plate = bar->backgroundImage();
            // A background image hides the plain colour, so it must show that same colour, or the
            // contrasts above would be measured against a ground nobody sees.
            EXPECT_TRUE(plate.isNull() || plate.pixels().pixelColor(9, 9) == ground);
        }
    }
}

TEST_F(BuiltInSkinsTest, TheyHaveAllTheirFilesAndPicturesForEveryDevice) {
    for (const auto device : {Pad, Phone, TallPhone})
        for (const auto &skin : Skins) {
            startOn(device);
            const auto path = ThemeUtil::skinPathWithFolderName(skin, SkinType::BuiltIn);
            EXPECT_TRUE(ThemeValidation::validate(path));
            for (const auto *file : {"/preview.jpg", "/background.jpg", "/background_preview.jpg"})
                EXPECT_FALSE(UIImage::fromFile(path + file).isNull()) << file;

            const auto panel = MusicPlayerThemePanel::parseMusicPlayerPanelWithFile(path);
            // The panel is laid out in points, two pixels of the device to each.
            EXPECT_EQ(panel.size, device / 2);
            const auto common = panel.pages["Common"];
            EXPECT_EQ(common.buttons.size(), 11);
            const auto gauge = common.gauge.value();
            // Gathers the pictures from all pages so that one search can tell whether any is
            // empty, which is how a picture that failed to load would show.
            QList pictures{panel.background, gauge.track, gauge.played, gauge.buffered, gauge.thumb};
            for (const auto &page : panel.pages) {
                for (const auto &icon : page.icons)
                    pictures += icon.image;
                for (const auto &cover : page.covers)
                    pictures += cover.defaultImage;
                for (const auto &button : page.buttons)
                    for (const auto &face : button.faces)
                        pictures += face.normal;
            }
            EXPECT_EQ(pictures.indexOf(UIImage()), -1);
        }
}

TEST_F(BuiltInSkinsTest, NoControlLiesOnAnotherOrOffTheScreen) {
    // The pointer to a member picks the portrait or the landscape frame, so one routine serves
    // both.
    const auto check = [](const QMap<QString, SkinControl> &controls, QRectF SkinControl::*frame,
                          QSizeF screen) {
        // Areas that no control may touch, though the two may overlap each other. On a screen 320
        // wide the button takes x from 266 to 320 and y from 10 to 70.
        QMap<QString, QRectF> taken{{"status bar", {0, 0, screen.width(), 20}},
                                    {"effects button", {screen.width() - 54, 10, 54, 60}}};
        for (const auto &id : controls.keys()) {
            const auto place = controls[id].*frame;
            // A frame without width or height fails as well, since QRectF never counts one as
            // contained.
            EXPECT_TRUE(QRectF({}, screen).contains(place)) << qPrintable(id);
            // Each control is held against those before it, so every pair is compared once. Frames
            // that merely share an edge don't intersect.
            for (const auto &other : taken.keys())
                EXPECT_FALSE(place.intersects(taken[other])) << qPrintable(id + " on " + other);
            taken[id] = place;
        }
    };
    for (const auto device : {Pad, Phone, TallPhone})
        for (const auto &skin : Skins)
            for (const auto *page : {"Main", "Lyric"}) {
                SCOPED_TRACE(qPrintable(QString("%1 %2 %3").arg(skin, page).arg(device.height())));
                startOn(device);
                const auto panel = MusicPlayerThemePanel::parseMusicPlayerPanelWithFile(
                    ThemeUtil::skinPathWithFolderName(skin, SkinType::BuiltIn));
                auto controls = controlsOf(panel.pages[page]);
                EXPECT_TRUE(controls.contains("LyricShow") && controls.contains("Title"));
                // Common controls are checked together with each page, but Main and Lyric never
                // with each other. They are added only after the check above, so that the lyrics
                // and the title must come from the page itself.
                controls.insert(controlsOf(panel.pages["Common"]));
                check(controls, &SkinControl::portraitFrame, panel.size);
                // Landscape is the same screen with width and height swapped.
                check(controls, &SkinControl::landscapeFrame, panel.size.transposed());
            }
}

} // namespace
