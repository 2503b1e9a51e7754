/*
 * Checks the visual effects from the numbers up to the view: levels and beats taken from sound,
 * the canvas that adds up light, the effects drawn on it, and the host that runs one effect in a
 * window. The lower parts are fed made-up sound one frame at a time, so their results do not
 * depend on a clock. Only the host tests use the stage, where the shared scene owner decides
 * whether anything moves.
 */
#include "SmallLibrary.h"
#include "foundation/storage/SettingsDictionary.h"
#include "player-screens/visuals/DrawnEffects.h"
#include "player-screens/visuals/ParticleEffects.h"
#include "player-screens/visuals/RaSceneOwner.h"
#include "player-screens/visuals/SpectrumLevels.h"
#include "player-screens/visuals/VisualEffectHost.h"
#include "support/DanceMusic.h"

namespace {

constexpr double OneFrame = 1.0 / 60;

// Shrinks the picture to 32 by 24 first, so that sums from canvases of different scale can be
// compared. The result runs from 0 for black to 768 * 255 = 195,840 for white.
double lightIn(const QImage &picture) {
    const auto small = picture.scaled(32, 24, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    double sum = 0;
    for (int pixel = 0; pixel < 32 * 24; ++pixel)
        sum += qGray(small.pixel(pixel % 32, pixel / 32));
    return sum;
}

TEST(SpectrumLevels, FollowTheThresholdsAndFallSlowly) {
    std::array<std::int16_t, 256> spectrum{};
    // The pairs stand on both sides of a threshold: 4 still gives level 1 and 5 gives 2. With the
    // same value everywhere, smoothing changes nothing, and all 16 levels must agree.
    for (const auto &[value, level] : {std::pair{0, 0}, {4, 1}, {5, 2}, {30203, 98}, {30204, 99}}) {
        std::array<int, 16> levels{};
        spectrum.fill(static_cast<std::int16_t>(value));
        ASSERT_TRUE(computeSpectrumLevels(levels, spectrum));
        EXPECT_THAT(levels, testing::Each(level));
    }
    std::array<int, 128> levels{};
    levels.fill(100);
    // 191 values are too few for 128 levels, so the call refuses; the full 256 are enough.
    EXPECT_FALSE(computeSpectrumLevels(levels, std::span(spectrum).first(191)));
    computeSpectrumLevels(levels, spectrum);
    EXPECT_EQ(levels[127], 99); // two values reach 100, and smoothing rounds down
    spectrum.fill(0);
    levels.fill(100);
    computeSpectrumLevels(levels, spectrum);
    // Silence does not drop the levels to 0 at once. One call takes them from 100 to 94 or 96,
    // depending on the band.
    EXPECT_THAT((std::array{levels[5], levels[20], levels[40]}), testing::ElementsAre(94, 94, 96));
}

TEST(BeatDetector, IsNearOneForASteadySoundAndTellsTheDrumsApart) {
    BeatDetector beats;
    for (int frame = 0; frame < 60; ++frame)
        beats.detect(danceMusicAt(0.1).wave);
    for (const double value : {beats.bass(), beats.mid(), beats.treble()})
        EXPECT_NEAR(value, 1, 0.1);

    // At 60 frames a second, frame 302 is 5.03 seconds into the music and frame 316 is 5.27. The
    // hi-hat must raise the treble without passing for a beat in the bass.
    for (int frame = 0; frame < 330; ++frame) {
        beats.detect(danceMusicAt(frame * OneFrame).wave);
        if (frame == 302) { // the kick
            EXPECT_GT(beats.bass(), 2);
        } else if (frame == 316) { // the hi-hat
            EXPECT_GT(beats.treble(), 2);
            EXPECT_LT(beats.bass(), 1.2);
        }
    }
    for (int frame = 0; frame < 60; ++frame)
        beats.detect(HeardSound().wave);
    // After a second of silence the loudness must have died away as well.
    EXPECT_LT(beats.loudest(), 0.01);
}

TEST(SceneCanvas, LightAddsUpToWhiteAndStaysInside) {
    const SceneTexture grey(
        UIImage::draw({1, 1}, [](QPainter &painter) { painter.fillRect(0, 0, 1, 1, QColor(100, 100, 100)); }),
        {1, 1});
    SceneCanvas canvas;
    // Ten points at scale 2 make a picture of 20 by 20 pixels.
    canvas.clear({10, 10}, 2);
    for (int count = 0; count < 3; ++count)
        canvas.addSprite(grey, {0, 0}, 10, QColor(255, 128, 0));
    // Each sprite adds 100 of red and 100 * 128 / 255, about 50, of green. Three of them give 300,
    // held at 255, and 150. The y axis points up, so the sprite around the origin fills the lower
    // left quarter: row 10 is its top row and row 9 is still black.
    EXPECT_EQ(canvas.image().pixel(9, 10), qRgb(255, 150, 0));
    EXPECT_EQ(canvas.image().pixel(9, 9), qRgb(0, 0, 0));
    // Shapes far outside or turned inside out must neither write beyond the picture nor wrap round
    // to dark values.
    for (const double far : {-1e12, -15.0, 15.0, 1e12}) {
        canvas.addSprite(grey, {far, 5}, std::abs(far) * 2, Qt::white);
        canvas.addBar({far, 40, -far, far}, &grey, 1);
        canvas.addStrip(std::array<QPointF, 2>{{{-20, far}, {30, -far}}}, 2, grey, 1);
    }
    EXPECT_EQ(canvas.image().pixel(19, 0), qRgb(255, 255, 255));
}

class EachEffect : public testing::TestWithParam<unsigned> {
protected:
    // Five frames from a kick to the next, after some seconds; they are saved as one strip.
    std::vector<QImage> framesOf(const std::function<HeardSound(double)> &music, const QString &name) {
        const auto folder = qEnvironmentVariable("ORVAN_PICTURES");
        // Each run gets an effect and a beat detector of its own, so music heard in one run does
        // not colour the next.
        const auto effect = VisualEffect::nodeWithBeatDetect(GetParam(), std::make_shared<BeatDetector>());
        effect->updateViewSize({1024, 768});
        std::vector<QImage> frames;
        SceneCanvas canvas;
        for (int frame = 0; frames.size() < 5; ++frame) {
            effect->follow(music(frame * OneFrame), OneFrame);
            // The effect follows every frame but is drawn only at 242, 248, 254, 260 and 266, a
            // tenth of a second apart. The first four seconds let it find its level.
            if (frame < 240 || frame % 6 != 2)
                continue;
            // Without a folder for pictures a quarter of the size is enough to measure the light,
            // and it draws faster.
            canvas.clear({1024, 768}, folder.isEmpty() ? 0.25 : 1);
            effect->draw(canvas);
            // A deep copy, as the canvas is cleared and drawn on again for the next frame.
            frames.push_back(canvas.image().copy());
            if (!folder.isEmpty())
                frames.back().save(QString("%1/effect-%2-%3-%4.png")
                                       .arg(folder)
                                       .arg(GetParam())
                                       .arg(name)
                                       .arg(frames.size()));
        }
        return frames;
    }
};

TEST_P(EachEffect, ShinesWithTheMusicAndIsCalmInSilence) {
    const auto music = framesOf(danceMusicAt, "music");
    const auto silence = framesOf([](double) { return HeardSound{.isPlaying = true}; }, "silence");
    EXPECT_GT(lightIn(silence[0]), 0);
    // The first frame comes just after a kick, where the music should be brightest.
    EXPECT_GT(lightIn(music[0]), 1.5 * lightIn(silence[0]));
}
INSTANTIATE_TEST_SUITE_P(Visuals, EachEffect, testing::Range(0U, VisualEffect::Count));

TEST(VisualEffectSpectrum, BarsStayInTheViewAndFallToRestInAPause) {
    VisualEffectSpectrum effect;
    effect.updateViewSize({1024, 768});
    HeardSound sound{.isPlaying = true};
    sound.spectrum.fill(30000);
    for (int frame = 0; frame < 3; ++frame)
        effect.follow(sound, 0);
    EXPECT_EQ(effect.bars()[40].height, 2 * 256 - 3);
    sound.isPlaying = false;
    // A bar falls by 14.7 * 0.16 = 2.352 in the first tenth of a second, from 509 to 506.648.
    // After 1.6 seconds in all, each must rest at exactly 0 and not below it.
    effect.follow(sound, 0.1);
    EXPECT_NEAR(effect.bars()[40].height, 509 - 14.7 * 0.4 * 0.4, 1e-9);
    for (int frame = 0; frame < 90; ++frame)
        effect.follow(sound, OneFrame);
    EXPECT_THAT(effect.bars(), testing::Each(testing::Field(&VisualEffectSpectrum::Falling::height, 0)));
}

class EffectHost : public SmallLibrary {
protected:
    std::shared_ptr<VisualEffectHost> open() { return window->add<VisualEffectHost>({0, 20, 320, 240}); }
    // Compares two pictures 100 ms apart, so it suits only a scene that changes without sound.
    bool moves() {
        const auto before = hand.picture();
        hand.wait(100);
        return hand.picture() != before;
    }
    static QVariant saved() { return sharedSettingsDictionary()->value("CurrentVisual"); }
};

TEST_F(EffectHost, GoesRoundTheEffectsAndRemembersTheLast) {
    auto host = open();
    EXPECT_TRUE(dynamic_cast<VisualEffectFountain *>(host->scene()));
    host->switchNextVisual();
    EXPECT_EQ(saved(), "1");
    // A host reads the setting when it is made. Text that is no number gives effect 0, and -1 and
    // 13 lie outside the range but still lead to a valid effect. From 6, the last one, the next
    // step goes back to 0.
    for (const auto &[setting, index] : {std::pair{"fountain", 0U}, {"-1", 3U}, {"13", 6U}}) {
        changeSetting("CurrentVisual", setting);
        host = open();
        EXPECT_EQ(host->visualEffectIndex(), index);
    }
    host->switchNextVisual();
    EXPECT_EQ(saved(), "0");
}

TEST_F(EffectHost, MovesOnlyWhileItIsWantedAndTheWindowIsThere) {
    auto &owner = RaSceneOwner::shared();
    auto host = open();
    host->startVisualEffect();
    owner.onEnterForground();
    // Starting the effect and coming to the foreground are not enough; the visual must also be
    // wanted on show.
    EXPECT_FALSE(moves());
    host->setVisualShowing(true);
    EXPECT_TRUE(moves());
    owner.onEnterBackground();
    EXPECT_FALSE(moves());
    owner.onEnterForground();
    host->switchNextVisual();
    EXPECT_TRUE(owner.animating());

    // With nothing playing, the waveform is a still line, so movement cannot be seen although the
    // owner is animating. Once a song plays, the picture must change.
    const auto flat = hand.picture(); // the waveform
    play(0);
    EXPECT_TRUE(until([&] {
        hand.wait(16);
        return hand.picture() != flat;
    }));

    // The pointer moves into a temporary, which keeps the host alive during the call and lets go
    // of it at the end of the statement.
    std::exchange(host, {})->removeFromSuperview();
    hand.wait(0);
    // With its host gone, the owner has no scene, and coming to the foreground must not start the
    // animation again.
    owner.onEnterForground();
    EXPECT_FALSE(owner.animating() || owner.hasScene());
    // The wish to show the visual outlives the host, so a new one takes it over.
    EXPECT_TRUE(open()->visualShowing());
}

} // namespace
