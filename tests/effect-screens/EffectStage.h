/*
 * Puts the effects' screens on a staged pad or phone and lets a test work them by hand. open()
 * shows the screens, and the taps act on them, each ending in settle() so that requests and the
 * run loop are worked off before the next check. The fixture holds the screens only weakly and
 * does not keep them alive. Network state, language, player and effect managers are shared by the
 * whole process, so the destructor cancels what is still queued and sets the network back.
 */
#pragma once

#include "effect-screens/JoinEffectScreens.h"
#include "effect-settings/JoinEffectSettings.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "effects/EffectSound.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UIAlertView.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "support/Printers.h"
#include "support/Stage.h"

// The effects' screen where the application shows it: on the pad in a popover, on the phone pushed.
class EffectStage : public EffectSound, public testing::WithParamInterface<Stage::Idiom> {
protected:
    // The default argument works only in tests with a parameter; a fixture for plain TEST_F tests
    // has to pass an idiom, since GetParam() has nothing to give there.
    explicit EffectStage(Stage::Idiom idiom = GetParam()) : stage(idiom), isPad(idiom == Stage::Idiom::Pad) {
        Bundle::setLanguage("zh-Hans");
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        ListManager::sharedListManager().ensureDBExecutable();
        joinEffectScreens();
    }
    ~EffectStage() override {
        close();
        HttpQueue::shared().cancelAll();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }
    static void launch() {
        joinEffectSettings();
        prepareEffectSettings();
    }

    void open(bool withGuide = false) {
        close();
        // The answer is dropped because the call is made for its effect alone: once asked for
        // here, the guide no longer counts as unseen when the screen opens.
        if (!withGuide)
            std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::SoundEffects);
        stage.show(make<NBaseFrameController>());
        const auto screen = sharedScreens().effects();
        tabs = std::static_pointer_cast<TabBarFrameController>(screen);
        if (isPad) {
            const auto shown = NavigationPopoverController::popoverControllerWithRootController(screen);
            shown->present({500, 600, 24, 24}, *stage.window, Arrow::Down, false);
            popover = shown;
        } else {
            stage.push(screen);
        }
        settle();
    }
    void close() {
        if (const auto shown = std::exchange(popover, {}).lock())
            shown->dismiss(false);
    }
    // One round is not enough, since handling a reply can start another request or an animation. A
    // failed ASSERT leaves only settle(), not the test that called it.
    void settle() {
        for (int round = 0; round < 3; ++round) {
            ASSERT_TRUE(RunLoop::runUntil([] { return HttpQueue::shared().requests().isEmpty(); }));
            RunLoop::settle();
            hand.wait(200);
        }
    }
    void tap(const QString &text) {
        hand.tap(text);
        settle();
    }
    void tapButton(const UIImage &image) {
        const auto buttons = hand.findAll<UIButton>();
        // Buttons are told apart by the pixels of their background, as they have no text to search
        // for; the first match is tapped.
        const auto found = std::ranges::find_if(buttons, [&](const auto &button) {
            return !button->backgroundImage().isNull() &&
                   button->backgroundImage().pixels() == image.pixels();
        });
        ASSERT_NE(found, buttons.end());
        hand.tap(**found);
        settle();
    }
    void back() { tapButton(UIImage::named("btn_back")); }
    void save(const QString &name) { hand.save((isPad ? "pad-" : "phone-") + name); }
    static bool awaitStatus(Hand &waiting, PlaybackStatus status) {
        return RunLoop::runUntil([&] {
            waiting.wait(0);
            return player().playbackStatus() == status;
        });
    }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    static TAEffectManager &manager() { return TAEffectManager::sharedInstance(); }
    static TAEqualizerPresetsManager &presets() { return TAEqualizerPresetsManager::sharedInstance(); }

    std::atomic<float> pan = 0;
    Stage stage;
    // Bound to a member of stage, so it must stay declared after it.
    Hand &hand = stage.hand;
    const bool isPad;
    std::weak_ptr<TabBarFrameController> tabs;
    std::weak_ptr<UIPopoverController> popover;
};

inline const auto PadAndPhone = testing::Values(Stage::Idiom::Pad, Stage::Idiom::Phone);
inline std::string idiomName(const testing::TestParamInfo<Stage::Idiom> &info) {
    return info.param == Stage::Idiom::Pad ? "Pad" : "Phone";
}
