#include "account/AccountServices.h"
#include "account/JoinAccount.h"
#include "account/RaUser.h"
#include "effect-screens/EffectStage.h"
#include "effect-screens/cloud/TABoundEffectCell.h"
#include "effect-screens/cloud/TASharedEffectCell.h"
#include "effect-screens/cloud/TAUserLevelView.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "online/JoinOnline.h"
#include "online/OnlineServices.h"
#include "platform/core/Keychain.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/PlaceKeeper.h"
#include "stand-in/AccountPaths.h"
#include "stand-in/EffectPaths.h"
#include "stand-in/StandInService.h"
#include "support/TaggedSong.h"
#include "ui-kit/controls/RaSlider.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {

// Song 1001 has 26 effects, 1002 two, 1005 none.
class CloudScreens : public EffectStage {
protected:
    // Used both to set trouble on the list request and to count how often it was made.
    static constexpr char ListPath[] = "/public/query_by_song_id";

    // The keychain is pointed at a file in the test's own home before the account joins, so that
    // logins do not touch the real one.
    CloudScreens() {
        Keychain::useFile(stage.home.path("keychain.plist"));
        joinOnline();
        joinAccount();
        launch();
    }

    void logIn() {
        RaUser::currentActiveUser().logIn(
            service.state<stand_in::Accounts>().logIn(stand_in::Accounts::Anna));
        settle();
    }
    // A file of the library, downloaded from the service when it has an online id.
    void prepare(const QString &title, int onlineId) {
        const QString path = stage.home.path(title + ".mp3");
        writeSong(path, {title});
        const auto song = std::make_shared<MediaItem>();
        song->setItemWithId(0, LocationType::AbsolutePath, title, "林晚", {});
        song->setFilePath(path);
        // A song with id 0 gets no persistent id and so counts as purely local. The library's own
        // id is set in either case, before the player receives the song.
        if (onlineId != 0)
            song->setPersistentID(onlineId);
        song->setSongId(ListManager::sharedListManager().addNewMediaItem(song));
        player().setPlayerList(nullptr, {song});
        player().preparePlayMediaItem(song, 0);
        // A failed assertion here leaves this helper but not the test that called it, so the test
        // goes on and may fail again further down.
        ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Prepared));
        RunLoop::settle();
    }
    // Turns the cloud effects on before the screen opens, so no tap on the switch is needed to get
    // the list.
    void openFor(int onlineId) {
        manager().setCloudAudioEffect(true);
        prepare("夏夜的风", onlineId);
        open();
    }
    void flipSwitch() {
        hand.tap(*hand.find<UISwitch>());
        settle();
    }
    // A grid without sections must not be asked for the items of section 0, so it counts as no
    // cards.
    int cardCount() {
        const auto grid = hand.find<UICollectionView>();
        return grid->numberOfSections() == 0 ? 0 : grid->numberOfItems(0);
    }
    // Brings the last card to the bottom edge first, then drags 260 up past the end. It needs at
    // least one card, since the index would otherwise be -1.
    void pullForMore() {
        const auto grid = hand.find<UICollectionView>();
        grid->scrollToItem({0, cardCount() - 1}, ScrollPosition::Bottom, false);
        hand.drag(Hand::middleOf(*grid) + QPointF(0, 120), Hand::middleOf(*grid) - QPointF(0, 140));
        settle();
    }
    // Aims at a fixed spot at the right of the card, because a tap on the author's name plays the
    // effect instead.
    void like(const QString &author) {
        hand.tap(hand.find<TASharedEffectCell>(author)->convertPoint({280, 25}, nullptr));
        settle();
    }
    bool isLoading() {
        const auto overlay = hand.find<RaContentLoadView>();
        return overlay && overlay->state() == LoadState::Loading;
    }
    stand_in::CloudEffects &cloud() { return service.state<stand_in::CloudEffects>(); }

    StandInService service;
};
INSTANTIATE_TEST_SUITE_P(On, CloudScreens, PadAndPhone, idiomName);

TEST_P(CloudScreens, SharedEffectsAreListedTriedAndLiked) {
    prepare("夏夜的风", 1001);
    open();
    EXPECT_TRUE(hand.sees(Bundle::text("DisabledDescription")));
    // While the switch is off the screen must not contact the service at all.
    EXPECT_TRUE(service.calls("/public/").isEmpty());
    save("cloud-off");
    flipSwitch();
    // Song 1001 has 26 effects, so 20 is the first page alone.
    EXPECT_EQ(cardCount(), 20);
    EXPECT_TRUE(hand.sees("999+"));

    like("午后的猫");
    EXPECT_TRUE(hand.sees("请先登录"));
    hand.wait(3000);
    logIn();
    tap("午后的猫");
    ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Playing));
    EXPECT_EQ(TAEqualizerModel::inForce(),
              hand.find<TASharedEffectCell>("午后的猫")->effectItem().audioEffect);
    EXPECT_TRUE(hand.find<TASharedEffectCell>("午后的猫")->chosen() && hand.sees("已匹配音效"));
    // A second tap on the same card must not bind the effect twice: the account's list still holds
    // exactly one id.
    tap("午后的猫");
    EXPECT_EQ(cloud().bound[stand_in::Accounts::Anna], QStringList{"effect-1001-1"});
    save("cloud");
    player().pause();

    like("午后的猫");
    EXPECT_TRUE(hand.sees("751"));
    save("cloud-liked");
    // The service counts one like per account, so the number stays at 751 and the user is told
    // why.
    like("午后的猫");
    EXPECT_TRUE(hand.sees("你已经赞过了") && hand.sees("751"));
    hand.wait(3000);

    // Switching off empties the list and brings back the default sound, but the binding is kept,
    // so the card is marked again after switching on.
    flipSwitch();
    EXPECT_EQ(cardCount(), 0);
    EXPECT_EQ(TAEqualizerModel::inForce(), TAEqualizerModel::defaultEqualizerModel());
    flipSwitch();
    EXPECT_TRUE(hand.find<TASharedEffectCell>("午后的猫")->chosen());
}

TEST_P(CloudScreens, MorePagesComeAfterAFailureAndForTheNextSong) {
    // Gives song 1002 one effect more than a page holds, so that its second page brings a single
    // card.
    cloud().ofSong["1002"] = cloud().ofSong["1001"].mid(0, 21);
    openFor(1001);
    service.setTrouble(Trouble::Failing, ListPath);
    pullForMore();
    EXPECT_EQ(cardCount(), 20);
    service.setTrouble(Trouble::None, ListPath);
    hand.wait(2000);
    pullForMore();
    EXPECT_EQ(cardCount(), 26);
    // With 26 of 26 cards loaded, a further pull must not cause another request.
    const auto asked = service.calls(ListPath).size();
    pullForMore();
    EXPECT_EQ(service.calls(ListPath).size(), asked);
    save("cloud-end");

    // Paging starts again for the new song: 20 cards, then 21, and none left over from the 26
    // before.
    prepare("另一首", 1002);
    settle();
    EXPECT_EQ(cardCount(), 20);
    pullForMore();
    EXPECT_EQ(cardCount(), 21);
}

TEST_P(CloudScreens, ALateAnswerIsNotTakenForTheNextSongs) {
    openFor(1005);
    EXPECT_TRUE(hand.sees(Bundle::text("NoSharedEffect")));
    save("cloud-empty");
    service.setTrouble(Trouble::Slow, ListPath);
    prepare("很多人调过的歌", 1001);
    hand.wait(400);
    EXPECT_TRUE(isLoading());
    save("cloud-loading");
    // Changes the song while the answer for 1001 is still on its way. Two cards belong to 1002; a
    // late answer taken by mistake would show a page of 20.
    prepare("另一首", 1002);
    service.setTrouble(Trouble::None, ListPath);
    settle();
    EXPECT_EQ(cardCount(), 2);

    service.setTrouble(Trouble::ErrorPage, ListPath);
    prepare("第三首", 1003);
    settle();
    // An error page has to end the loading state as well as show the failure text.
    EXPECT_TRUE(hand.sees("加载失败") && !isLoading());
}

TEST_P(CloudScreens, TheListWaitsForANetworkThatMayBeUsed) {
    applyNetworkRules();
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    openFor(1002);
    // The mobile network is not used until the user agrees; the request goes out after the tap on
    // 继续联网.
    EXPECT_TRUE(service.calls("/public/").isEmpty());
    tap("继续联网");
    EXPECT_EQ(cardCount(), 2);

    Reachability::pretend(NetworkStatus::NotReachable);
    settle();
    prepare("另一首", 1003);
    settle();
    EXPECT_TRUE(hand.sees(Bundle::text("DisabledDescription")));
    // Nobody taps here: the return of the network alone must fetch the list for the song prepared
    // while offline.
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    settle();
    EXPECT_EQ(cardCount(), 3);
}

TEST_P(CloudScreens, AnEffectIsSharedPlayedAgainAndRemoved) {
    logIn();
    manager().setCloudAudioEffect(true);
    prepare("一首名字非常非常长的歌曲", 1002);
    open();
    tap("低音炮");
    ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Playing));
    // This song has no online id, so saving its effect later covers a purely local file.
    prepare("晨光", 0);
    tap("控制面板");
    tap("保存音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NoChangeToEq")));
    presets().setCurrentEqualizerName("ROCK");
    // A refused save must not be remembered as done, or the repeated save below would report that
    // nothing had changed.
    service.setTrouble(Trouble::Refusing, "/ae/create");
    tap("保存音效");
    EXPECT_TRUE(hand.sees(Bundle::text("EffectNotShared")));
    service.setTrouble(Trouble::None, "/ae/create");
    tap("保存音效");
    EXPECT_TRUE(hand.sees("音效已保存"));
    hand.wait(3000);
    // The sound now equals what was saved, so saving once more is turned down.
    tap("保存音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NoChangeToEq")));
    hand.wait(3000);
    tap("云音效");
    EXPECT_TRUE(hand.find<TASharedEffectCell>("安娜"));

    tap("我的音效");
    EXPECT_TRUE(hand.sees("作者：我") && !hand.sees("作者：低音炮"));
    tap("晨光");
    ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Playing));
    settle();
    EXPECT_EQ(presets().currentEqualizerValues(), presets().equalizerValuesArrayByName("ROCK"));
    EXPECT_TRUE(hand.find<TABoundEffectCell>("晨光")->playing());
    save("mine");
    PlaceKeeper(player()).store();
    // Drops the instance in memory, so that the list read next comes from what PlaceKeeper stored.
    LastPlaybackLocation::releasesharedInstance();
    const auto last = lastPlayedList();
    ASSERT_TRUE(last.song);
    EXPECT_EQ(last.song->title(), "晨光");
    EXPECT_EQ(last.songs.size(), 1);
    tap("晨光");
    ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Paused));
    settle();
    EXPECT_FALSE(hand.find<TABoundEffectCell>("晨光")->playing());

    tapButton(UIImage::named("item_delete"));
    tap("删除音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NoSelection")));
    hand.wait(3000);
    tap("全选");
    EXPECT_TRUE(hand.sees("全不选"));
    // Everything was ticked, so this tap takes one song out of the selection and the deletion
    // spares it.
    tap("一首名字非常非常长的歌曲-林晚");
    save("mine-edit");
    tap("删除音效");
    EXPECT_TRUE(!hand.sees("删除音效") && !hand.sees("晨光") && hand.sees("一首名字非常非常长的歌曲"));
    ASSERT_EQ(manager().allBoundSongInfo().size(), 1);
    // A song known by its online id appears here under the negated id: 1002 becomes -1002.
    EXPECT_EQ(manager().allBoundSongInfo()[0].song.localSongId, -1002);
    tapButton(UIImage::named("item_delete"));
    tap("完成");
    EXPECT_TRUE(hand.sees("我的音效") && hand.sees("一首名字非常非常长的歌曲"));
}

TEST_P(CloudScreens, ASavedEffectSoundsOnceTheSwitchIsOnAndUntilItIsReset) {
    prepare("晨光", 0);
    open();
    tap("控制面板");
    presets().setCurrentEqualizerName("ROCK");
    tap("保存音效");
    save("saved-while-off");
    EXPECT_TRUE(hand.sees(Bundle::text("EffectWaitsForSwitch")));
    tap("取消");
    tap("我的音效");
    tap("晨光");
    ASSERT_TRUE(awaitStatus(hand, PlaybackStatus::Playing));
    settle();
    EXPECT_FALSE(hand.find<TABoundEffectCell>("晨光")->chosen());
    EXPECT_TRUE(hand.sees(Bundle::text("MyLibraryIsOff")));

    // The second save accepts the offer to turn the switch on, where the first one was cancelled.
    tap("控制面板");
    tap("保存音效");
    tap("打开");
    // Changes the general sound once the song has its own effect, so the two resets below can be
    // told apart.
    presets().setCurrentEqualizerName("POP");
    tap("云音效");
    EXPECT_TRUE(hand.find<UISwitch>()->on());
    tap("我的音效");
    EXPECT_TRUE(hand.find<TABoundEffectCell>("晨光")->playing());

    tap("控制面板");
    // The first reset takes off the song's effect and uncovers POP; the second one, further down,
    // resets POP itself to NORMAL.
    tap("重置音效");
    EXPECT_TRUE(hand.sees(Bundle::text("SongsEffectTakenOff")) && hand.sees(Bundle::text("POP")));
    save("song-reset");
    tap("我的音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NoBoundEffects")));
    tap("控制面板");
    tap("重置音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NORMAL")));
}

TEST_P(CloudScreens, TheBannerShowsTheWayToTheNextLevel) {
    logIn();
    open();
    tap("我的音效");
    hand.wait(1000);
    for (const char *text : {"安娜", "音效学徒", "300积分", "距下一级还差150积分"})
        EXPECT_TRUE(hand.sees(text)) << text;
    EXPECT_DOUBLE_EQ(hand.find<RaSlider>()->progress1Value(), 0.25);
    save("mine-banner");
    // The largest possible score must end in the top level with 0 points to go, not in a negative
    // or overflowing remainder.
    hand.find<TAUserLevelView>()->updateViewsWithCurrentExpPoints(INT_MAX);
    EXPECT_TRUE(hand.sees("音效大师") && hand.sees("距下一级还差0积分"));

    tap("安娜");
    // Formats numbers by the current locale, so the comparison does not depend on where the test
    // runs.
    const auto number = [](int value) { return QLocale().toString(value); };
    EXPECT_TRUE(hand.sees("升级指南") && hand.sees(number(100) + u'-' + number(299)) &&
                hand.sees(u'+' + number(10)));
    save("levels");
}

} // namespace
