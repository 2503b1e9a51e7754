/*
 * Changes a logged-in user's profile and shows his collected lists, comparing the screens with
 * what the service then holds. The profile tests start with the settings open over a fresh login.
 * They take the number of calls beforehand, since logging in has already made some, and so can
 * tell a change that was sent from one that was held back. The tests of the collected lists begin
 * without a user and follow the list through logging in, collecting and logging out.
 */
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "account/screens/AccountStage.h"
#include "account/screens/SquareCropController.h"
#include "account/screens/UserSettingController.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "stand-in/Catalogue.h"
#include "ui-kit/scrolling/ContentLoadState.h"

#include <QTimeZone>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class ProfileScreens : public AccountStage {
protected:
    void SetUp() override {
        logIn();
        open(sharedScreens().userSetting());
    }
    void tapCover() {
        // Near the corner of the view, in window coordinates, as the hand expects them.
        hand.tap(hand.find<UserPhotosView>()->convertPoint({20, 20}, nullptr));
        settle();
    }
    void tapAvatar() {
        hand.tap(*hand.find<AvatarView>());
        settle();
    }
    // 'r', 'g' or 'b' at the left and at the right edge of what the service got.
    QString edgesOfUpload(const char *kind) {
        const auto pixels = QImage::fromData(anna().pictures[kind], "JPEG");
        QString edges;
        // A few pixels in from either edge, at half height. JPEG does not keep colours exact, so
        // each channel is only compared with the middle of its range.
        for (const int x : {3, pixels.width() - 4}) {
            const QColor color = pixels.pixelColor(x, pixels.height() / 2);
            edges += color.red() > 128 ? 'r' : color.green() > 128 ? 'g' : 'b';
        }
        return edges;
    }
};

TEST_F(ProfileScreens, NicknameAndSexAreSentOnlyWhenTheyChange) {
    hand.save("profile");
    const auto before = accountCalls();
    tap("NickName");
    hand.save("profile-nickname");
    // The name is still the old one, so Done sends nothing.
    tap("Done");
    for (const char *wrong : {"", "  ", "a@b"}) {
        fillIn({wrong});
        tap("Done");
        EXPECT_EQ(takeToast(), Bundle::text("username input rule")) << wrong;
    }
    EXPECT_EQ(accountCalls(), before);

    fillIn({"小本"});
    tap("Done");
    EXPECT_EQ(takeToast(), "用户昵称已存在");
    // The refused name is taken back and the entry shows the current one again.
    EXPECT_EQ(entries().front()->textField().text(), "安娜");
    fillIn({"安安"});
    hand.key(Qt::Key_Return);
    awaitAnswers();
    EXPECT_EQ(takeToast(), Bundle::text("Modify Success"));
    EXPECT_THAT(entries(), IsEmpty());
    EXPECT_TRUE(hand.sees("安安"));

    tap("Gender");
    hand.save("profile-sex");
    tap("Female");
    // The two calls are the taken nickname and the accepted one. Choosing the sex that is already
    // set adds none.
    EXPECT_EQ(accountCalls(), before + 2);
    tap("Male");
    EXPECT_EQ(anna().profile["sex"], 1);
    EXPECT_TRUE(sees("Male") && !sees("Female"));
}

TEST_F(ProfileScreens, ThePasswordIsCheckedInOrderAndCanBeSentAgainAfterAFailure) {
    tap("password modify");
    const auto before = accountCalls();
    // The order shows in the rows: a missing repetition counts against the password rule, and in
    // the fourth row the mismatch is told before the new password is found equal to the old.
    const std::pair<QStringList, const char *> cases[] = {
        {{"", "", ""}, "old password error"},
        {{"secret-anna", "abc", "abc"}, "password input rule"},
        {{"secret-anna", "abcd", ""}, "password input rule"},
        {{"secret-anna", "secret-anna", "other"}, "password not match"},
        {{"secret-anna", "secret-anna", "secret-anna"}, "password can not equal to old one"},
    };
    for (const auto &[typed, complaint] : cases) {
        fillIn(typed);
        tap("Done");
        EXPECT_EQ(takeToast(), Bundle::text(complaint));
    }
    hand.save("profile-password");
    // Only the old password is typed here; the loop goes on from its entry by keyboard.
    fillIn({"secret-anna"});
    // The first round just presses Return to reach the second entry. The next two type the new
    // password and its repetition, and the third Return sends the form.
    for (const char *typed : {"", "newer", "newer"}) {
        if (*typed) {
            // The entries still hold the last row's text, so it is selected first and typed over.
            hand.key(Qt::Key_A, {}, Qt::ControlModifier);
            hand.key(0, typed);
        }
        Reachability::pretend(NetworkStatus::NotReachable);
        hand.key(Qt::Key_Return);
    }
    settle();
    EXPECT_EQ(takeToast(), Bundle::text("Modify failed"));
    EXPECT_EQ(accountCalls(), before);

    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    // The form has kept its input after the failure, so Done alone is enough.
    tap("Done");
    EXPECT_EQ(anna().password, "newer");
    EXPECT_THAT(entries(), IsEmpty());
}

TEST_F(ProfileScreens, TheBirthdayIsShownAsItWasPicked) {
    EXPECT_TRUE(sees("Not Set"));
    const auto before = accountCalls();
    tap("Birthday");
    // Confirming the picker without having moved it sends nothing.
    tap("Sure");
    EXPECT_EQ(accountCalls(), before);

    tap("Birthday");
    // Midnight in UTC, so the service gets 762480000 seconds. Shown in a zone west of it, the same
    // moment would read as the last day of February.
    const QDateTime day({1994, 3, 1}, {0, 0}, QTimeZone::utc());
    hand.find<UIDatePicker>()->setDate(day);
    hand.save("profile-birthday");
    tap("Sure");
    EXPECT_EQ(anna().profile["birthday"], day.toSecsSinceEpoch());
    EXPECT_FALSE(sees("my info"));
    // Saving has closed the profile, so it is opened anew to see what it shows.
    open(sharedScreens().userSetting());
    EXPECT_TRUE(hand.sees("1994-03-01"));
}

TEST_F(ProfileScreens, TheSquareThatIsCutIsWhatTheServiceGets) {
    tapAvatar();
    choosePhoto(photo());
    auto crop = hand.find<SquareCropView>();
    ASSERT_TRUE(crop);
    // The square stops at the photo's left edge and covers pixels 0 to 300, which are all red.
    hand.drag(Hand::middleOf(*crop), Hand::middleOf(*crop) - QPointF(400, 30)); // beyond the photo's edge
    tap("Done");
    EXPECT_EQ(edgesOfUpload("avatar"), "rr");
    EXPECT_EQ(takeToast(), Bundle::text("Modify Success"));

    open(sharedScreens().userSetting());
    tapCover();
    choosePhoto(photo());
    // The former view belonged to the screen that was closed, so it has to be found again.
    crop = hand.find<SquareCropView>();
    const QPointF corner = crop->convertPoint(crop->squareFrame().topLeft(), nullptr);
    // Moving the corner in by 90 takes the square from 300 pixels to 210, now reaching from 390 to
    // 600.
    hand.drag(corner, corner + QPointF(40, 40)); // 90 pixels
    const QPointF middle = crop->convertPoint(crop->squareFrame().center(), nullptr);
    // Another 40 points, again 90 pixels, move it to 480 to 690: green at its left edge, blue at
    // its right.
    hand.drag(middle, middle + QPointF(40, 0));
    hand.save("crop");
    tap("Done");
    EXPECT_EQ(QImage::fromData(anna().pictures["cover"]).size(), QSize(210, 210));
    EXPECT_EQ(edgesOfUpload("cover"), "gb");
    EXPECT_FALSE(user().cover_url.display().isEmpty());
}

TEST_F(ProfileScreens, APictureThatIsNoneOrIsNotTakenLeavesNoFile) {
    tapAvatar();
    // The keychain's file is no picture, so no crop is offered.
    choosePhoto(files.filePath("keychain.plist"));
    EXPECT_EQ(takeToast(), Bundle::text("Picture Unreadable"));

    tapAvatar();
    choosePhoto(photo());
    // A tap outside the popover calls the crop off.
    hand.tap({1000, 740});
    awaitAnswers();
    EXPECT_FALSE(hand.find<SquareCropView>() || QFile::exists(pathOf(ProfilePicture::Avatar)));

    service.setTrouble(Trouble::Refusing, "/raus/user/alter_image/");
    tapAvatar();
    choosePhoto(photo());
    tap("Done");
    EXPECT_EQ(takeToast(), Bundle::text("Modify failed"));
    // A refused upload must clear away the picture kept for it, just as calling off does, and the
    // profile stays open for another try.
    EXPECT_FALSE(QFile::exists(pathOf(ProfilePicture::Avatar)));
    EXPECT_TRUE(sees("my info"));
}

TEST_F(ProfileScreens, LoggingOutAsksFirstAndClosesTheProfile) {
    tap("User Logout");
    tap("Cancel");
    EXPECT_TRUE(user().isLoggedIn());
    // Collected between the two questions, so that logging out has a fresh change to deliver
    // before the session ends.
    SongsCollector::shared().collectSongWithSongId(1001);
    tap("User Logout");
    tap("Quit YES");
    EXPECT_FALSE(user().isLoggedIn() || sees("my info"));
    EXPECT_THAT(anna().favourites, ElementsAre(1001)); // of the last seconds too
}

using ProfileScreensOfPhone = AccountStageOfPhone;

TEST_F(ProfileScreensOfPhone, WhenTheServiceEndsTheSessionAllProfileScreensClose) {
    // Set before logging in, since the user's profile comes from the service. Whoever came through
    // another network has no password to modify here.
    anna().profile["via"] = "qq";
    logIn();
    push(sharedScreens().userSetting());
    hand.save("phone-profile");
    EXPECT_FALSE(sees("password modify"));
    tap("Gender");
    // The session ends at the service while the choice of sex is open. The next request is
    // refused, which logs the user out and takes both screens off the stack, leaving the root.
    accounts().tokens.clear();
    tap("Male");
    EXPECT_FALSE(user().isLoggedIn());
    EXPECT_THAT(stack()->viewControllers(), SizeIs(1));
}

class CollectedLists : public AccountStage {
protected:
    // The view for loading and its failures is gone once there are rows to show, so its absence
    // counts as loaded.
    LoadState state() {
        return hand.find<RaContentLoadView>() ? hand.find<RaContentLoadView>()->state() : LoadState::Loaded;
    }
    int rows() { return screen->numberOfRows(*screen->tableView(), 0); }
    void showScreen() {
        // The cast is unchecked: the registered screen has to be a list controller.
        screen = std::static_pointer_cast<NBaseListController>(sharedScreens().collectedLists());
        show(screen);
        awaitAnswers();
    }
    void collectAtService(int count) {
        for (const auto &list : stand_in::lists())
            if (anna().lists.size() < count)
                anna().lists.append(QVariantMap{{"type", 0}, {"id", list.id}});
        // Fails if the catalogue has fewer lists than asked for, rather than letting a test go on
        // with too few.
        ASSERT_EQ(anna().lists.size(), count);
    }

    std::shared_ptr<NBaseListController> screen;
};

TEST_F(CollectedLists, FollowTheUserAndHisCollection) {
    OnlineListPtr openedList;
    // Keeps the list that would be opened and gives back no screen, so the collection stays in
    // front.
    sharedScreens().onlineSongs = [&](const OnlineListPtr &list) {
        openedList = list;
        return nullptr;
    };
    collectAtService(1);
    showScreen();
    EXPECT_TRUE(sees("Collect After Synchronize"));
    tap("login immediately");
    EXPECT_THAT(askedOfThePad, ElementsAre("log-in"));

    logIn();
    // The screen was not shown again after logging in; it has loaded the list by itself.
    hand.tap(stand_in::lists().front().title);
    ASSERT_TRUE(openedList);
    EXPECT_EQ(openedList->list_id, stand_in::lists().front().id);
    ListCollector::defaultCollector().uncollectSongsCollection(*openedList);
    // The row goes at once, without waiting for the service.
    EXPECT_TRUE(hand.sees("点击红心，把喜欢的歌单收藏于此"));
    EXPECT_EQ(rows(), 0);
    ListCollector::defaultCollector().collectSongsCollection(*openedList);
    awaitAnswers();
    EXPECT_TRUE(hand.sees("共1个歌单"));

    RaUser::logoutCurrentUser();
    EXPECT_EQ(state(), LoadState::NeedLogin);
    EXPECT_EQ(rows(), 0);
    ServiceConfiguration::setValue("all.host", "");
    showScreen();
    // A missing service is told before the missing user, though both apply here.
    EXPECT_EQ(state(), LoadState::NoService);
}

TEST_F(CollectedLists, AFailedLoadCanBeTriedAgainAndShowsThemAll) {
    collectAtService(12);
    logIn();
    service.setTrouble(Trouble::Failing, "/orvan.php");
    showScreen();
    ASSERT_EQ(state(), LoadState::NetworkDisabled);
    service.setTrouble(Trouble::None, "/orvan.php");
    // The tip is also the button for another try.
    hand.tap(hand.find<RaContentLoadView>()->tipLabel());
    awaitAnswers();
    EXPECT_EQ(rows(), 12);
    hand.save("collected-lists");

    hand.drag({600, 650}, {600, 100});
    awaitAnswers();
    EXPECT_TRUE(hand.sees("共12个歌单"));
    // One call failed and one brought all twelve rows; scrolling to the end asks for no further
    // page.
    EXPECT_EQ(service.calls("/orvan.php").size(), 2);
}

} // namespace
