#include "library/tags/PlainFrames.h"

#include "library/tags/TagTexts.h"

namespace library {

PlainFrames &PlainFrames::instance() {
    static PlainFrames frames;
    return frames;
}

// Called before a frame is read: false leaves it as bytes without a meaning.
bool PlainFrames::updateFrame(Frame::Header *header) const {
    if (!header->compression())
        return FrameFactory::updateFrame(header) && !TagTexts::readsAsBytes(header->frameID());
    constexpr unsigned SizeAndFlags = 6;
    const unsigned size = header->frameSize();
    header->setData(header->frameID() + TagLib::ByteVector(SizeAndFlags, '\0'), header->version());
    header->setFrameSize(size);
    return false;
}

} // namespace library
