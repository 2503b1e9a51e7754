/*
 * Plays a tone on one thread while another changes strengths, bands, presets, formats and even the
 * manager at random. The two share only the effects and two atomics, and at the end the audio
 * thread must not have allocated any memory.
 */
#include "effects/EffectSound.h"
#include "support/AllocationWatch.h"

#include <atomic>
#include <random>
#include <thread>

namespace {

class AudioThread : public EffectSound {};

} // namespace

// The thread sanitizer watches this one too.
TEST_F(AudioThread, SoundPlaysOnWhileEverythingIsTurned) {
    AudioEffectSetFormat(2, 44100);
    const Pcm song = tone(440, 44100, 12000, 0.2);
    std::atomic<bool> stopped = false;
    std::atomic<int> rounds = 0;
    std::thread audio([&] {
        Pcm played = song;
        while (!stopped) {
            // The effects work in place, so each round starts again from the clean tone. The copy
            // fits the buffer and stays outside the allocation watch.
            std::ranges::copy(song, played.begin());
            const AllocationWatch watch;
            if (rounds % 8 == 0) // as at a jump
                CRaAudioEffectManager::Instance().Forget();
            play(played, 512);
            ++rounds;
        }
    });

    // The fixed seed repeats the same turns in every run; only their timing against the audio
    // differs.
    std::mt19937 random(7);
    const auto chosen = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    // Turning goes on past 3000 until 20 rounds have played, in case the audio thread is slow.
    for (int turn = 0; turn < 3000 || rounds < 20; ++turn) {
        const auto type = static_cast<AudioEffectType>(chosen(6));
        switch (chosen(8)) {
        case 0:
            setStrength(static_cast<AudioEffectType>(chosen(3)), chosen(1001));
            break;
        case 1:
            setBand(chosen(10), chosen(31) - 15);
            break;
        case 2:
            setEqualizerPreset(chosen(10));
            break;
        case 3:
            setReverb(chosen(12));
            break;
        case 4:
            setLimiter(chosen(2) == 1);
            break;
        case 5:
            effect(type)->Disable();
            break;
        case 6:
            effect(type)->Reset();
            break;
        default:
            AudioEffectSetFormat(2, chosen(2) == 0 ? 44100 : 48000);
            if (chosen(10) == 0)
                CRaAudioEffectManager::ReleaseInstance();
        }
    }
    stopped = true;
    // The last round must be over before the allocations are read.
    audio.join();
    EXPECT_EQ(AllocationWatch::allocations(), 0);
}
