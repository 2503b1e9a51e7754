#pragma once

#include "engine/http/CRaHttpReaderProxy.h"
#include "engine/readers/CRaBaseDataReader.h"

// A song on the network.
class CRaHttpReader final : public CRaBaseDataReader {
public:
    explicit CRaHttpReader(RRaMsgQueue &playerEvents) : download(playerEvents) {}

    void SetHttpConnectionObserver(IRaHttpConnectionObserver *connection) override {
        download.SetHttpConnectionObserver(connection);
    }
    [[nodiscard]] RaResult Open(const std::string &url) override {
        return url == download.Url() ? RaKErrNone : download.Open(url);
    }
    void Close() override { download.Close(); }
    void Abort() override { download.Cancel(); }
    [[nodiscard]] std::int64_t Read(std::span<std::uint8_t> destination, std::int64_t offset) override {
        return download.Read(destination, offset);
    }
    [[nodiscard]] std::int64_t Size() const override { return download.Size(); }
    [[nodiscard]] std::int64_t BufferedSize() const override { return download.BufferedSize(); }
    [[nodiscard]] RaNetworkError NetworkError() const override { return download.NetworkError(); }
    [[nodiscard]] RaReaderId ReaderId() const override { return RaReaderId::Http; }
    void ParseDoneHook() override { download.EndOpenWaitMode(); }

private:
    CRaHttpReaderProxy download;
};
