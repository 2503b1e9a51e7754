#pragma once

// The user's downloads are for Wi-Fi only, and there is none.
[[nodiscard]] bool downloadsWaitForWiFi();

// Says so, if it is so, and offers the way to that setting.
void showChangeDownloadSettingAlertView();
