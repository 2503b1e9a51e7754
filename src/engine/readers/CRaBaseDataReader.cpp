/*
 * Puts a read off to a later turn of the scheduler, where Run() does it and tells the observer.
 */
#include "engine/readers/CRaBaseDataReader.h"

CRaBaseDataReader::CRaBaseDataReader() {
    CRaActiveScheduler::Add(*this);
}

void CRaBaseDataReader::ReadAsync(std::span<std::uint8_t> destination, std::int64_t offset) {
    // Only the view is kept, so the memory must last until the read is complete; a new request
    // replaces this one.
    requested_ = destination;
    requestedOffset_ = offset;
    SetActive();
}

void CRaBaseDataReader::Cancel() {
    CRaActive::Cancel();
}

void CRaBaseDataReader::Run() {
    const auto result = Read(requested_, requestedOffset_);
    if (observer_)
        observer_->ReadComplete(result, requested_);
}
