/*
 * Tests the effect editors by hand movements and, in part, by ear. Sliders, knobs and presets are
 * operated on screen, then test tones are sent through the player or straight through the effects,
 * and the level of each tone is compared with what the screen promised. SetUp() starts a recording
 * before launching the application; lastingGains() reads it after a restart and calls SetUp()
 * again, so SetUp() has to work more than once in a test. Other tests look at layout, touch,
 * presets and the usage events gathered along the way.
 */
#include "effect-screens/EffectLook.h"
#include "effect-screens/EffectStage.h"
#include "effect-screens/editors/EffectGrids.h"
#include "effect-screens/editors/EffectTabs.h"
#include "effect-screens/editors/EqualizerAdvController.h"
#include "effect-screens/views/TVAudioEffectView.h"
#include "effect-settings/Recorder.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "support/Reader.h"
#include "support/TestAudio.h"
#include "ui-kit/controls/TVKnobView.h"

namespace {

// Without a service, as most people meet them.
class EffectEditors : public EffectStage {
protected:
    static constexpr int Rate = 44100;
    // Low, middle and high: 62 Hz belongs to band 1 and 1000 Hz to band 5. All three are whole
    // numbers of hertz, so a second of sound holds whole periods of each.
    static constexpr std::array Tones = {62.0, 1000.0, 12000.0};
    static constexpr double Amplitude = 1500;
    // These values are also the tags of the controls, which is how tagged() finds them.
    enum Knob { Bass = 1000, Surround = 1001, Treble = 1002, Limiter = 1003, Balance = 1004 };

    using EffectStage::EffectStage;
    void SetUp() override {
        // Recording begins before the launch, so nothing played afterwards is lost. The player's
        // balance ends up in pan.
        Recorder::record(stage.home.path("heard.wav"), pan);
        launch();
        usageAnalytics().count = [this](const QString &event, const QString &label, int) {
            usage.append(event + u' ' + label);
        };
    }
    // The counting hook captures this fixture, so it is removed before the fixture goes away.
    void TearDown() override { usageAnalytics() = {}; }

    template <class View>
    View &tagged(int tag) {
        // Tags are compared among views of the requested type alone; the first match wins, and
        // having none is an error rather than a null.
        for (const auto &view : hand.findAll<View>())
            if (view->tag() == tag)
                return *view;
        throw std::runtime_error("no such control in sight");
    }
    // Holds the band's thumb and moves it to that gain; the hand stays on it.
    void slideBand(int band, double decibels, int finger = 0) {
        Slider &slider = tagged<Slider>(band);
        const QRectF thumb = slider.thumbRect();
        const double travel = slider.bounds().height() - thumb.height();
        // The top of the track is +15 dB and the bottom -15, so 0 dB lies half way down the
        // travel. A gain of 20 gives a goal above the track, which the tests use to try the limit.
        const QPointF goal(thumb.center().x(), thumb.height() / 2 + travel * (15 - decibels) / 30);
        hand.press(slider.convertPoint(thumb.center(), nullptr), finger);
        hand.moveTo(slider.convertPoint(goal, nullptr), 160, finger);
    }
    // Completes the gesture that slideBand() leaves open, and lets the screen settle.
    void setBand(int band, double decibels) {
        slideBand(band, decibels);
        hand.lift();
        settle();
    }
    void turn(Knob which, double to) {
        TVKnobView &knob = tagged<TVKnobView>(which);
        const double from = knob.value();
        const auto at = [&](double value) {
            // Angles run clockwise because y grows downwards: value 0 lies at 168 degrees, to the
            // left and slightly low, 0.5 at 270, the very top, and 1 at 372, the mirror image of
            // 0.
            const double angle = qDegreesToRadians(168 + 204 * value);
            return Hand::middleOf(knob) + 45 * QPointF(std::cos(angle), std::sin(angle));
        };
        hand.press(at(from));
        // Moves in ten small steps along the arc; one straight jump would cut across the knob.
        for (int step = 1; step <= 10; ++step)
            hand.moveTo(at(std::lerp(from, to, step / 10.0)), 8);
        hand.lift();
        settle();
    }
    void answerWith(const QString &name) {
        // Asserts that there is an alert with a text field. A failure ends this helper but not the
        // calling test.
        const auto alert = hand.find<UIAlertView>();
        ASSERT_TRUE(alert && alert->textField(0));
        alert->textField(0)->setText(name);
        tap("确定");
    }
    QStringList flagged() {
        QStringList titles;
        // A cell counts as chosen when its flag view has an image. Cells out of sight are not
        // found, so the answer covers the visible ones.
        for (const auto &cell : hand.findAll<AudioEffectCell>())
            if (!cell->flagView().image().isNull())
                titles.append(cell->titleLabel().text());
        return titles;
    }

    // A second of the three tones, on the left alone so that the virtualizer has something to widen.
    static Pcm chord() {
        // Left and right samples alternate, so 2 * Rate values make one second and the even
        // indices are the left channel. The three tones add up to 4500 at most, well inside 16
        // bits.
        Pcm sound(2 * Rate);
        for (const double frequency : Tones) {
            const Pcm one = tone(frequency, Rate, Amplitude, 1);
            for (std::size_t i = 0; i < sound.size(); i += 2)
                sound[i] = static_cast<std::int16_t>(sound[i] + one[i]);
        }
        return sound;
    }
    void playToTheEnd() {
        const auto song = std::make_shared<MediaItem>();
        // A new id for each play makes it a different song to the player, although the file is the
        // same.
        song->setItemWithId(++songsPlayed, LocationType::AbsolutePath, "chord", {}, {});
        song->setFilePath(stage.home.path("chord.wav"));
        writeWav(stage.home.path("chord.wav").toStdString(), chord(), Rate);
        player().setPlayerList(nullptr, {song});
        player().setRepeatMode(RepeatMode::Once);
        // The end is remembered in a flag by an observer set up before playing, so that it is
        // noticed even if the status has moved on by the next poll.
        bool ended = false;
        const auto watching = Notices::PlayStatusChanged.observe(
            [&](const PlayStatus &now) { ended = ended || now.status == PlaybackStatus::Completed; });
        player().playMediaItem(song);
        ASSERT_TRUE(RunLoop::runUntil([&] {
            hand.wait(0);
            return ended;
        }));
        settle();
    }
    // What is heard of the tones, in dB: of two songs, and of a third after a restart with the screen open.
    using Gains = std::array<double, Tones.size()>;
    Gains lastingGains() {
        std::vector<Gains> songs;
        // Two songs before the first restart and one after it show whether a setting survives both
        // a change of song and a new start.
        for (const int count : {2, 1}) {
            for (int song = 0; song < count; ++song)
                playToTheEnd();
            close();
            stage.window->setRootViewController(nullptr);
            TemporaryHome::restart();
            const auto heard = readWav(stage.home.path("heard.wav").toStdString()).samples;
            // Two songs of one second in stereo give 176,400 samples; any other number means that
            // sound was lost or added, and the pieces cut below would not line up with the songs.
            EXPECT_EQ(std::ssize(heard), count * 2 * Rate);
            for (auto begin = heard.begin(); heard.end() - begin >= 2 * Rate; begin += 2 * Rate) {
                Gains &gains = songs.emplace_back();
                // Relative to the height played, so an unchanged tone gives 0 dB and one of half
                // the height about -6.
                for (std::size_t i = 0; i < Tones.size(); ++i)
                    gains[i] = 20 * std::log10(amplitudeOf(Tones[i], Rate, Pcm(begin, begin + 2 * Rate)) /
                                               Amplitude);
            }
            // Cleared before the new launch, so a balance found later must have been restored from
            // the settings.
            pan = 0;
            SetUp();
        }
        // The first song is the measure for the later ones; it is also compared with itself, which
        // does no harm.
        for (const Gains &later : songs)
            for (std::size_t i = 0; i < Tones.size(); ++i)
                EXPECT_NEAR(later[i], songs.at(0)[i], 0.2) << Tones[i] << " Hz";
        // The last restart is followed by SetUp() alone, so the kind of device and the screens are
        // set up again for a caller that goes on to open them.
        deviceFacts().isPad = isPad;
        joinUiKit();
        joinEffectScreens();
        ListManager::sharedListManager().ensureDBExecutable();
        return songs.at(0);
    }

    QStringList usage;
    int songsPlayed = 0;
};
INSTANTIATE_TEST_SUITE_P(On, EffectEditors, PadAndPhone, idiomName);

// Listens on the pad alone, since what is heard does not call for a run per kind of device.
class EffectsHeard : public EffectEditors {
protected:
    EffectsHeard() : EffectEditors(Stage::Idiom::Pad) {}
};

TEST_F(EffectsHeard, ABandSoundsAsTheScreenSaysAlsoWhenTheSongChangesUnderTheHand) {
    open();
    tap("均衡器");
    // The slider goes to whole decibels: 7.6 is shown and heard as 8.
    setBand(5, 7.6);
    EXPECT_TRUE(hand.sees("8"));
    EXPECT_NEAR(gainAt(1000) - gainAt(62), 8, 0.5); // the whole is lowered, to leave room for it
    slideBand(5, -4);
    // Announces another song while the finger is still on the thumb. The band must keep the -4
    // being set.
    Notices::PlayItemChanged.post(std::make_shared<MediaItem>());
    EXPECT_NEAR(gainAt(1000), -4, 0.5);
    hand.lift();
    setBand(5, -9);
    EXPECT_TRUE(hand.sees("-9") && hand.sees("自定义"));
    // A cut needs no room above it, so the whole is not lowered and the outer tones stay at 0.
    const auto [low, middle, high] = lastingGains();
    EXPECT_NEAR(low, 0, 0.5);
    EXPECT_NEAR(middle, -9, 0.5);
    EXPECT_NEAR(high, 0, 0.5);
}

TEST_F(EffectsHeard, APresetSoundsLikeItsLevels) {
    // Levels are in hundredths of a decibel, so -600 in band 1 is heard as -6 at 62 Hz.
    presets().addCustomEqWithName("Dip", {0, -600, 0, 0, 0, 0, 0, 0, 0, 0});
    open();
    for (const char *text : {"均衡器", "均衡器预设", "全部预设", "Dip"})
        tap(text);
    const auto [low, middle, high] = lastingGains();
    EXPECT_NEAR(low, -6, 0.5);
    EXPECT_NEAR(middle, 0, 0.5);
    EXPECT_NEAR(high, 0, 0.5);
}

TEST_F(EffectsHeard, EachKnobSoundsLikeItsValue) {
    const std::pair<Knob, AudioEffectType> knobs[] = {{Bass, AudioEffectType::BassBoost},
                                                      {Treble, AudioEffectType::TrebleBoost},
                                                      {Surround, AudioEffectType::Virtualizer}};
    for (const auto &[knob, type] : knobs) {
        open();
        // The knob from the round before has left its effect in the settings, so everything is
        // reset before the next one is measured.
        tap("重置音效");
        tap("高级音效");
        turn(knob, 0.71);
        // 0.71 and 0.78 are 710 and 780 of 1000. The second turn must reach the effect although
        // the hundreds digit stays the same.
        turn(knob, 0.78); // within the same hundred
        EXPECT_TRUE(hand.sees("78"));
        EXPECT_EQ(effect(type)->GetParameter<std::int16_t>({1}), 780);
        const auto [low, middle, high] = lastingGains();
        // Widening has no fixed direction, so a change of more than 1 dB in some tone is enough.
        // The boosts must raise their own end at least 6 dB above the other.
        if (knob == Surround)
            EXPECT_GT(std::max({std::abs(low), std::abs(middle), std::abs(high)}), 1);
        else
            EXPECT_GT(knob == Bass ? low - high : high - low, 6);
    }
}

TEST_F(EffectsHeard, BalanceAndLimiterHold) {
    open();
    tap("高级音效");
    // The middle of the knob is the centre, so 0.25 is half way to the left: shown as 左50 and
    // passed to the player as -0.5.
    turn(Balance, 0.25);
    EXPECT_TRUE(hand.sees("左50"));
    hand.tap(tagged<UIButton>(Limiter));
    lastingGains();
    playToTheEnd();
    EXPECT_EQ(pan, -0.5F);
    EXPECT_FALSE(TAEqualizerModel::inForce().islimit);

    open();
    tap("高级音效");
    EXPECT_FALSE(tagged<UIButton>(Limiter).selected());
    const auto *limiter = Reader(*stage.window, hand).find("防爆音", QAccessible::CheckBox);
    EXPECT_TRUE(limiter && !limiter->state().checked);
    // Close to the middle the balance snaps: 0.51 would be 0.02 to the right, but it becomes
    // exactly 0.
    turn(Balance, 0.51);
    EXPECT_TRUE(hand.sees("居中"));
    EXPECT_EQ(pan, 0);
}

TEST_F(EffectsHeard, NoChangeClicks) {
    open();
    const std::function<void()> changes[] = {
        [&] { tap("均衡器"); },
        [&] { setBand(1, 12); },
        [&] { setBand(1, -15); },
        [&] { tap("均衡器预设"); },
        [&] { tap("摇滚"); },
        [&] { back(); },
        [&] { back(); },
        [&] { tap("高级音效"); },
        [&] { turn(Bass, 1); },
        [&] { turn(Treble, 1); },
        [&] { turn(Surround, 1); },
        [&] { back(); },
        [&] { tap("重置音效"); },
    };
    // Each piece is a whole number of periods and ends on a crest, where a jump in gain would be largest.
    Pcm piece = tone(50, Rate, 1000, 0.2);
    // A period of 50 Hz is 882 frames, so a shift of 220 frames is a quarter of it, which moves
    // the start and the end of the piece to a crest.
    std::rotate(piece.begin(), piece.begin() + 2 * (Rate / 200), piece.end());
    Pcm heard = piece;
    play(heard);
    for (const auto &change : changes) {
        change();
        // play() works on the buffer it is given, so each change gets a fresh copy of the piece.
        Pcm next = piece;
        play(next);
        heard.insert(heard.end(), next.begin(), next.end());
    }
    int steepest = 0;
    // Starts at the join between the first piece and the second, and compares with the sample two
    // places back, which is the same channel.
    for (std::size_t i = piece.size(); i < heard.size(); ++i)
        steepest = std::max(steepest, std::abs(heard[i] - heard[i - 2]));
    // The tone itself moves by a 140th of its height from one sample to the next.
    EXPECT_GT(std::ranges::max(heard), 1900);
    // Allows twice the natural slope of the tone. The check before it makes sure the sound was
    // really boosted, from 1000 to nearly double.
    EXPECT_LT(steepest, std::ranges::max(heard) / 70);
}

TEST_P(EffectEditors, WithoutAServiceTheControlPanelOpensAndFollowsItsEditors) {
    open();
    save("panel-at-first");
    tap("保存音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NoSongAlert")));
    tap("确定");

    tap("环境音效");
    EXPECT_EQ(flagged(), QStringList{"无"});
    tap("石屋");
    // Choosing the same room again must keep it chosen, not switch it off.
    tap("石屋");
    EXPECT_EQ(flagged(), QStringList{"石屋"});
    EXPECT_EQ(TAEqualizerModel::inForce().reverb, 3);
    save("reverb");
    back();
    tap("高级音效");
    turn(Bass, 0.65);
    turn(Surround, 0.3);
    turn(Balance, 0.6);
    save("knobs");
    back();
    for (const char *text : {"均衡器", "均衡器预设", "摇滚"})
        tap(text);
    EXPECT_EQ(flagged(), QStringList{"摇滚"});
    save("presets");
    const auto rock = hand.middleOf(*hand.find("摇滚"));
    hand.drag(rock, rock + QPointF(160, 0));
    settle();
    EXPECT_TRUE(hand.sees("全部预设")) << "a drag closes nothing here";
    back();
    // 26 of the 30 dB above the lowest point of -15 makes +11 dB for the first band of this
    // preset.
    EXPECT_DOUBLE_EQ(tagged<Slider>(0).value(), 26.0 / 30);
    save("equalizer");
    back();
    for (const char *text : {"摇滚", "石屋", "65", "30"})
        EXPECT_TRUE(hand.sees(text)) << text;
    save("panel");
    // The second tap on 石屋 adds no event, and a knob counts once per turn, not once for each small
    // movement.
    EXPECT_EQ(usage, (QStringList{"env_effect Env StoneHouse", "strenghthen_effect bassBoost",
                                  "strenghthen_effect surroundSound",
                                  "strenghthen_effect leftRightChannelBalance", "sound_effect Rock"}));

    tap("重置音效");
    EXPECT_TRUE(hand.sees(Bundle::text("NORMAL")) && hand.sees("无") && !hand.sees("65"));
    tap("云音效");
    EXPECT_TRUE(hand.sees(Bundle::text("no service set up")));
    save("no-service");
    tap("我的音效");
    save("mine-empty");
}

TEST_P(EffectEditors, TheCurvesWindowAndTheSlidersScrollInStep) {
    open();
    tap("均衡器");
    UIView &window = hand.find<EqCurveView>()->thumb();
    hand.drag(Hand::middleOf(window), Hand::middleOf(window) + QPointF(200, 0));
    // The window has reached the right edge of a 320-point screen, and the sliders must have
    // scrolled along to the highest bands.
    EXPECT_EQ(window.frame().right(), 320);
    EXPECT_TRUE(hand.sees("16K") && !hand.sees("31"));
    // 20 dB lies beyond the track, so the band has to stop at +15, stored as 1500.
    slideBand(9, 20);
    save("equalizer-held");
    hand.lift();
    EXPECT_EQ(presets().currentEqualizerValues().last(), 1500);

    // The thumb of band 5 rests in the middle, so a start 60 points below it touches the bare
    // track, where a drag scrolls instead of changing the gain.
    const QPointF track = Hand::middleOf(tagged<Slider>(5)) + QPointF(0, 60);
    hand.drag(track, track + QPointF(200, 0));
    settle();
    EXPECT_EQ(window.frame().left(), 0);

    stage.window->setFrame({0, 0, 533, 320}); // a phone on its side
    settle();
    EXPECT_LT(window.frame().right(), hand.find<EqCurveView>()->bounds().width());
    hand.drag(Hand::middleOf(window), Hand::middleOf(window) + QPointF(100, 0));
    settle();
    EXPECT_NEAR(window.frame().right(), hand.find<EqCurveView>()->bounds().width(), 0.1);
    EXPECT_TRUE(hand.sees("16K") && !hand.sees("31"));
    save("equalizer-on-its-side");
    stage.window->setFrame({0, 0, 320, 568});
    settle();
    // Band 9 is the one raised above; after the reset its 15 must be gone too.
    tap("重置");
    EXPECT_EQ(presets().currentEqualizerValues(), flatLevels());
    EXPECT_TRUE(hand.sees("自定义") && !hand.sees("15"));
    back();
    // However many bands were moved, the adjustment is reported once.
    EXPECT_EQ(usage, QStringList{"sound_effect Used_advanced_adjust"});
}

TEST_P(EffectEditors, TwoFingersMoveTwoBands) {
    open();
    tap("均衡器");
    slideBand(1, 20);
    slideBand(4, -20, 1);
    slideBand(2, 20, 2);
    // Lifted in another order than they were put down, so each finger must stay tied to its own
    // band throughout.
    for (const int finger : {0, 2, 1})
        hand.lift(finger);
    EXPECT_THAT(presets().currentEqualizerValues().first(5), testing::ElementsAre(0, 1500, 1500, 0, -1500));
}

TEST_P(EffectEditors, OwnPresetsAreSavedRenamedAndDeleted) {
    // The plain default name is taken first, so the suggestion in the dialog has to go on to
    // 自定义预设1.
    presets().addCustomEqWithName("自定义预设", flatLevels());
    open();
    tap("均衡器");
    setBand(2, 6);
    const EqualizerLevels levels = presets().currentEqualizerValues();
    tap("保存预设");
    EXPECT_EQ(hand.find<UIAlertView>()->textField(0)->text(), "自定义预设1");
    save("save-preset");
    answerWith("R&B");
    EXPECT_TRUE(hand.sees(Bundle::text("EqualizerNameAlreadyExist")));
    tap("确定");
    // After a refused name the dialog comes back with what was typed, so it can be corrected.
    EXPECT_EQ(hand.find<UIAlertView>()->textField(0)->text(), "R&B");
    answerWith("ROCK"); // also the key of a text, and of a built-in preset
    EXPECT_TRUE(hand.sees("ROCK"));
    EXPECT_EQ(presets().equalizerValuesArrayByName("ROCK"), levels);
    hand.wait(3000);

    tap("均衡器预设");
    EXPECT_TRUE(flagged().isEmpty());
    tap("全部预设");
    save("all-presets");
    const auto editFirst = [&](const char *command) {
        // Works on the first preset of the list, which is the one saved last; the older 自定义预设 is
        // what remains at the end.
        hand.tap(*hand.find<UITableViewCell>(presets().allCustomEqualizerNames().first())->accessoryView());
        settle();
        save("preset-menu");
        tap(command);
    };
    editFirst("重命名");
    // A blank name is not accepted: its alert is confirmed, and the renaming starts over.
    answerWith(" ");
    tap("确定");
    editFirst("重命名");
    answerWith("夜里");
    EXPECT_EQ(hand.find<UITableViewCell>("夜里")->imageView().alpha(), 1); // ticked
    editFirst("删除");
    tap("确定");
    EXPECT_EQ(presets().allCustomEqualizerNames(), QStringList{"自定义预设"});
    // Announcing another song makes the settings apply again, which shows that the deleted levels
    // do not come back.
    Notices::PlayItemChanged.post(std::make_shared<MediaItem>());
    EXPECT_EQ(presets().currentEqualizerValues(), flatLevels());
    back();
    EXPECT_TRUE(hand.sees("自定义") && hand.sees("31"));
}

TEST_P(EffectEditors, ADeletedPresetChangesNoOtherSetting) {
    const EqualizerLevels night{600, 300, 0, 0, 0, 0, 0, 0, 300, 600};
    const auto song = std::make_shared<MediaItem>(OnlineMusicInfoModel::withSongId(1001), false);
    manager().setCloudAudioEffect(true);
    // Covers both cases: the general setting is another preset, or it is the very one being
    // deleted.
    for (const char *general : {"ROCK", "Night"}) {
        presets().addCustomEqWithName("Night", night);
        presets().setCurrentEqualizerName("Night");
        // Takes over the preset in force, so Night must be current at this point and the general
        // one is chosen afterwards.
        TAEffectItem own = TAEffectItem::withCurrentPreset();
        own.song = EffectSong::of(*song);
        ASSERT_TRUE(manager().saveEffectLocally(own));
        presets().setCurrentEqualizerName(general);
        // With the song announced, its own effect covers the general setting, and deleting the
        // preset must leave it as it is.
        Notices::PlayItemChanged.post(song);
        open();
        tap("均衡器");
        tap("均衡器预设");
        tap("全部预设");
        hand.tap(*hand.find<UITableViewCell>("Night")->accessoryView());
        settle();
        tap("删除");
        tap("确定");
        EXPECT_EQ(presets().currentEqualizerValues(), night) << "it is the song's";
        Notices::PlayItemChanged.post(std::make_shared<MediaItem>());
        EXPECT_EQ(presets().currentEqualizerValues(), presets().equalizerValuesArrayByName(general));
        back();
    }
}

TEST_P(EffectEditors, OnlyThePhoneShowsAGuideAndOnlyOnce) {
    open(true);
    // The tabs are in front at once on the pad, while on the phone the guide covers them the first
    // time. At the second opening they are in front on both.
    EXPECT_EQ(tabs.lock()->isFront(), isPad);
    save("guide");
    open(true);
    EXPECT_TRUE(tabs.lock()->isFront());
}

TEST_P(EffectEditors, EverythingIsInReachInATurnedWindow) {
    open();
    // Upright for the pad and on its side for the phone, the opposite of how each is usually held.
    const QSizeF turned = isPad ? QSizeF(768, 1024) : QSizeF(568, 320);
    stage.window->surface().resize(turned.toSize());
    stage.window->setFrame({{}, turned});
    settle();
    const QPointF low = Hand::middleOf(*hand.find<UITableView>()) + QPointF(0, 60);
    const QPointF high = low - QPointF(0, 140);
    hand.drag(low, high);
    settle();
    tap("高级音效");
    for (const int tag : {Bass, Treble, Surround, Balance, Limiter}) {
        const auto &control = tagged<UIControl>(tag);
        // The view found under the middle of a control must be the control or lie inside it;
        // otherwise something covers it or it has been cut off.
        const auto *touched = stage.window->hitTest(Hand::middleOf(control));
        EXPECT_TRUE(touched && touched->isDescendantOf(control)) << tag;
    }
    save("knobs-turned");
    back();
    // Scrolls the list back, so that the equalizer's entry is in reach again.
    hand.drag(high + QPointF(0, 20), low + QPointF(0, 20));
    settle();
    tap("均衡器");
    EXPECT_GT(tagged<Slider>(0).bounds().height(), 110);
    save("equalizer-turned");
}

TEST_P(EffectEditors, TheClassicTabsAndTheEditorFillAScreenOfAnyWidth) {
    stage.show(EffectLook::screen<NAudioEffectController>());
    EXPECT_TRUE(isMarkerRead(NewMarker::SoundEffects));
    tap(Bundle::text("CLASSIC"));
    EXPECT_EQ(presets().currentMusicStyle(), 88U);
    save("classic-presets");
    tap("高级音效");
    // Knob values are rounded to thousandths, not cut off: 0.4567 becomes 457.
    turn(Treble, 0.4567);
    EXPECT_EQ(TAEqualizerModel::inForce().treble, 457);
    const auto glance = stage.window->add<TVAudioEffectView>({0, 0, 320, 90});
    glance->setEqData(TAEqualizerModel::inForce());
    glance->setMusicStyle(88);
    EXPECT_TRUE(hand.sees(Bundle::text("CLASSIC")));
    save("classic-knobs");
    // Removed again so that its texts and views are not found by the checks that follow.
    glance->removeFromSuperview();

    stage.push(EffectLook::screen<EqualizerAdvController>());
    // The pad has room for every band, so 16K is in sight and the curve needs no window; the phone
    // shows a part and keeps the window.
    EXPECT_EQ(hand.sees("16K"), isPad);
    EXPECT_EQ(hand.find<EqCurveView>()->thumb().hidden(), isPad);
    save("equalizer-alone");
    stage.push(sharedScreens().effects());
    save("panel-alone");
}

} // namespace
