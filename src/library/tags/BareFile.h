#pragma once

#include "library/tags/TagTexts.h"

#include <memory>
#include <taglib/id3v2tag.h>
#include <taglib/tfile.h>
#include <vector>

namespace library {

// A file of bare sound between its tags: MP3, AAC or APE. The tag library doesn't find all of them.
class BareFile : public TagLib::File {
public:
    explicit BareFile(TagLib::FileName path);

    // All ID3v2 tags, in their order.
    const std::vector<std::unique_ptr<TagLib::ID3v2::Tag>> &tags() const { return tags_; }
    // What the best tags say of the song.
    [[nodiscard]] TagTexts texts() const;

    TagLib::Tag *tag() const override { return nullptr; }
    TagLib::AudioProperties *audioProperties() const override { return nullptr; }
    bool save() override { return false; }

private:
    explicit BareFile(TagLib::IOStream *stream) : File(stream) {}

    void readLeadingTags();
    void readTrailingTags();
    [[nodiscard]] bool isAt(long place, const char *mark);
    [[nodiscard]] long sizeOfTagAt(long headerOrFooter);
    void addTag(long place, long size);
    // They answer where the tag begins that ends there; if there is none, the end.
    [[nodiscard]] long readTagWithFooter(long end);
    [[nodiscard]] long readApeTag(long end);
    [[nodiscard]] TagTexts shortTexts() const;

    std::vector<std::unique_ptr<TagLib::ID3v2::Tag>> tags_;
    TagTexts apeTexts_;
    TagTexts id3v1Texts_;
    bool isApeFile_ = false;
};

} // namespace library
