/*
 * Passes the reader interface on to a download object, which holds all the state; the player's
 * event queue is handed to it at construction.
 */
#pragma once

#include "engine/http/CRaHttpReaderProxy.h"
#include "engine/readers/CRaBaseDataReader.h"

// A song on the network.
class CRaHttpReader final : public CRaBaseDataReader {
public:
    explicit CRaHttpReader(RRaMsgQueue &playerEvents) : download_(playerEvents) {}

    void SetHttpConnectionObserver(IRaHttpConnectionObserver *connection) override {
        download_.SetHttpConnectionObserver(connection);
    }
    [[nodiscard]] RaResult Open(const std::string &url) override {
        // Opening the address that the download already has answers success and leaves the
        // download as it is. Any other address goes to its Open.
        return url == download_.Url() ? RaKErrNone : download_.Open(url);
    }
    void Close() override { download_.Close(); }
    // Goes straight to the download and touches no member of this class besides, as Abort may come
    // from any thread.
    void Abort() override { download_.Cancel(); }
    [[nodiscard]] std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) override {
        return download_.Read(destination, offset);
    }
    [[nodiscard]] std::int64_t Size() const override { return download_.Size(); }
    [[nodiscard]] std::int64_t BufferedSize() const override { return download_.BufferedSize(); }
    [[nodiscard]] RaNetworkError NetworkError() const override { return download_.NetworkError(); }
    [[nodiscard]] RaReaderId ReaderId() const override { return RaReaderId::Http; }
    void ParseDoneHook() override { download_.EndOpenWaitMode(); }

private:
    CRaHttpReaderProxy download_;
};
