#include "library/tags/PlainFrames.h"

namespace library {

namespace {

bool isName(const TagLib::ByteVector &frame) {
    return frame == "TIT2" || frame == "TPE1" || frame == "TALB";
}

} // namespace

PlainFrames &PlainFrames::instance() {
    static PlainFrames frames;
    return frames;
}

// Called before a frame is read: false leaves it as bytes without a meaning.
bool PlainFrames::updateFrame(Frame::Header *header) const {
    if (!header->compression())
        return FrameFactory::updateFrame(header) && !isName(header->frameID());
    constexpr unsigned SizeAndFlags = 6;
    const unsigned size = header->frameSize();
    header->setData(header->frameID() + TagLib::ByteVector(SizeAndFlags, '\0'), header->version());
    header->setFrameSize(size);
    return false;
}

} // namespace library
