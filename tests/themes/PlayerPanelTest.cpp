/*
 * Parses small player skins written inline and checks the frames, buttons, covers, texts, lyric,
 * gauge and pages that come out. Most tests go through page(), which wraps its controls in a panel
 * 'Main' for read(), which in turn adds the Theme element and calls the loader with the folder of
 * the downloaded skin 'Own'. Tests that need pictures install that folder and write them under
 * play/ before they parse.
 */
#include "themes/SkinFixture.h"

#include "themes/MusicPlayerThemePanel.h"

namespace {

class PlayerPanelTest : public SkinFixture {
protected:
    static PlayerPanel read(const QByteArray &theme, const QByteArray &elements) {
        return MusicPlayerThemePanel::loadPlayerPanel(
            "<Theme " + theme + ">" + elements + "</Theme>",
            ThemeUtil::skinPathWithFolderName("Own", SkinType::Downloaded));
    }
    // A page that was not parsed comes back as a default one through value(), so a failed parse
    // shows up as wrong values in the test.
    static PlayerPanelPage page(const QByteArray &controls,
                                const QByteArray &theme = "Ver='4' Size='768 1024'") {
        return read(theme, "<Panel ID='Main'>" + controls + "</Panel>").pages.value("Main");
    }
};

TEST_F(PlayerPanelTest, FramesFollowTheSkinsDensityAndVersion) {
    // A 640 wide skin on the 640 wide phone is halved, 40 100 200 60 to 20 50 100 30, while a 320
    // wide one is kept. Version 3.5 also moves the frame down by 20 after halving: 100 / 2 + 20 =
    // 70.
    const struct {
        QSize device;
        const char *theme;
        QRectF frame;
    } cases[] = {{Pad, "Ver='4' Size='768 1024'", {40, 100, 200, 60}},
                 {Pad, "Ver='3'", {20, 50, 100, 30}},
                 {TallPhone, "Ver='4' Size='640 1136'", {20, 50, 100, 30}},
                 {TallPhone, "Ver='4' Size='320 568'", {40, 100, 200, 60}},
                 {Phone, "Ver='3.5' Size='640 960'", {20, 70, 100, 30}}};
    for (const auto &[device, theme, frame] : cases) {
        startOn(device);
        const auto title = page("<Text ID='Title' Position='40 100 200 60 9' FontName='Helvetica'/>", theme)
                               .texts.value("Title");
        EXPECT_EQ(title.portraitFrame, frame) << theme;
        EXPECT_EQ(title.landscapeFrame, frame) << theme;
        EXPECT_EQ(title.lettering.font.pixelSize(), 16) << theme;
    }
    const QByteArray backdrop =
        "<Icon ID='FullBkg1' Icon='a' Position='0 8 9 9' LandscapePosition='1 2 3 4'/>";
    // Still on the Phone of the last case. From 3.2 the backdrop's 8 is kept whole and 20 added,
    // which gives 28; 3.1 puts it at 0. The landscape frame comes through as written.
    EXPECT_EQ(page(backdrop, "Ver='3.1'").icons.value(0).portraitFrame.y(), 0);
    EXPECT_EQ(page(backdrop, "Ver='3.2'").icons.value(0).portraitFrame.y(), 28);
    EXPECT_EQ(page(backdrop, "Ver='3.2'").icons.value(0).landscapeFrame, QRectF(1, 2, 3, 4));
}

TEST_F(PlayerPanelTest, ButtonsNeedAPictureForEachOfTheirStates) {
    const auto path = install("Own");
    writePicture(path + "/play/a.png", {2, 2});
    writePicture(path + "/play/b.png", {3, 3});
    // One picture for PlayPauseButton and three for RepeatButton are too few, so both are dropped,
    // as is the unknown ID. EQButton stays although its normal picture does not exist.
    const auto buttons = page(R"(
        <Button ID='PlayPauseButton' NormalIcon='a'/> <Button ID='RepeatButton' NormalIcon='a a a'/>
        <Button ID='Unknown' NormalIcon='a'/> <Button ID='EQButton' NormalIcon='missing' DisabledIcon='b a'/>
        <Button ID='LoveButton' NormalIcon='a b' PressedIcon='b'/>)")
                             .buttons;
    ASSERT_THAT(buttons.keys(), testing::ElementsAre("EQButton", "LoveButton"));
    EXPECT_TRUE(buttons["EQButton"].showsTouch);
    EXPECT_EQ(buttons["EQButton"].disabled.size().width(), 3);
    const auto love = buttons["LoveButton"];
    EXPECT_FALSE(love.showsTouch);
    EXPECT_EQ(love.faces[1].normal.size(), love.faces[0].pressed.size()); // b
    // PressedIcon names one picture for two faces, so the second face has none.
    EXPECT_TRUE(love.faces[1].pressed.isNull());
}

TEST_F(PlayerPanelTest, RotationsHaveAnAnchorAndNeverDivideByZero) {
    const auto rotation = [](const QByteArray &text, const QByteArray &position = "0 0 100 50") {
        return page("<Image ID='AlbumCover' Position='" + position + "' Animation='" + text + "'/>")
            .covers.value("AlbumCover")
            .animation;
    };
    EXPECT_EQ(rotation("Rotation(30)").value().degrees, 30);
    // The anchor is a share of the frame, halved: 50 / 100 / 2 = 0.25 and 75 / 50 / 2 = 0.75.
    EXPECT_EQ(rotation("Rotation(50 75 -9)").value().anchor, QPointF(0.25, 0.75));
    // An empty frame has no shares, so the anchor falls back to the middle.
    EXPECT_EQ(rotation("Rotation(50 75 9)", "0 0 0 0").value().anchor, QPointF(0.5, 0.5));
    for (const auto *none : {"Rotation(0)", "Rotation(1 2)", "Rotation(", "Turn(30)", ""})
        EXPECT_FALSE(rotation(none)) << none;
}

TEST_F(PlayerPanelTest, TextsLyricAndGaugeHaveTheirDefaults) {
    writePicture(install("Own") + "/play/a.png", {2, 2});
    const auto main = page(R"(
        <Text ID='Title' FontName='No Such Font' FontSize='60' Align='Right' Header='1'/>
        <LyricShow ID='LyricShow' Align='Both' FontSizeSelected='99999999999' FontColorSelected='1 2 3'/>
        <Slide ID='Guage' Position='0 0 400 40' BkgIcon='a' SlideIcon2='a' Style='Vertical'/>)",
                           "Ver='4' Size='1536 2048'");
    const auto title = main.texts["Title"];
    EXPECT_EQ(title.lettering.font.pixelSize(), 18);
    EXPECT_EQ(title.lettering.color, Qt::white);
    EXPECT_EQ(title.alignment, Alignment::Right);
    EXPECT_TRUE(title.showPrefix);
    const auto lyric = main.lyric.value();
    EXPECT_TRUE(lyric.showsTwoLines && !lyric.alignment);
    EXPECT_EQ(lyric.normal.font.pixelSize(), 20);
    // 99999999999 does not fit into 32 bits and must end as a size that a font can have.
    EXPECT_LE(lyric.highlighted.font.pixelSize(), 400);
    EXPECT_EQ(lyric.highlighted.color, QColor(1, 2, 3));
    const auto gauge = main.gauge.value();
    // The track is stretched to the halved frame, 400 by 40 to 200 by 20, while the buffered part
    // keeps the 2 by 2 of its picture.
    EXPECT_EQ(gauge.track.size(), QSizeF(200, 20));
    EXPECT_EQ(gauge.buffered.size(), QSizeF(2, 2));
    EXPECT_TRUE(gauge.isVertical && gauge.thumb.isNull());
}

TEST_F(PlayerPanelTest, ControlsBelongToTheOpenPanelAndAMistakeEmptiesAll) {
    // Texts outside a panel and panels without an ID are dropped. The second 'Main' replaces the
    // first instead of adding to it, so Album is gone.
    const QByteArray panels = R"(
        <Text ID='Title'/> <Panel ID='Main'><Text ID='Album'/></Panel> <Text ID='Title'/>
        <Panel ID='Main' ZOrder='3'><Text ID='Artist'/></Panel> <Panel><Text ID='Title'/></Panel>)";
    const auto pages = read("Ver='4'", panels).pages;
    ASSERT_THAT(pages.keys(), testing::ElementsAre("Main"));
    EXPECT_THAT(pages["Main"].texts.keys(), testing::ElementsAre("Artist"));
    EXPECT_EQ(pages["Main"].zOrder, 3);
    // The unfinished tag comes last, yet it takes the pages before it along.
    EXPECT_TRUE(read("Ver='4'", panels + "<Panel").pages.isEmpty());
}

} // namespace
