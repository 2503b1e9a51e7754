/*
 * Gives the application one stored dictionary and routes changes through it, so that each one is
 * followed by a save in the background. A failed save ends in tellOfUnsavedChange.
 */
#include "foundation/storage/SettingsDictionary.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"

std::shared_ptr<StoredDictionary> sharedSettingsDictionary() {
    return StoredDictionary::shared(dataFolderPath() + QStringLiteral("/Settings.plist"),
                                    {{LockScreenLyricKey, QStringLiteral("On")}});
}

void changeSetting(const QString &key, const QVariant &value) {
    sharedSettingsDictionary()->setValue(key, value);
    saveSettingsDictionary();
}

QVariant settingOrDefault(const QString &key, const QVariant &defaultValue) {
    const auto settings = sharedSettingsDictionary();
    auto value = settings->value(key);
    if (value.isValid())
        return value;
    // Reading a missing setting is therefore also a write, and later calls find this default even
    // if they pass another.
    changeSetting(key, defaultValue);
    return defaultValue;
}

void saveSettingsDictionary() {
    sharedSettingsDictionary()->saveSoon(&tellOfUnsavedChange);
}
