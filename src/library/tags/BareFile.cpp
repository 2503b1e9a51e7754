/*
 * Finds the tags at both ends of a sound file and merges their texts. The constructor walks
 * forward over ID3v2 tags at the start, then backward from the end over ID3v1, APE and footered
 * ID3v2 tags, where each reader answers the new end for the next. ID3v2 tags are parsed from
 * copies in memory and kept in tags_; the other two leave only their texts, which texts() combines
 * by how complete they are.
 */
#include "library/tags/BareFile.h"

#include "library/tags/PlainFrames.h"
#include "platform/core/CharacterSets.h"

#include <taglib/apefooter.h>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2header.h>
#include <taglib/tbytevectorstream.h>

namespace library {

namespace {
constexpr size_t MostTags = 16; // some programs add one each time
constexpr long HeaderSize = 10;
} // namespace

BareFile::BareFile(TagLib::FileName path) : File(path) {
    if (!isValid())
        return;
    readLeadingTags();
    readTrailingTags();
}

void BareFile::readLeadingTags() {
    constexpr unsigned MostJunk = 4096;
    // Up to 4096 bytes are searched for the first tag, as junk may precede it. Without a find the
    // answer is -1, which becomes 0, and the loop doesn't run.
    long place = std::max<long>(readBlock(MostJunk).find("ID3"), 0);
    while (tags_.size() < MostTags && isAt(place, "ID3")) {
        const long size = sizeOfTagAt(place);
        addTag(place, size);
        // A size counts at least the ten header bytes, so the loop moves on even past an empty
        // tag. A tag at 0 with 1000 bytes of content puts the next place at 1010.
        place += size;
    }
    isApeFile_ = isAt(place, "MAC ");
}

void BareFile::readTrailingTags() {
    constexpr long ShortTagSize = 128;
    constexpr long SizeFromApeMark = ShortTagSize + 3;
    long end = length();
    // "APETAGEX" contains "TAG" from its fourth letter. If it begins 131 bytes before the end,
    // that "TAG" stands exactly 128 before it and would pass for an ID3v1 tag.
    if (isAt(end - ShortTagSize, "TAG") && !isAt(end - SizeFromApeMark, "APETAGEX")) {
        end -= ShortTagSize;
        const TagLib::ID3v1::Tag tag(this, end);
        id3v1Texts_ = TagTexts(&tag);
    }
    // Tried on both sides of the APE tag, since a footered tag may stand before or after it.
    end = readTagWithFooter(end);
    end = readApeTag(end);
    end = readTagWithFooter(end);
}

bool BareFile::isAt(long place, const char *mark) {
    // Short files and wrong sizes lead to negative places; callers rely on the answer false.
    if (place < 0)
        return false;
    seek(place);
    return readBlock(qstrlen(mark)) == mark;
}

long BareFile::sizeOfTagAt(long headerOrFooter) {
    seek(headerOrFooter);
    // An ID3v2 footer is laid out like the header except for its mark, so the same class reads
    // both.
    return TagLib::ID3v2::Header(readBlock(HeaderSize)).completeTagSize();
}

void BareFile::addTag(long place, long size) {
    seek(place);
    TagLib::ByteVectorStream bytes(PlainFrames::readable(readBlock(size)));
    // The private constructor looks for no tags. The public one would come back to addTag.
    BareFile tag(&bytes);
    tags_.push_back(std::make_unique<TagLib::ID3v2::Tag>(&tag, 0, &PlainFrames::instance()));
}

long BareFile::readTagWithFooter(long end) {
    if (!isAt(end - HeaderSize, "3DI"))
        return end;
    const long begin = end - sizeOfTagAt(end - HeaderSize);
    if (!isAt(begin, "ID3"))
        return end;
    addTag(begin, end - begin);
    return begin;
}

long BareFile::readApeTag(long end) {
    constexpr long MostBytes = 16 << 20;
    const auto footerSize = static_cast<long>(TagLib::APE::Footer::size());
    if (!isAt(end - footerSize, "APETAGEX"))
        return end;
    seek(end - footerSize);
    const TagLib::APE::Footer footer(readBlock(footerSize));
    const auto size = static_cast<long>(footer.tagSize()); // without a header
    // The lower bound keeps the item size from going negative, the upper one keeps the start
    // within the file and the memory below 16 MiB.
    if (size < footerSize || size > std::min(end, MostBytes))
        return end;
    seek(end - size);
    const TagLib::ByteVector items = readBlock(size - footerSize);
    apeTexts_ = TagTexts::ofApeItems({items.data(), static_cast<qsizetype>(items.size())});
    // A tagSize of 1000 includes the 32 footer bytes, so 968 bytes of items were read; with a
    // header the whole tag takes 1032.
    return end - static_cast<long>(footer.completeTagSize());
}

// Those of the ID3v1 tag, which cuts off longer names: the APE tag has them whole.
TagTexts BareFile::shortTexts() const {
    TagTexts texts = id3v1Texts_;
    for (size_t name = 0; name < texts.names.size(); ++name)
        if (texts.names[name].bytes.size() >= RoomInOldTags - 1 && // it may end with a space
            !apeTexts_.names[name].isEmpty())
            texts.names[name] = apeTexts_.names[name];
    return texts;
}

// Those at the end of an MP3 file are poorer: they only help out where the song's name isn't whole without.
TagTexts BareFile::texts() const {
    TagTexts texts = isApeFile_ ? apeTexts_ : TagTexts();
    for (const auto &tag : tags_)
        texts.add(TagTexts(tag.get()));
    if (texts.tellsTitleArtistAndAlbum())
        return texts;
    // Tried on a copy. If it still falls short, the APE texts can be added to the untouched ones
    // ahead of the ID3v1 texts.
    TagTexts withShortTag = texts;
    withShortTag.add(shortTexts());
    if (withShortTag.tellsTitleArtistAndAlbum())
        return withShortTag;
    texts.add(apeTexts_);
    texts.add(id3v1Texts_);
    return texts;
}

} // namespace library
