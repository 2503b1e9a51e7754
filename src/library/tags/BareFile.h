#pragma once

#include <memory>
#include <taglib/apetag.h>
#include <taglib/audioproperties.h>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/tfile.h>

class QIODevice;

namespace library {

// The sound of a raw AAC file; all 0 when there is none.
class AacProperties : public TagLib::AudioProperties {
public:
    // Goes from frame to frame, from the device's place on: their sizes differ too much to tell the length
    // from a few.
    explicit AacProperties(QIODevice &frames);

    int length() const override { return length_; }   // whole seconds
    int bitrate() const override { return bitrate_; } // kbit/s
    int sampleRate() const override { return sampleRate_; }
    int channels() const override { return channels_; }

private:
    int length_ = 0;
    int bitrate_ = 0;
    int sampleRate_ = 0;
    int channels_ = 0;
};

// A file of bare sound frames between its tags. The tag library has this for MP3 files alone.
class BareFile : public TagLib::File {
public:
    BareFile(TagLib::FileName path, bool measureAac);

    // The one at the beginning; null without one, as the others are.
    TagLib::ID3v2::Tag *tag() const override { return tag_.get(); }
    const TagLib::APE::Tag *apeTag() const { return apeTag_.get(); }
    const TagLib::ID3v1::Tag *id3v1Tag() const { return id3v1Tag_.get(); }
    TagLib::AudioProperties *audioProperties() const override { return properties_.get(); }
    bool save() override { return false; }

private:
    std::unique_ptr<TagLib::ID3v2::Tag> tag_;
    std::unique_ptr<TagLib::APE::Tag> apeTag_;
    std::unique_ptr<TagLib::ID3v1::Tag> id3v1Tag_;
    std::unique_ptr<AacProperties> properties_;
};

} // namespace library
