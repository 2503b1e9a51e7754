#pragma once

#include <optional>

// Settings with their key and with what they are at first. Each is declared beside whoever heeds it, and the
// screens that show and change it take it from there. Any thread may use them.

// One of "On" and "Off".
struct SwitchSetting {
    const char *key;
    bool isOnAtFirst = false;

    bool isOn() const;         // also with any other text; a missing one is stored first
    bool isStoredAsOn() const; // by that very word
    void set(bool on) const;
};

// Whether something is downloaded: never, on any network, or on Wi-Fi alone.
enum class DownloadMode { Off = 0, On = 1, WiFi = 2 };

// One of "Off", "On" and "WiFi".
struct DownloadModeSetting {
    const char *key;
    DownloadMode atFirst;

    std::optional<DownloadMode> mode() const; // none for any other text; a missing one as above
    bool allowsDownload() const;              // right now; so does any other text
    void set(DownloadMode mode) const;
};
