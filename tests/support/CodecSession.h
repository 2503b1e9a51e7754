#pragma once

#include "decoders/AudioCodecApi.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// A decoder behind its table of operations, driven as the engine's plug-ins do it.
class CodecSession {
public:
    // `needsInput` is the result that ends a block.
    CodecSession(CodecResult (*getApi)(AudioCodecApi *), CodecResult needsInput) : needsInput_(needsInput) {
        getApi(&api);
        api.Init(&handle);
    }
    ~CodecSession() { api.Uninit(handle); }
    CodecSession(const CodecSession &) = delete;
    CodecSession &operator=(const CodecSession &) = delete;

    // Gives the decoder a block and takes all that it makes of it. Returns the number of frames.
    int feed(std::span<const std::uint8_t> block) {
        // A copy of its own, so that reading past its end or after its time is noticed.
        block_.assign(block.begin(), block.end());
        const CodecBuffer input{block_.empty() ? &nothing_ : block_.data(),
                                static_cast<std::uint32_t>(block_.size())};
        api.SetInputData(handle, &input);
        int frames = 0;
        for (;;) {
            CodecBuffer output{frame_.data(), sizeof frame_};
            const auto result = api.GetOutputData(handle, &output, &info);
            if (result == needsInput_)
                return frames;
            if (result != 0) {
                ++refused;
                continue;
            }
            ++frames;
            if (keepsSamples)
                samples.insert(samples.end(), frame_.begin(), frame_.begin() + output.length / 2);
        }
    }
    // Everything in blocks of one size.
    void feed(std::span<const std::uint8_t> stream, std::size_t blockSize) {
        for (; stream.size() > blockSize; stream = stream.subspan(blockSize))
            feed(stream.first(blockSize));
        feed(stream);
    }

    AudioCodecApi api{};
    CodecHandle handle = nullptr;
    CodecOutputInfo info{};
    std::vector<std::int16_t> samples;
    bool keepsSamples = true;
    int refused = 0; // calls that gave neither a frame nor the end of the block

private:
    CodecResult needsInput_;
    std::vector<std::uint8_t> block_;
    std::uint8_t nothing_ = 0;
    std::array<std::int16_t, 16384> frame_;
};
