/*
 * Puts the frames into a test window and fills the hooks of sharedScreens(), through which they
 * open their other screens, with blanks that write into one diary. The hooks are set in the
 * constructor, before a derived fixture makes its frames. A test then acts through the hand,
 * settles, and compares places, titles and the notes in the diary. Hooks and blanks point back
 * into the fixture, so the frames must not outlive it.
 */
#pragma once

#include "account/RaUser.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/Floors.h"
#include "shell/frames/FrameNotices.h"
#include "support/Stage.h"
#include "themes/ThemeManage.h"

#include <gmock/gmock.h>

// The real frames, with the real local music in them. What else they open is a blank screen with its name as
// its title, which notes in the diary when it has come ("name*") and gone ("name.").
class FramesFixture : public testing::Test, public Stage {
protected:
    // Adds the notes to a screen class that can be made without arguments. The base handles an
    // event before it is noted. The diary is held by reference and has to outlive the screen.
    template <class Base>
    class Noting : public Base {
    public:
        Noting(QString name, QStringList &diary) : name_(std::move(name)), diary_(diary) {}
        void viewDidAppear(bool animated) override {
            Base::viewDidAppear(animated);
            diary_.append(name_ + '*');
        }
        void viewDidDisappear(bool animated) override {
            Base::viewDidDisappear(animated);
            diary_.append(name_ + '.');
        }
        void viewDidRotateTo(Orientation orientation) override {
            Base::viewDidRotateTo(orientation);
            lies = isLandscape(orientation);
        }
        // Empty until the screen is told of a rotation, which keeps "never told" apart from "told
        // that it stands upright".
        std::optional<bool> lies;

    protected:
        QString name_;
        QStringList &diary_;
    };
    class Blank : public Noting<NBaseFrameController> {
    public:
        using Noting::Noting;
        NavigationItemPtr navigationBarDescription() override { return defaultNavigationDescription(name_); }
    };
    // Runs no timer and loads no theme. It remembers whether its progress should be running, and a
    // tap anywhere on it opens the player.
    class BlankBar : public PlayerBar {
    public:
        void startPlayerBarProgressTimer() override { runs = true; }
        void stopPlayerBarProgressTimer() override { runs = false; }
        void loadThemElements() override {}
        bool opensPlayerAt(QPointF) const override { return true; }
        bool runs = false;
    };

    explicit FramesFixture(Idiom idiom) : Stage(idiom) {
        // The Idiom of the Stage hides the global one here, so the value is translated by hand.
        joinFloors(idiom == Idiom::Pad ? ::Idiom::Pad : ::Idiom::Phone);
        using S = SharedScreens;
        // Each hook with the title of its blank, by which the tests know the screen in the diary
        // and in the bar.
        const std::pair<S::Plain S::*, const char *> blanks[] = {
            {&S::searchHome, "search"},   {&S::onlineHome, "online"},   {&S::downloads, "downloads"},
            {&S::wifiUpload, "wifi"},     {&S::effects, "effects"},     {&S::sleep, "sleep"},
            {&S::settings, "settings"},   {&S::about, "about"},         {&S::feedback, "feedback"},
            {&S::login, "login"},         {&S::userSetting, "profile"}, {&S::backgrounds, "backgrounds"},
            {&S::favoriteSongs, "songs"}, {&S::favoriteLists, "lists"}};
        auto &screens = sharedScreens();
        // The pointer to the title is copied into the hook, since the table ends with the
        // constructor; the literal behind it stays.
        for (const auto &blank : blanks)
            screens.*blank.first = [this, name = blank.second] { return make<Blank>(name, diary); };
        // Both numbers go into the title: type 2 with category 0 becomes "timeline 2/0".
        screens.timeline = [this](const Timeline &posts) {
            return make<Blank>(QString("timeline %1/%2").arg(posts.exposedContentType).arg(posts.category),
                               diary);
        };
        // Answers nothing by itself. The listener is kept until a test calls circleNews.
        screens.watchCircleNews = [this](double, Deferred<bool> listener) {
            circleNews = std::move(listener);
        };
        screens.miniPlayerBar = [](const QRectF &frame, auto) { return make<BlankBar>(frame); };
        screens.padPlayerBar = [](const QRectF &frame, auto) { return make<BlankBar>(frame); };
        // Remembers the player made last, so that a test can ask it directly.
        screens.nowPlaying = [this] { return player = make<Noting<NowPlayingScreen>>("player", diary); };
    }
    ~FramesFixture() override { // the screens go while there is still a diary
        window->setRootViewController(nullptr);
        TemporaryHome::restart();
    }

    template <class Target>
    void tapAndSettle(const Target &target) {
        hand.tap(target);
        settle();
    }
    void resize(double width, double height) {
        window->surface().resize(QSizeF(width, height).toSize());
        settle();
    }
    void changeSkin(const QString &name) {
        ThemeManage::shared().replaceThemeWithThemeName(name, SkinType::BuiltIn);
        settle();
    }
    // A failing ASSERT leaves just this function; the test that called it goes on.
    void logIn() {
        ASSERT_TRUE(RaUser::currentActiveUser().logIn(
            QVariantMap{{"ruid", 7}, {"access_token", "token"}, {"nick_name", "Anna"}}));
        settle();
    }
    // Empties the diary too, so the next call returns what has happened since this one.
    QStringList takeDiary() { return std::exchange(diary, {}); }
    // Converts to the coordinates of the window, whatever the view is nested in.
    static QRectF placeOf(const UIView &view) { return view.convertRect(view.bounds(), nullptr); }
    // The screen on top has to be an NBaseFrameController, as the cast is not checked.
    static QString topTitle() {
        return std::dynamic_pointer_cast<NBaseFrameController>(stack()->topViewController())->headerTitle();
    }

    QStringList diary;
    std::shared_ptr<Noting<NowPlayingScreen>> player;
    Deferred<bool> circleNews;
    // Counted by didFirstAppear, which the start() of a derived fixture connects.
    int secondStages = 0;
    int firstAppearances = 0;
    // Stands below the counter that it raises, so it is made after it and ends before it.
    const Observation appeared =
        Notices::NotificationMainFrameAppearedFirstly.observe([this] { ++firstAppearances; });
};
