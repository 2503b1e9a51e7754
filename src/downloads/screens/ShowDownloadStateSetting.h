#pragma once

// The user's downloads are for Wi-Fi only, and the network is another. Without any network the setting would
// change nothing.
[[nodiscard]] bool downloadsWaitForWiFi();

// Says so, if it is so, and offers the way to that setting.
void showChangeDownloadSettingAlertView();
