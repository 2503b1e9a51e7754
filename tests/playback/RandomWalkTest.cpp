/*
 * Plays a list of generated WAV songs and checks after each random step that the song in the
 * sound, the player's current item and the notices agree. The player renders into a fake output
 * that reads the song number from the sample level. A step acts on the player or the list, works
 * out which song must be heard, and waits for it. Sound is pulled only during such a wait, so the
 * songs stand still between checks. The flag and levels shared by the output's thread and the
 * test's thread are atomics.
 */
#include "library/cue/CueSheetParser.h"
#include "library/lists/ListManager.h"
#include "platform/audio/RenderThread.h"
#include "platform/core/RunLoop.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <QFile>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;
using enum PlaybackStatus;

namespace {

constexpr int SampleRate = 8000;
// A part lasts 250 ms, or 2000 samples, which is 20 of the blocks that Ear takes.
constexpr int PartsOfSecond = 4;
// Song 3 has level 100 * 3 + 6 = 306 after 1.5 seconds. Dividing by 100 gives the song back only
// if it has at most 100 parts, so 25 seconds.
constexpr int MostParts = 100;

// Takes sound only while it listens. Every song has levels of its own, which rise from part to part, so a
// moment of it tells which song it is and whether it has begun anew.
class Ear {
public:
    AudioOutputFactory factory() {
        // The outputs keep a reference to this Ear, so it must outlive the player that uses the
        // factory.
        return [this] { return std::make_unique<Output>(*this); };
    }
    // The song that is heard now, or the one that begins next, be it the same. Null after the last one.
    int hear(const AuMusicPlayer &player, bool next) {
        // No song has level 0, so from there the first clear block ends the wait. This is set
        // before the flag is raised, because the output's thread reads it as soon as it listens.
        before_ = next ? heard_.load() : 0;
        isListening_ = true;
        const bool isHeard =
            RunLoop::runUntil([&] { return !isListening_ || player.playbackStatus() == Idle; });
        EXPECT_TRUE(isHeard);
        // A flag that is still up means the player went idle before the awaited song was heard.
        // Lowering it also stops the pull.
        return isListening_.exchange(false) ? 0 : heard_ / MostParts;
    }

private:
    class Output final : public AudioOutput {
    public:
        explicit Output(Ear &ear) : ear_(ear) {}
        RaResult open(AudioFormat, RenderCallback render) override {
            // The thread calls render_, so it has to stop before the callback is replaced.
            stop();
            render_ = std::move(render);
            return RaKErrNone;
        }
        RaResult start() override {
            thread_.start([this]() -> std::chrono::nanoseconds {
                return ear_.isListening_ && ear_.take(render_, volume_) ? 0ms : 1ms;
            });
            return RaKErrNone;
        }
        void stop() override { thread_.stop(); }
        void setVolume(float volume) override { volume_ = volume; }
        void setPan(float) override {}
        std::chrono::milliseconds latency() const override { return {}; }

    private:
        Ear &ear_;
        RenderCallback render_;
        std::atomic<float> volume_ = 0;
        // Declared last and so destroyed first, while the callback and volume that its function
        // uses still exist.
        RenderThread thread_;
    };

    bool take(const RenderCallback &render, const std::atomic<float> &volume) {
        std::array<std::int16_t, 100> block{};
        if (render(block) == 0)
            return false;
        const int level = block.front();
        // A block with both 306 and 307 lies across the border of two parts and is skipped; a
        // later one is uniform.
        if (level < MostParts || std::ranges::any_of(block, [=](int other) { return other != level; }))
            return true; // silence, or a change of the level
        if (volume < 1)
            return true; // the song before fades out
        heard_ = level;
        // After 207, a level of 300 is another song and 200 is song 2 begun anew; a second 207
        // keeps the wait going. The level is stored before the flag falls, so hear() reads the one
        // that ended the wait.
        if (level / MostParts != before_ / MostParts || level < before_)
            isListening_ = false;
        else
            before_ = level;
        return true;
    }

    std::atomic<bool> isListening_ = false;
    std::atomic<int> heard_ = 0; // levels
    std::atomic<int> before_ = 0;
};

// Walks at random through a list that changes meanwhile. It is sorted by title, so every song has its place
// there, also while it isn't in it.
class RandomWalk : public testing::TestWithParam<int> {
protected:
    // Songs 1 to 5 have a file each, 6 to 8 share one, 9 is cut to 20 bytes, 10 loses its file and
    // 11 is whole. The two are spoilt only after addFile has made items from them.
    RandomWalk() {
        library_.setNeedNotify(true);
        list_ = library_.addMediaList("Walk");
        for (const int seconds : {2, 6, 3, 2, 5})
            addFile({seconds});
        addFile({3, 2, 4});
        for (const bool isGone : {false, true}) {
            addFile({2});
            QFile file(pathOf(songs_));
            EXPECT_TRUE(isGone ? file.remove() : file.resize(20));
            broken_.insert(songs_);
        }
        addFile({2});
        EXPECT_TRUE(RunLoop::settle());
        player_.setPlayerList(list_, library_.listDataOfMediaList(*list_)->mediaCollection());
        player_.playMediaItem(player_.playCollection().items().first());
        expect(1);
    }

    // One file with these songs.
    void addFile(const QList<int> &lengths) {
        const int first = songs_ + 1;
        std::vector<std::int16_t> sound;
        for (int song = first; const int seconds : lengths) {
            for (int i = 0; i < seconds * SampleRate; ++i)
                sound.push_back(std::int16_t(MostParts * song + i * PartsOfSecond / SampleRate));
            ++song;
        }
        writeWav(pathOf(first).toStdString(), sound, SampleRate, 1);

        const auto whole = ConcreteMediaItem::concreteMediaItemWithFilePath(pathOf(first), {});
        ASSERT_TRUE(whole);
        // Lengths of 3, 2 and 4 seconds give starts at 0, 3 and 5.
        for (int start = 0, track = 1; const int seconds : lengths) {
            const auto song =
                lengths.size() == 1
                    ? whole
                    : whole->concreteMediaItemWithCueSheetSong({{}, start, seconds, {}, "Anna", {}}, track++);
            // Song 1 is titled "b", which leaves 0 in numberOf() for no song.
            song->setTitle(QChar('a' + ++songs_));
            ASSERT_TRUE(library_.addNewMediaItem(song, nullptr, list_));
            start += seconds;
        }
    }
    static QString pathOf(int song) { return Home::documents() + u'/' + QString::number(song) + ".wav"; }
    static int numberOf(const MediaItemPtr &song) { return song ? song->title()[0].unicode() - 'a' : 0; }

    // What follows a song in a direction, broken ones left aside; 0 beyond the end of a list that isn't
    // begun anew.
    int neighbour(int song, int direction, bool wraps) const {
        QList<int> songs;
        for (const MediaItemPtr &item : player_.playCollection().items())
            if (!broken_.contains(numberOf(item)))
                songs.append(numberOf(item));
        if (direction < 0)
            std::ranges::reverse(songs);
        // With 1, 3 and 5 in the list, a removed song 4 still has 5 after it and 3 before it.
        // After 5 comes 1 if it wraps, else 0. Backwards the list is reversed, so first() is then
        // its last song.
        const auto next =
            std::ranges::find_if(songs, [=](int other) { return (other - song) * direction > 0; });
        return next != songs.end() ? *next : wraps ? songs.first() : 0;
    }

    // What is heard, shown and told is one song, and this one unless that is open.
    void expect(std::optional<int> song, bool next = false) {
        ASSERT_TRUE(next || RunLoop::runUntil([this] {
                        return player_.playbackStatus() == Playing && started_ == player_.currentMediaItem();
                    }));
        const int heard = ear_.hear(player_, next);
        // The sound may be ahead of the notice, so wait for that before comparing.
        ASSERT_TRUE(heard == 0 || RunLoop::runUntil([&] { return numberOf(started_) == heard; }));
        EXPECT_EQ(heard, song.value_or(heard));
        if (heard == 0)
            return; // the last song stays on show
        EXPECT_TRUE(player_.isPlaying());
        EXPECT_EQ(heard, numberOf(player_.currentMediaItem()));
        EXPECT_EQ(heard, numberOf(shown_));
    }
    void expectShuffled(bool next) {
        expect({}, next);
        const int song = numberOf(player_.currentMediaItem());
        // A repeat is allowed only once all playable songs of the pass were heard; it then opens
        // the next pass.
        if (heard_.contains(song)) {
            EXPECT_TRUE(allWereHeard());
            heard_.clear();
        }
        heard_.insert(song);
    }
    bool allWereHeard() const {
        return std::ranges::all_of(
            player_.playCollection().items(),
            [this](const auto &item) {
                return heard_.contains(numberOf(item)) || broken_.contains(numberOf(item));
            });
    }

    void step(std::mt19937 &random);

    // Members are initialised in this order: the variable and the home are in place before the
    // list manager is asked for, and ear_ outlives player_.
    const bool withoutSound_ = qputenv("ORVAN_AUDIO", "silent");
    const TemporaryHome home_;
    ListManager &library_ = ListManager::sharedListManager();
    ListPtr list_;
    int songs_ = 0;
    QSet<int> broken_;
    QSet<int> heard_; // in this pass of the shuffle
    Ear ear_;
    AuMusicPlayer player_{
        [this](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, ear_.factory()); }};
    MediaItemPtr shown_;
    MediaItemPtr started_;
    const Observation items_ =
        Notices::PlayItemChanged.observe([this](const MediaItemPtr &item) { shown_ = item; });
    const Observation starts_ =
        Notices::PlayItemStarted.observe([this](const MediaItemPtr &item) { started_ = item; });
};

void RandomWalk::step(std::mt19937 &random) {
    // The limit must be above 0. A plain remainder gives the same choice for the same number with
    // any standard library.
    const auto below = [&](qsizetype limit) { return qsizetype(random() % size_t(limit)); };
    const int song = numberOf(player_.currentMediaItem());
    const bool isShuffled = player_.repeatMode() == RepeatMode::Shuffle;
    const QList<MediaItemPtr> items = player_.playCollection().items();
    // Forgets the last notice, so that expect() can't be satisfied by one from an earlier step.
    started_ = nullptr;
    switch (below(10)) {
    case 0:
        player_.setRepeatMode(RepeatMode(below(4)));
        heard_ = {song};
        break;
    case 1: { // a heart, or a download
        const MediaItemPtr other = library_.mediaItemWithSongId(int(1 + below(songs_)));
        const bool isNew = !library_.isMediaItem(*other, *list_);
        // Removal needs more than 7 items, so with two broken ones at least 5 playable songs
        // remain for neighbour().
        if (isNew || items.size() > 7) {
            ASSERT_TRUE(isNew ? library_.addMediaItem({other}, list_)
                              : library_.removeMediaItem(other, list_));
        }
        ASSERT_TRUE(RunLoop::settle());
        break;
    }
    case 2:
        // 0, 2 or 4 presses: an even number, after which the same song must be playing.
        for (auto presses = 2 * below(3); presses > 0; --presses)
            player_.play();
        break;
    case 3:
    case 4: {
        const MediaItemPtr chosen = items[below(items.size())];
        heard_.insert(numberOf(chosen));
        player_.playMediaItem(chosen);
        if (!broken_.contains(numberOf(chosen)))
            return expect(numberOf(chosen));
        ASSERT_TRUE(RunLoop::runUntil([this] { return player_.playbackStatus() == Failed; }));
        EXPECT_EQ(player_.currentMediaItem(), chosen);
        player_.playNext();
        // Skipping by hand wraps at the end of the list in any unshuffled mode, unlike a song that
        // runs out.
        return isShuffled ? expectShuffled(false) : expect(neighbour(numberOf(chosen), 1, true));
    }
    case 5:
        if (isShuffled && allWereHeard())
            break; // it may begin another pass, or not
        player_.playPrevious();
        expect(isShuffled ? std::nullopt : std::optional(neighbour(song, -1, true)));
        heard_.insert(numberOf(player_.currentMediaItem()));
        return;
    case 6:
        player_.playNext();
        return isShuffled ? expectShuffled(false) : expect(neighbour(song, 1, true));
    default:
        if (isShuffled)
            return expectShuffled(true);
        if (player_.repeatMode() == RepeatMode::One)
            return expect(song, true);
        expect(neighbour(song, 1, player_.repeatMode() == RepeatMode::List), true);
        if (player_.playbackStatus() != Idle)
            return;
        // After the last song has run out, play() has to begin with the first playable one, the
        // neighbour of 0.
        player_.play();
        return expect(neighbour(0, 1, true));
    }
    // The steps that get here start no other song, so no notice is due and the current item stands
    // in for it.
    started_ = player_.currentMediaItem();
    expect(song);
}

TEST_P(RandomWalk, IsHeardAsItIsShown) {
    std::mt19937 random{unsigned(GetParam())};
    // Stops at the first failure, since later steps build on the state it left. The seed and the
    // traced step number tell where it was.
    for (int number = 0; number < 150 && !HasFailure(); ++number) {
        SCOPED_TRACE(testing::Message() << "step " << number << ", mode " << int(player_.repeatMode())
                                        << ", song " << numberOf(player_.currentMediaItem()));
        step(random);
    }
}

INSTANTIATE_TEST_SUITE_P(, RandomWalk, testing::Range(1, 4));

} // namespace
