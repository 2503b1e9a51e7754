#include "library/lists/ListManager.h"

#include "library/lists/SongLists.h"

using library::Connections;

ListManager::ListManager(const QString &databaseName)
    : database_(std::make_unique<Connections>(databaseName)),
      songLists_(std::make_unique<library::SongLists>(*database_)) {}

ListManager::~ListManager() = default;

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

std::shared_ptr<void> ListManager::manyChanges() {
    return database_->manyChanges();
}

std::optional<int> ListManager::rescuedSongs() const noexcept {
    return database_->rescuedSongs();
}

int ListManager::failures() const noexcept {
    return database_->failures();
}

void ListManager::postAsynNotificationToMainThreadWithChanges(unsigned changes, ListChangeSubtype subtype,
                                                              const QVariant &object) const {
    if (needNotify_)
        Notices::KNotificationListNotify.postWhenIdle({changes, subtype, object});
}
