/*
 * Chooses skins and backgrounds through ThemeManage and checks what is applied, stored, announced
 * and deleted. Choices finish later in the run loop; notices and completions add to the one list
 * heard, so their order can be compared, and settled() lets the loop run out and hands the list
 * over. Stored choices are tested by writing ThemeSettings and restarting, after which
 * currentTheme() has to load them afresh. The remaining tests change the files of installed skins
 * and ask ThemeValidation or the start-up check about them.
 */
#include "themes/SkinFixture.h"

#include "platform/core/PropertyList.h"
#include "support/UnreadableFile.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeSettings.h"
#include "themes/ThemeValidation.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ThemeManageTest : public SkinFixture {
protected:
    static ThemeManage &manager() { return ThemeManage::shared(); }
    ThemeManage::Completion completion() {
        return {Unowned, [this](bool applied) { heard += applied ? "yes" : "no"; }};
    }
    // Empties the list as it returns it, so each call yields what happened since the last one.
    QStringList settled() {
        RunLoop::settle();
        return std::exchange(heard, {});
    }
    // Returns the path because the background notice carries it, which lets a test compare the
    // two.
    static QString addPhoto(const QString &name, QSize size = {60, 80}) {
        const auto path = ThemeUtil::backgroundPathWithName(name, BackgroundType::Photo);
        writePicture(path, size);
        return path;
    }

    // Declared before the observations that write to it, so it is made before them and outlives
    // them.
    QStringList heard;
    Observation skin = Notices::kNotificationSkinChanged.observe([this] { heard += "skin"; });
    Observation background = Notices::kNotificationBackgroundChanged.observe(
        [this](const Notices::BackgroundChange &change) { heard += change.pictureFilePath; });
};

TEST_F(ThemeManageTest, ASkinBringsItsBackgroundAndHoldsAfterARestart) {
    EXPECT_EQ(currentTheme()->themeName(), "Day");
    addPhoto("mine.jpg");
    // A photo is chosen first, to show that a new skin replaces even a background of the user's
    // own.
    manager().replaceBackgroundWithName("mine.jpg", BackgroundType::Photo);
    settled();
    const auto path = install("Own");
    manager().setSelectSkinFolderName("Coming");
    manager().replaceThemeWithThemeName("Own", SkinType::Downloaded, completion());
    // The background is announced before the skin, and the completion comes last.
    EXPECT_THAT(settled(), ElementsAre(path + "/background.jpg", "skin", "yes"));
    // Applying a skin clears the name of the one that was still awaited, although that was a
    // different skin.
    EXPECT_TRUE(manager().selectSkinFolderName().isEmpty());

    TemporaryHome::restart();
    EXPECT_EQ(currentTheme()->themeRootPath(), path);
    EXPECT_EQ(manager().backgroundImage().size(), QSizeF(30, 40));
}

TEST_F(ThemeManageTest, WhatIsRefusedChangesNothingAndSaysSo) {
    // The version is below 4, so this skin is present but not usable.
    install("Old", "3.5");
    write(ThemeUtil::backgroundPathWithName("torn.jpg", BackgroundType::Photo), "no picture");
    const auto theme = currentTheme();
    const auto picture = manager().backgroundImage();
    manager().setSelectBackgroundName("coming.jpg");

    for (const auto *name : {"Old", "Missing", ""})
        manager().replaceThemeWithThemeName(name, SkinType::Downloaded, completion());
    for (const auto *name : {"torn.jpg", "missing.jpg", ""})
        manager().replaceBackgroundWithName(name, BackgroundType::Photo, completion());

    // Three skins and three backgrounds were refused, and each must answer without a notice.
    EXPECT_EQ(settled(), QStringList(6, "no"));
    EXPECT_EQ(currentTheme(), theme);
    EXPECT_EQ(manager().backgroundImage(), picture);
    EXPECT_EQ(ThemeSettings::skin().name, "Day");
    EXPECT_EQ(ThemeSettings::background(), ThemeSettings::backgroundOfSkin());
    // Unlike an applied choice, a refused one leaves the awaited name in place.
    EXPECT_EQ(manager().selectBackgroundName(), "coming.jpg");
}

TEST_F(ThemeManageTest, OnlyTheSkinsOwnBackgroundIsAppliedTwice) {
    const auto path = addPhoto("mine.jpg");
    for (int turn = 0; turn < 2; ++turn)
        manager().replaceBackgroundWithName("mine.jpg", BackgroundType::Photo, completion());
    // The second call finds the photo already chosen and answers at once, before the loop has run.
    // The first answers after its picture has been announced, so there is a single notice for two
    // calls.
    EXPECT_THAT(heard, ElementsAre("yes"));
    EXPECT_THAT(settled(), ElementsAre("yes", path, "yes"));

    for (int turn = 0; turn < 2; ++turn)
        manager().replaceBackgroundWithName({}, BackgroundType::OfSkin);
    // The skin's own background is exempt from this: it is announced for each call.
    EXPECT_EQ(settled(), QStringList(2, ":/Skin/Day/background.jpg"));
}

TEST_F(ThemeManageTest, OfQuickChoicesTheLastWins) {
    install("Own");
    addPhoto("mine.jpg");
    // Loads of both skins overlap here, so a late result for Own must not push aside Night. Nor
    // may Night's own background replace the photo chosen after it.
    for (int turn = 0; turn < 10; ++turn) {
        manager().replaceThemeWithThemeName("Own", SkinType::Downloaded);
        manager().replaceThemeWithThemeName("Night", SkinType::BuiltIn);
    }
    manager().replaceBackgroundWithName("mine.jpg", BackgroundType::Photo);
    settled();
    EXPECT_EQ(currentTheme()->themeName(), "Night");
    EXPECT_EQ(ThemeSettings::skin(), (SkinChoice{"Night", SkinType::BuiltIn}));
    EXPECT_EQ(ThemeSettings::background().name, "mine.jpg");
    EXPECT_EQ(manager().backgroundImage().size(), QSizeF(60, 80));
}

TEST_F(ThemeManageTest, AStoredSkinThatCannotBeUsedGivesWayToABuiltInOne) {
    const auto kept = install("Kept");
    const auto old = install("Old", "3.9");
    const auto huge = install("Huge");
    for (const auto *name : {"/play/a.png", "/list/b.png"}) {
        // Checked before each write, so the skin is shown to be valid with no huge picture and
        // with one. The second, in another folder of the skin, makes the total too much.
        EXPECT_TRUE(ThemeValidation::validate(huge));
        write(huge + name, hugePicture());
    }
    for (const auto *name : {"Old", "Huge", "Gone", "..", ""}) {
        ThemeSettings::setSkin({name, SkinType::Downloaded});
        TemporaryHome::restart();
        EXPECT_EQ(currentTheme()->themeName(), "Day");
        // The fallback is stored as well, so the next start does not try the bad skin again.
        EXPECT_EQ(ThemeSettings::skin(), (SkinChoice{"Day", SkinType::BuiltIn}));
    }
    // Skins found unusable are deleted on the way, but one that was never chosen stays.
    EXPECT_FALSE(QFile::exists(old) || QFile::exists(huge));
    EXPECT_TRUE(ThemeValidation::validate(kept));
}

TEST_F(ThemeManageTest, ASkinThatCouldNotBeReadIsNotDeleted) {
    const auto path = install("Own");
    ThemeSettings::setSkin({"Own", SkinType::Downloaded});
    TemporaryHome::restart();
    {
        // The skin's file cannot be read until this block ends. Failing to read a skin is no proof
        // that it is bad, so neither the fallback nor the start-up check may delete it.
        const UnreadableFile away(ThemeUtil::xmlPathForPlay(path));
        away.wearOut();
        EXPECT_EQ(currentTheme()->themeName(), "Day");
        ThemeManage::checkTheme();
    }
    // The file is readable again, and a valid skin shows that nothing of it was removed.
    EXPECT_TRUE(ThemeValidation::validate(path));
    EXPECT_FALSE(ThemeSettings::skinUpdateDelete());
}

TEST_F(ThemeManageTest, TheStartUpChecksDeleteWhatThisDeviceCannotUse) {
    // Both skins suit the Pad, but only Tall has a file for the tall phone as well.
    write(install("Tall") + "/play/skin-h568.xml", "<Theme Ver='4'/>");
    install("Short");
    ThemeManage::checkTheme();
    EXPECT_FALSE(ThemeSettings::skinUpdateDelete());
    EXPECT_TRUE(QFileInfo(ThemeUtil::photoBackgroundPath()).isDir());

    install("Old", "3");
    write(home.path("elsewhere/letter"), "dear");
    // The link is removed from the skins folder without following it, so the letter it leads to
    // must survive.
    QFile::link(home.path("elsewhere"), ThemeUtil::customSkinsFolderPath() + "/Link");
    ThemeManage::checkTheme();
    EXPECT_THAT(ThemeUtil::customSkinFoldersAndNames().keys(), ElementsAre("Short", "Tall"));
    EXPECT_TRUE(ThemeSettings::skinUpdateDelete());
    EXPECT_TRUE(QFile::exists(home.path("elsewhere/letter")));

    // On the tall phone the general skin.xml is not enough, so Short goes although it was valid a
    // moment ago.
    startOn(TallPhone);
    ThemeManage::checkTheme();
    EXPECT_THAT(ThemeUtil::customSkinFoldersAndNames().keys(), ElementsAre("Tall"));
}

TEST_F(ThemeManageTest, ASkinIsValidFromVersionFour) {
    const auto path = install("Own");
    // The first Theme that has a version decides: 3.9 outside a 4 is refused, while an outer Theme
    // without one lets the inner count. Damage after the version does no harm.
    const std::pair<const char *, bool> files[] = {
        {"<Theme Ver='4.0.1'/>", true}, {"<Theme Ver='3.9'><Theme Ver='4'/></Theme>", false},
        {"<Theme Ver='v4'/>", false},   {"<Theme><Theme Ver='4'/></Theme>", true},
        {"<Theme Ver='5'><<", true},    {"", false}};
    for (const auto &[file, valid] : files) {
        write(path + "/play/skin.xml", file);
        EXPECT_EQ(ThemeValidation::validate(path), valid) << file;
    }
    // skin.xml is empty since the last case, so the Pad must be using its own file. The Phone does
    // not look at that one and finds the skin invalid.
    write(path + "/play/skin-pad.xml", "<Theme Ver='4'/>");
    EXPECT_TRUE(ThemeValidation::validate(path));
    startOn(Phone);
    EXPECT_FALSE(ThemeValidation::validate(path));
}

TEST_F(ThemeManageTest, SkinsAreListedByTheirOwnNamesElseByTheirFolders) {
    // Both languages carry the same name, so the result does not depend on the one in use. The
    // empty name of b gives way to its folder, and a plain file among the skins is not listed.
    ASSERT_TRUE(
        PropertyList::write(install("a") + "/skin.plist", QVariantMap{{"zh-Hans", "海"}, {"zh-Hant", "海"}}));
    ASSERT_TRUE(PropertyList::write(install("b") + "/skin.plist", QVariantMap{{"zh-Hans", ""}}));
    write(ThemeUtil::customSkinsFolderPath() + "/file", "");
    EXPECT_EQ(ThemeUtil::customSkinFoldersAndNames(), (QMap<QString, QString>{{"a", "海"}, {"b", "b"}}));
    EXPECT_THAT(ThemeUtil::skinNamesAtPath({}), IsEmpty());
}

TEST_F(ThemeManageTest, AStoredBackgroundThatIsGoneIsPutRight) {
    ThemeSettings::setBackground({"gone.jpg", BackgroundType::Downloaded});
    // The first call already answers with a built-in picture and stores a built-in choice in place
    // of the lost one. The second call then gives the background of the skin.
    EXPECT_THAT(ThemeUtil::currentBackgroundPath().toStdString(),
                testing::MatchesRegex(":/Background/.*jpg"));
    EXPECT_EQ(ThemeSettings::background().type, BackgroundType::BuiltIn);
    EXPECT_EQ(ThemeUtil::currentBackgroundPath(), ":/Skin/Day/background.jpg");

    // This file exists, so its path is accepted, and the fault appears only when the picture is
    // read.
    write(ThemeUtil::backgroundPathWithName("torn.jpg", BackgroundType::Photo), "no picture");
    ThemeSettings::setBackground({"torn.jpg", BackgroundType::Photo});
    EXPECT_EQ(ThemeUtil::currentBackgroundImage(), UIImage::named("base_background_def.jpg"));
}

TEST_F(ThemeManageTest, AVeryTallBackgroundIsCutToItsMiddle) {
    startOn(TallPhone);
    // The screen is 640 by 1136. 1280 by 2272 has the same proportions and stays whole, 640 by
    // 1500 loses 364 rows, and 900 by 1000 is not too tall and is left alone.
    const std::pair<QSize, QSizeF> cases[] = {
        {{1280, 2272}, {1280, 2272}}, {{640, 1500}, {640, 1136}}, {{900, 1000}, {900, 1000}}};
    for (const auto &[stored, shown] : cases) {
        const auto name = QString::number(stored.height()) + ".jpg";
        addPhoto(name, stored);
        manager().replaceBackgroundWithName(name, BackgroundType::Photo);
        EXPECT_EQ(manager().backgroundImage().size(), shown);
    }
}

} // namespace
