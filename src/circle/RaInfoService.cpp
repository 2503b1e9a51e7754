/*
 * Keeps a user's favourite messages as one property list in that user's folder; each insert reads
 * the whole list, changes it and writes it back.
 */
#include "circle/RaInfoService.h"

#include "account/Session.h"
#include "foundation/storage/UnsavedChange.h"
#include "platform/core/PropertyList.h"

namespace {

QString favouritesPath() {
    return Session::folderOfUser(Session::userId()) + "favouriteMessages.plist";
}

} // namespace

void RaInfoService::insertFavourite(const QVariantMap &message) {
    if (Session::userId() == 0 || !message.contains("msg_id"))
        return;
    QVariantList messages = favourites();
    // Dropping the old record first means that inserting 7 into 9, 7 gives 7, 9.
    messages.removeIf(
        [&](const QVariant &kept) { return kept.toMap().value("msg_id") == message["msg_id"]; });
    messages.prepend(message);
    if (!PropertyList::write(favouritesPath(), messages))
        tellOfUnsavedChange();
}

QVariantList RaInfoService::favourites() {
    return Session::userId() == 0 ? QVariantList() : PropertyList::read(favouritesPath()).toList();
}
