#include "library/tags/PlainFrames.h"

#include "library/tags/TagTexts.h"

#include <algorithm>
#include <taglib/id3v2header.h>
#include <taglib/id3v2synchdata.h>

namespace library {

namespace {

constexpr unsigned HeaderSize = 10; // of a tag, and of a frame but in the oldest tags

bool isFrameAt(const TagLib::ByteVector &frames, unsigned place) {
    constexpr unsigned NameSize = 4;
    const auto isInNames = [](char letter) {
        return (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9');
    };
    const TagLib::ByteVector name = frames.mid(place, NameSize);
    return name.size() == NameSize && std::all_of(name.begin(), name.end(), isInNames);
}

// Some versions count the header's own size in it and others don't, and some taggers announce one that they
// never write. A frame follows it in any case.
unsigned sizeOfExtendedHeader(const TagLib::ByteVector &frames) {
    const unsigned size = frames.toUInt();
    for (const unsigned end : {0U, size + 4, size})
        if (isFrameAt(frames, end))
            return end;
    return 0;
}

} // namespace

PlainFrames &PlainFrames::instance() {
    static PlainFrames frames;
    return frames;
}

TagLib::ByteVector PlainFrames::readable(const TagLib::ByteVector &tag) {
    constexpr int Flags = 5;
    constexpr char Unsynchronised = '\x80', Extended = 0x40;
    if (tag.size() <= HeaderSize)
        return tag;
    const TagLib::ID3v2::Header header(tag);
    const unsigned version = header.majorVersion();
    const unsigned headSize = version > 2 ? HeaderSize : 6;
    TagLib::ByteVector frames = tag.mid(HeaderSize, header.tagSize());
    char flags = tag[Flags] & Unsynchronised; // a newer tag has it for each frame
    if (flags != 0 && version < 4) {
        frames = TagLib::ID3v2::SynchData::decode(frames);
        flags = 0;
    }
    size_t place = (tag[Flags] & Extended) != 0 ? sizeOfExtendedHeader(frames) : 0;
    TagLib::ByteVector filled;
    while (place + headSize < frames.size() && frames[place] != 0) {
        const TagLib::ByteVector rest = frames.mid(static_cast<unsigned>(place));
        const unsigned size = Frame::Header(rest, version).frameSize();
        if (size > 0)
            filled.append(rest.mid(0, headSize + std::min(size, rest.size())));
        place += size_t{headSize} + size;
    }
    TagLib::ByteVector head = tag.mid(0, Flags);
    head.append(flags);
    return head.append(TagLib::ID3v2::SynchData::fromUInt(filled.size())).append(filled);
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
