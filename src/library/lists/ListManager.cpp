#include "library/lists/ListManager.h"

#include "library/lists/SongLists.h"
#include "platform/core/NotificationCenter.h"

using library::Connections;

ListManager &ListManager::sharedListManager() {
    // Work on other threads may outlive the program's main part, so the manager has no end of its own; its
    // connections do, which leaves the database as a single file.
    static ListManager *const manager = new ListManager;
    struct Closer {
        ~Closer() { manager->database_->closeIdle(); }
    };
    static const Closer closer;
    return *manager;
}

ListManager::ListManager(const QString &databaseName)
    : database_(std::make_unique<Connections>(databaseName)),
      songLists_(std::make_unique<library::SongLists>(*database_)) {}

ListManager::~ListManager() = default;

bool ListManager::ensureDBExecutable() {
    return database_->ensureDatabase();
}

void ListManager::postAsynNotificationToMainThreadWithChanges(unsigned changes, ListChangeSubtype subtype,
                                                              const QVariant &object) const {
    if (!needNotify_)
        return;
    QVariantMap userInfo = {{KListUserInfoKeyMayBeChange, changes},
                            {KListUserInfoKeyMayBeChangeSubtype, static_cast<int>(subtype)}};
    if (object.isValid())
        userInfo[KListUserInfoKeyWhatMayBeChangeRelateObject] = object;
    NotificationCenter::defaultCenter().postWhenIdle({.name = KNotificationListNotify, .userInfo = userInfo});
}
