/*
 * Drives the settings screens by finger and compares what their rows show with what lands in the
 * settings file, the cache folders and the upload folder. A test puts a controller on the stage,
 * finds rows by the key of their title, taps or drags them, and reads the outcome from the screen
 * and from disk or network. Two subclasses of the real screens answer what would otherwise depend
 * on the machine: whether notifications are off, and the local address. Such answers have to be
 * set before the screen is shown.
 */
#include "downloads/DownloadQueue.h"
#include "foundation/FoundationServices.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/settings/RaSetting.h"
#include "library/lists/ListManager.h"
#include "lyrics/LyricUtils.h"
#include "pictures/PictureNotices.h"
#include "pictures/PictureUtil.h"
#include "platform/core/PropertyList.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/controls/UISwitch.h"
#include "playback/cache/StreamMediaCacheManager.h"
#include "shell/settings/IndividualController.h"
#include "shell/settings/SettingsStage.h"
#include "shell/settings/WifiUploadController.h"

#include <QTcpServer>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class SettingsScreens : public SettingsStage {
protected:
    class OnADesktop : public IndividualController {
    public:
        bool showsNotices = true;
        bool isOffNotifications() const override { return !showsNotices; }
    };
    class UploadOnThisMachine : public WifiUploadController {
    public:
        using WifiUploadController::WifiUploadController;
        // The loopback address lets requests made by the test itself reach the server. An empty
        // one stands for having no Wi-Fi.
        QString address = "127.0.0.1";
        QString localWiFiIPAddress() const override { return address; }
    };

    // The base is constructed first, so language and network are already set when the lists'
    // database is prepared.
    SettingsScreens() { ListManager::sharedListManager().ensureDBExecutable(); }

    // The height of the table's content is added to that of the window, so rows further down can
    // be tapped without scrolling.
    void show(const ScreenPtr &screen) { // all its rows at once
        SettingsStage::show(screen);
        const double rows = hand.find<UITableView>()->contentSize().height();
        window->setFrame({{}, window->frame().size() + QSizeF(0, rows)});
        settle();
    }

    std::shared_ptr<UITableViewCell> row(const char *titleKey) {
        return hand.find<UITableViewCell>(Bundle::text(titleKey));
    }
    // Casting to a reference throws when the row has some other accessory, which ends the test
    // there instead of going on with a null switch.
    UISwitch &switchOf(const char *titleKey) {
        return dynamic_cast<UISwitch &>(*row(titleKey)->accessoryView());
    }
    // Lets pending work finish and then reads the file afresh, whereas stored() asks the shared
    // dictionary object. A missing key gives an invalid QVariant.
    static QVariant onTheDisk(const char *key) {
        RunLoop::settle();
        return PropertyList::readDictionary(sharedSettingsDictionary()->path()).value(key);
    }
    // Makes a file of the wanted length without writing any content. A failed ASSERT leaves just
    // this helper, so its caller goes on.
    static void fill(const QString &path, int bytes) {
        QFile file(path);
        ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && file.open(QIODevice::WriteOnly) &&
                    file.resize(bytes));
    }
};

TEST_F(SettingsScreens, EachChoiceIsTickedStoredAndNamedInItsRow) {
    show(make<OnADesktop>());
    EXPECT_TRUE(isMarkerRead(NewMarker::Settings));
    hand.save("settings");
    // The fields are the row that opens the page, the option ticked at first, the option to tap,
    // and the key and value then expected on disk. A quality is stored as one less than the number
    // in its option: "Online Music Quality 3" gives 2, "AutoDown Quality 5" gives 4.
    const struct {
        const char *page, *first, *option, *key;
        QVariant value;
    } choices[] = {
        {"Online Music Quality", "Online Music Quality 1", "Online Music Quality 3", "AuditionQuality", 2},
        {"AutoDown Quality", "AutoDown Quality 3", "AutoDown Quality 5", "AutoDownQuality", 4},
        {"Auto Download Lyric", "Download On", "Download Off", "AutoDownloadLyric", "Off"},
        {"Auto Download Picture", "Download On", "Download WiFi", "AutoDownloadPicture", "WiFi"},
        {"Download Song", "Download WiFi", "Download On", "DownloadSong", "On"},
        {"Network Change Hint", "Net Change Hint On", "Net Change Hint Off", "NetChangeHint", "Off"},
    };
    for (const auto &choice : choices) {
        SCOPED_TRACE(choice.page);
        tap(choice.page);
        EXPECT_EQ(row(choice.first)->accessoryType(), UITableViewCell::Checkmark);
        tap(choice.option);
        // Checking the old option too proves that the tick has moved and that there aren't two.
        EXPECT_EQ(row(choice.first)->accessoryType(), UITableViewCell::NoAccessory);
        EXPECT_EQ(row(choice.option)->accessoryType(), UITableViewCell::Checkmark);
        EXPECT_EQ(onTheDisk(choice.key), choice.value);
        hand.save(QString("settings-") + choice.key);
        goBack();
        EXPECT_EQ(row(choice.page)->detailTextLabel().text(), Bundle::text(choice.option));
    }
    EXPECT_EQ(RaSetting::currentSettings().auditionQualityInCell(), 4);
}

TEST_F(SettingsScreens, EachSwitchIsStoredAlsoWhenItIsDragged) {
    std::vector<bool> lit;
    foundationServices().keepScreenLit = [&](bool on) { lit.push_back(on); };
    show(make<OnADesktop>());
    // Starts from whatever state the switch is in. The tap turns it over and the drag turns it
    // back, so the setting ends as it began and both gestures are tried.
    const auto flipsBothWays = [&](const char *title, const char *key) {
        SCOPED_TRACE(title);
        const bool wasOn = switchOf(title).on();
        EXPECT_EQ(stored(key), wasOn ? "On" : "Off");
        hand.tap(switchOf(title));
        EXPECT_EQ(onTheDisk(key), wasOn ? "Off" : "On");
        // The switch comes to rest before its middle is measured for the drag.
        settle();
        const auto middle = Hand::middleOf(switchOf(title));
        // A switch that was on is off after the tap, so it is dragged to the right; one that was
        // off is dragged to the left.
        hand.drag(middle, middle + QPointF(wasOn ? 38 : -80, 0));
        EXPECT_EQ(onTheDisk(key), wasOn ? "On" : "Off");
    };
    flipsBothWays("Listen and Save", "ListenAndSave");
    flipsBothWays("Show Screen Lyric", "SettingShowScreenLyricWhenAppInBackground");
    flipsBothWays("Show Change Audio Tip", "SettingShowChangeAudioTipWhenAppInBackground");
    flipsBothWays("Show Locked Screen Lyric", "SettingShowLockedScreenLyric");
    flipsBothWays("Lyric Light Always On", "LyricLightAlwaysOn");
    flipsBothWays("Remeber Recent Played Progress", "RemeberRecentPlayedSong");
    // Six switches have gone both ways by now, yet exactly one call is expected, and it asks for
    // the screen not to be kept lit.
    EXPECT_THAT(lit, ElementsAre(false));
    tap("Show Headset Usage Tip");
    hand.save("settings-headset");
    flipsBothWays("Headset Switch Song Tip", "KSettingHeadsetSwitchSongTip");
}

TEST_F(SettingsScreens, TheBackgroundLyricNeedsADesktopThatShowsNotices) {
    // The setting is on beforehand, so the test shows that the missing notices overrule it: the
    // switch appears off, a tap brings the hint instead of turning it on, and the stored value
    // ends as "Off".
    changeSetting("SettingShowScreenLyricWhenAppInBackground", "On");
    const auto screen = make<OnADesktop>();
    screen->showsNotices = false;
    show(screen);
    EXPECT_FALSE(switchOf("Show Screen Lyric").on());
    hand.tap(switchOf("Show Screen Lyric"));
    settle();
    EXPECT_TRUE(sees("Noti Setting Tips"));
    EXPECT_FALSE(switchOf("Show Screen Lyric").on());
    EXPECT_EQ(stored("SettingShowScreenLyricWhenAppInBackground"), "Off");
}

TEST_F(SettingsScreens, EmbeddedPicturesAreAppliedAndTheSkinsOpen) {
    int applied = 0;
    // The observation lasts as long as this variable, so it has to be kept although nothing reads
    // it.
    const auto watching = Notices::ApplyAllEmbededPictures.observe([&] { ++applied; });
    show(make<OnADesktop>());
    tap("Display Embeded Pictures");
    // Cancelling must not apply anything. The count of 1 further down covers both rounds, so a
    // notice sent here would make it 2.
    tap("Cancel");
    tap("Display Embeded Pictures");
    tap("All Songs Off");
    EXPECT_EQ(applied, 1);
    EXPECT_FALSE(sees("Applying"));
    tap("sidebarmenu skin");
    EXPECT_TRUE(sees("Theme Set Background"));
}

TEST_F(SettingsScreens, EachCacheIsMeasuredAndCleanedByItself) {
    // One file for each cache, put where that cache keeps its own, so that cleaning one can be
    // told from cleaning its neighbours.
    const std::pair<const char *, QString> caches[] = {
        {"Lyric Usage", LyricUtils::lyricDirectory() + "a.lrc"},
        {"Picture Usage", PictureUtil::pictureFileDirectory() + "a.jpg"},
        {"Audition & Read", StreamMediaCacheManager::filePath(7)},
        {"Auto Download Songs", offlineCopiesDirectory() + "/7_a.mp3"},
    };
    show(make<OnADesktop>()); // the stream cache tidies its folder when the player is made
    for (const auto &cache : caches)
        fill(cache.second, 1 << 20);
    // Shown again now that the files exist. Each has 1 << 20 = 1048576 bytes, shown as 1.0M, and
    // the four together make 4.0M.
    show(make<OnADesktop>());
    EXPECT_EQ(row("Usage")->detailTextLabel().text(), "4.0M");
    tap("Usage");
    hand.save("settings-usage");
    for (const auto &[title, file] : caches) {
        SCOPED_TRACE(title);
        EXPECT_EQ(row(title)->detailTextLabel().text(), "1.0M");
        tap(title);
        tap("Cancel");
        EXPECT_TRUE(QFile::exists(file));
        tap(title);
        tap("Ok");
        EXPECT_FALSE(QFile::exists(file));
        // Just the unit is compared: the figure has fallen from megabytes to kilobytes, whatever
        // small rest is still counted.
        EXPECT_TRUE(row(title)->detailTextLabel().text().endsWith(u'K'));
    }
    goBack();
    EXPECT_EQ(row("Usage")->detailTextLabel().text(), "0.0M");
}

TEST_F(SettingsScreens, UploadsArriveWhileTheirScreenIsOpen) {
    Stage::show(make<OnADesktop>());
    // Port 0 leaves the choice of a free port to the system, so the test doesn't collide with
    // other programs. The real port is read from the screen.
    push(make<UploadOnThisMachine>(home.path("new/folder"), 0));
    hand.save("upload");
    // Without a shown address value(0) gives an empty string, and so an empty URL that no request
    // can reach.
    const auto shownAddress = [&] { return QUrl(hand.texts().filter("http://127.0.0.1:").value(0)); };
    const auto answers = [](const QUrl &address) { return HttpRequest::create(address)->startSynchronous(); };
    const QUrl first = shownAddress();
    const auto page = HttpRequest::create(first);
    ASSERT_TRUE(page->startSynchronous());
    EXPECT_TRUE(page->answer().body.contains("<html"));
    const auto upload = HttpRequest::create(first);
    upload->headers["Content-Type"] = "multipart/form-data; boundary=B";
    upload->body =
        "--B\r\nContent-Disposition: form-data; name=\"f\"; filename=\"a.mp3\"\r\n\r\nsong\r\n--B--\r\n";
    ASSERT_TRUE(upload->startSynchronous());
    // The body between the part's header and the closing boundary is "song", hence four bytes. The
    // folder didn't exist before either.
    EXPECT_EQ(QFileInfo(home.path("new/folder/a.mp3")).size(), 4);

    push(make<UploadOnThisMachine>(home.path("new/folder"))); // from the menu, say
    // A second upload screen shows the same address as the first, and closing it must leave the
    // server running for the one below.
    EXPECT_EQ(shownAddress(), first);
    goBack();
    EXPECT_TRUE(answers(first));

    push(make<NBaseFrameController>()); // over it, as the help is
    EXPECT_TRUE(answers(first));
    // Holding the old root keeps its whole stack of screens alive while another one is in the
    // window.
    const auto stack = window->rootViewController();
    window->setRootViewController(make<UIViewController>()); // as another tab does
    EXPECT_FALSE(answers(first));
    window->setRootViewController(stack);
    goBack();
    // The address is read anew, because the server was stopped in between and may have come back
    // on another port.
    const QUrl second = shownAddress();
    EXPECT_TRUE(answers(second));
    goBack();
    EXPECT_FALSE(answers(second));

    // Holds a port until the end of the test, so the upload screen that is given the same one
    // can't listen on it.
    QTcpServer other;
    ASSERT_TRUE(other.listen());
    push(make<UploadOnThisMachine>(home.path("other"), other.serverPort()));
    EXPECT_TRUE(sees("StartWifiFailed") &&
                hand.sees(QString("端口%1正被另一个程序使用").arg(other.serverPort())));
    tap("Ok");
    goBack();

    const auto offline = make<UploadOnThisMachine>(home.path("other"), 0);
    offline->address.clear();
    push(offline);
    EXPECT_TRUE(sees("NoWifi"));
    hand.save("upload-no-wifi");
}

} // namespace
