#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <QList>

// The levels that users of the cloud effects climb, and the ways of earning points.
class TALevelUpGuide : public RaBaseSingleton<TALevelUpGuide> {
public:
    struct Level {
        QString titleKey;
        QString medalName;
        int entryPoints;
        int maxPoints;
    };
    struct Help {
        QString howToKey;
        int pointsEarned;
        QString notesKey;
    };

    static TALevelUpGuide &sharedInstance() { return shared(); }

    const QList<Level> &levelInfoArray() const { return levels_; } // the lowest first
    const QList<Help> &helpInfoArray() const { return helps_; }
    const Level *levelOfPoints(int points) const; // the last one beyond its end; null below the first

private:
    friend RaBaseSingleton;
    TALevelUpGuide();

    QList<Level> levels_;
    QList<Help> helps_;
};
