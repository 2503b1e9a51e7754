#pragma once

#include "engine/core/RaResult.h"
#include "engine/parsers/RaMediaInfo.h"

// Told when the parser's table of frames is complete, so that the duration is final.
class IRaMediaParserObserver {
public:
    virtual void FrameIndexDone() = 0;

protected:
    ~IRaMediaParserObserver() = default;
};

// Knows one container format: reads its headers once, then tells where each frame lies and when it plays.
// Lives on the play thread.
class IRaMediaParser {
public:
    virtual ~IRaMediaParser() = default;
    // Appends the stream that it finds.
    [[nodiscard]] virtual RaResult Parse(RaMediaInfo &info) = 0;
    [[nodiscard]] virtual engine::MediaTime MediaDuration() const = 0; // 0 when unknown
    // What the file itself says, which is more than it plays when its end is missing. 0 when it doesn't say.
    [[nodiscard]] virtual engine::MediaTime StatedDuration() const { return engine::MediaTime::zero(); }
    // Else it is an estimate until the table of frames is complete.
    [[nodiscard]] virtual bool IsDurationSure() const { return true; }
    // RaKErrEof: info holds the last frame, or has size 0 when there is none left. RaKErrBuffering and
    // RaKErrNoData: ask again later. Any other error: this frame is unusable, the next one may be good.
    [[nodiscard]] virtual RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info) = 0;
    // The frame from which to decode so that the sound at this time comes out right. It may begin earlier,
    // also to warm the decoder up: what plays before the time is cut off. RaKErrEof: beyond the end.
    [[nodiscard]] virtual RaResult Seek(engine::MediaTime time, std::int64_t &frame) = 0;
    // Goes on in the background, between the other work of the play thread.
    virtual void StartFrameIndexBuilding() {}
    [[nodiscard]] virtual bool IsFrameIndexDone() const { return true; }
};
