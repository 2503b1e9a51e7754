#pragma once

#include "engine/parsers/CRaMediaParser.h"

#include <optional>
#include <vector>

// Streams without a table of contents, where each frame is found by its own header. A local file is read
// through in the background, and the place of every frame noted; asking for a frame beyond that scans up to
// it at once. What comes from the network isn't read ahead: there the offset of a far frame is an estimate.
template <class Header>
class CRaScanningParser : public CRaMediaParser, private IRaDataReaderObserver {
public:
    CRaScanningParser(IRaDataReader &dataReader, IRaMediaParserObserver &parserObserver);
    ~CRaScanningParser() override;

    [[nodiscard]] engine::MediaTime MediaDuration() const override;
    [[nodiscard]] bool IsDurationSure() const override { return done_; }
    [[nodiscard]] RaResult GetFrameInfo(std::int64_t number, RaFrameInfo &info) override;
    [[nodiscard]] RaResult Seek(engine::MediaTime time, std::int64_t &number) override;
    void StartFrameIndexBuilding() override;
    [[nodiscard]] bool IsFrameIndexDone() const override { return done_; }

protected:
    struct Frame {
        std::uint64_t position : 48;
        std::uint64_t length : 16;
    };

    // Settles where the data begins and ends, and what its frames have in common.
    [[nodiscard]] RaResult findFirstFrame();
    [[nodiscard]] const Header &firstHeader() const { return first_; }
    [[nodiscard]] const std::vector<Frame> &knownFrames() const { return frames_; }
    [[nodiscard]] engine::MediaTime timeOf(std::int64_t number) const;

    // The first frame from a position on, without waiting for the network.
    [[nodiscard]] std::optional<Header> headerBehind(std::int64_t position);

    // How many frames there are, before they are counted.
    [[nodiscard]] virtual std::int64_t estimatedFrames() const;
    [[nodiscard]] virtual double bytesPerFrame() const;
    // All frames have the same length, but for a byte of padding.
    [[nodiscard]] virtual bool isConstantRate() const { return false; }
    [[nodiscard]] virtual std::int64_t estimatedPosition(std::int64_t number) const;
    // Frames that a decoder needs before the one that shall sound right.
    [[nodiscard]] virtual std::int64_t warmUpFrames() const = 0;

private:
    struct Found {
        std::size_t offset;
        std::size_t length; // 0: none; more bytes are needed from the offset on
    };
    [[nodiscard]] Found findFrame(std::span<const std::uint8_t> bytes, std::size_t from, bool inStep,
                                  bool atEnd) const;
    [[nodiscard]] bool isKnown(std::int64_t number) const;
    void learnUntil(std::int64_t number);
    void learnFrom(std::int64_t bytesRead);
    void requestChunk();
    void ReadComplete(std::int64_t result, std::span<std::uint8_t> destination) override;
    [[nodiscard]] bool jumpTo(std::int64_t number);
    [[nodiscard]] RaResult walkTo(std::int64_t number);

    IRaMediaParserObserver &observer_;
    const bool fromNetwork_;
    Header first_{};
    std::vector<std::uint8_t> chunk_;

    std::vector<Frame> frames_; // from the first one on, without a gap
    std::int64_t learntUpTo_ = 0;
    std::int64_t requestedFrom_ = 0;
    bool inStep_ = false; // a frame ended at learntUpTo
    bool done_ = false;

    // The frame handed out last where the table doesn't reach.
    struct {
        std::int64_t number = -1;
        std::int64_t position = 0;
        std::int64_t length = 0;
    } current_;
};
