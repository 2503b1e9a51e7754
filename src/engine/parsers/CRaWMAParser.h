#pragma once

#include "engine/parsers/AsfHeader.h"
#include "engine/parsers/CRaMediaParser.h"

// WMA in an ASF file. Its frames are the data packets. The file is read through in the background, and the
// place and the time of every packet noted; whoever asks for one beyond that makes it hurry.
class CRaWMAParser final : public CRaMediaParser, private IRaDataReaderObserver {
public:
    CRaWMAParser(IRaDataReader &dataReader, IRaMediaParserObserver &parserObserver);
    ~CRaWMAParser() override;

    [[nodiscard]] RaResult Parse(RaMediaInfo &info) override;
    [[nodiscard]] engine::MediaTime MediaDuration() const override;
    [[nodiscard]] engine::MediaTime StatedDuration() const override { return header_.duration; }
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t frame, RaFrameInfo &info) override;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &frame) override;
    void StartFrameIndexBuilding() override;
    [[nodiscard]] bool IsFrameIndexDone() const override { return done_; }

private:
    [[nodiscard]] std::span<std::uint8_t> nextChunk();
    void IndexChunk(std::int64_t bytesRead);
    void ReadComplete(std::int64_t result, std::span<std::uint8_t> destination) override;

    IRaMediaParserObserver &observer_;
    engine::AsfHeader header_;
    std::vector<std::uint8_t> chunk_;

    std::vector<RaFrameInfo> packets_; // from the first one on
    std::int64_t indexedUpTo_ = 0;
    engine::MediaTime indexedTime_{0};
    std::int64_t requestedFrom_ = 0;
    bool done_ = false;
};
