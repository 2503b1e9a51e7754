#pragma once

#include <QString>

// The name of the Wi-Fi network that this machine has joined; null when it has joined none.
[[nodiscard]] QString wifiNetworkName();
