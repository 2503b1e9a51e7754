#pragma once

#include <QString>

// Identifiers of this device that outlive a new installation; random, and kept in the keychain.
namespace RaUDIDTools {

QString UUIDString();
QString openUDIDString();

} // namespace RaUDIDTools
