/*
 * Keeps the choice of skin and of background in the shared settings, each as a name and a number
 * under two keys. The public functions only pick the pair of keys and the enum type; read and
 * write do the work for both.
 */
#include "themes/ThemeSettings.h"

#include "foundation/storage/SettingsDictionary.h"

namespace {

struct Keys {
    const char *name;
    const char *type;
};
constexpr Keys SkinKeys{"SkinName", "SkinType"};
constexpr Keys BackgroundKeys{"BackgroundFilePath", "BackgroundType"};
constexpr auto DeletedKey = "SkinUpdateDelete";

template <class Type>
ThemeChoice<Type> read(Keys keys) {
    // Name and type are taken from one copy of the settings, so they belong together. Missing keys
    // give an empty name and type 0, which is BuiltIn.
    const auto settings = sharedSettingsDictionary()->all();
    return {settings.value(keys.name).toString(), static_cast<Type>(settings.value(keys.type).toInt())};
}

template <class Type>
void write(Keys keys, const ThemeChoice<Type> &choice) {
    sharedSettingsDictionary()->change([&](QVariantMap &settings) {
        settings[keys.name] = choice.name;
        settings[keys.type] = static_cast<int>(choice.type);
    });
    saveSettingsDictionary();
}

} // namespace

SkinChoice ThemeSettings::skin() {
    return read<SkinType>(SkinKeys);
}

void ThemeSettings::setSkin(const SkinChoice &choice) {
    write(SkinKeys, choice);
}

BackgroundChoice ThemeSettings::background() {
    return read<BackgroundType>(BackgroundKeys);
}

void ThemeSettings::setBackground(const BackgroundChoice &choice) {
    write(BackgroundKeys, choice);
}

BackgroundChoice ThemeSettings::backgroundOfSkin() {
    return {QStringLiteral("background.jpg"), BackgroundType::OfSkin};
}

bool ThemeSettings::skinUpdateDelete() {
    // A missing entry reads as 0, so nothing is reported until the flag has been set.
    return sharedSettingsDictionary()->value(DeletedKey).toUInt() != 0;
}

void ThemeSettings::setSkinUpdateDelete(bool deleted) {
    changeSetting(DeletedKey, deleted ? 1 : 0);
}
