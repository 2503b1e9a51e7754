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
    CodecSession(CodecResult (*getApi)(AudioCodecApi *), CodecResult needsInput) : m_needsInput(needsInput) {
        getApi(&api);
        api.Init(&handle);
    }
    ~CodecSession() { api.Uninit(handle); }
    CodecSession(const CodecSession &) = delete;
    CodecSession &operator=(const CodecSession &) = delete;

    // Gives the decoder a block and takes all that it makes of it. Returns the number of frames.
    int feed(std::span<const std::uint8_t> block) {
        // A copy of its own, so that reading past its end or after its time is noticed.
        m_block.assign(block.begin(), block.end());
        const CodecBuffer input{m_block.empty() ? &m_nothing : m_block.data(),
                                static_cast<std::uint32_t>(m_block.size())};
        api.SetInputData(handle, &input);
        int frames = 0;
        for (;;) {
            CodecBuffer output{m_frame.data(), sizeof m_frame};
            const auto result = api.GetOutputData(handle, &output, &info);
            if (result == m_needsInput)
                return frames;
            if (result != 0) {
                ++refused;
                continue;
            }
            ++frames;
            if (keepsSamples)
                samples.insert(samples.end(), m_frame.begin(), m_frame.begin() + output.length / 2);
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
    int refused = 0; // Calls that gave neither a frame nor the end of the block.

private:
    CodecResult m_needsInput;
    std::vector<std::uint8_t> m_block;
    std::uint8_t m_nothing = 0;
    std::array<std::int16_t, 16384> m_frame;
};
