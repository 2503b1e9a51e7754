#include "effects/AudioEffectType.h"
#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"
#include "engine/control/IRaMediaPlayer.h"
#include "platform/audio/GlidingVolume.h"
#include "support/SoundComparison.h"

#include <QTemporaryDir>
#include <cmath>
#include <deque>
#include <gtest/gtest.h>
#include <mutex>
#include <numbers>
#include <thread>

using namespace std::chrono_literals;

namespace {

// A device that plays when the test says so. Like a real one it takes the sound some time before it is heard,
// and drops what waits there when it is stopped.
class Device {
public:
    AudioOutputFactory factory() {
        return [this] { return std::make_unique<Output>(*this); };
    }

    // Until it is so. Answers all that was heard.
    std::vector<std::int16_t> playUntil(const std::function<bool()> &isSo) {
        std::vector<std::int16_t> heard;
        while (!isSo()) {
            playBlock(heard);
            std::this_thread::yield();
        }
        return heard;
    }
    bool isStopped() {
        const std::lock_guard guard(lock_);
        return !running_ && ahead_.empty();
    }

private:
    static constexpr std::size_t Block = 512; // samples
    static constexpr std::size_t BlocksAhead = 8;
    using Sound = std::vector<std::int16_t>;

    class Output final : public AudioOutput {
    public:
        explicit Output(Device &device) : device_(device) {}
        RaResult open(AudioFormat, RenderCallback render) override {
            stop();
            device_.render_ = std::move(render);
            return RaKErrNone;
        }
        RaResult start() override {
            const std::lock_guard guard(device_.lock_);
            device_.volume_.beginSilent();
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
        std::chrono::milliseconds latency() const override { return 46ms; }

    private:
        Device &device_;
    };

    void playBlock(Sound &heard) {
        const std::lock_guard guard(lock_);
        if (running_) {
            Sound block(Block);
            render_(block);
            volume_.apply(block, 2, block.data());
            ahead_.push_back(std::move(block));
        }
        const bool isDue = ahead_.size() > BlocksAhead;
        const Sound silence(Block);
        const Sound &now = isDue ? ahead_.front() : silence;
        heard.insert(heard.end(), now.begin(), now.end());
        if (isDue)
            ahead_.pop_front();
    }

    std::mutex lock_; // guards all of it
    RenderCallback render_;
    GlidingVolume volume_;
    bool running_ = false;
    std::deque<Sound> ahead_;
};

struct Listener final : IRaMediaPlayerObserver {
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override { last = event.code; }
    std::atomic<RaPlayerEventCode> last{};
};

class SoftTone : public testing::Test {
protected:
    ~SoftTone() override { CRaAudioEffectManager::ReleaseInstance(); }

    static void set(AudioEffectType type, std::int32_t parameter, std::int16_t value) {
        const auto effect = CRaAudioEffectManager::Instance().GetEffect(effects::uuidOf(type));
        ASSERT_EQ(effect->SetParameter({parameter}, value), effects::Ok);
        effect->Enable();
    }

    std::string tone(int channels) const {
        constexpr int Rate = 44100;
        std::vector<std::int16_t> samples;
        for (int i = 0; i < 12 * Rate; ++i)
            samples.insert(samples.end(), static_cast<std::size_t>(channels),
                           static_cast<std::int16_t>(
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
    for (const auto &[name, switchOn] : effects) {
        SCOPED_TRACE(name);
        CRaAudioEffectManager::ReleaseInstance();
        switchOn();
        Device device;
        Listener listener;
        const auto player = CreateMediaPlayer(listener, device.factory());
        std::vector<std::int16_t> heard;
        const auto play = [&](const char *what, const std::function<bool()> &until) {
            const auto now = device.playUntil(until);
            heard.insert(heard.end(), now.begin(), now.end());
            EXPECT_LT(sharpestBend(heard), 150) << what;
            heard.erase(heard.begin(), heard.end() - std::min<std::ptrdiff_t>(4, std::ssize(heard)));
        };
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
        player->Pause();
        player->SetPosition(1507);
        player->Resume();
        play("jumps in a pause", passes(1801, 7000));
        player->SetDataSourceSync(song, 2);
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

TEST_F(SoftTone, GetsTheEffectsFromOneChannelToo) {
    const auto loudness = [&](int channels) {
        Device device;
        Listener listener;
        const auto player = CreateMediaPlayer(listener, device.factory());
        player->SetDataSourceSync(tone(channels), 1);
        player->Play();
        device.playUntil([&] { return player->GetPosition() > 1000; });
        const auto heard = device.playUntil([&] { return player->GetPosition() > 1500; });
        return *std::ranges::max_element(heard);
    };
    EXPECT_NEAR(loudness(1), 9000, 10);
    set(AudioEffectType::BassBoost, 1, 1000);
    const int boosted = loudness(2);
    EXPECT_GT(boosted, 12'000);
    EXPECT_EQ(loudness(1), boosted);
}
