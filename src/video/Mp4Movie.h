#pragma once

#include "engine/parsers/Mp4Boxes.h"
#include "video/VideoLook.h"

#include <vector>

// What the "moov" box of an MP4 file says of its first H.264 track and its first AAC track.
struct Mp4Movie {
    struct Sample {
        std::int64_t position;
        std::uint32_t size;
        double time = 0;   // seconds, when it is shown or heard
        bool isKey = true; // decoding can begin with it
    };
    struct Track {
        std::vector<std::uint8_t> config; // the "avcC" box, or the AudioSpecificConfig
        std::vector<Sample> samples;      // in the order of decoding
        double end = 0;
        VideoLook look;

        // The last key sample that isn't after that time, else the first sample.
        [[nodiscard]] std::size_t keySampleAt(double time) const;
        // The earliest time of the samples from this one on.
        [[nodiscard]] double nextTimeFrom(std::size_t sample) const;
    };

    Track pictures;
    Track sound; // empty in a silent film

    // Nothing when it has no pictures, or pictures or sound of another kind.
    [[nodiscard]] static std::optional<Mp4Movie> read(engine::Bytes boxes, std::int64_t fileSize);
    [[nodiscard]] double duration() const { return std::max(pictures.end, sound.end); }
};
