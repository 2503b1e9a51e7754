#pragma once

#include <cstdint>

// What every engine operation that can fail answers. The player's observers see the numbers.
enum class RaResult : std::int32_t {
    RaKErrNone = 0,
    RaKErrNotFound = -1, // not in the table, or nothing there
    RaKErrTimedOut = -2,
    RaKErrCancelled = -3,
    RaKErrNoElement = -4,    // a stream that can't be connected
    RaKErrNotSupported = -5, // no parser or no decoder for this format
    RaKErrArgument = -6,
    RaKErrOverflow = -9, // beyond what exists
    RaKErrNoData = -10,  // the source didn't give the bytes
    RaKErrAlreadyExists = -11,
    RaKErrWriteFailed = -12,
    RaKErrConnectionClosed = -15,
    RaKErrNotReady = -18,
    RaKErrNoStream = -19,
    RaKErrDecodingFailed = -20,
    RaKErrAccessFailed = -21, // refused in this state, or the file can't be opened
    RaKErrCacheRefused = -23,
    RaKErrEof = -25,
    RaKErrBadName = -28,
    RaKErrHttpTimedOut = -33,
    RaKErrNetwork = -34,
    RaKErrReceiveFailed = -36,
    RaKErrBadReply = -38,
    RaKErrFrameTooLarge = -40,
    RaKErrSourceInterrupted = -50,
    RaKErrResumeFailed = -51, // the sound output doesn't work
    RaKErrMpegInWave = -52,   // a WAVE file that carries MPEG audio
    RaKErrBadWave = -53,
    RaKErrNetworkFormat = -55, // a format that can't be played while it is being downloaded
    RaKErrBadContainer = -56,
    RaKErrNoAudioTrack = -57,
    RaKErrBadSampleTable = -58,
    RaKErrNoFirstFrame = -60, // no frame within the first 320 KiB
    RaKErrNoFrame = -61,
    RaKErrNoFrameAtEnd = -62,
    RaKErrBuffering = -63,          // the network data isn't there yet
    RaKErrConnectionTimedOut = -64, // a server stayed away for longer than a listener waits
    RaKErrNoCodeTables = -70,       // the file with those of WMA is missing, or has a mistake
};
using enum RaResult;
