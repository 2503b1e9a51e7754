#pragma once

#include <QString>
#include <functional>

// The identifier that the keychain's file has under these names. Without one, a new one is made and kept
// there. A file that can't be read isn't written: a copy in the user defaults stands in.
[[nodiscard]] QString keptIdentifier(const QString &service, const QString &account,
                                     const std::function<QString()> &make);

// A new random UUID as text, in upper case.
[[nodiscard]] QString newUuidText();
