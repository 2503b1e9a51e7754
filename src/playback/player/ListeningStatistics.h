#pragma once

#include "foundation/statistics/collectors/AuditionStatCollector.h"
#include "playback/proxy/RaCompositeMusicPlayer.h"
#include "playback/proxy/RaMsgObject.h"

#include <map>

// Counts how songs of the online service arrive and how long they are listened to. What the user plays from
// the user's own files is not counted.
class ListeningStatistics {
public:
    struct Start {
        QString listTitle;
        int songId = 0; // at the service
        QString url;
        bool isForced = false;   // the user chose it; else the song before it has ended
        bool isBuffered = false; // it is whole in a file already
    };
    // The engine's events will carry this number.
    void opens(quint32 source, const Start &start);

    // All of the player's events, in their order.
    void take(const RaMsgObject &event, const RaCompositeMusicPlayer &player);

private:
    struct Listen {
        AuditionStatCollector collector;
        bool plays = false;
    };
    std::map<quint32, Listen> listens_; // by the numbers
};
