#pragma once

#include "engine/core/CRaActive.h"
#include "engine/core/RaFormatId.h"
#include "engine/core/RaResult.h"
#include "engine/pipeline/CRaMediaBuffer.h"

#include <deque>
#include <memory>

// The elements of the pipeline stand in a row: each takes buffers from its input port and delivers others
// through its output port to the next one's. An element is an active object that gets a turn whenever it may
// be able to go on: a buffer arrived, or one came back. All of it lives on the play thread.

// Where an element finds the buffers that the element before it delivered.
class CRaInputPort {
public:
    explicit CRaInputPort(CRaActive &element) : owner_(element) {}

    void Deliver(Ref<CRaMediaBuffer> buffer);
    [[nodiscard]] Ref<CRaMediaBuffer> TakeBuffer(); // null when there is none now

    // After the buffers that still wait nothing more comes. The reason is RaKErrNone at the sound's own end,
    // else what went wrong.
    void SetEndOfStream(RaResult reason);
    [[nodiscard]] bool IsEndOfStream() const { return ended_ && buffers_.empty(); }
    [[nodiscard]] RaResult EndReason() const { return endReason_; }

    void Clear(); // forgets the buffers and the end

private:
    CRaActive &owner_;
    std::deque<Ref<CRaMediaBuffer>> buffers_;
    bool ended_ = false;
    RaResult endReason_ = RaKErrNone;
};

// Where an element gets empty buffers and hands on the filled ones.
class CRaOutputPort final : private IAsyncMediaBufferRequester {
public:
    CRaOutputPort(CRaActive &element, CRaInputPort &next) : owner_(element), peer_(next) {}

    // Makes room for buffers of this format; none of the old ones may be in use.
    void CreatePool(RaFormatId format);

    // Null when there is no room: the element gets a turn as soon as a buffer comes back.
    [[nodiscard]] Ref<CRaMediaBuffer> GetBuffer(std::size_t size);
    void Deliver(Ref<CRaMediaBuffer> buffer) { peer_.Deliver(std::move(buffer)); }
    void SetEndOfStream(RaResult reason) { peer_.SetEndOfStream(reason); }

private:
    void BufferReleased() override { owner_.SetActive(); }

    CRaActive &owner_;
    CRaInputPort &peer_;
    std::unique_ptr<CRaMediaBufferAlloc> pool_;
};
