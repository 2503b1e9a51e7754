/*
 * Reads list descriptions of skins from inline XML and checks which colours and pictures they
 * give, and what stands in where the skin says nothing. A colour is sought in its own panel, then
 * in the panel 'Common', and at last among fixed values. Pictures come from the folder of the
 * skin, else mostly from the application, whose light or dark variant depends on the ground behind
 * it. Tests of pictures therefore install 'Own' first, while those of colours need just the text
 * given to read().
 */
#include "themes/SkinFixture.h"

#include "look/Pictures.h"
#include "platform/ui/views/UIView.h"
#include "themes/SkinColors.h"
#include "themes/ThemeDescription.h"

namespace {

class ThemeDescriptionTest : public SkinFixture {
protected:
    // The third argument hands over the XML itself, so no skin has to be installed to test
    // colours.
    static ThemeDescription read(const QByteArray &elements) {
        return {"Own", SkinType::Downloaded, "<Skin>" + elements + "</Skin>"};
    }
};

TEST_F(ThemeDescriptionTest, TheMaskDecidesWhetherTheBackgroundShows) {
    // The number after the colour is its opacity in percent: 60 gives an alpha of 255 * 0.6 = 153.
    // At 100, as below, the mask is opaque and the background stays hidden.
    const auto clear = read("<View StatusBar='Black' BackgroundMaskColor='#000000 60'/>");
    EXPECT_TRUE(clear.backgroundForAll());
    EXPECT_EQ(clear.backgroundColor().rgba(), qRgba(0, 0, 0, 153));
    EXPECT_EQ(clear.statusBarStyle(), Application::StatusBarStyle::Dark);
    EXPECT_FALSE(read("<View BackgroundMaskColor='0 0 0 100'/>").backgroundForAll());

    const auto bare = read("<View/>");
    EXPECT_EQ(bare.statusBarStyle(), Application::StatusBarStyle::Light);
    const auto view = make<UIView>({});
    setActiveTheme(*view, bare);
    EXPECT_EQ(view->background().color(), Qt::white);
}

TEST_F(ThemeDescriptionTest, PanelsFallBackOnTheCommonOneAndThatOnFixedColours) {
    // Red stands where it must not be found: outside the panels, in an unrelated panel, and in a
    // Text that a later one with the same ID replaces. That replacement is complete, so Card's
    // title has a selected colour but no normal one.
    const auto theme = read(R"(
        <Color ID='ContentText' Normal='#ff0000'/>
        <Panel ID='Common'><Color ID='ContentText' Normal='1 2 3'/><Color ID='TimeText' Normal='4 5 6'/>
            <Color ID='Separator' Normal='7 8 9'/></Panel>
        <Panel ID='Elsewhere'><Color ID='ContentText' Normal='#ff0000'/></Panel>
        <Panel ID='TopBar'><Color ID='TitleText'/></Panel>
        <Panel ID='Card'><Color ID='Text' Normal='#ff0000'/><Color ID='Text' Selected='9 9 9'/></Panel>)");
    EXPECT_EQ(theme.homePanel().titleTextColor().normalColor, QColor(1, 2, 3));
    EXPECT_EQ(theme.playBarPanel().subTitleTextColor().normalColor, QColor(4, 5, 6));
    EXPECT_EQ(theme.cardPanel().additionalTextColor().normalColor, QColor(1, 2, 3));
    EXPECT_EQ(theme.subBarPanel().separatorColor(), QColor(7, 8, 9));
    EXPECT_EQ(theme.cardPanel().titleTextColor(), (StatusColors{{}, {9, 9, 9}}));
    EXPECT_EQ(theme.topBarPanel().titleTextColor(), StatusColors{}) << "an empty pair is the panel's own";
    // The subtitle stays empty as well, although Common has a TimeText to offer.
    EXPECT_EQ(theme.topBarPanel().subTitleTextColor(), StatusColors{});
    EXPECT_EQ(theme.topBarPanel().backgroundColor(), (StatusColors{{240, 246, 248}, {}}));
    EXPECT_EQ(theme.masterPanel()->backgroundColor().normalColor, QColor(238, 238, 238));
}

TEST_F(ThemeDescriptionTest, OptionalColoursMoveUpWhereOneIsLeftOut) {
    // Progress leaves out the colours between Normal and Selected2, so 2 2 2 moves up to the
    // second place and the third falls back to white. The TabBackground before it is a different
    // colour and must not shift them.
    const auto theme = read(R"(
        <Panel ID='PlayBar'><Color ID='TabBackground' Normal='9 9 9'/>
            <Color ID='Progress' Normal='1 1 1' Selected2='2 2 2'/></Panel>
        <Panel ID='SongListItem'><Color ID='Background' Normal='3 3 3' Normal2='4 4 4'/></Panel>
        <Panel ID='LeftBar'><Color ID='TabBackground' Normal='5 5 5' Selected='6 6 6'/></Panel>)");
    EXPECT_EQ(theme.playBarPanel().progressBackgroundColor(), QColor(1, 1, 1));
    EXPECT_EQ(theme.playBarPanel().progressPlayingColor(), QColor(2, 2, 2));
    EXPECT_EQ(theme.playBarPanel().progressCacheColor(), Qt::white);
    EXPECT_EQ(theme.songListItemPanel().normal1BackgroundColor(), QColor(4, 4, 4));
    EXPECT_EQ(theme.songListItemPanel().selectedBackgroundColor(), QColor(244, 253, 254));
    EXPECT_EQ(theme.masterPanel()->rowBackgroundColor(), (StatusColors{{5, 5, 5}, {6, 6, 6}}));
}

TEST_F(ThemeDescriptionTest, APhoneDropsTheColoursOfTheLeftColumn) {
    // The device is set before the description is made, because a phone has no master panel.
    startOn(Phone);
    const auto theme = read("<Panel ID='Home'><Panel ID='LeftBar'><Color ID='AvatarFrame' Normal='1 1 1'/>"
                            "</Panel></Panel>");
    EXPECT_EQ(theme.masterPanel(), nullptr);
    // LeftBar is nested in Home here, yet its frame colour must not pass to the panel around it.
    EXPECT_EQ(theme.homePanel().avatarFrameColor(), Qt::white);
}

TEST_F(ThemeDescriptionTest, ADamagedFileKeepsWhatCameBeforeTheDamage) {
    // The << breaks the XML after one colour. That colour is kept and the rest falls back to fixed
    // values, unlike the player's panels, where a mistake empties everything.
    const auto theme = read("<Panel ID='Common'><Color ID='Indicator' Normal='1 2 3'/><<");
    EXPECT_EQ(theme.commonPanel().indicatorColor(), QColor(1, 2, 3));
    EXPECT_EQ(theme.commonPanel().separatorColor(), QColor(207, 210, 215));

    const ThemeDescription withEntity("Own", SkinType::Downloaded,
                                      "<!DOCTYPE s [<!ENTITY c '1 2 3'>]><View BackgroundMaskColor='&c;'/>");
    // A colour that comes through an entity declared in the document itself is not taken.
    EXPECT_EQ(withEntity.backgroundColor(), Qt::white);
}

TEST_F(ThemeDescriptionTest, PicturesAreTheSkinsElseTheApplications) {
    const auto path = install("Own");
    writePicture(path + "/list/top_bar_back.jpg", {3, 3});
    writePicture(path + "/list/top_bar_edit.jpg", {3, 3});
    // With both formats present the PNG is used, 4 by 4 instead of 3 by 3. The @2x picture below
    // counts two pixels to a point, so 10 becomes 5.
    writePicture(path + "/list/top_bar_edit.png", {4, 4});
    writePicture(path + "/list/top_bar_done@2x.png", {10, 10});
    const ThemeDescription theme("Own", SkinType::Downloaded);
    const auto &bar = theme.topBarPanel();
    EXPECT_EQ(bar.backImage().size(), QSizeF(3, 3));
    EXPECT_EQ(bar.editImage().size(), QSizeF(4, 4));
    EXPECT_EQ(bar.doneImage().size(), QSizeF(5, 5));
    EXPECT_EQ(bar.sendImage(), UIImage::named("top_bar_send"));
    EXPECT_EQ(bar.sendImageAtPostAdvanced(), UIImage::named("btn_send_normal"));
    // For these two the application has no picture of its own to lend, so they stay null, as does
    // a repeat mode out of range.
    EXPECT_TRUE(bar.backgroundImage().isNull());
    EXPECT_TRUE(bar.indicatorImage().isNull());
    EXPECT_TRUE(theme.playBarPanel().imageForRepeatMode(4).isNull());
    EXPECT_EQ(theme.backgroundThumbnail().size(), QSizeF(30, 40));
}

TEST_F(ThemeDescriptionTest, TheApplicationsPicturesFollowTheGroundThatTheyStandOn) {
    // The song list has no ground of its own and takes the dark one of Common, while the play bar
    // brings a light one.
    const auto theme = read("<Panel ID='Common'><Color ID='Background' Normal='10 20 30'/></Panel>"
                            "<Panel ID='PlayBar'><Color ID='Background' Normal='240 240 240'/></Panel>");
    const auto light = Pictures::named("song_list_item_menu");
    const auto dark = Pictures::named("song_list_item_menu", Pictures::Ground::Dark);
    // If both variants were equal, the comparisons below would prove nothing.
    ASSERT_NE(light, dark);
    EXPECT_EQ(theme.songListItemPanel().operationMenuImage(), dark);
    EXPECT_EQ(theme.playBarPanel().playImage(), Pictures::named("play_bar_play"));
    EXPECT_EQ(read("<View/>").songListItemPanel().operationMenuImage(), light);

    writePicture(install("Own") + "/list/play_bar_bkg.png", {40, 51}, {20, 25, 30});
    EXPECT_EQ(ThemeDescription("Own", SkinType::Downloaded).playBarPanel().playImage(),
              Pictures::named("play_bar_play", Pictures::Ground::Dark))
        << "a picture hides the colour";
}

TEST_F(ThemeDescriptionTest, NoNameLeadsOutOfItsFolder) {
    const auto path = install("Own");
    // A name may lead into a folder below play/, as long as it does not climb out again.
    writePicture(path + "/play/parts/knob.png", {3, 3});
    EXPECT_FALSE(ThemeUtil::imageForPlay("parts/knob", path).isNull());
    // All three lead to the background.jpg that install() wrote, so a null comes from refusing the
    // name and not from a file that is absent.
    for (const auto &name :
         {QString("../background.jpg"), QString("parts/../../background"), path + "/background.jpg"})
        EXPECT_TRUE(ThemeUtil::imageForPlay(name, path).isNull()) << qPrintable(name);
    for (const auto *name : {"", ".", "..", "../Skin/Own", "/tmp"}) {
        EXPECT_TRUE(ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded).isNull()) << name;
        EXPECT_TRUE(ThemeUtil::backgroundPathWithName(name, BackgroundType::Photo).isNull()) << name;
    }
}

TEST_F(ThemeDescriptionTest, ASkinWithoutColoursStillGivesReadableOnes) {
    // Both colours are named but left empty. The ground is then taken from the black mask, and the
    // text must turn white to be legible on it.
    const auto colors = SkinColors::of(read("<View BackgroundMaskColor='#000000 50'/><Panel ID='Common'>"
                                            "<Color ID='Background'/><Color ID='ContentText'/></Panel>"));
    EXPECT_TRUE(colors.isDark);
    EXPECT_EQ(colors.ground, Qt::black);
    EXPECT_EQ(colors.text, Qt::white);
}

} // namespace
