#pragma once

#include "engine/core/RRaMsgQueue.h"
#include "engine/parsers/CRaMediaInfoProxy.h"
#include "engine/plugins/CRaPluginManager.h"

#include <cstdint>
#include <string>
#include <vector>

// Opens a file as the player does, and decodes it without playing it.
class SongReader final : private IRaFrameIndexBuildingObserver {
public:
    // Every turn that the background work asks for is given within finishIndex.
    SongReader();
    ~SongReader();

    RaResult open(const std::string &path);
    void finishIndex(); // counts the frames to the end, as the play thread does between its other work
    int finishedIndexes = 0;

    struct Sound {
        int sampleRate = 0;
        int channels = 0;
        engine::MediaTime start{0}; // of the first sample
        std::vector<std::int16_t> samples;
        RaResult end = RaKErrNone; // what ended it: RaKErrEof for the end of the song
    };
    // What is heard from this time on, the warming up of the decoder cut off.
    Sound decodeFrom(engine::MediaTime time, std::size_t mostSamples = SIZE_MAX);

    RRaMsgQueue events;
    CRaActiveScheduler scheduler;
    CRaMediaInfoProxy proxy{*this, events};

private:
    void OnFrameIndexDone() override;
    Ref<IRaDataReader> frameReader_;
    CRaPluginManager plugins_;
};
