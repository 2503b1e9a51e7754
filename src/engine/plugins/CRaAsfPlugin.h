#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"
#include "decoders/wma/WmaTables.h"
#include "engine/plugins/CRaBasePlugin.h"

// What the plug-ins of WMA share: the code tables, and the way through the ASF data packet that each input
// buffer holds, payload by payload and frame by frame.
class CRaAsfPlugin : public CRaBasePlugin {
public:
    void UninitDecoder() final;

protected:
    using Payload = std::span<const std::uint8_t>;
    enum class Outcome { Frame, PayloadUsed, Damaged, Hopeless };

    // A new decoder, without any history. False when it doesn't take the stream.
    [[nodiscard]] virtual bool start(const AsfAudioStreamRecord &stream,
                                     const std::shared_ptr<const WmaTables> &tables) = 0;
    virtual void stop() = 0;
    virtual void beginPayload(Payload payload) = 0; // an empty one stands for a packet that is lost
    [[nodiscard]] virtual Outcome decodeFrame() = 0;

    std::vector<std::int16_t> frame_; // interleaved; start() gives it its size

private:
    [[nodiscard]] RaResult open(const RaAudioInfo &format) final;
    void reset() final;
    [[nodiscard]] Step decodeNext(CRaMediaBuffer &input) final;
    void takePacket(CRaMediaBuffer &input);
    [[nodiscard]] std::int64_t frameLength() const { return std::ssize(frame_) / stream_.channels; }

    AsfAudioStreamRecord stream_;
    std::shared_ptr<const WmaTables> tables_; // null while no stream is open
    std::vector<Payload> payloads_;
    std::size_t current_ = 0;
    // Packets tell their time in whole milliseconds, so from the first one on the samples are counted.
    std::int64_t nextSample_ = 0;
    bool isCounting_ = false;
};
