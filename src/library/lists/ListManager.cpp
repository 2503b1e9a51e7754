#include "library/lists/ListManager.h"

#include "library/lists/SongLists.h"

using library::Connections;

ListManager::ListManager(const QString &databaseName)
    : database_(std::make_unique<Connections>(databaseName, [this] { mendSoon(); })),
      songLists_(std::make_unique<library::SongLists>(*database_)) {}

ListManager::~ListManager() {
    mending_.sync([this] {
        lifetime_ = {};
        willMend_ = true; // the last changes may still meet a damage, which is left to the next start
    });
}

void ListManager::closeIdleConnections() {
    database_->closeIdle();
}

bool ListManager::ensureDBExecutable() {
    const int rescues = database_->rescues();
    const bool isOpen = database_->ensureDatabase();
    if (isDBExecutable_.exchange(isOpen) == isOpen && database_->rescues() == rescues)
        return isOpen;
    Notices::KNotificationListNotify.postOnMain({KListMayBeChangeLists | KListMayBeChangeSongs});
    if (database_->rescues() != rescues)
        Notices::LibraryRescued.postOnMain();
    return isOpen;
}

void ListManager::ensureDBExecutableSoon() {
    if (database_->isSuspect())
        mendSoon();
    else
        ensureDBExecutable();
}

void ListManager::mendSoon() {
    if (willMend_.exchange(true))
        return;
    Notices::LibraryRescueBegins.postOnMain();
    mending_.async([this] { mend(); });
}

// On a full disk, this waits for room.
void ListManager::mend() {
    constexpr Milliseconds UntilNextTry = std::chrono::seconds(20);
    willMend_ = !ensureDBExecutable();
    if (willMend_)
        mending_.after(UntilNextTry, [this, owner = Owner(lifetime_)] {
            if (!owner.expired())
                mend();
        });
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
