/*
 * Folds change notices, the synchronizer's progress and an asynchronous query for songs into one
 * State, and passes it on when it differs from the last. Each look yields two results: at once
 * what can be read directly, and later whether there are songs. While the folder is being read, a
 * look schedules the next one; at rest, the notices do.
 */
#include "shell/frames/LibraryWatch.h"

#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"

namespace {

constexpr Milliseconds ReadingLookInterval(250);
constexpr int FewestFilesWithProgress = 50; // fewer are read before anybody could read the text

} // namespace

QString LibraryWatch::State::work() const {
    if (isBeingRescued)
        return Bundle::text(QStringLiteral("Rescuing library"));
    return isReading() ? Bundle::text(QStringLiteral("Reading songs")) +
                             QStringLiteral(" %1 / %2").arg(read).arg(toRead)
                       : QString();
}

LibraryWatch::LibraryWatch(std::function<void(const State &)> changed) : changed_(std::move(changed)) {
    const Deferred<> lookAgain{lifetime_, [this] { look(); }};
    observations_.push_back(Notices::KNotificationListNotify.observe([this](const LibraryChange &change) {
        if (change.mayBeChange & (KListMayBeChangeSongs | KListMayBeChangeLists))
            look();
    }));
    observations_.push_back(Notices::LibraryRescueBegins.observe([this] { look(); }));
    observations_.push_back(
        Notices::SynchronizedStatusChanged.observe([lookAgain] { RunLoop::onMain(lookAgain); }));
    // The constructor itself doesn't call changed_: the owner may still be under construction, as
    // LibraryStateView is while it initializes library_.
    RunLoop::whenIdle(lookAgain);
}

void LibraryWatch::look() {
    const auto &synchronizer = SongsSynchronizationManager::sharedSynchronizedManager();
    // Asked before the songs, so that a pass that ends meanwhile doesn't seem to have found none.
    const bool isSettled = synchronizer.isSynchronizationFinished();
    // Ends the lifetime of the previous question, so that an answer still under way can't
    // overwrite this look's.
    asking_ = {};
    DispatchQueue::global().async([] { return ListManager::sharedListManager().hasLocalSongs(); },
                                  {asking_, [this, isSettled](bool hasSongs) {
                                       // Copied when the answer arrives, so that the progress
                                       // stored since the question stays.
                                       State now = state_;
                                       now.hasSongs = hasSongs;
                                       now.isSettled = isSettled;
                                       change(now);
                                   }});

    // The two old answers stand until the query returns; the counts start at 0. With 10 of 200
    // files read, work() ends in "10 / 200"; with 10 of 30 the counts stay 0 and there is no text.
    State now{state_.hasSongs, state_.isSettled};
    now.isBeingRescued = ListManager::sharedListManager().isBeingRescued();
    const int toRead = synchronizer.progress().toRead;
    const int read = synchronizer.progress().read;
    if (read < toRead && toRead >= FewestFilesWithProgress) {
        now.read = read;
        now.toRead = toRead;
    }
    if (!isSettled || !now.work().isNull())
        nextLook_ = RunLoop::after(ReadingLookInterval, [this] { look(); });
    else
        nextLook_.cancel();
    change(now);
}

void LibraryWatch::change(const State &state) {
    // The new state is stored before the callback runs.
    if (std::exchange(state_, state) != state)
        changed_(state);
}
