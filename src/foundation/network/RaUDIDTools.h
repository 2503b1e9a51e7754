#pragma once

#include <QString>

// Identifiers of this device that survive reinstalling; random, and kept in the keychain.
namespace RaUDIDTools {

QString UUIDString();
QString openUDIDString();

} // namespace RaUDIDTools
