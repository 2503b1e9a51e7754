#include "foundation/device/DeviceIdentifier.h"

#include "platform/core/Keychain.h"

#include <QUuid>

QString keptIdentifier(const QString &service, const QString &account, const std::function<QString()> &make) {
    const auto kept = Keychain::read(service, account);
    if (kept.status == Keychain::Status::Found && !kept.text.isEmpty())
        return kept.text;
    const auto made = make();
    Keychain::write(service, account, made);
    return made;
}

QString newUuidText() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}
