#pragma once

#include <QString>

// The device's name at the service, from the machine's own; one that isn't known stays as it is.
[[nodiscard]] QString deviceModelName(const QString &machine);
