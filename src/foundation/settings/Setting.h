#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <QVariantMap>

// Setting values that can be watched key by key. They live as long as the process and are apart from the
// settings dictionary.
class Setting : public RaBaseSingleton<Setting> {
    friend RaBaseSingleton;

public:
    // A missing value or key changes nothing.
    void setSettingValue(const QVariant &value, const QString &key);
    QVariant getSettinfValueForKey(const QString &key) const;
    QVariant valueForKey(const QString &key) const override { return getSettinfValueForKey(key); }

    QVariantMap settingDictionary() const;
    void setSettingDictionary(const QVariantMap &dictionary); // without a notice

private:
    Setting();

    mutable std::mutex lock_; // guards settingDictionary_
    QVariantMap settingDictionary_;
};
