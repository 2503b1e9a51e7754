#include "look/Look.h"
#include "foundation/application/RaPlayRing.h"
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
    const QByteArray usualOutput = qgetenv("ORVAN_AUDIO");
    const QString heard = home.path("heard.wav");
};

TEST_F(LookTest, EachRingReachesTheOutputWhichIsClosedAfterwards) {
    const std::pair<QString, QString> rings[] = {
        {"ringWhenPlay", "wav"}, {"ringWhenNext", "caf"}, {"ringWhenUp", "mp3"}};
    for (const auto &[name, type] : rings) {
        ASSERT_TRUE(RaPlayRing::playWithName(name, type));
        // The file lags behind by a buffer until it is closed.
        ASSERT_TRUE(RunLoop::runUntil([&] { return QFileInfo(heard).size() > 4000; }));
        clock.advance(Milliseconds(1000));
        const auto sound = contentOf(heard).mid(44);
        EXPECT_GT(sound.size(), 3900);
        EXPECT_TRUE(contentOf(Bundle::pathForResource(name, "wav")).mid(44).startsWith(sound));
        QFile::remove(heard);
    }
}

TEST_F(LookTest, WhatIsNoSoundIsNotPlayed) {
    EXPECT_FALSE(RaPlayRing::playWithName("ringWhenAsleep", "wav"));
    EXPECT_FALSE(RaPlayRing::playWithName("texts", "tsv"));
    EXPECT_FALSE(QFile::exists(heard));
}

TEST_F(LookTest, TheProgramHasAnIcon) {
    EXPECT_THAT(QGuiApplication::windowIcon().availableSizes(), testing::Contains(QSize(256, 256)));
}

} // namespace
