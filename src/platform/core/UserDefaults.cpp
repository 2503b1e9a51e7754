#include "platform/core/UserDefaults.h"

#include "platform/core/Home.h"
#include "platform/core/StoredDictionary.h"
#include "platform/core/Values.h"

#include <QDir>
#include <QLocale>
#include <memory>

namespace {

// The file of the present home.
std::shared_ptr<StoredDictionary> store() {
    static std::mutex lock; // guards present
    static std::shared_ptr<StoredDictionary> present;
    const auto folder = Home::library() + QStringLiteral("/Preferences");
    const auto path = folder + QStringLiteral("/com.orvan.player.plist");
    const std::lock_guard guard(lock);
    if (!present || present->path() != path) {
        QDir().mkpath(folder);
        present = std::make_shared<StoredDictionary>(path);
    }
    return present;
}

// "zh-Hans" or "zh-Hant" for the kinds of Chinese, else the language alone.
QStringList desktopLanguages() {
    QStringList languages;
    for (const auto &name : QLocale::system().uiLanguages()) {
        const QLocale locale(name);
        auto language = name.section(u'-', 0, 0);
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
