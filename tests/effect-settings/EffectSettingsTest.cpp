/*
 * Plays real sound through the player and the effects, and measures what comes out. Settings are
 * made through the effect objects or the presets, songs of known tones are played into a
 * recording, and the application is launched anew to see whether the sound stays the same. The
 * effects, the settings and the recording outlive a single song, so each measurement depends on
 * what was set and played before it. The last two tests skip the player and ask the effects
 * directly what they were sent.
 */
#include "effect-settings/JoinEffectSettings.h"

#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/Recorder.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effects/EffectSound.h"
#include "foundation/storage/SettingsDictionary.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <random>

namespace {

using Effects = AudioEffectManager;
constexpr int Rate = 44100;
// One tone each for the low, middle and high range, so that a change in one range can be told from
// a change in loudness.
constexpr std::array Tones = {62.0, 1000.0, 12000.0};
// Together the three tones reach at most 4500 of 32767, which leaves about 17 dB for a boost
// before anything clips.
constexpr double ToneAmplitude = 1500;

TAEqualizerPresetsManager &presets() {
    return TAEqualizerPresetsManager::sharedInstance();
}

// The application from its launch on, with the real player and the real effects.
class EffectSettings : public EffectSound {
protected:
    using Gains = std::array<double, Tones.size()>; // dB

    EffectSettings() {
        qputenv("ORVAN_AUDIO", "silent");
        launch();
    }

    // The recording has to be set up before the settings are prepared, and each launch names the
    // same file again.
    void launch() {
        TemporaryHome::restart();
        pan = 0;
        Recorder::record(home.path("heard.wav"), pan);
        joinEffectSettings();
        prepareEffectSettings();
    }

    // A second of the three tones, on the left alone so that the virtualizer has something to widen.
    static Pcm chord() {
        Pcm sound(2 * Rate);
        for (const double frequency : Tones) {
            const Pcm one = tone(frequency, Rate, ToneAmplitude, 1);
            for (std::size_t i = 0; i < sound.size(); i += 2)
                sound[i] = static_cast<std::int16_t>(sound[i] + one[i]);
        }
        return sound;
    }

    MediaItemPtr song(int id, const Pcm &sound) const {
        const QString path = home.path(QString::number(id) + ".wav");
        writeWav(path.toStdString(), sound, Rate);
        const auto item = std::make_shared<MediaItem>();
        item->setItemWithId(id, LocationType::AbsolutePath, "song", {}, {});
        item->setFilePath(path);
        return item;
    }

    // Plays two songs of a second each, restarts, and answers what was heard of them.
    std::array<Pcm, 2> playAndRestart(const Pcm &first, const Pcm &second) {
        auto &player = AuMusicPlayer::sharedMusicPlayer();
        for (const MediaItemPtr &item : {song(-2, first), song(-3, second)}) {
            // Stays true once the end was seen, even if another status follows before the run loop
            // looks at it.
            bool ended = false;
            const auto watching = Notices::PlayStatusChanged.observe(
                [&](const PlayStatus &now) { ended = ended || now.status == PlaybackStatus::Completed; });
            player.setPlayerList(nullptr, {item});
            player.setRepeatMode(RepeatMode::Once);
            player.playMediaItem(item);
            EXPECT_TRUE(RunLoop::runUntil([&] { return ended; }, std::chrono::seconds(20)));
            RunLoop::settle();
        }
        launch();
        // Read before anything else is played, as the next songs are recorded under the same name.
        // Two songs of one second in two channels make 4 * 44100 = 176400 samples, the first half
        // belonging to the first song.
        const auto heard = readWav(home.path("heard.wav").toStdString()).samples;
        EXPECT_EQ(heard.size(), 4U * Rate);
        const auto middle = heard.begin() + std::ssize(heard) / 2;
        return {Pcm(heard.begin(), middle), Pcm(middle, heard.end())};
    }

    // 0 dB means unchanged; a tone that comes out at 3000 instead of 1500 gives 20 * log10(2),
    // about 6 dB.
    static Gains gainsOf(const Pcm &heard) {
        Gains gains;
        for (std::size_t i = 0; i < Tones.size(); ++i)
            gains[i] = 20 * std::log10(amplitudeOf(Tones[i], Rate, heard) / ToneAmplitude);
        return gains;
    }

    // What the effects do to the first song, which they must do to the next one and after a restart too.
    Gains lastingGains() {
        const auto before = playAndRestart(chord(), chord());
        const auto after = playAndRestart(chord(), chord());
        const Gains first = gainsOf(before[0]);
        for (const Pcm &later : {before[1], after[0], after[1]})
            for (std::size_t i = 0; i < Tones.size(); ++i)
                EXPECT_NEAR(gainsOf(later)[i], first[i], 0.2) << Tones[i] << " Hz";
        return first;
    }

    // The highest sample that the effects make of sound at full scale.
    static int peakOfLoudSound() {
        Pcm sound = tone(55, Rate, 32767, 0.15);
        std::minstd_rand random(1);
        std::generate_n(std::back_inserter(sound), Rate / 5,
                        [&] { return static_cast<std::int16_t>(random()); });
        Pcm silence(Rate / 2);
        play(silence); // the change is ramped
        play(sound);
        // play() changes the samples in place, so the peak is that of the result. The lowest
        // sample is negated as an int, where -32768 becomes 32768 without overflow.
        return std::max<int>(std::ranges::max(sound), -std::ranges::min(sound));
    }

    // The recorder is given a reference to this value, which must therefore live as long as the
    // recording does.
    std::atomic<float> pan = 0;
    const TemporaryHome home;
};

TEST_F(EffectSettings, LeaveTheSoundAloneUntilTheUserSetsThem) {
    // The limiter is on from the start, yet it must leave sound this quiet unchanged to the last
    // sample.
    EXPECT_EQ(sharedSettingsDictionary()->value("PreventingSonicBoom"), 1);
    const auto heard = playAndRestart(chord(), chord());
    EXPECT_TRUE(heard[0] == chord() && heard[1] == chord());
}

TEST_F(EffectSettings, ABandSetBeforeTheFirstSongHolds) {
    // Levels are hundredths of a decibel, so -900 must lower the 1000 Hz tone in band 5 by 9 dB
    // and leave the outer two alone.
    presets().setEqualizerValue(-900, 5);
    const Gains gains = lastingGains();
    EXPECT_NEAR(gains[0], 0, 0.5);
    EXPECT_NEAR(gains[1], -9, 0.5);
    EXPECT_NEAR(gains[2], 0, 0.5);
}

TEST_F(EffectSettings, APresetHolds) {
    presets().setCurrentEqualizerName("BASS");
    const Gains gains = lastingGains();
    EXPECT_GT(gains[0], gains[2] + 9);
}

TEST_F(EffectSettings, EachKnobHoldsAndSwitchesOffAgain) {
    const std::pair<QStringView, int> cases[] = {
        {u"bassBoost", 800}, {u"trebleBoost", 600}, {u"virtualizer", 1000}, {u"Reverb", 5}};
    for (const auto &[key, value] : cases) {
        SCOPED_TRACE(key.toString().toStdString());
        // Looks the effect up at each use instead of holding it across the restarts in between.
        // The cast is unchecked, so the keys must name effects with a single value.
        const auto knob = [name = key] {
            return static_cast<ScalarAudioEffect *>(Effects::createAudioEffect(name));
        };
        knob()->setAudioEffect(value);
        const auto [low, middle, high] = lastingGains();
        if (key == u"bassBoost")
            EXPECT_GT(low, middle + 6);
        else if (key == u"trebleBoost")
            EXPECT_GT(high, low + 6);
        else
            EXPECT_GT(std::max({std::abs(low), std::abs(middle), std::abs(high)}), 1);
        EXPECT_EQ(knob()->getAudioEffect(), value);
        knob()->setAudioEffect(0);
        // At 0 the effect must drop out completely, not just become faint. The second song is
        // compared, as the change is ramped and may reach into the first.
        EXPECT_TRUE(playAndRestart(chord(), chord())[1] == chord());
    }
}

TEST_F(EffectSettings, TheReverbOfASongDoesNotRingIntoTheNext) {
    Effects::createReverbAudioEffect()->setAudioEffect(5);
    const Pcm silence(2 * Rate);
    // The second song is pure silence, so a single sample of leftover reverb would show.
    EXPECT_TRUE(playAndRestart(chord(), silence)[1] == silence);
}

TEST_F(EffectSettings, TheBalanceReachesTheOutput) {
    Effects::createChannelBalanceAudioEffect()->setAudioEffect(-500);
    playAndRestart(chord(), chord());
    RunLoop::settle();
    EXPECT_EQ(pan, -0.5F);
    // 1000 is the right end of the range. -1001 lies outside and is ignored, so the balance stays
    // at 1; a clamped value would have moved it to -1.
    for (const int balance : {1000, -1001}) {
        Effects::createChannelBalanceAudioEffect()->setAudioEffect(balance);
        RunLoop::settle();
        EXPECT_EQ(pan, 1.0F);
    }
}

TEST_F(EffectSettings, NoPresetClipsUnlessTheLimiterIsOff) {
    // The first name in the list is left out.
    for (const QString &name : presets().allPresetNames().mid(1)) {
        presets().setCurrentEqualizerName(name);
        EXPECT_LT(peakOfLoudSound(), 32767) << qPrintable(name);
    }
    presets().setCurrentEqualizerName("DANCE");
    Effects::createPreventingSonicBoomAudioEffect()->setAudioEffect(0);
    // The launch shows that switching the limiter off is remembered; without it the loud sound
    // reaches full scale again.
    launch();
    EXPECT_GE(peakOfLoudSound(), 32767);
}

TEST_F(EffectSettings, AStrengthFollowsTheKnobInHundreds) {
    auto &bass = *Effects::createBassBoostAudioEffect();
    const auto sent = [&](int value) {
        bass.setAudioEffect(value);
        return bass.audioEffect().GetPreset(1);
    };
    EXPECT_EQ(sent(250), 250);
    // 230 lies in the same hundred as 250 and is not sent, though it is remembered:
    // setAudioEffectWithLastValue() then sends it. The order of these lines matters, as each
    // compares with what went before.
    EXPECT_EQ(sent(230), 250);
    bass.setAudioEffectWithLastValue();
    EXPECT_EQ(bass.audioEffect().GetPreset(1), 230);
    EXPECT_EQ(sent(300), 300);
    EXPECT_EQ(sent(5), 5);
    EXPECT_EQ(bass.getAudioEffect(), 5);
    EXPECT_EQ(sent(530), 530) << "the value 5 is not the fifth step";
    // Values outside 0 to 1000 are stored but never sent, not even when the last value is applied
    // again. 65536 + 700 would look like a valid 700 if it were cut to 16 bits.
    for (const int outside : {-1, 1001, 65536 + 700}) {
        EXPECT_EQ(sent(outside), 530);
        EXPECT_EQ(sharedSettingsDictionary()->value("bassBoost"), outside);
        bass.setAudioEffectWithLastValue();
        EXPECT_EQ(bass.audioEffect().GetPreset(1), 530);
    }
}

TEST_F(EffectSettings, TheEqualizerTakesTenLevelsWithinItsRange) {
    auto &equalizer = *Effects::createEqualizerAudioEffect();
    const EqualizerLevels levels{300, 65536, -9000, 0, 0, 0, 0, 0, 0, 0};
    equalizer.setAudioEffectWithArray(levels);
    // Nine levels are not a full set and are ignored, so the ten before them remain saved, in the
    // form in which they were given.
    equalizer.setAudioEffectWithArray(EqualizerLevels(9, 100));
    EXPECT_EQ(equalizer.lastSavedArray(), levels);
    // A second object for the same effect reads what was really sent: 65536 is limited to 1500 and
    // -9000 to -1500, while 300 passes unchanged.
    const auto other = AppleCRaAudioEffect::withEffectUUID(effects::uuidOf(AudioEffectType::Equalizer));
    ASSERT_TRUE(other);
    EXPECT_EQ(other->GetBandLevel(2, 0), 300);
    EXPECT_EQ(other->GetBandLevel(2, 1), 1500);
    EXPECT_EQ(other->GetBandLevel(2, 2), -1500);
    // The same object is returned for each request, and the key is matched with its capital
    // letter.
    EXPECT_EQ(Effects::createAudioEffect(u"Equalizer"), &equalizer);
    EXPECT_EQ(Effects::createAudioEffect(u"equalizer"), nullptr);
}

} // namespace
