#pragma once

#include "engine/parsers/CRaMediaParser.h"

#include <vector>

// Streams without a table of contents, where each frame is found by its own header. Parts of different kinds
// may follow one another, as where a jingle was put into a broadcast. A local file is read through in the
// background, and the place of every frame noted; asking for a frame beyond that scans up to it at once. What
// comes from the network isn't read ahead: there the offset of a far frame is an estimate.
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

    // Settles where the data begins and ends, and what its first frames have in common.
    [[nodiscard]] RaResult findFirstFrame();
    [[nodiscard]] const Header &firstHeader() const { return parts_.front().header; }
    [[nodiscard]] const std::vector<Frame> &knownFrames() const { return frames_; }

    struct Found {
        std::size_t offset = 0;
        std::size_t length = 0; // 0: none; more bytes are needed from the offset on
        Header header{};
    };
    // The first frame from a position on, without waiting for the network.
    [[nodiscard]] Found frameBehind(std::int64_t position);

    // How many frames there are, before they are counted.
    [[nodiscard]] virtual std::int64_t estimatedFrames() const;
    [[nodiscard]] virtual double bytesPerFrame() const;
    // All frames have the same length, but for a byte of padding.
    [[nodiscard]] virtual bool isConstantRate() const { return false; }
    [[nodiscard]] virtual std::int64_t estimatedPosition(std::int64_t number) const;
    // Frames that a decoder needs before the one that shall sound right.
    [[nodiscard]] virtual std::int64_t warmUpFrames() const = 0;

private:
    // Frames of one kind that follow one another.
    struct Part {
        std::int64_t number = 0; // of the first one
        engine::MediaTime start{0};
        Header header{};

        [[nodiscard]] engine::MediaTime timeOf(std::int64_t frame) const {
            return start +
                   engine::samplesToTime((frame - number) * header.samplesPerFrame(), header.sampleRate);
        }
    };
    [[nodiscard]] static Found findFrame(std::span<const std::uint8_t> bytes, std::size_t from,
                                         const Header *last, bool inStep, bool atEnd);
    [[nodiscard]] const Part &partOf(std::int64_t number) const;
    [[nodiscard]] std::int64_t numberAt(engine::MediaTime time) const;
    [[nodiscard]] bool isKnown(std::int64_t number) const;
    void learnUntil(std::int64_t number);
    void learnFrom(std::int64_t bytesRead);
    void requestChunk();
    void ReadComplete(std::int64_t result, std::span<std::uint8_t> destination) override;
    [[nodiscard]] bool jumpTo(std::int64_t number);
    [[nodiscard]] RaResult walkTo(std::int64_t number);

    IRaMediaParserObserver &observer_;
    const bool fromNetwork_;
    std::vector<std::uint8_t> chunk_;

    std::vector<Frame> frames_; // from the first one on, without a gap
    std::vector<Part> parts_ = std::vector<Part>(1);
    std::int64_t learntUpTo_ = 0;
    std::int64_t requestedFrom_ = 0;
    bool inStep_ = false; // a frame ended at learntUpTo
    bool done_ = false;

    // The frame handed out last where the table doesn't reach.
    struct {
        std::int64_t number = -1;
        std::int64_t position = 0;
        std::int64_t length = 0;
        Part part{};
    } current_;
};
