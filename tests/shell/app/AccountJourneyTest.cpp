/*
 * Plays through the life of an account in the whole application: a favourite kept on the device,
 * signing up, syncing, restarting, and losing the log-in. The steps build on each other, since
 * favourites and the keychain file outlast a quit and the next launch reads them again. Taps that
 * may send requests go through a helper that waits for the queue to empty, so that the checks
 * after them see the service's answers. Favourites belong to whoever is logged in, with a separate
 * set for the device when nobody is.
 */
#include "account/RaUser.h"
#include "account/favourites/SongsCollector.h"
#include "account/screens/AccountForm.h"
#include "library-screens/rows/SongContentView.h"
#include "platform/core/Bundle.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "screen-framework/PlayerViews.h"
#include "shell/app/AppFixture.h"
#include "shell/frames/UserAvatarView.h"
#include "stand-in/AccountPaths.h"
#include "stand-in/StandInService.h"
#include "themes/ThemeManage.h"

namespace {

// The account as a user meets it in the whole application.
class AccountJourney : public AppFixture {
protected:
    // The log-in is kept in a file in the test's own home, so it survives quit and relaunch within
    // a test and stays apart from the user's real keychain.
    AccountJourney() { Keychain::useFile(home.path("keychain.plist")); }

    void awaitAnswers() {
        // The queue is looked at after the loop has settled, because settling may itself send
        // requests. The second settle lets the screens show what the last answer brought.
        EXPECT_TRUE(until([] { return RunLoop::settle() && HttpQueue::shared().requests().isEmpty(); }));
        settle();
    }
    void tap(const QString &text) {
        hand->tap(text);
        awaitAnswers();
    }
    void tapAvatar() {
        hand->tap(*hand->find<UserAvatarView>());
        settle();
    }
    // Fills the entries that share a parent with the button, in the order of the subviews, then
    // presses it. There must be at least as many texts as entries, since each entry takes the
    // first one left. The text goes both into the field and into the element behind it.
    void sendForm(const char *buttonKey, const QStringList &texts) {
        const auto button = hand->find<RequestButton>(Bundle::text(buttonKey));
        ASSERT_TRUE(button);
        auto left = texts;
        for (const auto &view : button->superview()->subviews())
            if (const auto entry = std::dynamic_pointer_cast<RaEntryView>(view))
                entry->textField().setText(entry->element().textValue = left.takeFirst());
        hand->tap(*button);
        awaitAnswers();
    }
    // Looks for the button in the player bar whose selected image has the same pixels as the
    // theme's heart, so it also works while the heart isn't selected. On failure it returns an
    // empty button, which lets callers go on without a null check.
    std::shared_ptr<UIButton> heart() {
        const QImage heart = currentTheme()->playBarPanel().inloveImage().pixels();
        for (const auto &button : hand->findAll<UIButton>())
            if (button->isDescendantOf(*hand->find<PlayerBar>()) &&
                button->image(ControlState::Selected).pixels() == heart)
                return button;
        ADD_FAILURE() << "The bar has no heart";
        return make<UIButton>({});
    }
    void tapHeart() { hand->tap(*heart()); }
    static int favourites() { return SongsCollector::sharedSongsCollector().itemCount(); }
};

TEST_F(AccountJourney, FromAHeartWithoutAServiceToAnAccountThatTheServiceEnds) {
    launchAndReadSongs();
    play(1);
    tapHeart();
    EXPECT_EQ(favourites(), 1);
    quit();
    launchAndReadSongs();
    tap(Bundle::text("Favorite Songs"));
    EXPECT_EQ(favourites(), 1);
    hand->save("app-favourites");
    EXPECT_TRUE(hand->sees("1首歌曲")) << qPrintable(hand->texts().join(u' '));
    quit();

    StandInService service;
    launchAndReadSongs();
    tapAvatar();
    hand->save("app-login");
    tap(Bundle::text("Register"));
    sendForm("Register", {"cleo@example.org", "abcd", "abcd"});
    hand->save("app-signed-up");
    tap("立即同步");
    sendForm("Sure", {"小可"});
    EXPECT_TRUE(hand->sees("小可"));
    EXPECT_EQ(favourites(), 1);
    play(2);
    tapHeart();
    // Collected right before the quit, so the service must have received it by the time the
    // application is gone. The service lists 1001 alone, although two songs from the device are
    // favourites as well.
    SongsCollector::shared().collectSongWithSongId(1001);
    quit();
    EXPECT_EQ(service.state<stand_in::Accounts>().users.last().favourites, QList<int>{1001});

    service.use();
    launchAndReadSongs();
    awaitAnswers();
    EXPECT_TRUE(hand->sees("小可"));
    // The three are the song liked before signing up and brought along by the sync, the one liked
    // after it, and the online song 1001.
    EXPECT_EQ(favourites(), 3);
    tap(Bundle::text("My"));
    tap(Bundle::text("Favorite Songs"));
    EXPECT_TRUE(hand->sees("3首歌曲"));

    tapAvatar();
    hand->save("app-profile");
    // The service forgets its tokens while the application still believes it is logged in. The
    // next request, here the change of gender, is what makes it notice and log out.
    service.state<stand_in::Accounts>().tokens.clear();
    tap(Bundle::text("Gender"));
    tap(Bundle::text("Male"));
    hand->save("app-logged-out");
    EXPECT_TRUE(hand->sees("未登录"));
    EXPECT_FALSE(hand->sees(Bundle::text("Gender")));
    EXPECT_EQ(favourites(), 1); // the device's own
    EXPECT_TRUE(hand->sees("1首歌曲"));
}

TEST_F(AccountJourney, EachHeartOnTheScreenIsThatOfWhoIsLoggedIn) {
    StandInService service;
    launchAndReadSongs();
    tap(Bundle::text("My"));
    play(1);
    tapHeart();
    settle();
    // Pairs the heart in the row of song B with the one in the player bar, which must agree after
    // each change of account.
    const auto hearts = [&] {
        return std::pair(hand->find<SongContentView>("B")->collected(), heart()->selected());
    };
    EXPECT_EQ(hearts(), std::pair(true, true));

    tapAvatar();
    sendForm("Login", {"ben@example.org", "secret-ben"});
    // Declines the sync, so the device's favourite isn't added to this account and both hearts go
    // out. Logging out brings the device's own set back, and both light up again.
    tap("不同步");
    EXPECT_TRUE(hand->sees("小本"));
    EXPECT_EQ(hearts(), std::pair(false, false));
    RaUser::logoutCurrentUser();
    settle();
    EXPECT_EQ(hearts(), std::pair(true, true));
}

} // namespace
