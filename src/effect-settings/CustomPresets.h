#pragma once

#include "effect-settings/EqualizerLevels.h"

struct EqualizerSetting {
    MusicStyle style = UnsavedCustomStyle;
    QString name = UnsavedCustomName.toString();
    EqualizerLevels levels = flatLevels();
};

// The user's own presets on the disk, newest first. Names, levels and styles lie in three files, which can't
// be replaced in one step: so all goes to a journal first, and that stays as a backup afterwards.
namespace CustomPresets {

// Also finishes a write that was cut short, and mends the files if they don't agree.
[[nodiscard]] QList<EqualizerSetting> read();
// False when the next start won't find them.
bool write(const QList<EqualizerSetting> &presets);

} // namespace CustomPresets
