/*
 * Plays made-up tones and a recorded song through the media player into a Device that moves on
 * just when a test asks it to, and examines every sample that would have been heard. playUntil()
 * calls playBlock() again and again, which fetches sound through the player's render callback,
 * lets it wait in a queue and hands out the oldest block. When the player asks for renewal, most
 * of the queue is dropped and the player is told how many frames to make again. The player works
 * on threads of its own, so the queue and the volume are guarded by a lock. Effects come from a
 * manager shared by the whole program, which SoftTone releases after each test.
 */
#include "effects/AudioEffectType.h"
#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"
#include "engine/control/IRaMediaPlayer.h"
#include "platform/audio/GlidingVolume.h"
#include "platform/audio/SoundAhead.h"
#include "support/SoundComparison.h"

#include <QTemporaryDir>
#include <cmath>
#include <deque>
#include <gtest/gtest.h>
#include <mutex>
#include <numbers>
#include <random>
#include <source_location>
#include <stdexcept>
#include <thread>

using namespace std::chrono_literals;

namespace {

// A device that plays when the test says so. Like a real one it takes the sound some time before it is heard,
// and drops what waits there when it is stopped. One that takes much ahead can take most of it back.
class Device {
public:
    // Keeps a record of as many frames as can wait: 100 blocks of 512 samples are 25600 stereo
    // frames.
    explicit Device(std::size_t blocksAhead = Reach) : blocksAhead_(blocksAhead) {
        sound_.keep(blocksAhead * Block / 2);
    }
    // The outputs refer to this device, so it must outlive the player; the tests declare it first
    // for that reason.
    AudioOutputFactory factory() {
        return [this] { return std::make_unique<Output>(*this); };
    }

    // Until it is so. Answers all that was heard.
    std::vector<std::int16_t> playUntil(const std::function<bool()> &isSo,
                                        std::source_location caller = std::source_location::current()) {
        // Gives up after 30 s, so that a condition that never comes true ends in a message, not in
        // a test that hangs. The caller's line comes from the default argument, which is evaluated
        // where the call stands; through a helper lambda it is the line in the helper.
        const auto end = std::chrono::steady_clock::now() + 30s;
        std::vector<std::int16_t> heard;
        // The condition is checked before each block, so if it is true from the start, nothing is
        // played and the answer is empty.
        while (!isSo()) {
            if (std::chrono::steady_clock::now() > end)
                throw std::runtime_error("line " + std::to_string(caller.line()) + " waits in vain");
            playBlock(heard);
            // Where nothing comes, the player gets some of the time that a real device would leave it.
            std::this_thread::sleep_for(isStopped() || runsDry() ? 1ms : 0ms);
        }
        return heard;
    }
    // Also true before the first start, when nothing has been handed over yet.
    bool isStopped() {
        const std::lock_guard guard(lock_);
        return !running_ && ahead_.empty();
    }

    // Looks at the newest block, not at the one heard next: if it is all zero, the player had
    // nothing to give at the last request, though older sound may still be waiting.
    bool runsDry() {
        const std::lock_guard guard(lock_);
        return !ahead_.empty() && std::ranges::count(ahead_.back(), 0) == std::ssize(ahead_.back());
    }

    // Both channels together, so 256 frames or about 5.8 ms at 44100 Hz.
    static constexpr std::size_t Block = 512; // samples
    static constexpr std::size_t Reach = 8;   // blocks that can't be taken back

private:
    using Sound = std::vector<std::int16_t>;

    // Holds nothing but a reference; queue, volume and callbacks live in the Device, where the
    // test can reach them.
    class Output final : public AudioOutput {
    public:
        explicit Output(Device &device) : device_(device) {}
        // Stops first, because playBlock() calls the render callback just while running_ is set.
        // The format isn't looked at: the device counts on stereo at 44100 Hz throughout.
        RaResult open(AudioFormat, RenderCallback render) override {
            stop();
            device_.render_ = std::move(render);
            return RaKErrNone;
        }
        void setTakeBack(TakeBackCallback takeBack) override { device_.takeBack_ = std::move(takeBack); }
        // Takes no lock and drops nothing itself; playBlock() finds the flag at its next turn.
        void renew() override { device_.renewal_ = true; }
        // Begins silent so that the volume glides up from zero. A renewal still asked for is
        // forgotten, since stop() has emptied the queue and there is nothing to take back.
        RaResult start() override {
            const std::lock_guard guard(device_.lock_);
            device_.volume_.beginSilent();
            device_.renewal_ = false;
            device_.running_ = true;
            return RaKErrNone;
        }
        void stop() override {
            const std::lock_guard guard(device_.lock_);
            device_.running_ = false;
            device_.ahead_.clear();
        }
        void setVolume(float volume) override { device_.volume_.set(volume); }
        void setPan(float pan) override { device_.volume_.setPan(pan); }
        // The time that a full queue lasts: 200 blocks are 51200 frames, or 1160 ms, and the usual
        // 8 blocks are 46 ms.
        std::chrono::milliseconds latency() const override {
            return std::chrono::milliseconds(device_.blocksAhead_ * Block / 2 * 1000 / 44100);
        }

    private:
        Device &device_;
    };

    // Plays one block. The callbacks run with lock_ held, so they must not call start() or stop(),
    // which take the same lock. A request to renew is moved to takesBack_ in one call and acted on
    // in the next, after another block has been fetched. Devices that hold no more than Reach
    // ignore it.
    void playBlock(Sound &heard) {
        const std::lock_guard guard(lock_);
        // Asked for it, it first has to find out how much it can take back, and takes more sound meanwhile.
        if (std::exchange(takesBack_, renewal_.exchange(false)) && blocksAhead_ > Reach &&
            ahead_.size() > Reach) {
            // With 200 blocks waiting, (200 - 8) * 512 / 2 = 49152 frames are given back. The
            // oldest 8 blocks stay, and the loop below fetches the new sound right behind them in
            // the same call.
            const std::size_t frames = (ahead_.size() - Reach) * Block / 2;
            ahead_.resize(Reach);
            sound_.takeBack(frames);
            volume_.jump();
            takeBack_(frames);
        }
        // Fills up to one block more than blocksAhead_, because the front one is played and
        // removed below.
        while (running_ && ahead_.size() <= blocksAhead_) {
            // Starts out as zeros, so whatever the callback leaves unfilled is heard as silence
            // and noticed by runsDry().
            Sound block(Block);
            render_(block);
            volume_.apply(block, 2, block.data());
            // Recorded after the volume was applied, so it is the sound as it will be heard.
            sound_.add(block);
            ahead_.push_back(std::move(block));
        }
        // With an empty queue a block of zeros is heard, so time passes in the result while the
        // player is stopped.
        const Sound silence(Block);
        const Sound &now = ahead_.empty() ? silence : ahead_.front();
        heard.insert(heard.end(), now.begin(), now.end());
        if (!ahead_.empty())
            ahead_.pop_front();
    }

    const std::size_t blocksAhead_;
    std::atomic<bool> renewal_ = false;
    std::mutex lock_; // guards what follows
    RenderCallback render_;
    TakeBackCallback takeBack_;
    GlidingVolume volume_;
    SoundAhead sound_;
    bool running_ = false;
    // Set while a renewal waits for its second turn in playBlock().
    bool takesBack_ = false;
    std::deque<Sound> ahead_;
};

struct Listener final : IRaMediaPlayerObserver {
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override {
        last = event.code;
        // Counts starts and pauses alike, so a test can wait until as many were reported as it has
        // asked for.
        turns += event.code == RaPlayerEventCode::PlayStarted || event.code == RaPlayerEventCode::PlayPaused;
    }
    std::atomic<RaPlayerEventCode> last{};
    std::atomic<int> turns = 0;
};

class SoftTone : public testing::Test {
protected:
    // The effects manager outlives a single test; without this, settings would change the sound of
    // the next one.
    ~SoftTone() override { CRaAudioEffectManager::ReleaseInstance(); }

    static void set(AudioEffectType type, std::int32_t parameter, std::int16_t value) {
        const auto effect = CRaAudioEffectManager::Instance().GetEffect(effects::uuidOf(type));
        ASSERT_EQ(effect->SetParameter({parameter}, value), effects::Ok);
        effect->Enable();
    }

    // Writes 12 s of a 100 Hz sine that peaks at 9000, the same in all channels. One period is 441
    // frames. The leading silence replaces whole seconds, where the sine passes through zero, so
    // the tone sets in without a click. Each call overwrites the same file.
    std::string tone(int channels, int silentSeconds = 0) const {
        constexpr int Rate = 44100;
        std::vector<std::int16_t> samples;
        for (int i = 0; i < 12 * Rate; ++i)
            samples.insert(samples.end(), static_cast<std::size_t>(channels),
                           i < silentSeconds * Rate
                               ? std::int16_t{0}
                               : static_cast<std::int16_t>(
                                     std::lrint(9000 * std::sin(2 * std::numbers::pi * 100 * i / Rate))));
        const std::string path = folder_.filePath("tone.wav").toStdString();
        writeWav(path, samples, Rate, channels);
        return path;
    }

private:
    const QTemporaryDir folder_;
};

} // namespace

TEST_F(SoftTone, NeverClicksWhateverTheUserDoes) {
    const struct {
        const char *name;
        std::function<void()> switchOn;
    } effects[] = {
        {"none", [] {}},
        {"equalizer", [] { set(AudioEffectType::Equalizer, 6, 9); }},
        {"bass", [] { set(AudioEffectType::BassBoost, 1, 700); }},
        {"treble", [] { set(AudioEffectType::TrebleBoost, 1, 700); }},
        {"virtualizer", [] { set(AudioEffectType::Virtualizer, 1, 700); }},
        {"room", [] { set(AudioEffectType::Reverb, 0, 4); }},
        {"all",
         [] {
             set(AudioEffectType::Equalizer, 6, 9);
             set(AudioEffectType::BassBoost, 1, 700);
             set(AudioEffectType::TrebleBoost, 1, 700);
             set(AudioEffectType::Virtualizer, 1, 700);
             set(AudioEffectType::Reverb, 0, 4);
         }},
    };
    const std::string song = tone(2);
    // Takes each effect twice: run / 2 chooses it, and an even or odd run chooses the device. Run
    // 3 is the equalizer with 100 blocks ahead, where sound is taken back; with Reach blocks it
    // isn't.
    for (std::size_t run = 0; run < 2 * std::size(effects); ++run) {
        const auto &[name, switchOn] = effects[run / 2];
        const std::size_t blocksAhead = run % 2 == 0 ? Device::Reach : 100;
        SCOPED_TRACE(name + std::string(", blocks ahead: ") + std::to_string(blocksAhead));
        // Removes the effects of the run before, ahead of switching on this run's.
        CRaAudioEffectManager::ReleaseInstance();
        switchOn();
        Device device(blocksAhead);
        Listener listener;
        const auto player = CreateMediaPlayer(listener, device.factory());
        std::vector<std::int16_t> heard;
        // Checks what was heard in one step and carries its last 4 samples, two stereo frames,
        // over to the next. A click exactly where two steps meet is found that way. The minimum
        // covers steps in which fewer were heard.
        const auto play = [&](const char *what, const std::function<bool()> &until) {
            const auto now = device.playUntil(until);
            heard.insert(heard.end(), now.begin(), now.end());
            EXPECT_LT(sharpestBend(heard), 150) << what;
            heard.erase(heard.begin(), heard.end() - std::min<std::ptrdiff_t>(4, std::ssize(heard)));
        };
        // The upper limit matters after a jump back: with passes(1801, 7000) a position of 7720,
        // still from before the jump, doesn't count, while 1900 does. Both numbers are copied into
        // the inner lambda, because the parameters are gone when it is called.
        const auto passes = [&](std::int64_t position, std::int64_t formerPosition = 12'000) {
            return [&, position, formerPosition] {
                const auto now = player->GetPosition();
                return now > position && now < formerPosition;
            };
        };

        player->SetDataSourceSync(song, 1);
        player->Play();
        play("begins", passes(503));
        player->SetPosition(7003);
        play("jumps", passes(7211));
        player->Pause();
        play("pauses", [&] { return device.isStopped(); });
        player->Resume();
        play("goes on", passes(7707));
        // The three commands follow each other without a block being played between them, so the
        // jump falls into a pause that may not have been carried out yet.
        player->Pause();
        player->SetPosition(1507);
        player->Resume();
        play("jumps in a pause", passes(1801, 7000));
        player->SetDataSourceSync(song, 2);
        // The range ends by itself after about half a second, so this step waits for the
        // completion and not for a position.
        player->SetPlayRange(1002, 1503);
        player->Play();
        play("plays a part of another song",
             [&] { return listener.last == RaPlayerEventCode::PlayCompleted; });
        player->SetDataSourceSync(song, 3);
        player->Play();
        play("plays the next one", passes(307));
        player->Stop();
        play("ends", [&] { return device.isStopped(); });
    }
}

TEST_F(SoftTone, ChangesAtOnceHoweverMuchWaitsToBeHeard) {
    // (8 + 6) * 512 = 7168 samples, about 81 ms: the 8 blocks that can't be taken back and 6 more
    // for the answer. The device holds over a second, so a change that waited behind all of it
    // would come far too late.
    constexpr std::ptrdiff_t Soon = (Device::Reach + 6) * Device::Block;
    const auto isLoud = [](int sample) { return sample > 8000; };
    Device device(200);
    Listener listener;
    const auto player = CreateMediaPlayer(listener, device.factory());
    // Waits without playing a block, so the pause has to be reported while the device stands
    // still.
    const auto pause = [&] {
        player->Pause();
        while (listener.last != RaPlayerEventCode::PlayPaused)
            std::this_thread::yield();
    };
    player->SetDataSourceSync(tone(2), 1);
    player->Play();
    device.playUntil([&] { return player->GetPosition() > 3000; });

    pause();
    const auto ending = device.playUntil([&] { return device.isStopped(); });
    // The tone peaks at 9000, so a sample above 8000 after that time means that it plays on at
    // nearly full volume.
    EXPECT_EQ(std::find_if(ending.begin() + Soon, ending.end(), isLoud), ending.end());
    const auto position = player->GetPosition();
    player->Resume();
    device.playUntil([&] { return player->GetPosition() > position + 1000; });
    set(AudioEffectType::BassBoost, 1, 1000);
    const auto boosted = device.playUntil([&] { return player->GetPosition() > position + 2000; });
    // The 2000 samples span more than two periods of 882, so a peak is among them. Without the
    // boost it would be 9000.
    EXPECT_GT(*std::max_element(boosted.begin() + Soon, boosted.begin() + Soon + 2000), 11'000);

    // What was taken back is heard later, and once.
    pause();
    device.playUntil([&] { return device.isStopped(); });
    // What remains of the 12 s, in milliseconds, at the moment of the pause.
    const auto left = 12'000 - player->GetPosition();
    player->Resume();
    const auto rest = device.playUntil([&] { return listener.last == RaPlayerEventCode::PlayCompleted; });
    const auto first = std::ranges::find_if(rest, isLoud);
    const auto last = std::find_if(rest.rbegin(), rest.rend(), isLoud).base();
    // 88.2 samples are one millisecond. Sound heard twice would make the stretch longer than what
    // was left, and lost sound would make it shorter; base() points just behind the last loud
    // sample.
    EXPECT_NEAR(static_cast<double>(last - first) / 88.2, static_cast<double>(left), 20);
}

// As on a busy machine, or when a network is slow: the player's thread gets no time until all is handed over
// that it has decoded.
TEST_F(SoftTone, IsWholeWhenSomeOfItComesLate) {
    // Keeps the player's thread inside the second report of a start until goesOn is set. The
    // counter grows at starts alone, because the first half of the condition is false for them and
    // the second is evaluated just then.
    struct HeldUp final : IRaMediaPlayerObserver {
        void PlayerNotifdEdaru(const RaPlayerEvent &event) override {
            isOver = event.code == RaPlayerEventCode::PlayCompleted;
            if (event.code != RaPlayerEventCode::PlayStarted || ++starts != 2)
                return;
            while (!goesOn)
                std::this_thread::yield();
        }
        // These are shared between the player's thread and the test, hence atomic.
        std::atomic<int> starts = 0;
        std::atomic<bool> goesOn = false;
        std::atomic<bool> isOver = false;
    } listener;
    Device device(200);
    const auto player = CreateMediaPlayer(listener, device.factory());
    player->SetDataSourceSync(tone(2), 1);
    player->Play();
    std::vector<std::int16_t> heard;
    const auto play = [&](const std::function<bool()> &until) {
        const auto now = device.playUntil(until);
        heard.insert(heard.end(), now.begin(), now.end());
    };
    play([&] { return player->GetPosition() > 1000; });
    player->Pause();
    player->Resume();
    play([&] { return listener.starts == 2; });
    // True at the 21st check, after 20 blocks have been played.
    play([blocks = 0]() mutable { return ++blocks > 20; }); // the silence of the pause is taken back
    // Goes on until the newest block holds nothing, which shows that the held-up thread has left
    // no more decoded sound.
    play([&] { return device.runsDry(); });
    listener.goesOn = true;
    play([&] { return listener.isOver.load(); });
    const auto isLoud = [](int sample) { return sample > 8000; };
    const auto first = std::ranges::find_if(heard, isLoud);
    const auto last = std::find_if(heard.rbegin(), heard.rend(), isLoud).base();
    // Measured from the first loud sample to the last, with any silence in between. Of the 12 s,
    // 0.3 s are allowed for the soft beginning and other losses.
    EXPECT_GT(static_cast<double>(last - first) / 88'200, 11.7);
}

TEST_F(SoftTone, GrowsSteadilyHoweverOftenSettingsChange) {
    Device device(100);
    Listener listener;
    const auto player = CreateMediaPlayer(listener, device.factory());
    player->SetDataSourceSync(tone(2), 1);
    player->Play();
    // Sets the volume anew before each block, so the rise from silence is interrupted over and
    // over and has to go on from where it was.
    const auto heard = device.playUntil([&] {
        player->SetVolume(1);
        return player->GetPosition() > 300;
    });
    // One period of the tone in stereo, 44100 / 100 = 441 frames. A stretch of that length
    // contains a peak wherever it begins, so its maximum tells the loudness.
    constexpr std::ptrdiff_t Period = 2 * 441;
    int before = 0;
    for (auto at = heard.begin(); heard.end() - at >= Period; at += Period) {
        const int loudness = *std::max_element(at, at + Period);
        // A fall of up to 20 from one period to the next is tolerated; the message gives the
        // number of the period.
        EXPECT_GE(loudness, before - 20) << (at - heard.begin()) / Period;
        before = loudness;
    }
    // Guards against a sound that never falls because it never rises: in the end it must be close
    // to 9000.
    EXPECT_GT(before, 8900);
}

TEST_F(SoftTone, IsNotInTheRoomBeforeItBegins) {
    Device device(200);
    Listener listener;
    set(AudioEffectType::Reverb, 0, 5);
    const auto player = CreateMediaPlayer(listener, device.factory());
    // The tone begins after 3 s. The device holds 1.16 s, so shortly before 2900 ms the tone has
    // already been made, though nobody has heard it. Making the sound again must not let its echo
    // into the silence before it.
    player->SetDataSourceSync(tone(2, 3), 1);
    player->Play();
    const auto heard = device.playUntil([&] {
        player->SetVolume(1);
        return player->GetPosition() > 2900;
    });
    EXPECT_LT(*std::ranges::max_element(heard), 5);
}

TEST_F(SoftTone, IsShownWhenItIsHeard) {
    constexpr int Silence = 3;
    Device device(200);
    Listener listener;
    const auto player = CreateMediaPlayer(listener, device.factory());
    player->SetDataSourceSync(tone(2, Silence), 1);
    player->Play();
    std::vector<std::int16_t> wave(2048);
    // Stays at the last position without a wave, while the loop ends at the first one with it.
    // Together they enclose the moment at which the tone was first shown.
    std::int64_t last = 0; // position at which it wasn't shown
    device.playUntil([&] {
        const auto position = player->GetPosition();
        EXPECT_EQ(player->GetCurFreqAndWave({}, wave, 1024), RaKErrNone);
        const bool isShown = *std::ranges::max_element(wave) > 0;
        last = isShown ? last : position;
        return isShown;
    });
    constexpr int Window = 50;
    // The first bound fails if the wave comes over 50 ms late, the second if it comes over 50 ms
    // early. A wave taken from what was just handed over would come more than a second early.
    EXPECT_LT(last, Silence * 1000 + Window);
    EXPECT_GT(player->GetPosition(), Silence * 1000 - Window);
}

TEST_F(SoftTone, IsShownWhileItIsMadeAnew) {
    Device device(200);
    Listener listener;
    set(AudioEffectType::Reverb, 0, 5);
    const auto player = CreateMediaPlayer(listener, device.factory());
    player->SetDataSourceSync(tone(2), 1);
    player->Play();
    // Asks for the wave without pause on a second thread while the sound is renewed. Declared
    // after the player, the jthread is stopped and joined before the player is destroyed, even if
    // playUntil() throws.
    const std::jthread screen([&](const std::stop_token &end) {
        std::vector<std::int16_t> wave(2048);
        for (; !end.stop_requested(); std::this_thread::yield())
            EXPECT_EQ(player->GetCurFreqAndWave({}, wave, 1024), RaKErrNone);
    });
    device.playUntil([&] {
        player->SetVolume(1);
        return player->GetPosition() > 300;
    });
}

TEST_F(SoftTone, GetsTheEffectsFromOneChannelToo) {
    // Takes a new device and player for each measurement; the effects stay set from one to the
    // next, as they belong to the shared manager.
    const auto loudness = [&](int channels) {
        Device device;
        Listener listener;
        const auto player = CreateMediaPlayer(listener, device.factory());
        player->SetDataSourceSync(tone(channels), 1);
        player->Play();
        // The first second is thrown away, so that neither the soft beginning nor the onset of an
        // effect is measured.
        device.playUntil([&] { return player->GetPosition() > 1000; });
        const auto heard = device.playUntil([&] { return player->GetPosition() > 1500; });
        return *std::ranges::max_element(heard);
    };
    EXPECT_NEAR(loudness(1), 9000, 10);
    set(AudioEffectType::BassBoost, 1, 1000);
    const int boosted = loudness(2);
    EXPECT_GT(boosted, 12'000);
    // Equal to the last digit: one channel must go through the same steps as two.
    EXPECT_EQ(loudness(1), boosted);
}

// Gives the player random commands and then checks that the song comes unchanged from a given
// place. No effect may be switched on here, because the samples are compared exactly.
TEST(Song, GoesOnWholeFromItsPlaceWhateverCameBefore) {
    const std::string path = testAudioPath("music-44100-stereo.wav");
    const auto song = readWav(path).samples;
    Device device(200);
    Listener listener;
    const auto player = CreateMediaPlayer(listener, device.factory());
    // A fixed seed, and a generator whose numbers the standard lays down, so each run gives the
    // same commands.
    std::minstd_rand random(1);
    int turns = 0;
    for (std::uint32_t source = 1; source <= 10; ++source) {
        player->SetDataSourceSync(path, source);
        player->Play();
        ++turns;
        bool isPaused = false;
        const auto pauseOrResume = [&] {
            isPaused ? player->Resume() : player->Pause();
            isPaused = !isPaused;
            ++turns;
        };
        for (int command = 0; command < 20; ++command) {
            // Two of the four numbers lead to the default, so about half of the commands pause or
            // resume.
            switch (random() % 4) {
            case 0:
                player->SetPosition(random() % 2000);
                break;
            case 1:
                player->SetVolume(1);
                break;
            default:
                pauseOrResume();
            }
            // Plays 0 to 14 blocks before the next command: a 3 is counted down over three blocks,
            // and the fourth check ends it.
            device.playUntil([blocks = random() % 15]() mutable { return blocks-- == 0; });
        }
        // Leaves the player paused whatever came before, so the jump below is made in a pause.
        if (!isPaused)
            pauseOrResume();
        // A jump overtakes the pauses that wait for the player, and some of its place would be heard.
        while (listener.turns != turns)
            std::this_thread::yield();
        const auto place = static_cast<std::int64_t>(random() % 3000);
        player->SetPosition(place);
        // Both must hold: the old sound has ended, and the jump has been carried out.
        device.playUntil([&] { return device.isStopped() && player->GetPosition() == place; });
        pauseOrResume();
        const auto heard = device.playUntil([&] { return player->GetPosition() > place + 1300; });
        // Skips 300 ms in which the volume still rises. For place 1000 that is 1300 * 441 / 10 =
        // 57330 frames, sample 114660. Doubling after the division keeps the number even, so it
        // points to a left channel.
        const auto expected = song.begin() + 2 * ((place + 300) * 441 / 10);
        // 70560 samples, or 800 ms, must come in one piece. They end 1100 ms behind the place,
        // within the 1300 ms that were played.
        EXPECT_NE(std::search(heard.begin(), heard.end(), expected, expected + 88'200 * 4 / 5), heard.end())
            << source;
    }
}
