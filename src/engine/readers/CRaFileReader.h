#pragma once

#include "engine/readers/CRaBaseDataReader.h"

#include <cstdio>
#include <memory>
#include <vector>

// A local file. Parsers read many small pieces that lie close together, so it keeps a window of the file in
// memory; larger reads go past it.
class CRaFileReader final : public CRaBaseDataReader {
public:
    [[nodiscard]] static bool FileExists(const std::string &path);

    [[nodiscard]] RaResult Open(const std::string &path) override;
    void Close() override;
    [[nodiscard]] std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) override;
    [[nodiscard]] std::int64_t Size() const override { return size_; }
    [[nodiscard]] Growth GrowthSinceOpen() const override;
    [[nodiscard]] RaReaderId ReaderId() const override { return RaReaderId::File; }

private:
    struct CloseFile {
        void operator()(std::FILE *open) const { std::fclose(open); }
    };
    [[nodiscard]] std::int64_t readAt(std::span<std::uint8_t> destination, std::int64_t offset);

    std::unique_ptr<std::FILE, CloseFile> file_;
    std::int64_t size_ = 0;
    std::vector<std::uint8_t> window_;
    std::int64_t windowStart_ = 0;
};
