#pragma once

#include "library/tags/SongTags.h"

#include <memory>
#include <taglib/apetag.h>
#include <taglib/audioproperties.h>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/tfile.h>

namespace library {

// A file of bare sound frames between its tags. The tag library has this for MP3 files alone.
class BareFile : public TagLib::File {
public:
    BareFile(TagLib::FileName path, bool measureAac);

    // The one at the beginning; null without one, as the others are.
    TagLib::ID3v2::Tag *tag() const override { return tag_.get(); }
    const TagLib::APE::Tag *apeTag() const { return apeTag_.get(); }
    const TagLib::ID3v1::Tag *id3v1Tag() const { return id3v1Tag_.get(); }
    // All 0 unless it is AAC and was measured.
    const SoundProperties &sound() const { return sound_; }
    TagLib::AudioProperties *audioProperties() const override { return nullptr; }
    bool save() override { return false; }

private:
    std::unique_ptr<TagLib::ID3v2::Tag> tag_;
    std::unique_ptr<TagLib::APE::Tag> apeTag_;
    std::unique_ptr<TagLib::ID3v1::Tag> id3v1Tag_;
    SoundProperties sound_;
};

} // namespace library
