/*
 * Sets the AAC decoder up by parameters and plays whole files through it. The ending of a file's
 * name decides how: an .m4a gives its configuration first and then packet after packet, while
 * other files go in as one block after the transport is set.
 */
#pragma once

#include "decoders/aac/AacDecoder.h"
#include "support/CodecSession.h"
#include "support/M4aFile.h"

#include <string_view>

// The AAC decoder, set up and fed as the kind of file needs it.
class AacSession : public CodecSession {
public:
    // play() leaves the transport alone for .m4a, which relies on Raw from here.
    explicit AacSession(AacTransport transport = AacTransport::Raw)
        : CodecSession(aacDecoderGetApi, static_cast<CodecResult>(AacResult::NeedsInput)) {
        set(AacTransportParam, static_cast<std::int32_t>(transport));
    }

    AacResult set(std::uint32_t id, std::int32_t value) {
        return static_cast<AacResult>(api.SetParam(handle, id, &value));
    }
    AacResult configure(std::span<const std::uint8_t> config) {
        auto bytes = std::vector(config.begin(), config.end());
        const CodecBuffer buffer{bytes.data(), static_cast<std::uint32_t>(bytes.size())};
        return static_cast<AacResult>(api.SetParam(handle, AacConfigurationParam, &buffer));
    }
    // The result isn't looked at, so 0 may also mean that no value was given.
    std::int32_t get(std::uint32_t id) {
        std::int32_t value = 0;
        api.GetParam(handle, id, &value);
        return value;
    }

    void play(std::string_view name, std::span<const std::uint8_t> file) {
        if (name.ends_with(".m4a")) {
            const M4aFile m4a(file);
            configure(m4a.config);
            for (const auto packet : m4a.packets)
                feed(packet);
        } else {
            set(AacTransportParam, static_cast<std::int32_t>(
                                       name.ends_with("loas.aac") ? AacTransport::Loas : AacTransport::Adts));
            feed(file);
        }
    }
};
