/*
 * Looks an identifier up in the keychain, then in the user defaults, makes one as the last resort,
 * and writes it back where it differs.
 */
#include "foundation/device/DeviceIdentifier.h"

#include "platform/core/Keychain.h"
#include "platform/core/UserDefaults.h"

#include <QUuid>

QString keptIdentifier(const QString &service, const QString &account, const std::function<QString()> &make) {
    const auto kept = Keychain::read(service, account, Keychain::Kind::NoSecret);
    const QString copyKey = service + u'.' + account;
    const QString copy = UserDefaults::value(copyKey).toString();
    // The keychain wins: when both hold text and differ, the copy is overwritten below. make runs
    // only when both are empty.
    const QString identifier = !kept.text.isEmpty() ? kept.text : !copy.isEmpty() ? copy : make();
    if (identifier != copy)
        UserDefaults::setValue(copyKey, identifier);
    if (kept.status != Keychain::Status::Failed && identifier != kept.text)
        Keychain::write(service, account, identifier, Keychain::Kind::NoSecret);
    return identifier;
}

QString newUuidText() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}
