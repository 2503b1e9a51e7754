/*
 * Gives keptIdentifier() a name for each identifier and the function that makes a new one.
 */
#include "foundation/network/RaUDIDTools.h"

#include "foundation/device/DeviceIdentifier.h"

#include <QUuid>

namespace {

const QString Service = QStringLiteral("com.orvan.device");

// Forty hexadecimal digits.
QString newOpenUdid() {
    // A UUID in this format has 32 digits, so two are needed: 64, cut to 40.
    const auto digits =
        QUuid::createUuid().toString(QUuid::Id128) + QUuid::createUuid().toString(QUuid::Id128);
    return digits.left(40);
}

} // namespace

QString RaUDIDTools::UUIDString() {
    return keptIdentifier(Service, QStringLiteral("UUID"), newUuidText);
}

QString RaUDIDTools::openUDIDString() {
    return keptIdentifier(Service, QStringLiteral("OpenUDID"), newOpenUdid);
}
