#pragma once

#include "effect-settings/CustomPresets.h"
#include "foundation/base/RaBaseSingleton.h"

#include <QStringList>
#include <bitset>

// The user's equalizer: the built-in presets, the user's own, and the setting in force, which reaches the
// sound at once. The name of a built-in preset is the key of its text. Main thread.
class TAEqualizerPresetsManager : public RaBaseSingleton<TAEqualizerPresetsManager> {
public:
    static TAEqualizerPresetsManager &sharedInstance() { return shared(); }

    [[nodiscard]] static QStringList topPresetNames();
    [[nodiscard]] static QStringList allPresetNames();
    [[nodiscard]] static int systemPresetsCount();
    [[nodiscard]] QStringList allCustomEqualizerNames() const; // newest first
    [[nodiscard]] int customEqCount() const { return static_cast<int>(customPresets_.size()); }

    // An unknown style or name is the unsaved custom setting, flat.
    [[nodiscard]] QString equalizerNameForMusicStyle(MusicStyle style) const { return find(style).name; }
    [[nodiscard]] MusicStyle musicStyleForEqualizer(const QString &name) const;
    [[nodiscard]] EqualizerLevels equalizerValuesArrayByMusicStyle(MusicStyle style) const {
        return find(style).levels;
    }
    [[nodiscard]] EqualizerLevels equalizerValuesArrayByName(const QString &name) const {
        return find(musicStyleForEqualizer(name)).levels;
    }

    [[nodiscard]] MusicStyle currentMusicStyle() const { return currentMusicStyle_; }
    [[nodiscard]] const EqualizerLevels &currentEqualizerValues() const { return equalizerValues_; }
    // The bands that the user has set since the last setting that came with a song: all after a preset.
    using Bands = std::bitset<EqualizerBandCount>;
    [[nodiscard]] const Bands &bandsSetByHand() const { return bandsSetByHand_; }

    // The user's choice, which also holds after a restart.
    void setCurrentMusicStyle(MusicStyle style);
    void setCurrentEqualizerName(const QString &name) { setCurrentMusicStyle(musicStyleForEqualizer(name)); }
    void setEqualizerValue(int level, int band); // the other bands stay, as the unsaved custom setting
    void reset() { setCurrentMusicStyle(UnsavedCustomStyle); }

    // A setting that comes with a song: it is only kept if save follows.
    void setCurrentEqualizerByMusicStyle(MusicStyle style, const EqualizerLevels &levels);
    void save() const;

    // Whether the name is taken; callers ask before they add or rename.
    [[nodiscard]] bool doesCustomEqNameExist(const QString &name) const;
    // These leave the setting in force alone. False when nothing changed, or the change can't be stored and
    // only lasts until the program ends.
    bool addCustomEqWithName(const QString &name, const EqualizerLevels &levels);
    bool removeCustomEqForName(const QString &name);
    bool renameCustomEqWithNewName(const QString &newName, const QString &originalName);

private:
    friend RaBaseSingleton;
    TAEqualizerPresetsManager();

    EqualizerSetting find(MusicStyle style) const;
    void choose(MusicStyle style, const EqualizerLevels &levels, const Bands &setByHand);
    void restoreChoice();

    QList<EqualizerSetting> customPresets_;
    MusicStyle maxUsedMusicStyle_ = UnsavedCustomStyle; // a style is never given out twice
    MusicStyle currentMusicStyle_ = 0;
    EqualizerLevels equalizerValues_;
    Bands bandsSetByHand_;
};
