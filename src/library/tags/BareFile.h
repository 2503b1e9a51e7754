#pragma once

#include <memory>
#include <taglib/audioproperties.h>
#include <taglib/tag.h>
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

    TagLib::Tag *tag() const override { return tag_.get(); } // null without one
    TagLib::AudioProperties *audioProperties() const override { return properties_.get(); }
    bool save() override { return false; }

private:
    std::unique_ptr<TagLib::Tag> tag_;
    std::unique_ptr<AacProperties> properties_;
};

} // namespace library
