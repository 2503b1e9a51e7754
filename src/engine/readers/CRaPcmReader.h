#pragma once

#include "engine/readers/CRaBaseDataReader.h"
#include "engine/readers/PcmSource.h"

#include <optional>
#include <vector>

// Shows a PcmSource of one or two channels as the bytes of its 16-bit sound. A read that doesn't go on where
// the last one ended makes it seek.
class CRaPcmReader : public CRaBaseDataReader {
public:
    [[nodiscard]] RaResult Open(const std::string &address) final;
    void Close() final;
    // Whole frames. RaKErrEof when there are none left.
    [[nodiscard]] std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) final;
    [[nodiscard]] std::int64_t Size() const final { return 0; }
    [[nodiscard]] const engine::PcmSource::Format &Format() const { return format_; }

private:
    [[nodiscard]] virtual std::unique_ptr<engine::PcmSource> sourceAt(const std::string &address) = 0;

    std::unique_ptr<engine::PcmSource> source_;
    engine::PcmSource::Format format_;
    std::optional<std::int64_t> nextFrame_; // of the source; unknown after a failure
    std::vector<std::int16_t> samples_;
};

// Files of formats that the engine has no parser for.
class CRaExtAudioFileReader final : public CRaPcmReader {
public:
    [[nodiscard]] static bool CanOpen(const std::string &path);
    [[nodiscard]] RaReaderId ReaderId() const override { return RaReaderId::SystemAudioFile; }

private:
    [[nodiscard]] std::unique_ptr<engine::PcmSource> sourceAt(const std::string &path) override;
};

// Items of the device's media library, which can't be read as files.
class CRaIPodLibraryFileReader final : public CRaPcmReader {
public:
    [[nodiscard]] static bool CanOpen(const std::string &address);
    [[nodiscard]] RaReaderId ReaderId() const override { return RaReaderId::MediaLibrary; }

private:
    [[nodiscard]] std::unique_ptr<engine::PcmSource> sourceAt(const std::string &address) override;
};
