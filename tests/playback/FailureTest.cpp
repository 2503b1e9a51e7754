/*
 * Checks what the user is told when a song cannot be played, and that some songs play or get
 * listed in spite of trouble. The first tests drive a player with a fake engine, make songs fail
 * with chosen errors and compare the toasts. FailureReason is then asked directly, with errors,
 * statuses and addresses. The last two tests do without the fake engine: one reads tags and length
 * from a WMA file, the other plays a sound whose source breaks off once.
 */
#include "PlayerFixture.h"
#include "engine/http/HttpErrorDetail.h"
#include "foundation/FoundationServices.h"
#include "library/LibraryServices.h"
#include "library/tags/SongTags.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/Bundle.h"
#include "playback/player/FailureReason.h"
#include "support/wma/AsfFile.h"
#include "support/wma/WmaEncoder.h"

#include <taglib/tag.h>
#include <taglib/tfile.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::IsEmpty;
using enum PlaybackStatus;

namespace {

class Failure : public PlayerFixture {
protected:
    Failure() {
        // The toasts are compared word for word, so the language has to be fixed.
        Bundle::setLanguage("zh-Hans");
        foundationServices().showToast = [this](const QString &text) { toasts.append(text); };
    }

    QStringList toasts;
};

TEST_F(Failure, OneToastTellsWhatStoppedTheList) {
    // Gives song a an existing file. Song b has none, which is why its toasts say that the file
    // doesn't exist, while those of a tell the engine's error.
    QFile file(Home::documents() + "/a");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    playAll();
    engine->fails(RaKErrNoCodeTables);
    settle();
    EXPECT_EQ(player.playbackStatus(), Failed);
    // Taking the toasts out leaves the list empty, so the next check sees just what came after
    // this one.
    EXPECT_THAT(std::exchange(toasts, {}), ElementsAre("无法播放《a》：缺少WMA码表文件wma-tables.txt"));

    QFile tables(Home::path() + "/wma-tables.txt");
    ASSERT_TRUE(tables.open(QIODevice::WriteOnly) && tables.write("no table"));
    tables.close();
    // With a file in place that holds no table, the same error code gives another reason: no
    // longer that the file is missing, but that it has a mistake.
    EXPECT_TRUE(FailureReason::of(RaKErrNoCodeTables, 0, file.fileName())
                    .inEnglish()
                    .startsWith("the code tables of WMA have a mistake (" + tables.fileName()));

    // Songs that are passed over say nothing, until there are too many.
    player.playMediaItem(b);
    prepare();
    for (int i = 0; i < 5; ++i) {
        EXPECT_THAT(toasts, IsEmpty());
        // The first failure comes after a minute of play, the other four at the start of a song.
        // The toast has to wait for the fifth.
        engine->fails(RaKErrAccessFailed, i == 0 ? 60'000 : 0);
        settle();
    }
    EXPECT_THAT(std::exchange(toasts, {}), ElementsAre("无法播放《b》：文件不存在"));

    // The reason is that of the song where the list stands then.
    player.playMediaItem(a);
    prepare();
    for (const int position : {60'000, 0}) { // it is opened once more
        engine->fails(RaKErrNotSupported, position);
        settle();
    }
    // Goes on for as long as the player opens another song, so the test need not know how many it
    // tries. These fail with a different error, which shows that the toast keeps the reason of a
    // and not the latest one.
    while (engine->GetPlayStatus() == RaPlayStatus::Opening) {
        engine->fails(RaKErrNoFirstFrame);
        settle();
    }
    EXPECT_THAT(std::exchange(toasts, {}), ElementsAre("无法播放《a》：不支持这种格式"));

    // Nor does the splash's sound, or one that nobody has asked to hear.
    player.playMediaItem(song(-1, "splash"));
    settle();
    engine->fails(RaKErrNotSupported);
    settle();
    // The song is opened but not asked for, so its failure stays silent. After play() the same
    // error gives a toast.
    player.preparePlayMediaItem(a, 0);
    settle();
    engine->fails(RaKErrNotSupported);
    settle();
    EXPECT_THAT(toasts, IsEmpty());
    player.play();
    settle();
    engine->fails(RaKErrNotSupported);
    settle();
    EXPECT_THAT(toasts, ElementsAre("无法播放《a》：不支持这种格式"));
}

TEST_F(Failure, AChosenSongThatCannotBePlayedStaysAndSaysWhy) {
    playAll();
    // Three different errors lead to one text, because the missing file of b explains more than
    // the engine's code does. The song fails while it is being opened, and the list doesn't move
    // on from it.
    for (const RaResult error : {RaKErrAccessFailed, RaKErrNoFirstFrame, RaKErrNotSupported}) {
        player.playMediaItem(b);
        settle();
        engine->fails(error);
        settle();
        EXPECT_EQ(player.currentMediaItem(), b);
        EXPECT_EQ(player.playbackStatus(), Failed);
        EXPECT_THAT(std::exchange(toasts, {}), ElementsAre("无法播放《b》：文件不存在"));
    }
}

TEST_F(Failure, EveryReasonIsInBothLanguages) {
    for (const char *language : {"zh-Hant", "zh-Hans"}) {
        Bundle::setLanguage(language);
        for (int error = -70; error <= 0; ++error) {
            // The status makes a difference for network errors, so 0 to 1999 are tried there;
            // every other error is tried with status 0 alone.
            for (int status = 0; status < (error == int(RaKErrNetwork) ? 2000 : 1); ++status) {
                // A text that begins with the same five characters as the English one counts as
                // untranslated. An empty English text fails too, since a translation always begins
                // with an empty string.
                const auto reason = FailureReason::of(RaResult(error), status, "http://host/song");
                ASSERT_FALSE(reason.inInterfaceLanguage().startsWith(reason.inEnglish().left(5)))
                    << qPrintable(reason.inEnglish());
            }
        }
    }
    // Error, status and address decide together. A status of 503 outweighs the timeout that came
    // with it, and RaKErrNoFirstFrame blames the server for an http address but looks at the disk
    // for a path: /dev/null exists, /dev is a folder, /dev/none is missing.
    const struct {
        RaResult error;
        int status;
        QString address;
        const char *reason;
    } cases[] = {
        {RaKErrNetwork, 404, "http://host/song", "the server doesn't give it (404)"},
        {RaKErrNetwork, FailureReason::Gone, {}, "the service no longer has it"},
        {RaKErrNetwork, BadAnswer, "http://host/song", "the server's answer is no song"},
        {RaKErrNetwork, BadContentLength, "http://host/song", "the server's answer is no song"},
        {RaKErrNetwork, NotSecure, "https://host/song", "the server can't prove that it is the right one"},
        {RaKErrNetwork, ConnectFailed, "http://host/song", "the server can't be reached"},
        {RaKErrNetwork, 0, {}, "the server can't be reached"},
        {RaKErrConnectionTimedOut, 0, "http://host/song", "the connection broke off"},
        {RaKErrConnectionTimedOut, 503, "http://host/song", "the server doesn't give it (503)"},
        {RaKErrNoFirstFrame, 0, "http://host/song", "the server's answer is no song"},
        {RaKErrNoFirstFrame, 0, "/dev/null", "it is damaged, or no music"},
        {RaKErrNoFirstFrame, 0, "/dev", "this is a folder"},
        {RaKErrNoFirstFrame, 0, "/dev/none", "there is no such file"},
        {RaKErrAccessFailed, 0, "/etc/shadow", "you may not read it"},
    };
    // Changes just the real user id, by which access() judges, and keeps the effective one at 0,
    // so that the way back below is permitted. For other users the first condition fails and
    // nothing is changed.
    const bool isRoot = getuid() == 0 && setreuid(1234, 0) == 0; // who may read everything
    for (const auto &[error, status, address, reason] : cases)
        EXPECT_TRUE(FailureReason::of(error, status, address).inEnglish().startsWith(reason)) << reason;
    // The ids belong to the whole process, so later tests would run with the changed one if it
    // were not put back.
    EXPECT_TRUE(!isRoot || setreuid(0, 0) == 0);
}

TEST(WmaSong, IsListedWithItsTagsAndLengthWithoutTheTables) {
    const TemporaryHome home;
    const QString path = Home::documents() + "/song.wma";
    // At 44100 samples a second, 61 * 44100 = 2,690,100 samples make the 61 seconds expected
    // below.
    const auto bytes = wmatest::AsfFile::of({.record = wmatest::recordOf({}, 2), .samples = 61 * 44100});
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char *>(bytes.data()), std::ssize(bytes));
    // Writes out what is still buffered before the file is opened again for tagging.
    file.close();
    {
        // Has a scope of its own, so the tagged file is let go before the song is read from the
        // same path.
        const auto tagged = library::openTaggedFile(path, true);
        ASSERT_TRUE(tagged);
        tagged->tag()->setTitle("Morning");
        ASSERT_TRUE(tagged->save());
    }
    const auto song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
    ASSERT_TRUE(song);
    EXPECT_EQ(song->title(), "Morning");
    EXPECT_EQ(song->duration(), 61);
}

// Six seconds of silence, and one interruption near their end.
struct InterruptedLibrary final : DeviceMediaLibrary {
    static constexpr std::int64_t Frames = 6 * 44100;
    struct Sound final : engine::PcmSource {
        explicit Sound(const InterruptedLibrary &owner) : library(owner) {}
        Format format() const override { return {44100, 2, Frames}; }
        std::int64_t read(std::span<std::int16_t> samples) override {
            // True once, for the first read that begins after frame 264,600 - 44,100 = 220,500.
            // The place is tested first; otherwise the exchange would use up the interruption on
            // the very first read.
            if (next > Frames - 44100 && !library.wasInterrupted.exchange(true))
                return static_cast<std::int64_t>(library.interruption);
            // The samples are interleaved stereo, so a span of 2048 takes 1024 frames. At the end
            // Frames - next is 0, and so is the count.
            const auto count = std::min(std::ssize(samples) / 2, Frames - next);
            std::ranges::fill(samples, 0);
            library.reached = next += count;
            return count;
        }
        // The end itself is a valid place; a read from there gives 0 frames.
        bool seek(std::int64_t frame) override { return (next = frame) <= Frames; }

        const InterruptedLibrary &library;
        std::int64_t next = 0;
    };
    std::unique_ptr<engine::PcmSource> openSound(const QUrl &url) const override {
        // A new source begins at frame 0, but the flag lives in the library, so a sound that is
        // opened again isn't interrupted a second time.
        return url == QUrl("library://item/1") ? std::make_unique<Sound>(*this) : nullptr;
    }

    RaResult interruption = RaKErrSourceInterrupted;
    // Mutable, because sources made by the const openSound() write here through a const reference;
    // atomic, so that they may be read on another thread than the test's.
    mutable std::atomic<bool> wasInterrupted = false;
    mutable std::atomic<std::int64_t> reached = 0;
};

TEST(MediaLibraryItem, GoesOnByItselfAfterAnInterruption) {
    const TemporaryHome home;
    qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8());
    const auto library = std::make_shared<InterruptedLibrary>();
    libraryServices().deviceMediaLibrary = library;
    const auto item = std::make_shared<MediaItem>();
    item->setItemWithId(1, LocationType::MediaLibrary, "item", {}, {});
    item->setUrl(QUrl("library://item/1"));
    item->setDuration(6);

    // Uses the real engine, with its output sent to the WAV file named above.
    AuMusicPlayer player(
        [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); });
    int failures = 0;
    const auto failing = Notices::PlayItemFailed.observe([&] { ++failures; });
    player.setPlayerList(nullptr, {item});
    player.setRepeatMode(RepeatMode::Once);
    player.playMediaItem(item);
    ASSERT_TRUE(RunLoop::runUntil([&] { return player.playbackStatus() == Idle; }));
    EXPECT_TRUE(library->wasInterrupted);
    // All 264,600 frames were read, so the last second was not lost to the interruption.
    EXPECT_EQ(library->reached, InterruptedLibrary::Frames);
    EXPECT_EQ(failures, 0);

    // One that the library gives up is opened once more where it stopped.
    library->interruption = RaKErrAccessFailed;
    // Arms the interruption again. Without the reset of reached as well, the value of the first
    // round could satisfy the last check.
    library->wasInterrupted = false;
    library->reached = 0;
    player.playMediaItem(item);
    EXPECT_TRUE(RunLoop::runUntil([&] { return player.playbackStatus() == Idle; }));
    EXPECT_EQ(library->reached, InterruptedLibrary::Frames);
}

} // namespace
