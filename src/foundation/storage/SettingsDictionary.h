#pragma once

#include "platform/core/StoredDictionary.h"

// The settings of the whole application, kept in Settings.plist. Everyone reads this one dictionary and
// writes it back after each change: changeSetting does both. Any thread may use it.
[[nodiscard]] std::shared_ptr<StoredDictionary> sharedSettingsDictionary();

// A new dictionary begins with this one, as "On".
inline constexpr char LockScreenLyricKey[] = "SettingShowLockedScreenLyric";

// An invalid value removes the key.
void changeSetting(const QString &key, const QVariant &value);

// The setting; a missing one is stored as this first.
[[nodiscard]] QVariant settingOrDefault(const QString &key, const QVariant &defaultValue);

// The whole dictionary, soon, without waiting for the disk. The user hears when that fails.
void saveSettingsDictionary();
