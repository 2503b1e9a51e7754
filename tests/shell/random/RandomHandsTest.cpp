// ORVAN_RANDOM_HANDS="SEED MOVES" makes another run, of any length, which tells of every move.
#include "platform/net/HttpQueue.h"
#include "shell/random/RandomHand.h"
#include "shell/random/RandomWorld.h"

#include <QCoreApplication>
#include <malloc.h>

namespace {

// The four seeds, 0 to 3, have to stay below 4 and differ, because RandomHands adds multiples of 4
// to them.
struct RandomRun {
    const char *name;
    Idiom idiom;
    bool hasService;
    unsigned seed;

    // googletest prints the parameter through this, and PrintToStringParamName makes the test's
    // name of it, so a name must be unique and have letters, digits and underscores only.
    friend void PrintTo(const RandomRun &run, std::ostream *out) { *out << run.name; }
};

QString listed(const QMap<QString, int> &counts) {
    QStringList entries;
    for (auto count = counts.begin(); count != counts.end(); ++count)
        entries.append(QString("%1:%2").arg(count.key()).arg(count.value()));
    return entries.join(u' ');
}

// The sanitizers' own heap isn't counted.
std::size_t liveHeap() {
    // malloc maps very large blocks on their own and counts them in hblkhd, not in uordblks, hence
    // the sum.
    const auto heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

class RandomHands : public testing::TestWithParam<RandomRun>, protected WholeApplication {
protected:
    // A run of the default 100 moves never gets this far, so its one possible visit home is at the
    // end.
    static constexpr int MovesBetweenVisitsHome = 150;

    // Flushed at once, so that the last move told is the last one begun, even when the application
    // crashes in it.
    void tell(const QString &what) const {
        if (wish.isEmpty())
            return;
        std::puts(qUtf8Printable(what));
        std::fflush(stdout);
    }
    // Mostly until the screen has come to rest, sometimes not at all.
    bool pause() {
        // Five of the eight usual lengths reach 450 ms, which counts as rest for the caller.
        const int milliseconds = dice.oneIn(100) ? 12000 : dice.pick({0, 30, 150, 450, 450, 450, 450, 900});
        // A request that is still open after 30 ms is left to go on; its answer then meets a later
        // move.
        if (milliseconds > 150) {
            (void)RunLoop::runUntil([] { return HttpQueue::shared().requests().isEmpty(); },
                                    Milliseconds(30));
            RunLoop::settle(Milliseconds(200));
        }
        // These twelve frames of 16 ms add 192 ms to the pause.
        if (dice.oneIn(3)) // a slide, frame by frame
            for (int frame = 0; frame < 12; ++frame) {
                hand->wait(16);
                QCoreApplication::processEvents();
            }
        hand->wait(milliseconds);
        QCoreApplication::processEvents(); // paints
        // Without a running event loop, processEvents() leaves the objects given to deleteLater()
        // alive, and stillAlive() might count what they hold.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return milliseconds >= 450;
    }

    const QStringList wish = qEnvironmentVariable("ORVAN_RANDOM_HANDS").split(u' ', Qt::SkipEmptyParts);
    const int moves = wish.value(1, "100").toInt();
    // A wished SEED of 1 gives the four instances the seeds 4 to 7, so no two pairs of wish and
    // instance share one. The dice must stand before the world, which uses them in its constructor
    // and destructor.
    Dice dice{GetParam().seed + 4 * wish.value(0).toUInt()};
    RandomWorld world{*this, dice, GetParam().hasService};
};

TEST_P(RandomHands, BreakNothingAndFindTheWayHome) {
    launchAndReadSongs(GetParam().idiom);
    RandomHand user(*hand, window(), dice);
    const Milliseconds begin = RunLoop::now();
    if (GetParam().hasService)
        RandomWorld::logIn("anna");

    // Half of the runs quit from wherever the last move has led, the others from a first screen.
    const bool endsInTheMiddle = dice.oneIn(2);
    for (int move = 1; move <= moves; ++move) {
        tell(user.move());
        // The world interferes more often while a finger is down, to catch a touch whose view or
        // song goes away.
        if (dice.oneIn(hand->isDown() ? 2 : 8))
            tell("    " + world.change());
        const bool isAtRest = pause();
        ASSERT_EQ(user.stillPressed().join(u" | ").toStdString(), "") << "after move " << move;
        if (isAtRest) {
            if (!user.misinformed().isEmpty())
                hand->wait(450); // a screen has just closed by itself
            ASSERT_EQ(user.misinformed().join(u" | ").toStdString(), "") << "after move " << move;
        }
        // With 400 moves the hand goes home after 150 and 300, and after 400 only if the run
        // doesn't end in the middle.
        if (move == moves ? endsInTheMiddle : move % MovesBetweenVisitsHome != 0)
            continue;
        // The way home is judged with the network and the service in order.
        world.calmDown();
        if (!user.goHome()) {
            hand->save(QString("stuck-%1-%2").arg(GetParam().name, wish.value(0)));
            FAIL() << "No way out of " << qPrintable(user.screensInFront()) << ": "
                   << qPrintable(hand->texts().join(u" | "));
        }
        const auto alive = user.stillAlive();
        tell(QString("== home after %1 moves and %2 s; %3 views and screens live, on a heap of %4 kB")
                 .arg(move)
                 .arg((RunLoop::now() - begin).count() / 1000)
                 .arg(std::accumulate(alive.begin(), alive.end(), 0))
                 .arg(liveHeap() / 1024));
    }
    tell("== seen: " + listed(user.screensSeen()));

    world.calmDown();
    // The hand holds what it has met by weak pointers, so it can outlive the application and keeps
    // nothing alive itself. RandomWorld's destructor calls quit() once more.
    quit();
    (void)RunLoop::runUntil([&] { return user.stillAlive().isEmpty(); },
                            Milliseconds(10000)); // what fades away
    EXPECT_EQ(listed(user.stillAlive()).toStdString(), "") << "These outlive the application.";
}

INSTANTIATE_TEST_SUITE_P(, RandomHands,
                         testing::Values(RandomRun{"Pad", Idiom::Pad, false, 0},
                                         RandomRun{"Phone", Idiom::Phone, false, 1},
                                         RandomRun{"PadOnline", Idiom::Pad, true, 2},
                                         RandomRun{"PhoneOnline", Idiom::Phone, true, 3}),
                         testing::PrintToStringParamName());

} // namespace
