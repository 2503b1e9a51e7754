/*
 * Keeps the equalizer setting in force and the user's own presets, and carries both over a
 * restart. A style below the built-in count is an index into BuiltInPresets; a higher one is
 * looked up in customPresets_, and an unknown one yields a default EqualizerSetting. A choice by
 * the user runs through choose, which sets the levels, marks the bands and saves; a setting that
 * comes with a song enters at setCurrentEqualizerByMusicStyle and stays unsaved until save is
 * called. The own presets have to be read before restoreChoice runs, because the saved style may
 * be one of them.
 */
#include "effect-settings/TAEqualizerPresetsManager.h"

#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/BuiltInPresets.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <algorithm>

namespace {

const QString StyleKey = QStringLiteral("LastSelectedMusicStyle");
const QString UnsavedLevelsKey = QStringLiteral("UnsavedCustomEqValues");
const QString MaxUsedStyleKey = QStringLiteral("MaxUsedMusicStyle");
const QString OlderChoiceKey = QStringLiteral("LastSelectedCustomEqName");

// A negative number, or one of INT32_MAX and above, reads as 0, the first built-in style. The
// limit is exclusive, so the highest accepted style can still be raised by one within 32 bits.
MusicStyle savedStyle(const QString &key) {
    const qlonglong style = Values::integer(sharedSettingsDictionary()->value(key));
    return style > 0 && style < INT32_MAX ? static_cast<MusicStyle>(style) : 0;
}

} // namespace

TAEqualizerPresetsManager::TAEqualizerPresetsManager() : customPresets_(CustomPresets::read()) {
    // The next style must lie above the stored maximum and above the presets that were read, since
    // either may be ahead. With nothing stored and presets at UnsavedCustomStyle + 1 and + 3, the
    // next one is UnsavedCustomStyle + 4.
    maxUsedMusicStyle_ = std::max(maxUsedMusicStyle_, savedStyle(MaxUsedStyleKey));
    for (const EqualizerSetting &preset : std::as_const(customPresets_))
        maxUsedMusicStyle_ = std::max(maxUsedMusicStyle_, preset.style);
    restoreChoice();
}

// Restores through setCurrentEqualizerByMusicStyle, so this step writes nothing back and marks no
// band as set by hand. The levels of a preset are looked up again; those of the unsaved custom
// style have to come from the settings.
void TAEqualizerPresetsManager::restoreChoice() {
    const auto settings = sharedSettingsDictionary();
    const MusicStyle style = savedStyle(StyleKey);
    if (style != UnsavedCustomStyle) {
        setCurrentEqualizerByMusicStyle(style, find(style).levels);
        return;
    }
    setCurrentEqualizerByMusicStyle(style, levelsOfStored(settings->value(UnsavedLevelsKey)));

    // Older versions stored an own preset as the custom style and its name.
    if (!settings->contains(OlderChoiceKey))
        return;
    // Own names are checked first, because musicStyleForEqualizer would also accept a built-in
    // name. If the preset is gone, the custom style stays, with the levels that find gives for it
    // in place of the stored ones.
    if (const QString name = Values::text(settings->value(OlderChoiceKey)); name != UnsavedCustomName)
        setCurrentMusicStyle(allCustomEqualizerNames().contains(name) ? musicStyleForEqualizer(name) : style);
    changeSetting(OlderChoiceKey, {});
}

QStringList TAEqualizerPresetsManager::topPresetNames() {
    QStringList names;
    for (const MusicStyle style : TopPresets)
        names.append(BuiltInPresets[style].name.toString());
    return names;
}

QStringList TAEqualizerPresetsManager::allPresetNames() {
    QStringList names;
    for (const BuiltInPreset &preset : BuiltInPresets)
        names.append(preset.name.toString());
    return names;
}

int TAEqualizerPresetsManager::systemPresetsCount() {
    return static_cast<int>(BuiltInPresets.size());
}

QStringList TAEqualizerPresetsManager::allCustomEqualizerNames() const {
    QStringList names;
    for (const EqualizerSetting &preset : customPresets_)
        names.append(preset.name);
    return names;
}

EqualizerSetting TAEqualizerPresetsManager::find(MusicStyle style) const {
    if (style < BuiltInPresets.size()) {
        // The position in the table is the style that the settings keep, so reordering the table
        // would change what a saved choice means.
        const auto &[name, levels] = BuiltInPresets[style];
        return {style, name.toString(), EqualizerLevels(levels.begin(), levels.end())};
    }
    const auto own = std::ranges::find(customPresets_, style, &EqualizerSetting::style);
    return own != customPresets_.end() ? *own : EqualizerSetting();
}

// An own preset wins over a built-in one of the same name. A built-in name is compared as its key;
// a match at index 3 returns style 3.
MusicStyle TAEqualizerPresetsManager::musicStyleForEqualizer(const QString &name) const {
    const auto own = std::ranges::find(customPresets_, name, &EqualizerSetting::name);
    if (own != customPresets_.end())
        return own->style;
    const auto builtIn = std::ranges::find(BuiltInPresets, QStringView(name), &BuiltInPreset::name);
    return builtIn != BuiltInPresets.end() ? static_cast<MusicStyle>(builtIn - BuiltInPresets.begin())
                                           : UnsavedCustomStyle;
}

void TAEqualizerPresetsManager::setCurrentMusicStyle(MusicStyle style) {
    choose(style, find(style).levels, Bands().set());
}

void TAEqualizerPresetsManager::setEqualizerValue(int level, int band) {
    if (band < 0 || band >= EqualizerBandCount)
        return;
    EqualizerLevels levels = equalizerValues_;
    // Missing levels are filled with zeros, so that the index below exists.
    levels.resize(EqualizerBandCount);
    levels[band] = level;
    choose(UnsavedCustomStyle, levels, Bands(bandsSetByHand_).set(band));
}

void TAEqualizerPresetsManager::choose(MusicStyle style, const EqualizerLevels &levels,
                                       const Bands &setByHand) {
    setCurrentEqualizerByMusicStyle(style, levels);
    // Has to follow the call above, which clears the marks. For the same reason setByHand must not
    // refer to bandsSetByHand_ itself; setEqualizerValue passes a changed copy.
    bandsSetByHand_ = setByHand;
    save();
}

void TAEqualizerPresetsManager::setCurrentEqualizerByMusicStyle(MusicStyle style,
                                                                const EqualizerLevels &levels) {
    currentMusicStyle_ = style;
    equalizerValues_ = levels;
    bandsSetByHand_.reset();
    if (auto *equalizer = AudioEffectManager::createEqualizerAudioEffect())
        equalizer->setAudioEffectWithArray(equalizerValues_);
}

void TAEqualizerPresetsManager::save() const {
    sharedSettingsDictionary()->change([this](QVariantMap &settings) {
        settings.insert(StyleKey, qlonglong{currentMusicStyle_});
        // The levels of a preset can be found again by its style, so they are stored for the
        // unsaved setting alone.
        if (currentMusicStyle_ == UnsavedCustomStyle)
            settings.insert(UnsavedLevelsKey, storedLevels(equalizerValues_));
        else
            settings.remove(UnsavedLevelsKey);
    });
    saveSettingsDictionary();
}

bool TAEqualizerPresetsManager::doesCustomEqNameExist(const QString &name) const {
    const auto isShownAs = [&name](const BuiltInPreset &preset) {
        return Bundle::text(preset.name.toString()) == name;
    };
    return name == UnsavedCustomName || allCustomEqualizerNames().contains(name) ||
           std::ranges::any_of(BuiltInPresets, isShownAs);
}

bool TAEqualizerPresetsManager::addCustomEqWithName(const QString &name, const EqualizerLevels &levels) {
    if (name.isEmpty() || levels.size() != EqualizerBandCount)
        return false;
    // The style is used up even if writing the presets fails, because the raised maximum is
    // recorded before that.
    customPresets_.prepend({++maxUsedMusicStyle_, name, levels});
    changeSetting(MaxUsedStyleKey, qlonglong{maxUsedMusicStyle_});
    return CustomPresets::write(customPresets_);
}

bool TAEqualizerPresetsManager::removeCustomEqForName(const QString &name) {
    const qsizetype index = allCustomEqualizerNames().indexOf(name);
    if (index < 0)
        return false;
    customPresets_.removeAt(index);
    // Without the stored maximum, removing the preset with the highest style would let the next
    // start give that number out again.
    changeSetting(MaxUsedStyleKey, qlonglong{maxUsedMusicStyle_}); // older versions didn't store it
    return CustomPresets::write(customPresets_);
}

bool TAEqualizerPresetsManager::renameCustomEqWithNewName(const QString &newName,
                                                          const QString &originalName) {
    const qsizetype index = allCustomEqualizerNames().indexOf(originalName);
    if (index < 0 || newName.isEmpty())
        return false;
    customPresets_[index].name = newName;
    return CustomPresets::write(customPresets_);
}
