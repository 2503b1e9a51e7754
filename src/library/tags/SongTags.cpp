#include "library/tags/SongTags.h"

#include "engine/parsers/Bytes.h"
#include "engine/parsers/CRaALACParser.h"
#include "engine/parsers/CRaAPEParser.h"
#include "engine/readers/CRaFileReader.h"
#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library/tags/BareFile.h"
#include "library/tags/EmbeddedPicture.h"
#include "library/tags/LegacyText.h"
#include "library/tags/MpegSound.h"
#include "library/tags/PlainFrames.h"

#include <QFile>
#include <taglib/aifffile.h>
#include <taglib/apefile.h>
#include <taglib/apetag.h>
#include <taglib/asffile.h>
#include <taglib/flacfile.h>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/infotag.h>
#include <taglib/mp4file.h>
#include <taglib/mpegfile.h>
#include <taglib/oggflacfile.h>
#include <taglib/vorbisfile.h>
#include <taglib/wavfile.h>
#include <vector>

namespace library {

namespace {

QString text(const TagLib::String &value) {
    const auto start = QString::fromStdWString(value.substr(0, LongestName + 1).toWString());
    return truncateByMaxLength(start, LongestName).trimmed();
}

// The tags to ask, the first one first. Those at the end of bare frames are poorer: they only help out where
// the song's name isn't whole without them.
std::vector<const TagLib::Tag *> tagsOf(TagLib::File &file) {
    const TagLib::Tag *atBeginning = nullptr, *ape = nullptr, *atEnd = nullptr;
    if (const auto *wav = dynamic_cast<TagLib::RIFF::WAV::File *>(&file)) {
        return {wav->ID3v2Tag(), wav->InfoTag()};
    } else if (auto *mpeg = dynamic_cast<TagLib::MPEG::File *>(&file)) {
        atBeginning = mpeg->hasID3v2Tag() ? mpeg->ID3v2Tag() : nullptr;
        ape = mpeg->hasAPETag() ? mpeg->APETag() : nullptr;
        atEnd = mpeg->hasID3v1Tag() ? mpeg->ID3v1Tag() : nullptr;
    } else if (const auto *bare = dynamic_cast<const BareFile *>(&file)) {
        atBeginning = bare->tag();
        ape = bare->apeTag();
        atEnd = bare->id3v1Tag();
    } else {
        return {file.tag()};
    }
    const auto isWhole = [](const TagLib::Tag *first, const TagLib::Tag *second) {
        const auto has = [&](TagLib::String (TagLib::Tag::*name)() const) {
            return (first && !(first->*name)().isEmpty()) || (second && !(second->*name)().isEmpty());
        };
        return has(&TagLib::Tag::title) && has(&TagLib::Tag::artist) && has(&TagLib::Tag::album);
    };
    if (isWhole(atBeginning, nullptr))
        return {atBeginning};
    return isWhole(atBeginning, atEnd) ? std::vector{atBeginning, atEnd}
                                       : std::vector{atBeginning, ape, atEnd};
}

// As the player's own parser measures it; all 0 for a file that it doesn't take.
template <class Parser>
SoundProperties measuredBy(const QString &path, std::string_view signature = {}) {
    const auto reader = makeRef<CRaFileReader>();
    std::array<std::uint8_t, 4> start{};
    if (reader->Open(QFile::encodeName(path).toStdString()) != RaKErrNone || reader->Read(start, 0) < 0 ||
        !engine::beginsWith(start, signature))
        return {};
    Parser parser(*reader);
    RaMediaInfo info;
    if (parser.Parse(info) != RaKErrNone)
        return {};
    const std::int64_t milliseconds =
        std::max<std::int64_t>(engine::toMilliseconds(parser.MediaDuration()), 1);
    return {static_cast<int>(milliseconds / 1000), static_cast<int>(reader->Size() * 8 / milliseconds),
            info.streams[0].iSampleRate, info.streams[0].iChannels};
}

template <class Tag>
std::unique_ptr<TagLib::File> open(const QString &path, bool measureSound) {
    const auto name = QFile::encodeName(path);
    if constexpr (std::is_constructible_v<Tag, const char *, PlainFrames *, bool>)
        return std::make_unique<Tag>(name.constData(), &PlainFrames::instance(), measureSound);
    else
        return std::make_unique<Tag>(name.constData(), measureSound);
}

} // namespace

std::unique_ptr<TagLib::File> openTaggedFile(const QString &path, bool measureSound) {
    readLegacyTextInTags();
    const auto type = FileExt(path).toUpper();
    const auto is = [&](auto... names) { return ((type == QLatin1String(names)) || ...); };
    if (is("MP3"))
        return hasMpegSound(path) ? open<TagLib::MPEG::File>(path, measureSound)
                                  : open<BareFile>(path, false);
    if (is("AAC"))
        return open<BareFile>(path, measureSound);
    if (is("M4A", "M4B", "M4P", "MP4", "3G2"))
        return open<TagLib::MP4::File>(path, measureSound);
    if (is("FLAC"))
        return open<TagLib::FLAC::File>(path, measureSound);
    if (is("WMA", "ASF"))
        return open<TagLib::ASF::File>(path, measureSound);
    if (is("WAV"))
        return open<TagLib::RIFF::WAV::File>(path, measureSound);
    if (is("AIF", "AIFF"))
        return open<TagLib::RIFF::AIFF::File>(path, measureSound);
    if (is("APE"))
        return open<TagLib::APE::File>(path, measureSound);
    if (is("OGA")) // Ogg with any sound in it
        if (auto file = open<TagLib::Ogg::FLAC::File>(path, measureSound); file->isValid())
            return file;
    if (is("OGG", "OGA"))
        return open<TagLib::Ogg::Vorbis::File>(path, measureSound);
    return nullptr;
}

SongTags SongTags::read(const QString &path) {
    SongTags tags;
    const auto file = openTaggedFile(path, true);
    if (!file) { // CAF files are none that the tag library knows
        tags.sound = measuredBy<CRaALACParser>(path, "caff");
        return tags;
    }
    for (const TagLib::Tag *tag : tagsOf(*file)) {
        if (!tag)
            continue;
        const auto fill = [](auto &field, const auto &value) {
            if (field == std::decay_t<decltype(field)>())
                field = value;
        };
        fill(tags.title, text(tag->title()));
        fill(tags.artist, text(tag->artist()));
        fill(tags.album, text(tag->album()));
        fill(tags.genre, text(tag->genre()));
        fill(tags.year, static_cast<int>(tag->year()));
        fill(tags.track, static_cast<int>(tag->track()));
    }
    tags.hasPicture = !embeddedPicture(file.get()).isEmpty();

    if (const auto *bare = dynamic_cast<const BareFile *>(file.get()))
        tags.sound = bare->sound();
    else if (const TagLib::AudioProperties *sound = file->audioProperties())
        tags.sound = {sound->lengthInSeconds(), sound->bitrate(), sound->sampleRate(), sound->channels()};
    // The tag library believes every length that a header states.
    if (dynamic_cast<TagLib::APE::File *>(file.get()))
        if (const auto measured = measuredBy<CRaAPEParser>(path); measured.length > 0)
            tags.sound = measured;
    return tags;
}

} // namespace library
