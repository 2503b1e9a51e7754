/*
 * Plays the program's ring sounds and looks for the window icon. The fixture points ORVAN_AUDIO at
 * a WAV file in a temporary home before it calls joinLook(), so a test can compare what was heard
 * with the bundled sound, byte for byte.
 */
#include "foundation/application/RaPlayRing.h"
#include "look/JoinLook.h"
#include "platform/core/Bundle.h"
#include "platform/core/ManualClock.h"
#include "support/TemporaryHome.h"

#include <QGuiApplication>
#include <QIcon>
#include <gmock/gmock.h>

namespace {

class LookTest : public testing::Test {
protected:
    LookTest() {
        qputenv("ORVAN_AUDIO", "wav:" + heard.toUtf8());
        joinLook();
    }
    ~LookTest() override { qputenv("ORVAN_AUDIO", usualOutput); }

    static QByteArray contentOf(const QString &path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    TemporaryHome home;
    ManualClock clock;
    // Members are initialised before the constructor's body, so this reads the variable before it
    // is overwritten. home must stay declared above heard, whose path comes from it.
    const QByteArray usualOutput = qgetenv("ORVAN_AUDIO");
    const QString heard = home.path("heard.wav");
};

TEST_F(LookTest, EachRingReachesTheOutputWhichIsClosedAfterwards) {
    const std::pair<QString, QString> rings[] = {
        {"ringWhenPlay", "wav"}, {"ringWhenNext", "caf"}, {"ringWhenUp", "mp3"}};
    for (const auto &[name, type] : rings) {
        ASSERT_TRUE(RaPlayRing::playWithName(name, type));
        const auto ring = contentOf(Bundle::pathForResource(name, "wav"));
        ASSERT_TRUE(RunLoop::runUntil([&] {
            clock.advance(Milliseconds(1000));
            return contentOf(heard) == ring; // its header too, which is written on closing
        }));
        // The next ring must write the file anew.
        QFile::remove(heard);
    }
}

TEST_F(LookTest, WhatIsNoSoundIsNotPlayed) {
    EXPECT_FALSE(RaPlayRing::playWithName("ringWhenAsleep", "wav"));
    // texts.tsv is in the bundle, so being found is not enough to be played.
    EXPECT_FALSE(RaPlayRing::playWithName("texts", "tsv"));
    EXPECT_FALSE(QFile::exists(heard));
}

TEST_F(LookTest, TheProgramHasAnIcon) {
    EXPECT_THAT(QGuiApplication::windowIcon().availableSizes(), testing::Contains(QSize(256, 256)));
}

} // namespace
