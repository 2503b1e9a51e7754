#pragma once

#include "engine/core/CRaActive.h"
#include "engine/readers/IRaDataReader.h"

// What all readers share: an asynchronous read is a plain one at a later turn of the thread.
class CRaBaseDataReader : public IRaDataReader, private CRaActive {
public:
    CRaBaseDataReader();

    void SetObserver(IRaDataReaderObserver *newObserver) override { observer_ = newObserver; }
    void ReadAsync(std::span<std::uint8_t> destination, std::int64_t offset) override;
    void Cancel() override;
    [[nodiscard]] bool IsBusy() const override { return IsActive(); }

private:
    void Run() override;

    IRaDataReaderObserver *observer_ = nullptr;
    std::span<std::uint8_t> requested_;
    std::int64_t requestedOffset_ = 0;
};
