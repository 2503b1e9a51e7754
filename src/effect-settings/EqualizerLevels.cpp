/*
 * Makes flat levels, and converts levels to and from the entries of a property list.
 */
#include "effect-settings/EqualizerLevels.h"

#include "platform/core/Values.h"

#include <algorithm>

EqualizerLevels flatLevels() {
    return EqualizerLevels(EqualizerBandCount, 0);
}

QVariantList storedLevels(const EqualizerLevels &levels) {
    return {levels.begin(), levels.end()};
}

EqualizerLevels levelsOfStored(const QVariant &stored) {
    EqualizerLevels levels;
    // Clamped as 64 bits before the cast: 2000 becomes 1500, and a huge number can't wrap into the
    // range.
    for (const QVariant &entry : stored.toList())
        levels.append(static_cast<int>(
            std::clamp<qlonglong>(Values::integer(entry), -HighestBandLevel, HighestBandLevel)));
    return levels.size() == EqualizerBandCount ? levels : flatLevels();
}
