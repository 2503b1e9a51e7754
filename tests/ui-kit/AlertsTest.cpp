/*
 * Shows toasts, wait indicators, alerts, reminders and pickers on a bench screen, lets time pass
 * with hand.wait and checks what is left on the window and what the delegates heard. One listener
 * serves three delegate interfaces and writes into a single list, so that the order and the number
 * of reports can be compared at once. Several of the things tested are shared instances, such as
 * the toast and the alert queue. Tests that reach the alerts through the services of other modules
 * call joinUiKit() first.
 */
#include "foundation/FoundationServices.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "pictures/ImageCaches.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "playback/PlaybackServices.h"
#include "ui-kit/JoinUiKit.h"
#include "ui-kit/ScreenBench.h"
#include "ui-kit/UiKitServices.h"
#include "ui-kit/alerts/ActivityLabelView.h"
#include "ui-kit/alerts/AlertRemind.h"
#include "ui-kit/alerts/ListPickerView.h"
#include "ui-kit/alerts/RaActivityIndicator.h"
#include "ui-kit/alerts/RaAlertImageView.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/alerts/ViewQueue.h"

#include <QLineEdit>
#include <QMenu>

using testing::ElementsAre;

namespace {

struct Listener : RaUIAlertViewControllerDelegate, RaAlertRemindDelegate, ListPickerViewDelegate {
    void alertView(RaUIAlertViewController &alert, int button) override {
        // Null for an alert without text fields. The line reads tag, button, "about" and text, as
        // in "7 1 list Run"; the last two are filled in by one arg() call, so a "%4" inside the
        // user info isn't taken for a placeholder. Trimming drops the blanks that empty parts
        // leave at the end, which makes it "0 0" for an alert with neither.
        const auto *field = alert.textFieldAtIndex(0);
        heard << QString("%1 %2 %3 %4")
                     .arg(alert.tag())
                     .arg(button)
                     .arg(alert.userInfo().value("about").toString(), field ? field->text() : QString())
                     .trimmed();
    }
    void didExitWithButtonIndex(UIAlertView &, int button, int) override { heard << QString::number(button); }
    void datePickerValueChanged(UIDatePicker &picker) override {
        heard << picker.date().toString("yyyy-MM-dd");
    }
    void handleListPickerEvent(bool confirmed) override { heard << (confirmed ? "yes" : "no"); }

    QStringList heard;
};

class Alerts : public ScreenBench {
protected:
    // Held by a shared pointer that a test can also reset, to see a view work with no delegate.
    std::shared_ptr<Listener> listener = std::make_shared<Listener>();
};

} // namespace

TEST_F(Alerts, ANewTextReplacesTheToastAndStartsItsTimeAnew) {
    auto &toast = RaToast::showWithText("好");
    EXPECT_EQ(toast.frame().size(), QSizeF(150, 83));
    hand.wait(1000);
    RaToast::showWithText("网络连接已断开，请检查网络设置之后再试一次");
    EXPECT_LE(toast.frame().width(), 210);
    // Now 2900 ms after the first toast and 1900 ms after the second. The check 450 ms later finds
    // the toast gone at 2350 ms, so it could not have lasted until here on the first one's time.
    hand.wait(1900);
    hand.save("toast");
    EXPECT_EQ(hand.findAll<RaToast>().size(), 1u);
    EXPECT_FALSE(hand.sees("好"));
    hand.wait(450);
    EXPECT_FALSE(toast.superview());
}

TEST_F(Alerts, AToastShownWhileTheLastOneFadesStays) {
    RaToast::showWithText("one");
    // Late enough for the first toast to be on its way out, as it is gone by 2350 ms. Its end must
    // not take the second one along, which has the time 0 and so stays for the whole minute until
    // it is tapped.
    hand.wait(2150);
    RaToast::showWithText("two", 0);
    hand.wait(60'000);
    hand.tap("two");
    hand.wait(350);
    EXPECT_FALSE(RaToast::sharedInstance().superview());
}

TEST_F(Alerts, ATapOnAButtonUnderAToastIsTheButtons) {
    int taps = 0;
    const auto button = page->add<UIButton>({0, 240, 150, 80});
    button->addTarget(page, [&](UIControl &) { ++taps; });
    auto &toast = RaToast::showWithText("一条很长很长的提示", 0);
    hand.wait(350);
    // Both points lie under the toast, but the button ends at x = 150, so only the first has the
    // button beneath it. Without this overlap the taps below would prove nothing.
    ASSERT_TRUE(toast.frame().contains(QPointF(140, 280)) && toast.frame().contains(QPointF(180, 280)));
    hand.tap({140, 280});
    hand.wait(350);
    EXPECT_EQ(taps, 1);
    // The tap went to the button and left the toast alone; the time 0 rules out that it goes by
    // itself.
    EXPECT_TRUE(toast.superview());
    hand.tap({180, 280});
    hand.wait(350);
    EXPECT_FALSE(toast.superview());
}

TEST_F(Alerts, AToastKeepsItsDistanceFromItsEdgeAndOutlivesItsMaker) {
    auto &top = RaToast::showWithTextTopOffset("top", 100);
    std::weak_ptr<RaToast> own;
    {
        // The test's own pointer ends with this block, so from here on the window has to keep the
        // toast alive. The weak pointer shows when it lets go.
        const auto toast = make<RaToast>({});
        toast->setText("bottom");
        toast->showFromBottomOffset(80);
        own = toast;
    }
    // Turning the window moves the middle to 568 / 2 = 284. The upper toast keeps its 100 points
    // from the top, and the lower one its 80 from the bottom, which is 320 - 80 = 240.
    window->setFrame({0, 0, 568, 320});
    EXPECT_NEAR(top.center().y(), 100, 1);
    EXPECT_NEAR(top.center().x(), 284, 2);
    EXPECT_NEAR(own.lock()->center().y(), 240, 1);
    hand.wait(2400);
    EXPECT_TRUE(own.expired());
}

TEST_F(Alerts, WaitIndicatorsAreOneAtATimeAndGoWhenTold) {
    auto &toast = RaToast::sharedInstance();
    // Hiding when nothing is shown must do no harm. The calls after it follow without a pause, so
    // an indicator still leaving must not be counted beside the new one.
    toast.hideWaitAnim();
    toast.showWaitAnim("one");
    toast.hideWaitAnim();
    toast.showWaitAnim("two");
    toast.showWaitAnim("正在清除缓存");
    hand.wait(500);
    hand.save("wait");
    ASSERT_EQ(hand.findAll<ProgressOverlay>().size(), 1u);
    EXPECT_TRUE(hand.sees("正在清除缓存"));
    toast.hideWaitAnim();
    hand.wait(500);
    // The page gets the touch again, so no invisible overlay is left in front of it.
    EXPECT_EQ(window->hitTest({160, 280}), page.get());

    const auto line = page->add<ActivityLabelView>({0, 60, 320, 40});
    line->setText("正在加载", ActivityLabelView::Loading);
    line->setState(ActivityLabelView::Loading);
    RaActivityIndicator::showWithText("one");
    RaActivityIndicator::showWithText("请稍候");
    hand.save("activity");
    EXPECT_EQ(window->hitTest({160, 280}), page.get()); // the user goes on meanwhile
    // One belongs to the line and one to the indicator, whose second text replaced the first
    // instead of adding another.
    EXPECT_EQ(hand.findAll<UIActivityIndicatorView>().size(), 2u);
    RaActivityIndicator::dismiss();
    line->setState(2);
    EXPECT_FALSE(hand.find<UIActivityIndicatorView>());
    EXPECT_FALSE(hand.sees("正在加载") || hand.sees("请稍候"));
}

TEST_F(Alerts, TheDelegateHearsOnceOfTheButtonWithTagInfoAndText) {
    wear("Night");
    auto alert = make<RaUIAlertViewController>({}, "新建歌单", "请输入歌单的名字", 7, listener, screen,
                                               "取消", QStringList{"确定"});
    alert->setUserInfo({{"about", "list"}});
    alert->setAlertViewStyle(RaUIAlertViewController::Style::LoginAndPasswordInput);
    // This style has two fields, the second of them hidden input; asking for a third gives null.
    EXPECT_TRUE(!alert->textFieldAtIndex(0)->secure() && alert->textFieldAtIndex(1)->secure());
    EXPECT_FALSE(alert->textFieldAtIndex(2));
    // Gives away the test's only pointer, so the alert has to stay alive by itself while it is
    // shown.
    std::exchange(alert, nullptr)->showAlert();
    hand.wait(400);
    hand.type("Run");
    hand.save("alert-dark");
    // The place is worked out beforehand because the button may be gone after the first tap. The
    // second tap at the same place must not be reported again.
    const auto sure = Hand::middleOf(*hand.find("确定"));
    hand.tap(sure);
    hand.tap(sure);
    EXPECT_THAT(listener->heard, ElementsAre("7 1 list Run"));
}

TEST_F(Alerts, OnlyAnAlertWithoutAScreenClosesWhatIsPresented) {
    screen->present(make<UIViewController>(), false);
    showAlert({}, "kept", "ok");
    // This alert names the presented controller as its screen and leaves it open, as did the one
    // before; the stray one below names none and closes it.
    make<RaUIAlertViewController>({}, "", "own", 0, listener, screen->presentedViewController(), "ok")
        ->showAlert();
    hand.wait(500);
    EXPECT_TRUE(screen->presentedViewController());
    make<RaUIAlertViewController>({}, "", "stray", "ok")->showAlert();
    hand.wait(500);
    EXPECT_FALSE(screen->presentedViewController());
}

TEST_F(Alerts, QueuedAlertsWaitForTheirTurn) {
    auto &queue = ViewQueue::sharedViewQueue();
    const auto first = make<UIAlertView>({}, "first", "", "ok");
    queue.addAlertView(first);
    // Switched off after the first alert is in, so that one is already showing and the second has
    // to wait until it is removed.
    queue.showAlertOnceAdd = false;
    queue.addAlertView(make<UIAlertView>({}, "second", "", "ok"));
    EXPECT_TRUE(hand.sees("first") && !hand.sees("second"));
    queue.removeAlertView(*first);
    EXPECT_TRUE(hand.sees("second"));
}

TEST_F(Alerts, TheFloorsBelowCanTellAndAsk) {
    joinUiKit();
    std::vector<bool> answers;
    // The button named last in the question means yes, so 继续 gives true and 停止 false. The pauses
    // let one alert go before the next one with the same buttons comes.
    for (const auto *button : {"继续", "停止"}) {
        playbackServices().ask({"网络已切换", "正在使用移动网络，继续播放会消耗流量。", "停止", "继续"},
                               [&](bool yes) { answers.push_back(yes); });
        hand.wait(400);
        hand.save("alert");
        hand.tap(button);
        hand.wait(400);
    }
    EXPECT_THAT(answers, ElementsAre(true, false));
    foundationServices().showToast("hello");
    EXPECT_TRUE(hand.sees("hello"));
}

TEST_F(Alerts, SongRowsGetAFullAndAnEmptyHeartFromTheSkin) {
    joinUiKit();
    ImageCaches caches;
    caches.loadCommonCellImages();
    // The same point is read in both hearts: inside the full one it is opaque, inside the empty
    // one clear.
    const auto middleOf = [](const UIImage &heart) { return colorAtPixel(heart, {18, 22}).value(); };
    EXPECT_EQ(middleOf(caches.cellInloveImage).alpha(), 255);
    EXPECT_EQ(middleOf(caches.cellUnloveImage).alpha(), 0);
}

TEST_F(Alerts, EditorsHaveTheirMenusInTheUsersChinese) {
    const auto before = Bundle::language();
    for (const auto &[language, paste] : {std::pair{"zh-Hant", "貼上"}, {"zh-Hans", "粘贴"}}) {
        Bundle::setLanguage(language);
        // Joined anew for each language, before the editor makes its menu.
        joinUiKit();
        QLineEdit editor;
        const std::unique_ptr<QMenu> menu(editor.createStandardContextMenu());
        // Looks for the word within the text, as Qt may add a mnemonic and a shortcut to the
        // entry.
        EXPECT_TRUE(std::ranges::any_of(menu->actions(),
                                        [word = paste](auto *one) { return one->text().contains(word); }));
    }
    // The language belongs to the whole process and would reach later tests.
    Bundle::setLanguage(before);
}

TEST_F(Alerts, WarningsAboutWifiShowOneReminderAtATime) {
    // Returns how many alerts are on screen once the warning has had its effect.
    const auto warn = [&] {
        Notices::NotificationWillTriggerNoWIFIWarning.post();
        hand.wait(400);
        return hand.findAll<UIAlertView>().size();
    };
    auto remind = std::make_unique<AlertRemind>();
    remind->alertContent = "no Wi-Fi";
    remind->alertAlternativeButton = "go on";
    remind->alertRemindDelegate = listener;
    remind->enableAlertRemind();
    // Enabling does nothing while the type is not Enabled.
    EXPECT_EQ(warn(), 0u);
    remind->alertRemindType = AlertRemind::Enabled;
    remind->enableAlertRemind();
    warn();
    EXPECT_EQ(warn(), 1u);
    hand.tap("go on");
    EXPECT_EQ(warn(), 1u);
    // The alert stays open, but its answer is no longer passed on. The same goes for the alert
    // whose reminder is destroyed below, so the one "1" from "go on" is what the listener has
    // heard.
    remind->clear();
    hand.tap("取消");
    EXPECT_EQ(warn(), 0u);
    remind->showRemind();
    remind.reset();
    hand.wait(400);
    hand.tap("取消");
    EXPECT_THAT(listener->heard, ElementsAre("1"));
}

TEST_F(Alerts, ThePickerReportsOnceAndOffersNoFutureBirthday) {
    // Taps the same place twice; the second tap meets a picker that is already closing and must
    // add nothing.
    const auto pick = [&](ListPickerView::Style style, const QString &button) {
        make<ListPickerView>({}, listener, style)->showInView(*page);
        hand.wait(400);
        hand.save(QString("picker-%1").arg(static_cast<int>(style)));
        const auto place = Hand::middleOf(*hand.find(button));
        hand.tap(place);
        hand.tap(place);
        hand.wait(400);
        EXPECT_FALSE(hand.find<ListPickerView>());
    };
    // 2^33 seconds lie in the year 2242, so the picker falls back to today. The type is needed
    // because a shift by 33 overflows an int.
    uiKitServices().birthday = [] { return qint64(1) << 33; };
    pick(ListPickerView::Style::Date, "确定");
    // 7426 days of 86400 seconds, which is 1990-05-02. Confirming reports the date and then "yes",
    // cancelling just "no".
    uiKitServices().birthday = [] { return 641'606'400; };
    pick(ListPickerView::Style::Date, "确定");
    pick(ListPickerView::Style::Date, "取消");
    EXPECT_THAT(listener->heard, ElementsAre(RunLoop::date().toUTC().toString("yyyy-MM-dd"), "yes",
                                             "1990-05-02", "yes", "no"));
    // pick() reads the member again and so passes null from here on; the sleep time must be stored
    // without a delegate.
    listener.reset();
    pick(ListPickerView::Style::CountDown, "确定");
    EXPECT_EQ(RaSetting::currentSettings().customSleepDuration, 60);
}

TEST_F(Alerts, APictureNoticeFillsTheWindowUntilItsButtonIsTapped) {
    const auto notice = RaAlertImageView::createWithImage(UIImage::named("ol_networkless.png"));
    notice->setTitle("耳机线控");
    notice->setMessage("按一下播放或暂停，连按两下是下一首，连按三下是上一首");
    notice->show();
    hand.save("image-alert");
    EXPECT_EQ(Hand::middleOf(notice->imageView()), window->bounds().center());
    hand.tap("确定");
    // Checked without a wait: the notice goes with the tap itself.
    EXPECT_FALSE(notice->superview());
}
