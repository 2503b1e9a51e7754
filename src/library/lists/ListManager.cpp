/*
 * Owns the song database and brings it back after a fault. The connections report one through
 * mendSoon(), which starts rounds of mend() on mending_ until the database works again. Meanwhile
 * willMend_ keeps further reports from starting more rounds, and ensureDBExecutable() from
 * announcing a state of its own.
 */
#include "library/lists/ListManager.h"

#include "library/lists/SongLists.h"

using library::Connections;

ListManager::ListManager(const QString &databaseName)
    : database_(std::make_unique<Connections>(databaseName, [this] { mendSoon(); })),
      songLists_(std::make_unique<library::SongLists>(*database_)) {}

ListManager::~ListManager() {
    // Done on mending_, where the delayed rounds run too: without lifetime_ their owner has
    // expired, and they leave this object alone.
    mending_.sync([this] {
        lifetime_ = {};
        willMend_ = true; // the last changes may still meet a damage, which is left to the next start
    });
}

void ListManager::closeIdleConnections() {
    database_->close();
}

bool ListManager::ensureDBExecutable() {
    const bool isOpen = database_->ensureDatabase();
    if (!willMend_) // else that tells
        setDBExecutable(isOpen);
    return isOpen;
}

void ListManager::setDBExecutable(bool isOpen) {
    // The exchange gives the old state, so a notice goes out only when the state turns.
    if (isDBExecutable_.exchange(isOpen) != isOpen)
        Notices::KNotificationListNotify.postOnMain({KListMayBeChangeLists | KListMayBeChangeSongs});
}

void ListManager::mendSoon() {
    if (willMend_.exchange(true))
        return;
    Notices::LibraryRescueBegins.postOnMain();
    mending_.async([this] { mend(RunLoop::now()); });
}

// A disk may only have been away for a moment; or it is full, and this waits for room.
void ListManager::mend(Milliseconds since) {
    constexpr Milliseconds LongestMoment = std::chrono::seconds(5);
    constexpr Milliseconds UntilNextLook(200);
    constexpr Milliseconds UntilNextRescue = std::chrono::seconds(20);
    const bool hasLasted = RunLoop::now() - since >= LongestMoment;
    willMend_ = !database_->mend(hasLasted);
    // After 2 seconds of failure the database still passes for usable, and the next look follows
    // in 200 ms. From 5 seconds on it is announced as unusable, and the rounds come 20 seconds
    // apart. The time counts from the first report, as each round hands on the same start.
    setDBExecutable(!willMend_ || !hasLasted);
    if (willMend_) {
        mending_.after(hasLasted ? UntilNextRescue : UntilNextLook, [=, this, owner = Owner(lifetime_)] {
            if (!owner.expired())
                mend(since);
        });
        return;
    }
    Notices::KNotificationListNotify.postOnMain({KListMayBeChangeLists | KListMayBeChangeSongs});
    Notices::LibraryRescued.postOnMain();
}

std::shared_ptr<void> ListManager::manyChanges() {
    return database_->manyChanges();
}

std::optional<int> ListManager::takeRescuedSongs() {
    return database_->takeRescuedSongs();
}

int ListManager::failures() const noexcept {
    return database_->failures();
}

void ListManager::postAsynNotificationToMainThreadWithChanges(unsigned changes, ListChangeSubtype subtype,
                                                              const QVariant &object) const {
    if (needNotify_)
        Notices::KNotificationListNotify.postWhenIdle({changes, subtype, object});
}
