/*
 * Checks the commands that set and read the effects' parameters: what is accepted, rounded or
 * refused, and what stays afterwards. Most tests go through CRaAudioEffect by way of get and set,
 * where a parameter is a list of numbers, such as 2 and a band for one equalizer level. The last
 * test sends raw bytes to the effects' own handles instead.
 */
#include "effects/EffectSound.h"

#include <limits>

namespace {

class Command : public EffectSound {
protected:
    template <typename Value = std::int16_t>
    static std::optional<Value> get(AudioEffectType type, std::initializer_list<std::int32_t> parameter) {
        // Empty if the effect refuses the question, so a refusal cannot be mistaken for a value.
        return effect(type)->GetParameter<Value>(parameter);
    }
    // The type of the value matters, since it decides how many bytes are sent.
    template <typename Value>
    static int set(AudioEffectType type, std::initializer_list<std::int32_t> parameter, Value value) {
        return effect(type)->SetParameter(parameter, value);
    }
};

constexpr auto Equalizer = AudioEffectType::Equalizer;
constexpr auto Volume = AudioEffectType::Volume;
constexpr auto Bass = AudioEffectType::BassBoost;
constexpr auto Reverb = AudioEffectType::Reverb;
using Number = std::int16_t;

} // namespace

TEST_F(Command, WhatIsSetReadsBack) {
    EXPECT_EQ(set(Bass, {1}, Number{500}), 0);
    EXPECT_EQ(get(Bass, {1}), 500);
    EXPECT_EQ(set(Reverb, {0}, Number{11}), 0);
    EXPECT_EQ(get(Reverb, {0}), 11);

    EXPECT_EQ(set(Equalizer, {6}, Number{5}), 0);
    EXPECT_EQ(get(Equalizer, {6}), 5);
    // Preset 5 has 900 in band 4, which shows that choosing a preset also sets the bands.
    EXPECT_EQ(get(Equalizer, {2, 4}), 900);
    // Levels are hundredths of a decibel but are kept in whole decibels, halves rounded away from
    // zero: 150 becomes 200, -150 becomes -200 and 49 becomes 0. The limit of -1500 itself is
    // allowed.
    for (const auto &[level, kept] : {std::pair{150, 200}, {-150, -200}, {49, 0}, {-1500, -1500}}) {
        EXPECT_EQ(set(Equalizer, {2, 4}, static_cast<Number>(level)), 0);
        EXPECT_EQ(get(Equalizer, {2, 4}), kept);
    }
    // Changing a single band leaves the preset, and -1 stands for none.
    EXPECT_EQ(get(Equalizer, {6}), -1);

    // All settings in one value: the preset or -1, the number of bands, then the ten levels.
    const std::array<Number, 12> all = {-1, 10, 100, 200, 300, 400, 500, -100, -200, -300, -400, -500};
    EXPECT_EQ(set(Equalizer, {9}, all), 0);
    EXPECT_EQ((get<std::array<Number, 12>>(Equalizer, {9})), all);
}

TEST_F(Command, WhatIsRefusedChangesNothing) {
    // These three values must still be there after all the refusals below.
    EXPECT_EQ(set(Bass, {1}, Number{300}), 0);
    EXPECT_EQ(set(Equalizer, {2, 0}, Number{700}), 0);
    EXPECT_EQ(set(Reverb, {0}, Number{2}), 0);

    EXPECT_EQ(set(Bass, {1}, Number{1001}), effects::InvalidArgument);
    EXPECT_EQ(set(Bass, {1}, Number{-1}), effects::InvalidArgument);
    EXPECT_EQ(set(Bass, {2}, Number{1}), effects::InvalidArgument);
    // One byte where two are expected: the size is checked, not only the number.
    EXPECT_EQ(set(Bass, {1}, char{1}), effects::InvalidArgument);
    EXPECT_EQ(set(Equalizer, {2, 0}, Number{1600}), effects::InvalidArgument);
    // Bands run from 0 to 9, so 10 is the first one outside. The next line leaves the band out
    // altogether.
    EXPECT_EQ(set(Equalizer, {2, 10}, Number{100}), effects::InvalidArgument);
    EXPECT_EQ(set(Equalizer, {2}, Number{100}), effects::InvalidArgument);
    EXPECT_EQ(set(Equalizer, {6}, Number{10}), effects::InvalidArgument);
    // Parameter 9 takes all twelve numbers at once; a single one is too short.
    EXPECT_EQ(set(Equalizer, {9}, Number{0}), effects::InvalidArgument);
    EXPECT_EQ(set(Reverb, {0}, Number{12}), effects::InvalidArgument);

    // Cut to 16 bits, these would be 0, 0 and -1, which are harmless levels. They must be refused
    // for their full size and value.
    for (const auto extreme :
         {std::numeric_limits<std::int32_t>::min(), 1 << 16, std::numeric_limits<std::int32_t>::max()}) {
        EXPECT_EQ(set(Equalizer, {2, 0}, extreme), effects::InvalidArgument);
        EXPECT_EQ(set(Volume, {4}, extreme), effects::InvalidArgument);
        EXPECT_EQ(set(Reverb, {3}, extreme), effects::InvalidArgument);
    }

    EXPECT_EQ(get(Bass, {1}), 300);
    EXPECT_EQ(get(Equalizer, {2, 0}), 700);
    EXPECT_EQ(get(Reverb, {0}), 2);
    EXPECT_EQ(get(Equalizer, {2, 10}), std::nullopt);
    // The limiter's switch can be set through this parameter but not read.
    EXPECT_EQ(get(Volume, {5}), std::nullopt);
    EXPECT_EQ(get<std::int32_t>(Bass, {1}), std::nullopt);

    // One refused level doesn't stand in the way of the next change.
    EXPECT_EQ(set(Equalizer, {2, 0}, Number{-300}), 0);
    EXPECT_EQ(get(Equalizer, {2, 0}), -300);
}

TEST_F(Command, TheEqualizerDescribesItself) {
    EXPECT_EQ(get(Equalizer, {0}), 10);
    EXPECT_EQ((get<std::array<Number, 2>>(Equalizer, {1})), (std::array<Number, 2>{-1500, 1500}));
    for (int band = 0; band < 10; ++band) {
        // Parameter 3 gives the centre of a band, 4 its two edges, and 5 finds the band for a
        // frequency. Centre and edges must all lead back to the same band, so the edges count as
        // inside.
        const auto centre = get<std::int32_t>(Equalizer, {3, band});
        ASSERT_TRUE(centre);
        EXPECT_EQ(get(Equalizer, {5, *centre}), band);
        const auto range = get<std::array<std::int32_t, 2>>(Equalizer, {4, band});
        ASSERT_TRUE(range);
        EXPECT_EQ(get(Equalizer, {5, (*range)[0]}), band);
        EXPECT_EQ(get(Equalizer, {5, (*range)[1]}), band);
    }
    // Here the question itself is answered, and the answer is the error number, unlike the
    // refusals that come back empty.
    EXPECT_EQ(get(Equalizer, {5, 10000}), effects::InvalidArgument);

    // Only the type of room counts: its size is the space offered for the name.
    const auto name = [](int preset, auto room) {
        const auto text = get<decltype(room)>(Equalizer, {8, preset});
        return text ? std::string(text->data()) : "none";
    };
    EXPECT_EQ(name(5, std::array<char, 32>{}), "Heavy Metal");
    // Four characters leave space for three letters and the closing zero.
    EXPECT_EQ(name(9, std::array<char, 4>{}), "Roc");
    EXPECT_EQ(name(-1, std::array<char, 32>{}), "Custom");
    EXPECT_EQ(name(10, std::array<char, 32>{}), "none");
}

TEST_F(Command, VolumeKeepsItsLevelThroughMuting) {
    EXPECT_EQ(set(Volume, {0}, Number{-1200}), 0);
    EXPECT_EQ(set(Volume, {2}, std::int32_t{1}), 0);
    // Muting twice must not take the muted -9600 for the level to return to.
    EXPECT_EQ(set(Volume, {2}, std::int32_t{1}), 0);
    EXPECT_EQ(get(Volume, {0}), -9600);
    EXPECT_EQ(set(Volume, {2}, std::int32_t{0}), 0);
    EXPECT_EQ(get(Volume, {0}), -1200);
}

TEST_F(Command, EffectsRestWhileTheyCannotPlayTheFormat) {
    setStrength(Bass, 1000);
    Pcm sound = tone(60, 44100, 1000, 0.1);
    const Pcm original = sound;
    // One channel, a rate of 96000 and six channels are each refused. The sound then passes
    // unchanged, so the same buffer serves for every round.
    for (const auto &[channels, rate] : {std::pair{1, 44100}, {2, 96000}, {6, 44100}}) {
        AudioEffectSetFormat(channels, rate);
        EXPECT_EQ(effect(Bass)->Status(), effects::FormatRefused);
        play(sound);
        EXPECT_EQ(sound, original);
    }
    AudioEffectSetFormat(2, 44100);
    // The effect works again without another Enable(), with the strength set before.
    EXPECT_EQ(effect(Bass)->Status(), effects::Ok);
    play(sound);
    EXPECT_NE(sound, original);
}

TEST_F(Command, AnEffectThatOutlivesTheManagerRefusesEverything) {
    const auto held = effect(Bass);
    // The pointer keeps the effect alive but not what it works with, so each call has to notice
    // that and refuse.
    CRaAudioEffectManager::ReleaseInstance();
    EXPECT_EQ(held->Enable(), effects::LibraryGone);
    EXPECT_EQ(held->SetParameter({1}, Number{10}), effects::LibraryGone);
    EXPECT_EQ(held->GetParameter<Number>({1}), std::nullopt);
    // The old effect still exists here, so a new one cannot have the same address by chance.
    EXPECT_NE(effect(Bass), held);
}

// A command says itself how long its parts are; that may be a lie.
TEST_F(Command, NoLengthReachesBeyondTheCommand) {
    std::unique_ptr<EffectEntry> handle;
    for (const auto type : {Bass, Equalizer, Volume, Reverb}) {
        ASSERT_EQ(EffectsFactory::instance().EffectCreate(effects::uuidOf(type), 0, handle), effects::Ok);
        // The sizes go from nothing through odd and plausible ones to the largest. In 32 bits
        // 0xFFFFFFFC + 4 is 0, so a check that simply adds lengths would let it through.
        for (const std::uint32_t parameterSize : {0U, 3U, 4U, 8U, 12U, 0xFFFFFFFCU})
            for (const std::uint32_t valueSize : {0U, 1U, 2U, 4U, 24U, 0xFFFFFFFFU})
                for (std::size_t size = 0; size < 48; size += 3) {
                    const EffectParamBlock header{0, parameterSize, valueSize};
                    const auto bytes = std::as_bytes(std::span(&header, 1));
                    std::vector<std::byte> data(bytes.begin(), bytes.end());
                    // Sizes below that of the header cut the header itself short; larger ones add
                    // zeros behind it. The lengths written in it stay as they are.
                    data.resize(size);
                    std::vector<std::byte> reply(sizeof(std::int32_t));
                    handle->command(EffectCommand::SetParam, data, reply);
                    // The space for the answer varies as well, down to none. No result is checked,
                    // as the point is that no command reads or writes out of bounds.
                    reply.resize(size);
                    handle->command(EffectCommand::GetParam, data, reply);
                    handle->command(EffectCommand::SetVolume, data, reply);
                    handle->command(EffectCommand::SetDevice, data, reply);
                    handle->command(EffectCommand::Configure, data, reply);
                }
        handle.reset();
    }
}
