#pragma once

#include <QVariantList>

// The levels of the equalizer's bands in millibels, 31 Hz first.
using EqualizerLevels = QList<int>;

inline constexpr int EqualizerBandCount = 10;
inline constexpr int HighestBandLevel = 1500; // up and down

// Names a setting of the equalizer: below 109 a built-in preset, above 1000 one of the user's own.
using MusicStyle = quint32;

// What the user has adjusted by hand and given no name.
inline constexpr MusicStyle UnsavedCustomStyle = 1000;
inline constexpr QStringView UnsavedCustomName = u"##CUSTOM##";

[[nodiscard]] EqualizerLevels flatLevels();

// As property lists hold them. Anything but ten entries reads as flat.
[[nodiscard]] QVariantList storedLevels(const EqualizerLevels &levels);
[[nodiscard]] EqualizerLevels levelsOfStored(const QVariant &stored);
