#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/NewMarkers.h"
#include "platform/core/Bundle.h"
#include "platform/net/Reachability.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "support/FileDialogue.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"
#include "themes/ThemeUtil.h"
#include "themes/screens/JoinThemeScreens.h"
#include "themes/screens/ThemeBackgroundController.h"
#include "themes/screens/ThemeController.h"
#include "themes/service/ThemeLists.h"

#include <gmock/gmock.h>

using testing::IsEmpty;
using testing::SizeIs;
using testing::Test;

namespace {

class ThemeScreens : public Test, protected Stage {
protected:
    ThemeScreens() : Stage(Idiom::Phone) {
        Bundle::setLanguage("zh-Hans");
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        joinThemeScreens();
    }
    // The state is set by a static call and so outlives the fixture; the mobile network that one
    // test pretends must not be left to the next.
    ~ThemeScreens() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    // Call it through ASSERT-free code with care: a failed ASSERT leaves this helper, not the test
    // that called it. The service has to stand before checkTheme(), and of the lists the
    // backgrounds are the ones waited for.
    void startService() {
        service.emplace();
        ThemeManage::checkTheme();
        ASSERT_TRUE(RunLoop::runUntil([] { return !ThemeLists::offers(ThemeList::Backgrounds).isEmpty(); }));
    }
    void await(const std::function<bool()> &condition) {
        ASSERT_TRUE(RunLoop::runUntil(condition));
        settle();
    }
    void tap(const QString &text) {
        hand.tap(text);
        settle();
    }
    void tapEditButton() {
        hand.tap({298, 42});
        settle();
    }
    std::vector<std::shared_ptr<ThemeCollectCell>> cells() { // as they are read
        auto found = hand.findAll<ThemeCollectCell>();
        const auto front = stack()->topViewController()->view();
        // Cells of a screen further down the stack may be found too, and would shift the positions
        // the tests count on.
        std::erase_if(
            found, [&](const auto &cell) { return !cell->isDescendantOf(*front); });
        // The key puts rows before columns: a cell at (110, 200) gives 200110, after (10, 200)
        // with 200010 and before (10, 330) with 330010. It holds while x stays below 1000.
        std::ranges::sort(found, {},
                          [](const auto &cell) { return cell->frame().y() * 1000 + cell->frame().x(); });
        return found;
    }
    // A missing cell is recorded as a failure and answered with an empty content, so the test can
    // go on without a null cell. Unlike cells(), this doesn't filter by the top screen.
    ThemeCollectCell::Content skin(const QString &name) {
        const auto cell = hand.find<ThemeCollectCell>(name);
        EXPECT_TRUE(cell) << name.toStdString();
        return cell ? cell->content() : ThemeCollectCell::Content();
    }
    // Uses the plain hand.tap, as the screen can settle only after the dialogue has been answered.
    void pickPhoto(const QString &path) {
        hand.tap("相册");
        answerFileDialogue(*window, path);
        settle();
    }

    // Empty until startService(), which is how a test does without a service.
    std::optional<StandInService> service;
};

TEST_F(ThemeScreens, WithoutAServiceOpenOnTheOwnSkinsWhichHoldAfterARestart) {
    ThemeSettings::setSkinUpdateDelete(true);
    show(make<ThemeController>());
    EXPECT_TRUE(hand.sees("已删除不兼容的皮肤"));
    EXPECT_FALSE(ThemeSettings::skinUpdateDelete());
    EXPECT_TRUE(isMarkerRead(NewMarker::Skins));
    hand.wait(3000);
    hand.save("skins-mine");
    tapEditButton(); // there is none
    hand.tap(*cells().at(1));
    settle();
    EXPECT_TRUE(cells().at(1)->content().isInUse && !cells().at(0)->content().isInUse);
    hand.save("skins-night");
    tap("推荐");
    EXPECT_TRUE(hand.sees("尚未设置在线服务"));
    hand.save("skins-no-service");

    // The screens go first, so that none from before the restart is still on the window when the
    // theme is asked for again.
    window->setRootViewController(nullptr);
    TemporaryHome::restart();
    EXPECT_EQ(currentTheme()->themeName(), "Night");
}

TEST_F(ThemeScreens, DownloadApplyAndDeleteASkin) {
    startService();
    show(make<ThemeController>());
    // The stalled reply keeps the download open long enough to see its progress; release() further
    // down lets it finish.
    service->setTrouble(Trouble::Stalling, "/skin/apiSkin");
    hand.tap("暖阳");
    await([&] { return skin("暖阳").progress > 0; });
    hand.save("skins-downloading");
    service->server().release();
    await([] { return currentTheme()->themeName() == "暖阳"; });
    EXPECT_TRUE(skin("暖阳").isInUse && !skin("暖阳").offer && !skin("暖阳").progress);
    EXPECT_FALSE(hand.sees("正在更换皮肤…"));
    tap("热门");
    await([&] { return hand.sees("远山"); });
    EXPECT_TRUE(skin("暖阳").isInUse);
    hand.save("skins-popular");

    tap("我的");
    // A skin in use can't be deleted, so the test changes to another one before it turns on
    // editing.
    EXPECT_FALSE(skin("暖阳").isDeletable);
    tap("晴海");
    tapEditButton();
    hand.save("skins-editing");
    tap("暖阳");
    tap("取消");
    // Cancelling has to leave the downloaded folder on disk; the same question answered with yes
    // removes it.
    EXPECT_THAT(ThemeUtil::customSkinFoldersAndNames(), SizeIs(1));
    tap("暖阳");
    tap("确定");
    EXPECT_THAT(ThemeUtil::customSkinFoldersAndNames(), IsEmpty());
    EXPECT_THAT(cells(), SizeIs(2));
    hand.tap(*cells().at(1)); // the edit mode has ended
    settle();
    EXPECT_EQ(currentTheme()->themeName(), "Night");
    tap("推荐");
    EXPECT_EQ(skin("暖阳").offer, "0.2M");
}

TEST_F(ThemeScreens, SayWhenASkinIsRefused) {
    // An empty folder is enough to be listed under its name, but there is nothing in it to make a
    // skin from.
    QDir().mkpath(ThemeUtil::skinPathWithFolderName("Broken", SkinType::Downloaded));
    show(make<ThemeController>());
    tap("Broken");
    EXPECT_TRUE(hand.sees(Bundle::text("Theme Skin Refused")));
    EXPECT_TRUE(skin("晴海").isInUse);
}

TEST_F(ThemeScreens, DownloadNothingInOnlyWifiModeUntilTheUserAgrees) {
    // The lists are fetched while Wi-Fi is still pretended; the restriction is set up afterwards.
    startService();
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    show(make<ThemeController>());
    tap("取消");
    tap("暖阳");
    EXPECT_FALSE(skin("暖阳").progress);
    EXPECT_THAT(service->calls("/skin/apiSkin"), IsEmpty());

    // A new controller asks again, so the refusal given above doesn't bind this one.
    show(make<ThemeController>());
    tap("继续联网");
    service->setTrouble(Trouble::Failing, "/skin/apiSkin");
    // No settling here: the failing reply might arrive meanwhile and take away the progress that
    // the next line looks for.
    hand.tap("暖阳");
    EXPECT_TRUE(skin("暖阳").progress);
    await([&] { return !skin("暖阳").progress; });
    EXPECT_TRUE(skin("暖阳").offer);
}

TEST_F(ThemeScreens, DownloadABackgroundAndOfferItAgainOnceItIsDeleted) {
    startService();
    show(make<ThemeController>());
    tap("我的");
    tap("更换背景");
    EXPECT_TRUE(isMarkerRead(NewMarker::Backgrounds));
    hand.tap(*cells().at(1));
    await([] { return ThemeSettings::background().name == "view60.jpg"; });
    EXPECT_TRUE(cells().at(1)->content().isInUse && !cells().at(0)->content().isInUse);
    hand.save("backgrounds");

    // Back to the first cell, so that the background deleted next is not the one in use.
    hand.tap(*cells().at(0));
    settle();
    tapEditButton();
    hand.tap(*cells().at(1));
    settle();
    tap("确定");
    // A downloaded background keeps its cell and turns into an offer again, while a deleted photo,
    // in the next test, loses its cell.
    EXPECT_TRUE(cells().at(1)->content().offer);
    EXPECT_THAT(QDir(ThemeUtil::customBackgroundPath()).entryList(QDir::Files), IsEmpty());
}

TEST_F(ThemeScreens, MakeAPhotoTheBackgroundAfterItsPreview) {
    ASSERT_TRUE(stand_in::cover(3, {900, 600}).save(home.path("photo.png")));
    // A text file under a picture's name: the ending looks right, so the refusal has to come from
    // the content.
    ASSERT_TRUE(QFile::copy(":/services.conf", home.path("no photo.png")));
    show(make<ThemeBackgroundController>());
    pickPhoto(home.path("no photo.png"));
    EXPECT_TRUE(hand.sees("无法使用这张图片"));
    hand.wait(3000);

    pickPhoto(home.path("photo.png"));
    hand.save("background-preview");
    // Picking a photo only opens the preview; the setting changes with 完成. A tap on the picture
    // hides that button and a second one brings it back.
    EXPECT_EQ(ThemeSettings::background().type, BackgroundType::OfSkin);
    hand.tap({160, 300});
    settle();
    EXPECT_FALSE(hand.sees("完成"));
    hand.tap({160, 300});
    settle();
    tap("完成");
    EXPECT_EQ(ThemeSettings::background().type, BackgroundType::Photo);
    ASSERT_THAT(cells(), SizeIs(2));
    EXPECT_TRUE(cells().at(1)->content().isInUse);
    hand.save("background-photo");

    tapEditButton();
    // Escape ends the editing, so the tap that follows chooses the cell instead of asking whether
    // to delete it.
    hand.key(Qt::Key_Escape);
    hand.tap(*cells().at(0));
    settle();
    EXPECT_TRUE(cells().at(0)->content().isInUse);
    tapEditButton();
    hand.tap(*cells().at(1));
    settle();
    tap("确定");
    ASSERT_THAT(cells(), SizeIs(1));
    EXPECT_FALSE(cells().at(0)->hasAnimation("size")); // it may be the cell that has shrunk away
}

} // namespace
