/*
 * Reads the levels and the ways to earn points from a bundled property list in the constructor,
 * and finds the level that a number of points belongs to.
 */
#include "effect-screens/cloud/TALevelUpGuide.h"

#include "foundation/network/ReplyEntry.h"
#include "platform/core/Bundle.h"
#include "platform/core/PropertyList.h"

TALevelUpGuide::TALevelUpGuide() {
    const ReplyEntry guide =
        PropertyList::readDictionary(Bundle::pathForResource("AudioEffectLevelUpGuide", "plist"));
    for (const ReplyEntry &level : guide.entries("Levels"))
        levels_.append({level.text("Title"), level.text("MedalName"), level.integer("EntryPoints"),
                        level.integer("MaxPoints")});
    for (const ReplyEntry &help : guide.entries("Helps"))
        helps_.append({help.text("HowTo"), help.integer("PointsEarned"), help.text("Notes")});
}

// The first match wins, and the last level ignores its maxPoints. With levels 0-99 and 100-200,
// 250 still gives the second and -1 gives null, as does a gap between levels or an empty list. The
// pointer leads into levels_, so callers don't own it.
const TALevelUpGuide::Level *TALevelUpGuide::levelOfPoints(int points) const {
    for (const Level &level : levels_)
        if (points >= level.entryPoints && (points <= level.maxPoints || &level == &levels_.last()))
            return &level;
    return nullptr;
}
