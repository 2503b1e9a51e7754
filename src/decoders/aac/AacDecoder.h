#pragma once

#include "decoders/AudioCodecApi.h"

#include <cstdint>

// The AAC decoder: Main, LC and LTP profiles with one to eight channels, as raw access units or framed as
// ADTS, ADIF, LATM or LOAS. Each frame gives 1024 samples a channel, or 2048 at twice the rate with spectral
// band replication, so rate and channels belong to each frame's CodecOutputInfo
// and may change between two frames.
//
// Init; SetParam what the container knows; then SetInputData with a block of any size and GetOutputData until
// it gives AacResult::NeedsInput. Any other result costs one frame at most: just go on.
CodecResult aacDecoderGetApi(AudioCodecApi *api);

enum class AacResult : CodecResult {
    Success = 0,
    FrameTooLong = 0x82100001, // the frame claims more bytes than a decoder may hold
    OutOfMemory = 0x82100002,
    NullArgument = 0x82100004,
    NeedsInput = 0x82100005, // what is left of the input is kept for the next block
    UnknownFormat = 0x82100007,
    UnknownParam = 0x82100008,
    Unsupported = 0x82220011, // object type, multiplex or framing
    DamagedFrame = 0x82220013,
    DamagedReplication = 0x82220014, // spectral band replication or parametric stereo
    OutputTooSmall = 0x8222001c,     // nothing is lost: ask again with more room
    WrongChannelCount = 0x82220027,
    WrongSampleRate = 0x82220028,
};

// Parameters, all std::int32_t unless said otherwise. CodecFormatParam can be set too.
constexpr std::uint32_t AacConfigurationParam =
    0x42100004;                                     // a CodecBuffer: AudioSpecificConfig or ADIF header
constexpr std::uint32_t AacFlushParam = 0x42100005; // after a seek; the first frame then stays silent
constexpr std::uint32_t AacObjectTypeParam = 0x82220001;
constexpr std::uint32_t AacTransportParam = 0x82220002;
constexpr std::uint32_t AacChannelModeParam = 0x82220003;
constexpr std::uint32_t AacChannelMaskParam = 0x82220006; // speakers to decode, see decoders::aac::Speaker
constexpr std::uint32_t AacHeaderChannelModeParam = 0x82220007;
constexpr std::uint32_t AacNoReplicationParam = 0x82220009;
constexpr std::uint32_t AacNoParametricStereoParam = 0x8222000a;
constexpr std::uint32_t AacSampleRateParam = 0x82220022;
constexpr std::uint32_t AacChannelsParam = 0x82220023;

enum class AacTransport : std::int32_t {
    Raw = 0, // access units of an MP4 file; also finds out by itself that a stream is ADTS or ADIF
    Adts = 1,
    Adif = 2,
    Latm = 3, // a length before each access unit, the configuration from elsewhere
    Loas = 4,
};

// What becomes of the channels. Any other value leaves them as they are.
enum class AacChannelMode : std::int32_t {
    DoubleMono = 2,    // mono plays on both sides
    LeftOnBoth = 17,   // of a stereo frame
    RightOnBoth = 18,  // of a stereo frame
    StereoToMono = 33, // the average of both sides
    AtMostStereo = 49, // 5.1 is mixed down, of other layouts the front left and right stay; the default
};
