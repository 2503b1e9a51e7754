#pragma once

#include <taglib/id3v2framefactory.h>

namespace library {

// Has the tag library leave the song's names as they are written, for TagTexts to read, and pass over
// compressed frames: no program in use writes them, and a few bytes could unpack to gigabytes.
class PlainFrames final : public TagLib::ID3v2::FrameFactory {
public:
    static PlainFrames &instance();

    // A whole tag, without what would make the tag library give up all frames after it: an extended header,
    // and frames without contents.
    [[nodiscard]] static TagLib::ByteVector readable(const TagLib::ByteVector &tag);

private:
    struct Frame : TagLib::ID3v2::Frame {
        using Header = TagLib::ID3v2::Frame::Header; // which only frames may name
    };
    bool updateFrame(Frame::Header *header) const override;
};

} // namespace library
