/*
 * Keeps the preferences in one shared StoredDictionary: reading takes them from memory, and a
 * change is written in the background soon after. Two keys have an answer even when they aren't
 * stored, which then comes from the desktop's languages and locale.
 */
#include "platform/core/UserDefaults.h"

#include "platform/core/Home.h"
#include "platform/core/StoredDictionary.h"

#include <QLocale>

namespace {

// Asked for anew on each call, so that the file is read again after Singletons::releaseAll() has
// dropped the dictionaries.
std::shared_ptr<StoredDictionary> store() {
    return StoredDictionary::shared(Home::library() + QStringLiteral("/Preferences/com.orvan.player.plist"));
}

// "zh-Hans" or "zh-Hant" for the kinds of Chinese, else the language alone.
QStringList desktopLanguages() {
    QStringList languages;
    for (const auto &name : QLocale::system().uiLanguages()) {
        const QLocale locale(name);
        // "de-AT" and "de-DE" both give "de", which is listed once, at the place of the first: the
        // order of preference stays.
        auto language = name.section(u'-', 0, 0);
        // QLocale finds the script even when the name has only a region, so "zh-TW" becomes
        // "zh-Hant".
        if (locale.language() == QLocale::Chinese)
            language = locale.script() == QLocale::TraditionalChineseScript ? QStringLiteral("zh-Hant")
                                                                            : QStringLiteral("zh-Hans");
        if (!languages.contains(language))
            languages.append(language);
    }
    return languages;
}

} // namespace

QVariant UserDefaults::value(const QString &key) {
    const auto stored = store()->value(key);
    if (stored.isValid())
        return stored;
    if (key == u"AppleLanguages")
        return desktopLanguages();
    if (key == u"AppleLocale")
        return QLocale::system().name();
    return {};
}

void UserDefaults::setValue(const QString &key, const QVariant &value) {
    const auto present = store();
    present->setValue(key, value);
    present->saveSoon();
}

void UserDefaults::remove(const QString &key) {
    setValue(key, {});
}

bool UserDefaults::synchronize() {
    return store()->save();
}
